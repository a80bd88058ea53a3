using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// The levels of heroes, which depend on their experience. A defeated monster gives a hero as much experience as the
/// monster's level. The defeated guardian of a place gives as much as the hero needs from the start of its current level
/// to the next one. Each level needs more experience than the one before.
/// </summary>
internal static class Levels
{
    /// <summary>The experience at which each level begins.</summary>
    private static readonly int[] mStartExperience = ReadStartExperience();

    public static int GetStartExperience(int level) => mStartExperience[level - 1];

    /// <summary>
    /// Returns how much experience a hero needs from the start of a level to the next level; 0 for the last level.
    /// </summary>
    public static int GetExperienceToNext(int level) =>
        level == mStartExperience.Length ? 0 : GetStartExperience(level + 1) - GetStartExperience(level);

    public static int GetLevel(int experience) => 1 + mStartExperience.Skip(1).Count(start => experience >= start);

    /// <summary>Reads the rows of all levels. The last level is the one before the first missing row.</summary>
    private static int[] ReadStartExperience()
    {
        List<int> all = [];
        while (Tables.Find<PlayerLvConfig>(ResourceDefine.PlayerLvCfg, all.Count + 1) is { } row)
            all.Add(row.experience);
        return [.. all];
    }
}
