using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// Some beasts are thieves: of all that beasts leave behind for a player, the nearest one that has nothing yet takes the third
/// thing, and one of twelve from then on. It flies back to whoever strikes the thief down.
/// </summary>
internal static class Theft
{
    /// <summary>0 where nothing is ever stolen.</summary>
    private static readonly int mFirst = Tables.Parameters.GetInt("thiefTakes", 0);
    /// <summary>From one to the next; once where the tables don't say.</summary>
    private static readonly int mPeriod = Tables.Parameters.GetInt("thiefPeriod", int.MaxValue);
    /// <summary>Seconds until what a thief had is with whoever has won it back.</summary>
    private static readonly float mReturn = Tables.Parameters.GetFloat("thingReturns");

    /// <param name="thing">The row of "goods_type".</param>
    /// <returns>False when it lies where it fell.</returns>
    public static bool Try(Beast victim, int thing, Hero owner)
    {
        if (victim.Steals || mFirst == 0 || ++owner.Finds % mPeriod != mFirst || victim.Place!.Beings.OfType<Beast>()
            .Where(beast => beast is { Steals: true, IsDead: false, Loot.Count: 0 })
            .MinBy(beast => beast.DistanceTo(victim.Position)) is not { } thief)
            return false;
        thief.Loot.Add(thing);
        TellOfFlight(ScriptEvent.Stolen, thing, victim, thief, owner);
        return true;
    }

    /// <summary>Who can't take it when it comes finds it where the thief fell.</summary>
    public static void GiveBack(Beast thief, int thing, Hero winner)
    {
        Place place = thief.Place!;
        TellOfFlight(ScriptEvent.WonBack, thing, thief, winner, winner);
        winner.World.Schedule.After(mReturn, () =>
        {
            if (winner.Place == place && winner.IsTarget)
                Goods.Give(winner, thing);
            else
                Drop.Leave(place, thief.Position, thing, winner);
        });
    }

    private static void TellOfFlight(ScriptEvent what, int thing, Being from, Being to, Hero player) =>
        player.Hear(player.World.Schema.Push(what, record =>
        {
            record.Insert("eid", to.Id);
            record.Insert("itemId", thing);
            record.Insert("pos", ProtoHelper.Vector3ToSpObj(from.Position + new Vector3(0, 0.5f, 0)));
        }));
}
