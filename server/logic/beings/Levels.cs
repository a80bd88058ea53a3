using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// How far defeated beasts bring a hero on: each by its own level, and who guards a place by a whole one of his. Every one of his
/// takes more than the last.
/// </summary>
internal static class Levels
{
    /// <summary>With how much each level begins.</summary>
    private static readonly int[] mBounds =
    [
        .. Enumerable.InfiniteSequence(1, 1).Select(level => Tables.Find<PlayerLvConfig>(ResourceDefine.PlayerLvCfg, level))
            .TakeWhile(row => row is not null).Select(row => row!.experience),
    ];

    public static int BoundOf(int level) => mBounds[level - 1];

    /// <summary>How much a level takes altogether; nothing for the last one.</summary>
    public static int LengthOf(int level) => level == mBounds.Length ? 0 : BoundOf(level + 1) - BoundOf(level);

    public static int At(int experience) => 1 + mBounds.Skip(1).Count(bound => experience >= bound);
}
