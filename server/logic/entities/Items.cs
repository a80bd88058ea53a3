using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// What happens to items that a hero gets: clothes and weapons are put on at once, and all other items restore some
/// health. An item that can be worn has the same ID in the tables "goods_type" and "magical_list".
/// </summary>
internal static class Items
{
    /// <summary>The part of its full health that a hero recovers when it gets an item that it can't wear.</summary>
    private static readonly float mRestoredHealth = Tables.Parameters.GetFloat("goodsRefresh");

    /// <summary>
    /// Returns whether the hero can wear an item that it has never worn, and that isn't reserved for it yet.
    /// </summary>
    public static bool IsNewFor(Hero hero, int item)
    {
        bool wasWorn = hero.Role.Had.Contains(item) || hero.Role.Worn.Contains(item);
        return CanWear(hero, item) && !wasWorn && !IsReserved(hero, item);
    }

    /// <summary>
    /// Reserves an item for the hero, if the item is new for the hero. The hero then gets the item even if it doesn't
    /// pick it up.
    /// </summary>
    /// <returns>True if the item is reserved for the hero, now or since an earlier call.</returns>
    public static bool TryReserve(Hero hero, int item)
    {
        if (IsNewFor(hero, item))
            hero.Role.Won = [.. hero.Role.Won, item];
        return IsReserved(hero, item);
    }

    /// <summary>Lets the hero wear its reserved items while its client is loading the next place.</summary>
    public static void PutOnReservedItems(Hero hero)
    {
        foreach (int item in hero.Role.Won.Where(IsKnown))
            hero.Wear(item);
    }

    /// <summary>
    /// Hands over the reserved items when the hero has arrived, and informs the player about each of them. The hero
    /// puts the items on once more, so that clients receive its new looks. Its own client asks for them only after the
    /// login. Items that the current content lacks stay reserved, because a later version can bring them back.
    /// </summary>
    public static void HandOverReservedItems(Hero hero)
    {
        foreach (int item in hero.Role.Won.Where(IsKnown))
        {
            hero.Wear(item);
            hero.SendToPlayer(hero.World.Schema.CreatePushEvent(ScriptEvent.Got, record =>
            {
                record.Insert("itemId", item);
                record.Insert("isLate", true);
            }));
        }
        // Items that the current content doesn't contain stay reserved.
        hero.Role.Won = [.. hero.Role.Won.Where(item => !IsKnown(item))];
    }

    /// <summary>Gives the hero an item. The hero wears the item, or recovers some health if it can't wear it.</summary>
    public static void Give(Hero hero, int item)
    {
        // The hero gets the item now, so the item needn't be reserved any more.
        hero.Role.Won = [.. hero.Role.Won.Where(other => other != item)];
        int oldHealth = hero.Health;
        if (CanWear(hero, item))
            hero.Wear(item);
        else
            hero.RestoreHealth(mRestoredHealth);
        hero.SendToPlayer(hero.World.Schema.CreatePushEvent(ScriptEvent.Got, record =>
        {
            record.Insert("itemId", item);
            record.Insert("life", hero.Health - oldHealth);
        }));
    }

    /// <summary>
    /// Returns the worn items together with a new one. The new item replaces the worn item of the same kind.
    /// </summary>
    public static int[] PutOn(int[] worn, int item) => [.. worn.Where(other => GetSlot(other) != GetSlot(item)), item];

    /// <summary>
    /// Returns the worn items without those that a later one of the same kind replaces. A hero can have two of a kind if
    /// one of them was missing in the content when the hero put on the other.
    /// </summary>
    public static int[] KeepLastOfEachKind(int[] worn)
    {
        int[] remaining = [];
        foreach (int item in worn)
            remaining = IsKnown(item) ? PutOn(remaining, item) : [.. remaining, item];
        return remaining;
    }

    /// <summary>
    /// Returns which kind of clothes or weapon an item is, as one of <see cref="MagicType"/>; null if it can't be worn.
    /// </summary>
    public static int? GetSlot(int item) => FindRow(item)?.showType;

    /// <summary>Returns whether the current content has an item that can be worn.</summary>
    private static bool IsKnown(int item) => FindRow(item) is not null;

    private static bool IsReserved(Hero hero, int item) => hero.Role.Won.Contains(item);

    private static bool CanWear(Hero hero, int item) =>
        FindRow(item) is { } row && (row.profession == 0 || row.profession == hero.Role.Prof);

    private static MagicalConfig? FindRow(int item) => Tables.Find<MagicalConfig>(ResourceDefine.MagicCfg, item);
}
