namespace Kestrun.Server;

/// <summary>
/// How far defeated beasts bring a hero on: each by its own level, and who guards a place by a whole one of his. Every one of his
/// takes more than the last.
/// </summary>
internal static class Levels
{
    /// <summary>With how much the second level begins, the third one, and so on.</summary>
    private static readonly int[] mBounds = Tables.Parameters.GetInts("levels");

    /// <summary>With how much a level begins.</summary>
    public static int BoundOf(int level) => level == 1 ? 0 : mBounds[level - 2];

    /// <summary>How much a level takes altogether; nothing for the last one.</summary>
    public static int LengthOf(int level) => level > mBounds.Length ? 0 : BoundOf(level + 1) - BoundOf(level);

    public static int At(int experience) => 1 + mBounds.Count(bound => experience >= bound);
}
