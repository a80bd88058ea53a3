using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>
/// Describes how a fighter performs a skill: the animation, the range, the cooldown, and the skills that can follow.
/// </summary>
public sealed class ExpreSkillConfig : KxConfig
{
    [OwnKey]
    public int id;
    public string? skillName;

    /// <summary>The icon on the skill's button. Only heroes have skill buttons.</summary>
    [SpriteOf(ResourceDefine.iconSheet)]
    public string? icon;
    public SelectType selectType;

    /// <summary>
    /// The name of the animation clip that the skill plays. The table "frame_action" holds the hits, sounds and effects
    /// of the clip.
    /// </summary>
    [Needed]
    public string? actionName;

    /// <summary>
    /// The area in which the skill looks for a target. The second number is the maximum distance in metres, and the
    /// third is the angle in degrees. The first number isn't used.
    /// </summary>
    [Needed, Numbers(2, OrMore = true)]
    public float[]? triggerDistance;

    /// <summary>The maximum number of targets that the skill hits, nearest first. 0 for no limit.</summary>
    public int targetQuantity;
    public string? skillMultiple;

    /// <summary>The cooldown in seconds.</summary>
    public float skillCD;
    public int skillType;

    /// <summary>
    /// A JSON array such as ["ForwardControl", true]: the name of a class that adds behaviour to the skill, and a flag
    /// that isn't used.
    /// </summary>
    public string? specialSkillTypeStr;

    /// <summary>The parameters of the class that <see cref="specialSkillTypeStr"/> names.</summary>
    public string? specialSkillData;

    /// <summary>
    /// The first skill of the chain that this skill belongs to, or 0 if there is none. The player's button requests the
    /// first skill.
    /// </summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int headInputSkill;

    /// <summary>The next skill of the chain. The player gets it by requesting the skill again.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int nextInputSkill;

    /// <summary>The skill that follows this one automatically.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int nextPartSkill;

    /// <summary>The skill that follows this one automatically if it has hit a target.</summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int hitNextPartSkill;

    /// <summary>
    /// Some skills consist of several parts. In a later part, this is the ID of the first part. Otherwise it is 0.
    /// </summary>
    [RowOf(ResourceDefine.ExpreCfg)]
    public int headPartSkill;

    /// <summary>
    /// The first skill of the chain that this skill belongs to. Its level applies to the whole chain.
    /// </summary>
    public int head
    {
        get
        {
            if (headPartSkill > 0)
                return headPartSkill;
            return headInputSkill > 0 ? headInputSkill : id;
        }
    }

    // The next four values are times as a fraction of the clip's length, or -1 for never.

    /// <summary>The earliest time at which the next skill of the chain can begin.</summary>
    public float hitBackPoint;

    /// <summary>The time from which the player can request the next skill of the chain.</summary>
    public float recordPoint;

    /// <summary>The time from which the fighter can do anything else, such as run.</summary>
    public float canRunPoint;

    /// <summary>
    /// The time at which <see cref="nextPartSkill"/> begins, or at which the skill ends if it has none. With -1, this
    /// happens at the end of the motion.
    /// </summary>
    public float nextPartPoint = -1;

    /// <summary>The class name in <see cref="specialSkillTypeStr"/>.</summary>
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

/// <summary>The entities that a skill can target.</summary>
public enum SelectType
{
    NONE = 0,
    ALL = 1,
    ENEMY = 2,
    TEATM = 3,
    SELF = 4,
    SELF_TEAM = 5,
}
