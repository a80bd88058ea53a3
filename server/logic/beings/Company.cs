namespace Kestrun.Server;

/// <summary>
/// Who matters to a player: the last few with whom he has ridden, fought or spoken by name. Of their comings and goings he hears,
/// and of nobody else's in a crowd.
/// </summary>
internal sealed class Company
{
    private const int MOST = 5;

    /// <summary>By their ids, the latest one last: some come back meanwhile.</summary>
    private readonly List<long> mLast = [];

    public static void Meet(Hero hero, Hero other)
    {
        hero.Company.Remember(other);
        other.Company.Remember(hero);
    }

    public bool Has(Hero other) => mLast.Contains(other.Id);

    private void Remember(Hero other)
    {
        mLast.Remove(other.Id);
        mLast.Add(other.Id);
        if (mLast.Count > MOST)
            mLast.RemoveAt(0);
    }
}
