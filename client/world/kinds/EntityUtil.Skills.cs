using Kestrun.Config;

namespace Kestrun.Data;

/// <content>The levels of skills, and the bullets that the hero's skills wait for.</content>
public static partial class EntityUtil
{
    /// <summary>As far as a skill that stands for another one takes over its levels.</summary>
    private const int MAX_SHARED_LEVEL = 10;

    private static Dictionary<(int Skill, int Level), InitiativeSkillLevelConfig>? mGestSkillDic;

    /// <summary>By the seeds of the requests that the server hasn't answered.</summary>
    private static readonly Dictionary<int, int> mBulletSkill = [];

    public static InitiativeSkillLevelConfig? GetGestSkill(int exprId, int level) =>
        ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, exprId) is { } skill
            ? GestSkills.GetValueOrDefault((skill.head, level))
            : null;

    /// <summary>A skill that stands in for another one has its levels, unless it has its own.</summary>
    public static void AddGestSkill(int replacedId, int replacingId)
    {
        if (GestSkills.ContainsKey((replacingId, 1)))
            return;
        for (int level = 1; level <= MAX_SHARED_LEVEL; level++)
        {
            if (GestSkills.TryGetValue((replacedId, level), out InitiativeSkillLevelConfig? row))
                GestSkills[(replacingId, level)] = row;
        }
    }

    /// <summary>The first bullet of a seed stays.</summary>
    public static void AddBullet(int seed, int bulletId) => mBulletSkill.TryAdd(seed, bulletId);

    /// <returns>-1 for a seed without a bullet.</returns>
    public static int GetBullet(int seed) => mBulletSkill.GetValueOrDefault(seed, -1);
    public static void RemoveBullet(int seed) => mBulletSkill.Remove(seed);

    private static Dictionary<(int Skill, int Level), InitiativeSkillLevelConfig> GestSkills =>
        mGestSkillDic ??= ReadGestSkills();

    private static void ClearSkills()
    {
        mGestSkillDic = null;
        mBulletSkill.Clear();
    }

    private static Dictionary<(int, int), InitiativeSkillLevelConfig> ReadGestSkills()
    {
        Dictionary<(int, int), InitiativeSkillLevelConfig> skills = [];
        foreach (KxConfig row in ConfigHelper.GetConfigs(ResourceDefine.InitiativeSkillLvlCfg))
        {
            if (row is InitiativeSkillLevelConfig level && !skills.TryAdd((level.exprId, level.level), level))
                LogHelper.Warning("gest_skill.txt  have same id & lvl key = " +
                    $"{level.exprId}_{level.level}, it's error ! please check it !!");
        }
        return skills;
    }
}
