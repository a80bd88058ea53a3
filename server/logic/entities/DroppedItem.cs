using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// An item on the ground that a hero can pick up. An item that is reserved for its owner stays until the owner leaves
/// the place. Any other item disappears after a while.
/// </summary>
internal sealed class DroppedItem : Pickup
{
    private static readonly float mLifetime = Tables.Parameters.GetFloat("dropLasts");
    /// <summary>Players are warned this many seconds before the item disappears.</summary>
    private static readonly float mBlinkTime = Tables.Parameters.GetFloat("dropBlinks");

    private readonly DropConfig mRow;
    private readonly Vector3 mStartPosition;
    /// <summary>The ID of the only hero that may take the item; 0 if every hero may take it.</summary>
    private readonly long mOwnerId;
    /// <summary>
    /// True if the item is reserved for its owner, and therefore stays until the owner leaves the place.
    /// </summary>
    private bool mWaitsForOwner;

    private DroppedItem(World world, DropConfig row, Vector3 from, long owner) : base(world)
    {
        mRow = row;
        mStartPosition = from;
        mOwnerId = owner;
        float angle = world.Random.NextSingle() * MathF.Tau;
        Position = from + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle));
    }

    public override int ItemId => mRow.configId;
    public override string Name => mRow.name ?? "";

    protected override int Kind => Data.EntityType.Drop;
    protected override long ConfigId => mRow.configId;

    /// <summary>
    /// Drops an item of a defeated monster for each player who has helped to defeat it. If no player has helped, the
    /// monster drops one item for everybody.
    /// </summary>
    public static void DropItems(Monster monster, MonsterConfig row, Hero[] winners)
    {
        Place place = monster.Place!;
        // Without winners, this loop runs once, with null.
        foreach (Hero? winner in winners.DefaultIfEmpty(null))
        {
            if (ChooseItem(row, place, winner) is not { } itemId)
                continue;
            bool isStolen = winner is not null && Theft.TryLetThiefTake(itemId, droppedBy: monster, owner: winner);
            if (!isStolen)
                PutOnGround(place, monster.Position, itemId, winner);
        }
    }

    /// <summary>
    /// Returns the item that a monster drops for a player: the first one in the monster's row that is new for the
    /// player's hero, or otherwise the last one. Returns null if the monster never drops anything.
    /// </summary>
    public static int? ChooseItem(MonsterConfig row, Place place, Hero? player)
    {
        if (row.drops is not [.., var last])
            return null;
        if (player is null)
            return last;
        return row.drops.FirstOrDefault(item => Items.IsNewFor(player, item) && !IsStolen(place, item, player), last);
    }

    /// <summary>Returns whether a thief in the place has stolen this item from the hero.</summary>
    public static bool IsStolen(Place place, int item, Hero hero) =>
        place.Entities.OfType<Monster>().Any(thief => thief.StolenItems.Contains((item, hero.Id)));

    /// <summary>Puts an item on the ground near a position.</summary>
    /// <param name="owner">The only hero that may take the item; null if every hero may take it.</param>
    public static void PutOnGround(Place place, Vector3 from, int itemId, Hero? owner)
    {
        var item = new DroppedItem(place.World, Tables.Find<DropConfig>(ResourceDefine.GoodsCfg, itemId)!, from, owner?.Id ?? 0);
        place.Add(item);
        item.mWaitsForOwner = owner is not null && Items.TryReserve(owner, itemId);
        // A reserved item stays until its owner leaves the place. The owner then gets it in the next place.
        if (item.mWaitsForOwner)
            return;

        // Any other item disappears after its lifetime. Shortly before, it begins to blink on the clients.
        place.World.Schedule.RunAfter(mLifetime - mBlinkTime, () =>
            place.SendToViewers(item, ScriptEvent.Passes, record => record.Insert("eid", item.Id)));
        place.World.Schedule.RunAfter(mLifetime, item.Disappear);
    }

    /// <summary>
    /// Returns whether the item has to disappear when a hero leaves the place, because it belongs to that hero.
    /// </summary>
    public bool DisappearsWith(Hero hero) => mWaitsForOwner && mOwnerId == hero.Id;

    public override bool CanBeTakenBy(Hero hero) => mOwnerId == 0 || mOwnerId == hero.Id;

    /// <summary>
    /// Removes the item. If a hero is just picking the item up, the method tries again a second later.
    /// </summary>
    private void Disappear()
    {
        if (IsAvailable)
            Place?.Remove(this);
        else
            World.Schedule.RunAfter(1, Disappear);
    }

    public override void Describe(SpObject record)
    {
        base.Describe(record);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("ownerId", mOwnerId);
        extra.Insert("origPos", ProtoHelper.Vector3ToSpObj(mStartPosition));
        extra.Insert("itemId", ItemId);
        record.Insert("extra", World.Schema.EncodeAsText("LootExtraInfo", extra));
    }
}
