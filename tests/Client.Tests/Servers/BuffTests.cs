using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>What buffs do in the server's valley.</summary>
public sealed class BuffTests : ValleyTest
{
    private const int TAILWIND = 101;
    private const int WEIGHT = 102;
    private const int COAT = 103;
    private const int MIST = 104;
    private const int HANDS = 105;
    private const int FALLING_STONE = 111;
    private const int STUNNED = 201;
    private const int FROZEN = 202;
    private const int ANGRY = 301;

    private const int PONY = 4;
    private const int LUNGE = 101;
    private const int TURN = 102;
    private const int CHARGE = 311;
    private const int BUTT = 301;

    [Theory]
    [InlineData(STUNNED, 1.5)]
    [InlineData(FROZEN, 2.5)]
    public void Who_is_stunned_or_frozen_can_do_nothing_for_a_while_and_all_see_it(int buff, double lasts)
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        ram.Buffs.Add(buff, wren.Hero!);
        wren.Hero!.Buffs.Add(buff, ram);
        Assert.Equal([ram.Id, wren.Hero.Id], wren.All("BuffAdd").Select(told => told["eid"]!.AsLong()));
        Assert.Equal((buff, (int)(lasts * 1000)),
            (wren.All("BuffAdd").Last()["info"]!["id"]!.AsInt(), wren.All("BuffAdd").Last()["info"]!["duration"]!.AsInt()));
        Assert.NotEqual(0, Use(wren, LUNGE, 1));

        Pass(lasts / 2);
        Listener ash = Enter("Ash", place: ram.Position);
        SpObject seen = ProtoHelper.ToRecords(ash.All("EntityAdd").First(told => told["eid"]!.AsLong() == ram.Id)["buffs"]).Single();
        Assert.Equal((buff, (int)(lasts * 500)), (seen["id"]!.AsInt(), seen["totalTick"]!.AsInt()), Roughly);

