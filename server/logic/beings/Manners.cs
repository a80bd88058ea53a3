namespace Kestrun.Server;

/// <summary>
/// How all beasts behave, by the game's parameters. Who plays alone has the same rules in "alone/beasts.lua"; what differs
/// between beasts stands in their rows.
/// </summary>
internal static class Manners
{
    /// <summary>Metres from its home to which a beast strolls in peace, and at which part of its speed.</summary>
    public static float Roam { get; } = Get("beastRoam");
    public static float Stroll { get; } = Get("beastStroll");
    /// <summary>Seconds that it stands there, more or less.</summary>
    public static float Pause { get; } = Get("beastPause");
    /// <summary>Metres from a player's middle by which it passes him in peace.</summary>
    public static float Passes { get; } = Get("beastPasses");
    /// <summary>Seconds for which it feels the first blow before it answers.</summary>
    public static float Hesitates { get; } = Get("beastHesitates");
    /// <summary>Seconds that a blow holds it where it is.</summary>
    public static float Strikes { get; } = Get("beastStrikes");
    /// <summary>How far it comes round its foe at a time, in radians.</summary>
    public static float Turn { get; } = Get("beastTurn");
    /// <summary>Metres from its home to which it follows its foe.</summary>
    public static float Leash { get; } = Get("beastLeash");
    /// <summary>Metres that it goes to answer whoever strikes it on its way home, however far that still is.</summary>
    public static float Answers { get; } = Get("beastAnswers");
    /// <summary>Seconds at home after which a fight is forgotten.</summary>
    public static float Calm { get; } = Get("beastCalm");
    /// <summary>The buff that it loses with that.</summary>
    public static int Anger { get; } = (int)Get("beastAnger");
    /// <summary>Seconds after its fall until nobody sees it any more, and until another one comes.</summary>
    public static float FadeTime { get; } = Get("beastFadeTime");
    public static float Absence { get; } = Get("beastAbsence");
    /// <summary>Metres from its home at which that one appears.</summary>
    public static float Returns { get; } = Get("beastReturns");

    private static float Get(string name) => Tables.Parameters.GetFloat(name);
}
