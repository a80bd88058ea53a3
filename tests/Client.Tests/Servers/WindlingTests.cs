using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>What flies in the valley: windlings, who throw people and steal, and the players' kestrels.</summary>
public sealed class WindlingTests : ValleyTest
{
    private const int WINDLING = 22;
    private const int HAT = 1, KITE = 14;
    private const int LUNGE = 101;

    [Fact]
    public void A_windling_takes_the_third_thing_which_flies_back_to_whoever_strikes_it_down()
    {
        Listener wren = Enter("Wren");
        Hero hero = wren.Hero!;
        foreach (Monster ram in World.StartPlace.Entities.OfType<Monster>().Where(beast => beast.MonsterId != WINDLING).Take(3).ToArray())
            ram.TakeDamage(hero, ram.MaxLife);
        Assert.Equal(2, World.StartPlace.Entities.OfType<DroppedItem>().Count());
        SpObject told = Assert.Single(wren.All("Stolen"));
        Monster thief = Find<Monster>(beast => beast.Id == told["eid"]!.AsLong());
        Assert.Equal((WINDLING, told["itemId"]!.AsInt()), (thief.MonsterId, Assert.Single(thief.StolenItems).Item));

        thief.TakeDamage(hero, thief.MaxLife);
        Assert.Equal(hero.Id, Assert.Single(wren.All("WonBack"))["eid"]!.AsLong());
        Assert.Empty(wren.All("Got"));
        Until(() => wren.All("Got").Any(got => got["itemId"]!.AsInt() == thief.StolenItems[0].Item), 3);

        // The first chase is worth it: he keeps that, and shows it to all. The next thief takes something else.
        Assert.Contains(KITE, hero.Role.Worn);
        hero.DroppedItemCount = 14;
        Monster last = Find<Monster>(beast => beast.MonsterId != WINDLING && !beast.IsDead);
        last.TakeDamage(hero, last.MaxLife);
        Assert.Equal([true, false], wren.All("Stolen").Select(theft => theft["itemId"]!.AsInt() == KITE));
    }

    [Fact]
    public void Who_falls_with_the_thief_finds_there_what_it_had()
    {
        Hero hero = Enter("Wren").Hero!;
        Monster thief = Find<Monster>(beast => beast.MonsterId == WINDLING);
        thief.StolenItems.Add((HAT, hero.Id));
        thief.TakeDamage(hero, thief.MaxLife);
        hero.TakeDamage(thief, hero.MaxLife);
        bool IsItsLoot(DroppedItem drop) => drop.ItemId == HAT && drop.CanBeTakenBy(hero) && drop.DistanceTo(thief.Position) < 2;
        Until(() => World.StartPlace.Entities.OfType<DroppedItem>().Any(IsItsLoot), 3);
    }

    /// <summary>Both hear of it. Who has left the valley has given it up.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void What_a_thief_had_goes_back_to_whom_it_was_taken_from_if_he_is_still_there(bool isThere)
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Monster thief = Find<Monster>(beast => beast.MonsterId == WINDLING);
        thief.StolenItems.Add((HAT, wren.Hero!.Id));
        if (!isThere)
            SetOut(wren, HOLLOW);
        thief.TakeDamage(anna.Hero!, thief.MaxLife);
        Listener receiver = isThere ? wren : anna;
        Assert.Equal((receiver.Hero!.Id, isThere ? "Wren" : ""), Tell(anna));
        if (isThere)
            Assert.Equal((receiver.Hero.Id, "Anna"), Tell(wren));
        Until(() => receiver.Hero.Role.Worn.Contains(HAT), 3);
        Assert.Single(new[] { wren, anna }.SelectMany(player => player.All("Got")));

