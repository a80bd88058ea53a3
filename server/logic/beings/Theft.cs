using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// Some beasts are thieves: of all that beasts leave behind for a player, the nearest one that has nothing yet takes the third
/// thing, and one of twelve from then on. The first time it is something that he wears from then on. It flies back to him when
/// the thief is struck down, whoever does that.
/// </summary>
internal static class Theft
{
    /// <summary>0 where nothing is ever stolen.</summary>
    private static readonly int mFirst = Tables.Parameters.GetInt("thiefTakes", 0);
    /// <summary>From one to the next; 0 for once.</summary>
    private static readonly int mPeriod = Tables.Parameters.GetInt("thiefPeriod", 0);
    /// <summary>What the first one takes, a row of "goods_type"; 0 for whatever there is.</summary>
    private static readonly int mPreferred = Tables.Parameters.GetInt("thiefPrefers", 0);
    /// <summary>Seconds until what a thief had is with its owner again.</summary>
    private static readonly float mReturn = Tables.Parameters.GetFloat("thingReturns");

    /// <param name="thing">The row of "goods_type".</param>
    /// <returns>False when it lies where it fell.</returns>
    public static bool Try(Beast victim, int thing, Hero owner)
    {
        if (victim.Steals || !IsStolen(++owner.Finds) || victim.Place!.Beings.OfType<Beast>()
            .Where(beast => beast is { Steals: true, IsDead: false, Loot.Count: 0 })
            .MinBy(beast => beast.DistanceTo(victim.Position)) is not { } thief)
            return false;
        if (mPreferred > 0 && Goods.IsNewFor(owner, mPreferred) && !Drop.IsStolen(owner.Place!, mPreferred, owner))
            thing = mPreferred;
        thief.Loot.Add((thing, owner.Id));
        TellOfFlight(ScriptEvent.Stolen, thing, victim, thief, owner, _ => { });
        owner.World.TellFriends(owner, ScriptEvent.Robbed, DescribeFor(thief, thing, owner), owner.Place);
        return true;
    }

    /// <summary>Who comes back finds his thieves again, and those of his friends.</summary>
    public static void Remind(Hero player)
    {
        World world = player.World;
        foreach (Beast thief in player.Place!.Beings.OfType<Beast>().Where(beast => !beast.IsDead))
            foreach (var (thing, loser) in thief.Loot)
            {
                if (loser == player.Id)
                    player.Hear(world.Schema.Push(ScriptEvent.Stolen, record =>
                    {
                        record.Insert("eid", thief.Id);
                        record.Insert("itemId", thing);
                    }));
                else if (player.Place.Find(loser) is Hero owner && world.IsFriend(owner, player))
                    player.Hear(world.Schema.Push(ScriptEvent.Robbed, DescribeFor(thief, thing, owner)));
            }
    }

    /// <summary>
    /// A thing flies back to whom it was taken from, or to the winner if that one has left the place. Who can't take it when it
    /// comes finds it where the thief fell.
    /// </summary>
    /// <param name="winner">Who has struck the thief down; null for nobody who is there and plays.</param>
    public static void GiveBack(Beast thief, int thing, long owner, Hero? winner)
    {
        Place place = thief.Place!;
        if ((place.Find(owner) as Hero ?? winner) is not { } receiver)
        {
            Drop.Leave(place, thief.Position, thing, null);
            return;
        }
        Hero[] both = [.. new[] { receiver, winner }.OfType<Hero>().Distinct()];
        foreach (Hero hero in both)
            TellOfFlight(ScriptEvent.WonBack, thing, thief, receiver, hero, record =>
            {
                record.Insert("thief", thief.Id);
                record.Insert("friend", Array.Find(both, other => other != hero)?.Name ?? "");
            });
        receiver.World.TellFriends(receiver, ScriptEvent.Robbed, DescribeFor(thief, 0, receiver), place);
        Goods.Keep(receiver, thing);
        receiver.World.Schedule.After(mReturn, () =>
        {
            // What he keeps goes with him.
            if (receiver.Place != place)
                return;
            if (receiver.IsTarget)
                Goods.Give(receiver, thing);
            else
                Drop.Leave(place, thief.Position, thing, receiver);
        });
    }

    private static bool IsStolen(int find) => mFirst > 0 && (mPeriod > 0 ? find % mPeriod : find) == mFirst;

    /// <summary>What friends of an owner need to know, who may help him.</summary>
    /// <param name="thing">0 when the thief has it no more.</param>
    private static Action<SpObject> DescribeFor(Beast thief, int thing, Hero owner) => record =>
    {
        record.Insert("eid", thief.Id);
        record.Insert("itemId", thing);
        record.Insert("name", owner.Name);
    };

    /// <param name="fill">Fills in what only this kind has.</param>
    private static void TellOfFlight(ScriptEvent what, int thing, Being from, Being to, Hero player, Action<SpObject> fill) =>
        player.Hear(player.World.Schema.Push(what, record =>
        {
            record.Insert("eid", to.Id);
            record.Insert("itemId", thing);
            record.Insert("pos", ProtoHelper.Vector3ToSpObj(from.Position + new Vector3(0, 0.5f, 0)));
            fill(record);
        }));
}
