using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// Thieves are monsters that steal items which other monsters drop for a player. The parameters decide which items are
/// stolen, for example the third one and then every twelfth after it. The nearest thief without loot takes the item.
/// When the thief is defeated, the item flies back to its owner.
/// </summary>
internal static class Theft
{
    /// <summary>
    /// The first item that is stolen from a player: 3 stands for the third one that monsters drop for the player. 0 if
    /// nothing is ever stolen.
    /// </summary>
    private static readonly int mFirstTheft = Tables.Parameters.GetInt("thiefTakes", 0);
    /// <summary>The number of items from one theft to the next; 0 if there is only one theft.</summary>
    private static readonly int mPeriod = Tables.Parameters.GetInt("thiefPeriod", 0);
    /// <summary>
    /// The item that is stolen as long as it is new for the hero, as a row of "goods_type". 0 if the dropped item
    /// itself is always stolen.
    /// </summary>
    private static readonly int mPreferredItem = Tables.Parameters.GetInt("thiefPrefers", 0);
    /// <summary>Seconds that a stolen item needs to fly back to its owner.</summary>
    private static readonly float mReturnTime = Tables.Parameters.GetFloat("thingReturns");

    /// <summary>
    /// Lets a thief take an item that a defeated monster drops for a player, if it is time for a theft. Also counts the
    /// item, which decides when the next theft takes place.
    /// </summary>
    /// <param name="item">The item, as a row of "goods_type".</param>
    /// <param name="droppedBy">The monster that drops the item because it is defeated.</param>
    /// <param name="owner">The hero who would get the item without the theft.</param>
    /// <returns>False if the item isn't stolen.</returns>
    public static bool TryLetThiefTake(int item, Monster droppedBy, Hero owner)
    {
        // What a defeated thief drops is never stolen.
        if (droppedBy.IsThief)
            return false;
        owner.DroppedItemCount++;
        if (!IsTimeForTheft(owner.DroppedItemCount))
            return false;
        // The thief is another monster: the nearest one that hasn't stolen anything yet.
        Monster? thief = droppedBy.Place!.Entities.OfType<Monster>()
            .Where(monster => monster is { IsThief: true, IsDead: false, StolenItems.Count: 0 })
            .MinBy(monster => monster.GetHorizontalDistance(droppedBy.Position));
        if (thief is null)
            return false;

        // As long as the hero hasn't had the preferred item, the thief has that one in place of the dropped item. So players
        // get it by defeating a thief.
        if (mPreferredItem > 0 && Items.IsNewFor(owner, mPreferredItem) && !DroppedItem.IsStolen(owner.Place!, mPreferredItem, owner))
            item = mPreferredItem;
        thief.StolenItems.Add((item, owner.Id));
        SendItemFlight(ScriptEvent.Stolen, item, from: droppedBy, to: thief, owner, _ => { });
        owner.World.SendToFriends(owner, ScriptEvent.Robbed, DescribeTheft(thief, item, owner), owner.Place);
        return true;
    }

    /// <summary>
    /// Informs a player who enters a place about the monsters that have stolen items from their hero or their friends'
    /// heroes.
    /// </summary>
    public static void SendThefts(Hero player)
    {
        World world = player.World;
        foreach (Monster thief in player.Place!.Entities.OfType<Monster>().Where(monster => !monster.IsDead))
        {
            foreach (var (item, ownerId) in thief.StolenItems)
            {
                if (ownerId == player.Id)
                {
                    player.SendToPlayer(world.Schema.CreatePushEvent(ScriptEvent.Stolen, record =>
                    {
                        record.Insert("eid", thief.Id);
                        record.Insert("itemId", item);
                    }));
                }
                else if (player.Place.Find(ownerId) is Hero owner && world.IsFriend(owner, player))
                    player.SendToPlayer(world.Schema.CreatePushEvent(ScriptEvent.Robbed, DescribeTheft(thief, item, owner)));
            }
        }
    }

    /// <summary>
    /// Returns a stolen item to its owner, or to the winner if the owner has left the place. If the receiver can't take
    /// the item at the end of its flight, the item is put on the ground where the thief was defeated.
    /// </summary>
    /// <param name="winner">The hero that has defeated the thief; null if no player has, or if the hero has left.</param>
    public static void ReturnItem(Monster thief, int item, long owner, Hero? winner)
    {
        Place place = thief.Place!;
        Hero? receiver = place.Find(owner) as Hero ?? winner;
        if (receiver is null)
        {
            DroppedItem.PutOnGround(place, thief.Position, item, owner: null);
            return;
        }

        // The receiver sees how the item flies back. If a friend has defeated the thief, the friend sees it too, and each
        // of the two events contains the name of the other hero.
        Hero? friend = winner == receiver ? null : winner;
        SendReturn(receiver, friend?.Name ?? "");
        if (friend is not null)
            SendReturn(friend, receiver.Name);
        // The item 0 means that the thief no longer has anything.
        receiver.World.SendToFriends(receiver, ScriptEvent.Robbed, DescribeTheft(thief, item: 0, receiver), place);

        Items.TryReserve(receiver, item);
        receiver.World.Schedule.RunAfter(mReturnTime, () =>
        {
            // A hero that has left gets its reserved items in the next place.
            if (receiver.Place != place)
                return;
            if (receiver.CanBeHit)
                Items.Give(receiver, item);
            else
                DroppedItem.PutOnGround(place, thief.Position, item, receiver);
        });

        void SendReturn(Hero player, string otherName) =>
            SendItemFlight(ScriptEvent.WonBack, item, from: thief, to: receiver, player, record =>
            {
                record.Insert("thief", thief.Id);
                record.Insert("friend", otherName);
            });
    }

    /// <summary>Returns whether an item is stolen, by its number among the items that were dropped for the player.</summary>
    private static bool IsTimeForTheft(int number)
    {
        int numberInPeriod = mPeriod > 0 ? number % mPeriod : number;
        return mFirstTheft > 0 && numberInPeriod == mFirstTheft;
    }

    /// <summary>
    /// Returns a function that fills the event about a theft. The event goes to the owner's friends, who can help to
    /// catch the thief.
    /// </summary>
    /// <param name="item">The stolen item; 0 if the thief no longer has it.</param>
    private static Action<SpObject> DescribeTheft(Monster thief, int item, Hero owner) => record =>
    {
        record.Insert("eid", thief.Id);
        record.Insert("itemId", item);
        record.Insert("name", owner.Name);
    };

    /// <summary>Tells a player about an item that flies from one entity to another.</summary>
    /// <param name="fill">Adds the fields that only this kind of event has.</param>
    private static void SendItemFlight(ScriptEvent kind, int item, WorldEntity from, WorldEntity to, Hero player, Action<SpObject> fill) =>
        player.SendToPlayer(player.World.Schema.CreatePushEvent(kind, record =>
        {
            record.Insert("eid", to.Id);
            record.Insert("itemId", item);
            record.Insert("pos", ProtoHelper.Vector3ToSpObj(from.Position + new Vector3(0, 0.5f, 0)));
            fill(record);
        }));
}