        Vector3 place = ram.Position;
        ram.TakeDamage(wren.Hero, 1);
        Pass(lasts / 2 - 0.2);
        Assert.Equal(place, ram.Position);
        Pass(0.3);
        Assert.Equal(2, wren.All("BuffRemove").Count());
        Assert.Equal(0, Use(wren, LUNGE, 1));
    }

    /// <summary>As where one plays alone.</summary>
    [Fact]
    public void What_a_buff_costs_grows_with_who_gave_it_as_blows_do()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 8));
        float beginners = Wound();
        wren.Hero!.AddExperience(100);
        Assert.True(wren.Hero.DamageFactor > 1.1f);
        Assert.Equal(beginners * wren.Hero.DamageFactor, Wound(), 1f);

        float Wound()
        {
            int before = ram.Life;
            ram.Buffs.Add(FALLING_STONE, wren.Hero!);
            Pass(0.5);
            return before - ram.Life;
        }
    }

    [Fact]
    public void A_ram_below_half_its_life_is_angry_and_fast_until_it_has_run_home()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Vector3 home = ram.Position;
        Listener wren = Enter("Wren", place: home + new Vector3(0, 0, 8));
        ram.TakeDamage(wren.Hero!, ram.MaxLife / 3);
        Pass(0.5);
        Assert.False(ram.Buffs.Has(ANGRY));
        ram.TakeDamage(wren.Hero!, ram.MaxLife / 3);
        Pass(0.5);
        Assert.True(ram.Buffs.Has(ANGRY));
        Vector3 start = ram.Position;
        Pass(0.5);
        Assert.Equal(5 * 0.5, ram.DistanceTo(start), 0.3);

        wren.Hero!.Position = home + new Vector3(0, 0, 60);
        Until(() => ram.DistanceTo(home) > 10);
        Assert.True(ram.Buffs.Has(ANGRY));
        Until(() => !ram.Buffs.Has(ANGRY));
        Assert.Equal(0, ram.DistanceTo(home), 1f);
    }

    [Fact]
    public void A_banner_stone_blesses_who_touches_it_each_time_in_another_way()
    {
        BannerStone stone = Find<BannerStone>();
        Listener wren = Enter("Wren", place: stone.Position + new Vector3(0, 0, 12));
        Hero hero = wren.Hero!;
        Assert.NotEqual(0, Touch());
        Assert.Empty(wren.All("BuffAdd"));

        hero.Position = stone.Position + new Vector3(0, 0, 1.5f);
        for (int i = 0; i < 20; i++)
            Assert.Equal(0, Touch());
        int[] blessings = [.. wren.All("BuffAdd").Select(told => told["info"]!["id"]!.AsInt())];
        // Nobody has to touch it again and again for the one that he has heard of.
        Assert.Equal([101, 102, 103, 104, 105], blessings[..5].Order());
        Assert.DoesNotContain(blessings.Zip(blessings.Skip(1)), pair => pair.First == pair.Second);
        Assert.Equal(19, wren.All("BuffRemove").Count());

        hero.TakeDamage(Find<Monster>(), hero.MaxLife);
        Assert.NotEqual(0, Touch());

        int Touch() => Try(wren, "touch", ("eid", stone.Id))["retcode"]!.AsInt();
    }

    [Fact]
    public void A_kite_lifts_only_who_takes_hold_of_its_line()
    {
        Kite kite = Find<Kite>();
        Listener ash = Enter("Ash", place: kite.Position), wren = Enter("Wren", place: kite.Position + new Vector3(-12, 0, 0));
        Hero hero = wren.Hero!;
        Vector3 start = hero.Position;
        Assert.NotEqual(0, Jump());
        Assert.Equal(start, hero.Position);

        hero.Position = kite.Position + new Vector3(-1.5f, 0, 0);
        Assert.Equal(0, Jump());
        Assert.InRange(hero.Position.Y - kite.Position.Y, 2.5f, 5);
        SpObject told = ash.All("EntityInfoChanged").Single(change => change["eid"]!.AsLong() == hero.Id);
        Assert.Equal(kite.FlightId, told["extraAttr"]!["jumpId"]!.AsInt());

        int Jump() => Try(wren, "jump", ("jumpId", kite.FlightId))["retcode"]!.AsInt();
    }

    [Fact]
    public void A_blessing_changes_what_the_hero_can_do()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        Hero hero = wren.Hero!;
        hero.Buffs.Add(TAILWIND, hero);
        Pass(0.1);
        Assert.Equal(7.5f, hero.Speed);

        // He hits harder, and all see how much.
        hero.Buffs.Add(WEIGHT, hero);
        Assert.Equal(0, Use(wren, LUNGE, 1));
        Use(wren, LUNGE, 2, ram.Id);
        Pass(0.5);
        int wound = (int)MathF.Floor(15 + ram.MaxLife * 0.02f);
        Assert.Contains(
            wren.All("EntityDamage"),
            told => ProtoHelper.ToRecords(told["list"]).Any(blow => blow["revenge"]?.AsInt() == -wound));

        Pass(1);
        hero.Buffs.Add(HANDS, hero);
        Assert.Equal(0, Use(wren, TURN, 1));
        Pass(2);
        Assert.NotEqual(0, Use(wren, TURN, 1));
        Pass(1.2);
        Assert.Equal(0, Use(wren, TURN, 1));

        // A ram charges, and does nothing else.
        Pass(1);
        hero.Wear(PONY);
        Ask(wren, "ride", ("isRiding", true));
        hero.Buffs.Add(COAT, hero);
        Assert.Equal(1, hero.Riding.SpeedFactor);
        Assert.NotEqual(0, Try(wren, "ride", ("isRiding", true))["retcode"]!.AsInt());
        Assert.NotEqual(0, Use(wren, LUNGE, 1));
        Assert.Equal(0, Use(wren, CHARGE, 1));
    }

    [Fact]
    public void Beasts_lose_sight_of_who_hides_until_he_strikes_or_is_struck()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        Hero hero = wren.Hero!;
        ram.TakeDamage(hero, 1);
        Assert.False(ram.IsAtPeace);
        hero.Buffs.Add(MIST, hero);
        Pass(0.2);
        Assert.True(ram.IsAtPeace);
        Use(wren, LUNGE, 1);
        Assert.False(hero.Data.IsHideState());

        hero.Buffs.Add(MIST, hero);
        Attacks.HitTargets(ram, new Skill(BUTT, ram.ModelId), 2, 0, [hero]);
        Pass(World.STEP_TIME);
        Assert.False(hero.Data.IsHideState());
    }

    [Fact]
    public void Who_goes_elsewhere_leaves_his_buffs_behind_as_his_client_does()
    {
        Listener wren = Enter("Wren");
        wren.Hero!.Buffs.Add(COAT, wren.Hero);
        SetOut(wren, HOLLOW);
        Ask(wren, "enterComplete");
        Assert.Equal(0, Use(wren, LUNGE, 1));
    }

    /// <summary>Steps of the world are a tenth of a second.</summary>
    private static bool Roughly((int Id, int Time) one, (int Id, int Time) other) =>
        one.Id == other.Id && Math.Abs(one.Time - other.Time) <= 100;
}
