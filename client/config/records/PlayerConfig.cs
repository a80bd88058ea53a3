namespace Kestrun.Config;

/// <summary>A player's profession.</summary>
public sealed class PlayerConfig : EntityConfig
{
    [Needed, RowOf(ResourceDefine.ExpreCfg)]
    public int normalSkillId;
    [Needed, RowOf(ResourceDefine.ExpreCfg)]
    public int[]? keyboardSkillIds;
    [Needed]
    public float base_speed;
    public float quickRunSpeed;
    public int sex;
}

/// <summary>The properties of a player at one level.</summary>
public sealed class PlayerLvConfig : KxConfig
{
    [OwnKey]
    public int level;

    /// <summary>
    /// The total experience at which this level begins. The highest level is the last one before the first gap in the
    /// table.
    /// </summary>
    public int experience;

    [Needed]
    public int base_hpMax;
    [Needed]
    public int base_atk;
    public int base_def;
    public int base_sunder;
}
