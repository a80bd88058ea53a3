namespace Kestrun.Config;

/// <summary>The type of a skill, for rules that apply only to some types of skills.</summary>
public sealed class InitiativeSkillConfig : KxConfig
{
    public int id;
    public int type;
}

/// <summary>
/// A skill's properties at one level. If the tables have no levels for a skill, the packer adds a first level with
/// default values when it builds the game's files.
/// </summary>
public sealed class InitiativeSkillLevelConfig : KxConfig
{
    /// <summary>The skill's ID in the table "initiative_skill". Buffs refer to the skill by this ID too.</summary>
    public int id;
    public int level;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int exprId;
    /// <summary>A factor with which servers can calculate the damage. Kestrun itself doesn't use this column.</summary>
    public int damageMultiple;
    [RowOf(ResourceDefine.FeatureCfg)]
    public int[]? addFeature;
}
