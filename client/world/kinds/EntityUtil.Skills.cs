using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Stores the levels of skills. Also stores the bullets of the hero's skills until the server answers the request.
/// </content>
public static partial class EntityUtil
{
    /// <summary>The highest level that is copied from a skill to the skill that replaces it.</summary>
    private const int MAX_COPIED_LEVEL = 10;

    private static Dictionary<(int Skill, int Level), InitiativeSkillLevelConfig>? mGestSkillDic;

    /// <summary>The IDs of bullets whose skill the server hasn't confirmed yet. The key is the seed of the request.</summary>
    private static readonly Dictionary<int, int> mBulletSkill = [];

    /// <summary>
    /// Returns the data of a skill's level, or null if there is none. All skills of a chain have the levels of the first
    /// one.
    /// </summary>
    public static InitiativeSkillLevelConfig? GetGestSkill(int exprId, int level)
    {
        var skill = ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, exprId);
        return skill is null ? null : GestSkills.GetValueOrDefault((skill.head, level));
    }

    /// <summary>Copies the level data of a skill to the skill that replaces it, unless that skill has its own.</summary>
    public static void AddGestSkill(int replacedId, int replacingId)
    {
        // The new skill needs no copies if it has rows of its own, or was copied before.
        if (GestSkills.ContainsKey((replacingId, 1)))
            return;
        for (int level = 1; level <= MAX_COPIED_LEVEL; level++)
        {
            if (GestSkills.TryGetValue((replacedId, level), out InitiativeSkillLevelConfig? row))
                GestSkills[(replacingId, level)] = row;
        }
    }

    /// <summary>
    /// Stores the bullet of a request. If there are several with the same seed, only the first one is stored.
    /// </summary>
    public static void AddBullet(int seed, int bulletId) => mBulletSkill.TryAdd(seed, bulletId);

    /// <summary>Returns the bullet of a request.</summary>
    /// <returns>The ID of the bullet, or -1 if there is none for this seed.</returns>
    public static int GetBullet(int seed) => mBulletSkill.GetValueOrDefault(seed, -1);
    public static void RemoveBullet(int seed) => mBulletSkill.Remove(seed);

    private static Dictionary<(int Skill, int Level), InitiativeSkillLevelConfig> GestSkills =>
        mGestSkillDic ??= ReadGestSkills();

    private static void ClearSkillCaches()
    {
        mGestSkillDic = null;
        mBulletSkill.Clear();
    }

    private static Dictionary<(int, int), InitiativeSkillLevelConfig> ReadGestSkills()
    {
        Dictionary<(int, int), InitiativeSkillLevelConfig> skills = [];
        foreach (KxConfig row in ConfigHelper.GetConfigs(ResourceDefine.InitiativeSkillLvlCfg))
        {
            if (row is not InitiativeSkillLevelConfig level)
                continue;
            bool isNew = skills.TryAdd((level.exprId, level.level), level);
            if (!isNew)
                LogHelper.Warning("gest_skill.txt  have same id & lvl key = " +
                    $"{level.exprId}_{level.level}, it's error ! please check it !!");
        }
        return skills;
    }
}
