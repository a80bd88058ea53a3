using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// Windlings are thieves: of all that beasts leave behind for a player, the nearest one takes every third thing. Who strikes
/// it down has it back.
/// </summary>
internal static class Theft
{
    private static readonly int mThief = Tables.Parameters.GetInt("thief", 0);
    private static readonly int mEvery = Tables.Parameters.GetInt("thiefTakes", 0);

    /// <param name="thing">The row of "goods_type".</param>
    /// <returns>False when it lies where it fell.</returns>
    public static bool Try(Beast victim, int thing, Hero owner)
    {
        if (victim.Number == mThief || ++owner.Finds % mEvery != 0 || victim.Place!.Beings.OfType<Beast>()
            .Where(beast => beast.Number == mThief && !beast.IsDead)
            .MinBy(beast => beast.DistanceTo(victim.Position)) is not { } thief)
            return false;
        thief.Loot.Add(thing);
        owner.Hear(owner.World.Schema.Push(ScriptEvent.Stolen, record =>
        {
            record.Insert("eid", thief.Id);
            record.Insert("itemId", thing);
            record.Insert("pos", ProtoHelper.Vector3ToSpObj(victim.Position + new Vector3(0, 0.5f, 0)));
        }));
        return true;
    }
}
