namespace Kestrun.Server;

/// <summary>
/// The last few players with whom a player has ridden, fought or exchanged private messages. When many people are
/// playing, the player is informed only about the heroes of these friends.
/// </summary>
internal sealed class RecentFriends
{
    private const int MAX_FRIENDS = 5;

    /// <summary>
    /// The IDs of the friends' heroes, the latest friend last. A hero that leaves and comes back is a new object with
    /// the same ID.
    /// </summary>
    private readonly List<long> mHeroIds = [];

    public static void MakeFriends(Hero hero, Hero other)
    {
        hero.RecentFriends.Add(other);
        other.RecentFriends.Add(hero);
    }

    public bool Contains(Hero other) => mHeroIds.Contains(other.Id);

    private void Add(Hero other)
    {
        mHeroIds.Remove(other.Id);
        mHeroIds.Add(other.Id);
        if (mHeroIds.Count > MAX_FRIENDS)
            mHeroIds.RemoveAt(0);
    }
}
