namespace Kestrun.Config;

/// <summary>
/// Corrections of a monster's properties that depend on the level of the world, the hero or the team.
/// </summary>
public sealed class MonsterFixListConfig : KxListConfig<MonsterFixConfig>
{
    private const int LEVELS_PER_TYPE = 100000;

    /// <summary>The corrections. The key is type × 100000 + level.</summary>
    public readonly Dictionary<int, MonsterFixConfig> fixDic = [];

    /// <summary>Returns the correction for a level, or null if there is none.</summary>
    /// <param name="fixType">
    /// The type of the correction. It decides which level counts: 1 for the world's, 2 for the hero's, otherwise the
    /// team's.
    /// </param>
    public MonsterFixConfig? GetFixData(int fixType, int worlLvl, int heroLvl, int teamLvl)
    {
        int level = fixType switch
        {
            1 => worlLvl,
            2 => heroLvl,
            _ => teamLvl,
        };
        return fixDic.GetValueOrDefault(fixType * LEVELS_PER_TYPE + level);
    }

    protected override void AddRow(MonsterFixConfig row)
    {
        int[]? range = row.levelRange;
        if (range is not [>= 0, < LEVELS_PER_TYPE])
            throw new InvalidDataException($"the levelRange of type {row.typeId} isn't [first level, last level]");

        for (int level = range[0]; level <= range[1]; level++)
        {
            if (!fixDic.TryAdd(row.typeId * LEVELS_PER_TYPE + level, row))
                LogHelper.Warning($"monster_fix: type {row.typeId} has level {level} twice; the first one counts");
        }
    }
}

public sealed class MonsterFixConfig : KxConfig
{
    public int typeId;

    /// <summary>The first and the last level, both inclusive.</summary>
    public int[]? levelRange;

    public int fixOne;
    public int fixTwo;
    public int fixThree;
    public int fixFour;
    public int fixFive;
}
