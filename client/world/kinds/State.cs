namespace Kestrun.Data;

/// <summary>The states of entities: what they are doing. Tables refer to them by name.</summary>
public static class State
{
    public const int NONE = 0;
    public const int STAND = 1;
    public const int RUN = 2;
    public const int SKILL = 3;
    public const int RIGIDITY = 4;
    public const int RigiditySlight = 5;
    public const int FLOAT = 6;
    public const int FLY = 7;
    public const int FLOORDOWN = 8;
    public const int CLIMBUP = 9;
    public const int DIE = 10;
    public const int STUN = 11;
    public const int FROZEN = 12;
    public const int SPRINT = 13;
    public const int APPEAR = 14;
    public const int SHOW = 15;
    public const int DISAPPEAR = 16;
    public const int COLLECT = 17;
    public const int MEDITATION = 18;
    public const int EMOJI = 19;
    public const int JUMP = 20;
    public const int DANCEID = 21;

    /// <summary>The names of the states, spelled as in the tables. The index is the number of the state.</summary>
    private static readonly string[] mNames =
    [
        "", "Stand", "Run", "Skill", "Rigidity", "RigiditySlight", "Float", "Fly", "FloorDown", "Climbup", "Die", "Stun",
        "Frozen", "Sprint", "Appear", "Show", "DisAppear", "Collect", "Meditation", "Emoji", "Jump", "DanceId",
    ];

    public static string GetStateName(int id)
    {
        if (id > NONE && id < mNames.Length)
            return mNames[id];
        LogHelper.Error("State.GetStateName() can't find id = " + id);
        return mNames[STAND];
    }

    /// <summary>Returns the number of a state.</summary>
    /// <returns>The number, or 0 for an unknown name.</returns>
    public static int GetStateID(string? name) => Math.Max(NONE, Array.IndexOf(mNames, name));
}