        static (long, string) Tell(Listener player)
        {
            SpObject told = player.All("WonBack").Single();
            return (told["eid"]!.AsLong(), told["friend"]!.AsString()!);
        }
    }

    /// <summary>Who wants to help has to know which of them it is. It isn't his business in the hollow.</summary>
    [Fact]
    public void Friends_hear_which_thief_has_robbed_somebody_and_when_it_is_beaten()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna"), mira = Enter("Mira");
        SetOut(mira, HOLLOW);
        Hero hero = wren.Hero!;
        hero.DroppedItemCount = 2;
        Monster ram = Find<Monster>(beast => beast.MonsterId != WINDLING);
        ram.TakeDamage(hero, ram.MaxLife);
        long thief = Assert.Single(wren.All("Stolen"))["eid"]!.AsLong();
        Listener late = Enter("Ilka");
        Assert.Equal([(thief, "Wren", true)], Hear(anna));
        Assert.Equal(Hear(anna), Hear(late));
        Assert.Empty(Hear(wren).Concat(Hear(mira)));

        Monster beaten = Find<Monster>(beast => beast.Id == thief);
        beaten.TakeDamage(hero, beaten.MaxLife);
        Assert.Equal((thief, "Wren", false), Hear(anna).Last());

        static IEnumerable<(long, string?, bool)> Hear(Listener player) => player.All("Robbed")
            .Select(told => (told["eid"]!.AsLong(), told["name"]!.AsString(), told["itemId"]!.AsInt() > 0));
    }

    [Fact]
    public void Who_comes_back_to_the_valley_hears_which_thief_still_has_his_things()
    {
        Listener wren = Enter("Wren");
        Monster thief = Find<Monster>(beast => beast.MonsterId == WINDLING);
        thief.StolenItems.Add((HAT, wren.Hero!.Id));
        foreach (int place in (int[])[HOLLOW, VALLEY])
        {
            SetOut(wren, place);
            Ask(wren, "enterComplete");
        }
        SpObject told = Assert.Single(wren.All("Stolen"));
        Assert.Equal((thief.Id, HAT, null), (told["eid"]!.AsLong(), told["itemId"]!.AsInt(), told["pos"]));
    }

    [Fact]
    public void A_windling_throws_whoever_strikes_it_and_circles_him()
    {
        Monster windling = Find<Monster>(beast => beast.MonsterId == WINDLING);
        Listener wren = Enter("Wren", place: windling.Position + new Vector3(-3, 0, 0));
        Hero hero = wren.Hero!;
        hero.TurnTo(windling.Position);
        Vector3 start = hero.Position;
        windling.TakeDamage(hero, 1);
        Until(() => wren.All("EntityFly").Any());
        Assert.InRange(hero.DistanceTo(start), 1, 3.1f);
        Vector3 before = windling.Position;
        Until(() => windling.DistanceTo(before) > 2, 4);
        // Its circles don't lead it out of the fight.
        Until(() => wren.All("EntityFly").Count() > 1, 15);
        Assert.False(windling.IsAtPeace);
    }

    [Fact]
    public void A_gust_meets_who_stands_in_its_way_and_not_who_has_left_that()
    {
        Monster windling = Find<Monster>(beast => beast.MonsterId == WINDLING);
        Listener wren = Enter("Wren", place: windling.Position + new Vector3(-3, 0, 0)), anna = Enter("Anna");
        windling.TakeDamage(wren.Hero!, 1);
        Until(() => wren.All("EntitySkillNew").Any(told => told["eid"]!.AsLong() == windling.Id));
        Vector3 ahead = windling.Forward;
        wren.Hero!.Position += 1.6f * new Vector3(ahead.Z, 0, -ahead.X);
        anna.Hero!.Position = windling.Position + 5 * ahead;
        Until(() => anna.All("EntityFly").Any(), 2);
        Assert.Equal(wren.Hero.MaxLife, wren.Hero.Life);
    }

    /// <summary>As it happens to whoever has little life: a blow costs him nothing.</summary>
    [Fact]
    public void Who_dodges_what_a_windling_sends_is_not_thrown()
    {
        Monster windling = Find<Monster>(beast => beast.MonsterId == WINDLING);
        Listener wren = Enter("Wren");
        var gust = new Skill(302, windling.ModelId);
        for (bool hasDodged = false; !hasDodged; )
        {
            wren.Hero!.RestoreLife(1);
            // The last one may have thrown her out of its sight.
            wren.Hero.Position = windling.Position;
            wren.Heard.Clear();
            Attacks.HitTargets(windling, gust, 1, gust.Bullets[0].bulletId, [wren.Hero]);
            SpObject blow = wren.All("EntityDamage").Single(told => told["exprId"] is not null);
            hasDodged = ProtoHelper.ToRecords(blow["list"]).Single()["isDodge"]!.AsBoolean();
            Pass(2);
            Assert.Equal(hasDodged, !wren.All("EntityFly").Any());
        }
    }

    [Fact]
    public void A_kestrel_dives_at_its_masters_foe_and_he_answers_for_it()
    {
        Monster ram = Find<Monster>();
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f)), anna = Enter("Anna");
        Kestrel kestrel = wren.Hero!.Kestrel!;
        Assert.Contains(anna.All("EntityAdd"), told => told["eid"]!.AsLong() == kestrel.Id);
        Use(wren, LUNGE, 1);
        Use(wren, LUNGE, 2, ram.Id);
        Until(() => anna.All("EntityDamage").Any(told => told["eid"]!.AsLong() == kestrel.Id), 5);
        Until(() => anna.All("EntityDamage").Any(told => told["eid"]!.AsLong() == ram.Id), 10);
        Assert.False(kestrel.IsDead);

        SetOut(wren, HOLLOW);
        Assert.Null(kestrel.Place);
    }
}
