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

    /// <summary>The clip that it plays, which "frame_action" has the blows for.</summary>
    [Needed]
    public string? actionName;

    /// <summary>It finds somebody so many metres away, the second number, and within so many degrees, the third.</summary>
    [Needed, Numbers(2, OrMore = true)]
    public float[]? triggerDistance;

    /// <summary>So many it meets at most, the nearest ones; 0 for all.</summary>
    public int targetQuantity;
    public string? skillMultiple;

    /// <summary>Seconds until it can be used again.</summary>
    public float skillCD;
    public int skillType;

    /// <summary>A class that does more than the columns can tell, and a flag that nobody reads: ["ForwardControl", true].</summary>
    public string? specialSkillTypeStr;

    /// <summary>What that class reads.</summary>
    public string? specialSkillData;

    /// <summary>The skill that the player asks for to get this one, where it belongs to a chain.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int headInputSkill;

    /// <summary>The one that he gets when he asks for it again.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int nextInputSkill;

    /// <summary>Follows by itself.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int nextPartSkill;

    /// <summary>Follows by itself if the blow has met somebody.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int hitNextPartSkill;

    /// <summary>The first part of a skill to which this one belongs.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int headPartSkill;

    /// <summary>The first skill of its chain, whose levels are those of all.</summary>
    public int head => headPartSkill > 0 ? headPartSkill : headInputSkill > 0 ? headInputSkill : id;

    // Parts of the clip's length, or -1 for never.

    /// <summary>The next skill of the chain begins here at the earliest.</summary>
    public float hitBackPoint;

    /// <summary>From here on it can be asked for.</summary>
    public float recordPoint;

    /// <summary>From here on the fighter may do anything else.</summary>
    public float canRunPoint;

    /// <summary><see cref="nextPartSkill"/> begins, or the skill ends there. Otherwise both do when its motion does.</summary>
    public float nextPartPoint = -1;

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
