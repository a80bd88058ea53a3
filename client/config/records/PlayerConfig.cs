namespace Kestrun.Config;

/// <summary>A profession.</summary>
public sealed class PlayerConfig : EntityConfig
{
    [RowOf(ResourceDefine.ExpreCfg)]
    public int normalSkillId;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int[]? keyboardSkillIds;
    public float base_speed;
    public float quickRunSpeed;
    public int sex;
}

/// <summary>A player's attributes at a level.</summary>
public sealed class PlayerLvConfig : KxConfig
{
    public int level;

    /// <summary>With how much of it the level begins. The last one is the last before a gap.</summary>
    public int experience;

    public int base_hpMax;
    public int base_atk;
    public int base_def;
    public int base_sunder;
}
