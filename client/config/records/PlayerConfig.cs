namespace Kestrun.Config;

/// <summary>A profession.</summary>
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

/// <summary>A player's attributes at a level.</summary>
public sealed class PlayerLvConfig : KxConfig
{
    [OwnKey]
    public int level;

    /// <summary>With how much of it the level begins. The last one is the last before a gap.</summary>
    public int experience;

    [Needed]
    public int base_hpMax;
    [Needed]
    public int base_atk;
    public int base_def;
    public int base_sunder;
}
