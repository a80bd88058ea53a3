namespace Kestrun.Server;

/// <summary>
/// The parameters of all monsters, from the game's general parameters. For players who play alone, the script
/// "offline/monsters.lua" uses the same values. Values that differ between monsters are in the table of monsters.
/// </summary>
internal static class MonsterParameters
{
    /// <summary>The greatest distance in metres from its home to which a calm monster walks.</summary>
    public static float RoamDistance { get; } = Get("beastRoam");
    /// <summary>The factor of its full speed at which a calm monster walks near its home.</summary>
    public static float RoamSpeedFactor { get; } = Get("beastStroll");
    /// <summary>The average time in seconds between two walks of a calm monster.</summary>
    public static float RoamPause { get; } = Get("beastPause");
    /// <summary>The distance in metres that a calm monster keeps from players when it walks past them.</summary>
    public static float PassingDistance { get; } = Get("beastPasses");
    /// <summary>Seconds between the first hit that a monster takes and its first attack.</summary>
    public static float ReactionTime { get; } = Get("beastHesitates");
    /// <summary>Seconds after the start of an attack in which the monster doesn't move.</summary>
    public static float AttackTime { get; } = Get("beastStrikes");
    /// <summary>How far a monster moves around its enemy at a time, in radians.</summary>
    public static float CircleAngle { get; } = Get("beastTurn");
    /// <summary>The distance from its home to which a monster follows its enemy, in metres.</summary>
    public static float ChaseDistance { get; } = Get("beastLeash");
    /// <summary>
    /// The shortest distance in metres for which a monster follows an attacker, even if the fight begins far from its
    /// home.
    /// </summary>
    public static float MinChaseDistance { get; } = Get("beastAnswers");
    /// <summary>Seconds at home until a monster is calm after a fight.</summary>
    public static float CalmingTime { get; } = Get("beastCalm");
    /// <summary>The buff that a monster loses when it is calm.</summary>
    public static int AngerBuff { get; } = (int)Get("beastAnger");
    /// <summary>Seconds from a monster's defeat until its body disappears.</summary>
    public static float FadeTime { get; } = Get("beastFadeTime");
    /// <summary>Seconds from a monster's defeat until a new monster replaces it.</summary>
    public static float RespawnTime { get; } = Get("beastAbsence");
    /// <summary>The distance in metres from the home of a defeated monster at which the new monster appears.</summary>
    public static float RespawnDistance { get; } = Get("beastReturns");

    private static float Get(string name) => Tables.Parameters.GetFloat(name);
}
