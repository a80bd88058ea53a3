namespace Kestrun.Config;

public sealed class InitiativeSkillConfig : KxConfig
{
    public int id;
    public int type;
}

public sealed class InitiativeSkillLevelConfig : KxConfig
{
    public int id;
    public int level;
    public int exprId;
    public int damageMultiple;
    public int[]? addFeature;
}
