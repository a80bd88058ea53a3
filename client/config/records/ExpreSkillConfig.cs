using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>A skill as it is performed: its action, its reach and the skills that may follow it.</summary>
public sealed class ExpreSkillConfig : KxConfig
{
    [OwnKey]
    public int id;
    public string? skillName;

    /// <summary>What its button shows. Only heroes have buttons.</summary>
    [SpriteOf(ResourceDefine.iconSheet)]
    public string? icon;
    public SelectType selectType;
    [Needed]
    public string? actionName;
    [Needed]
    public float[]? triggerDistance;
    public int targetQuantity;
    public string? skillMultiple;
    public float skillCD;
    public int skillType;
    public string? specialSkillTypeStr;
    public string? specialSkillData;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int headInputSkill;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int nextInputSkill;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int nextPartSkill;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int hitNextPartSkill;
    [RowOf(ResourceDefine.ExpreCfg)]
    public int headPartSkill;
    public float hitBackPoint;
    public float recordPoint;
    public float canRunPoint;
    public float nextPartPoint;

    /// <summary>From <see cref="specialSkillTypeStr"/>, which holds a class name and a flag.</summary>
    public string? specialSkillClass;

    public bool isSpecialSkillEffectOnMultiPlay;

    public override void ProcessOnLoad(JToken data)
    {
        base.ProcessOnLoad(data);
        ReadSpecialSkill();
    }

    public override void StreamOnLoad(bool isArray, object? data)
    {
        base.StreamOnLoad(isArray, data);
        ReadSpecialSkill();
    }

    private void ReadSpecialSkill()
    {
        if (string.IsNullOrEmpty(specialSkillTypeStr))
            return;

        var special = JArray.Parse(specialSkillTypeStr);
        specialSkillClass = (string?)special[0];
        isSpecialSkillEffectOnMultiPlay = (bool)special[1];
    }
}

/// <summary>Whom a skill may aim at.</summary>
public enum SelectType
{
    NONE = 0,
    ALL = 1,
    ENEMY = 2,
    TEATM = 3,
    SELF = 4,
    SELF_TEAM = 5,
}
