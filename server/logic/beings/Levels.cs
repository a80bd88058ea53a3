namespace Kestrun.Server;

/// <summary>How far defeated beasts bring a hero on: each by its own level. Every one of his takes more of that than the last.</summary>
internal static class Levels
{
    /// <summary>With how much the second level begins, the third one, and so on.</summary>
    private static readonly int[] mBounds = Tables.Parameters.GetInts("levels");

    /// <summary>With how much a level begins.</summary>
    public static int BoundOf(int level) => level == 1 ? 0 : mBounds[level - 2];

    public static int At(int experience) => 1 + mBounds.Count(bound => experience >= bound);
}
