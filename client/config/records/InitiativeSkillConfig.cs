namespace Kestrun.Config;

/// <summary>Of which type a skill is, for what only concerns some.</summary>
public sealed class InitiativeSkillConfig : KxConfig
{
    public int id;
    public int type;
}

/// <summary>What a skill is at a level. The packer gives a plain first one to those that have none.</summary>
public sealed class InitiativeSkillLevelConfig : KxConfig
{
    /// <summary>The skill, as its type and buffs call it.</summary>
    public int id;
    public int level;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int exprId;
    /// <summary>For servers that reckon damage by it; nothing here does.</summary>
    public int damageMultiple;
    [RowOf(ResourceDefine.FeatureCfg)]
    public int[]? addFeature;
}
