namespace Kestrun.Config;

public sealed class InitiativeSkillConfig : KxConfig
{
    public int id;
    public int type;
}

public sealed class InitiativeSkillLevelConfig : KxConfig
{
    [RowOf(ResourceDefine.InitiativeSkillCfg)]
    public int id;
    public int level;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int exprId;
    public int damageMultiple;
    [RowOf(ResourceDefine.FeatureCfg)]
    public int[]? addFeature;
}
