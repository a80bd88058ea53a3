namespace Kestrun.Data;

/// <summary>The parameters that the state machines of entities check before they change the state.</summary>
public static class ParamConst
{
    // Parameters that are true or false.
    public const int B_MOVE = 101;
    /// <summary>True if the current action doesn't allow walking.</summary>
    public const int B_LOCK_MOVE = 102;
    public const int B_MOTION_DONE = 103;
    public const int B_ROLL = 105;
    public const int B_ATTACK = 106;
    public const int B_SHOW = 107;
    public const int B_COLLECT = 108;
    public const int B_MEDIT = 109;
    public const int B_EMOJI = 110;
    public const int B_JUMP = 111;

    // Reactions to hits. These parameters are true or false, too.
    public const int B_FLOAT = 112;
    public const int B_FLY = 113;
    public const int B_RIGIDITY = 114;
    public const int B_RIGIDITY_SLIGHT = 115;
    public const int B_STUN = 116;
    public const int B_FROZEN = 117;

    public const int B_DANCEID = 118;

    /// <summary>Health.</summary>
    public const int N_HP = 201;

    // Parameters without a stored value. The entity computes them with a method.
    public const int FUNC_DIE_CHECK = 301;
    public const int FUNC_STUN_CHECK = 302;
    public const int FUNC_FROZEN_CHECK = 303;
}
