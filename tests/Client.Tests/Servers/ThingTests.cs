/*
 * Checks how heroes get items from monsters and plants, and what the worn ones change. Most tests
 * set mPlace to a monster's position and let players enter there; Leave then moves the monster to
 * mPlace and drops an item for its killer. Take sends the request, but the item arrives only after
 * some time has passed in the world. Results are read from the events and replies that each
 * Listener gets, and from the hero's role, which carries the items over when a player leaves the
 * world and joins again.
 */
using System.Numerics;
using Kestrun.Config;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>What beasts leave behind and what grows: who may take it, and what he has of it.</summary>
public sealed class ThingTests : ValleyTest
{
    private const int HAT = 1;
    private const int SPEAR = 2;
    private const int HORN = 12;
    private const int SKYBELL = 13;
    private const int KITE = 14;

    /// <summary>The rows of beasts by which their things are found.</summary>
    private const int RAM = 21;
    private const int CAIRN = 23;

    /// <summary>
    /// Must be set before Leave is called, which moves the monster here. The heroes enter at the
    /// same position, so that the drop is within their reach.
    /// </summary>
    private Vector3 mPlace;

    [Fact]
    public void Each_beast_leaves_what_its_killer_can_wear_and_doesnt_yet_and_everybody_sees_him_wear_it()
    {
        Monster ram = Find<Monster>();
        mPlace = ram.Position;
        Listener wren = Enter("Wren", place: mPlace), anna = Enter("Anna", place: mPlace);
        // The order matters: the first ram leaves the hat, and the second one leaves the horn
        // because the hero has the hat by then.
        foreach ((int beast, int expected) in new[] { (RAM, HAT), (RAM, HORN), (CAIRN, SPEAR) })
        {
            DroppedItem drop = Leave(wren, ram, beast);
            Assert.Equal(expected, drop.ItemId);
            Assert.Equal(0, Take(wren, drop));
            Pass(1);
            Assert.Null(drop.Place);
            Assert.Equal(expected, wren.All("Got").Last()["itemId"]!.AsInt());
        }

        SpObject seen = anna.All("ChangeEffectList").Last();
        Assert.Equal(wren.Hero!.Id, seen["eid"]!.AsLong());
        // Three items were taken, but the horn isn't among those that are worn.
        Assert.Equal([HAT, SPEAR], ProtoHelper.ToIntArray(seen["magicalList"])!);
        Assert.Contains(anna.All("EntityInfoChanged"), told => told["extraAttr"]!["collectState"]?.AsBoolean() == true);
        Assert.Empty(anna.All("Got"));

        // He comes again as he went, for himself and for others.
        Role role = wren.Hero.Role;
        World.Leave(wren);
        World.Join(wren, role);
        SetOut(wren, VALLEY);
        // The reply must be complete between "tryScene" and "enterComplete", when the hero hasn't
        // arrived yet.
        Assert.Equal([HAT, SPEAR], ProtoHelper.ToIntArray(Ask(wren, "getPlayerInfo")["magicalList"])!);
        Ask(wren, "enterComplete");
        SpObject again = anna.All("EntityAdd").Last(told => told["name"]!.AsString() == "Wren");
        Assert.Equal([HAT, SPEAR], ProtoHelper.ToIntArray(Listener.Open("PlayerExtraInfo", again["extra"]!)["magicalList"])!);
    }

    /// <summary>From when he is its match.</summary>
    [Fact]
    public void Each_victory_over_a_guardian_brings_a_level_and_something_better_to_wear_until_the_last_one()
    {
        const int MATCH = 3, LAST = 10;
        Hero hero = Enter("Wren").Hero!;
        MonsterConfig cairn = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, CAIRN)!;
        hero.Wear(HAT);
        // The hero starts one point into level 3. Each round adds what the level needs, so seven
        // rounds, for levels 3 to 9, lead to level 10.
        hero.AddExperience(Levels.GetStartExperience(MATCH) + 1);
        for (int level = MATCH; level < LAST; level++)
        {
            // The old sum must be read before the item is worn. If no item is chosen, Value throws
            // and the test fails. The sum lets an item improve either attack or life.
            int thing = DroppedItem.ChooseItem(cairn, hero.Place!, hero)!.Value, before = hero.Gear.Attack + hero.Gear.Life;
            hero.Wear(thing);
            Assert.True(hero.Gear.Attack + hero.Gear.Life > before, $"{thing} is worth nothing on level {level}.");
            hero.AddExperience(Levels.GetExperienceToNext(level));
            Assert.Equal(level + 1, hero.Level);
        }
        Assert.Equal(0, Levels.GetExperienceToNext(LAST));
    }

    [Fact]
    public void What_he_wears_makes_him_stronger_at_once_and_when_he_comes_again()
    {
        Monster ram = Find<Monster>();
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 30));
        Hero hero = wren.Hero!;
        int life = hero.MaxLife;
        float strength = hero.DamageFactor;
        foreach (int item in new[] { HAT, SPEAR, KITE })
            hero.Wear(item);
        Assert.Equal(life + Row(HAT).moreLife, hero.MaxLife);
        // The bonus is relative to the hero's base attack: with a base of 100, 20 more attack
        // would multiply the factor by 1.2.
        Assert.Equal(strength * (1 + Row(SPEAR).moreAttack / (float)hero.Data.coreProp.GetIntProp("atk", false)), hero.DamageFactor, 0.05f);
        // Needed besides the line above, whose tolerance would accept an unchanged factor if the
        // bonus were tiny.
        Assert.True(hero.DamageFactor > strength);
        Assert.Equal(hero.MaxLife, wren.All("PropsSync").Last()["extraAttr"]!["hpMax"]!.AsInt());

        // In peace his life comes back faster, too.
        hero.TakeDamage(ram, 500);
        int left = hero.Life;
        // Waits half a second longer than the calm that recovery requires, so that exactly one
        // recovery is counted below.
        Pass(Tables.Parameters.GetFloat("heroCalm") + 0.5);
        // The kite's value is a percentage: 50 would turn a recovered share of 0.1 into 0.15.
        float part = Tables.Parameters.GetFloat("heroRecovers") * (1 + Row(KITE).moreRecovery / 100f);
        Assert.Equal((int)(hero.MaxLife * part), hero.Life - left);

        // Elsewhere he begins with all of it, and his client knows that.
        foreach (int place in (int[])[HOLLOW, VALLEY])
        {
            SpObject told = SetOut(wren, place)["extraAttr"]!;
            Ask(wren, "enterComplete");
            Assert.Equal((hero.MaxLife, hero.MaxLife, hero.MaxLife), (hero.Life, told["hp"]!.AsInt(), told["hpMax"]!.AsInt()));
        }

        World.Leave(wren);
        World.Join(wren, hero.Role);
        SetOut(wren, VALLEY);
        // The variable life dates from before the items, so this fails if joining again loses the
        // hat's bonus or adds it twice.
        Assert.Equal((life + Row(HAT).moreLife, hero.DamageFactor), (wren.Hero!.MaxLife, wren.Hero.DamageFactor));

        static MagicalConfig Row(int item) => Tables.Find<MagicalConfig>(ResourceDefine.MagicCfg, item)!;
    }

    [Fact]
    public void What_an_update_has_taken_out_of_the_game_nobody_wears_any_more()
    {
        // An ID without a row in the table of items.
        const int GONE = 999;
        Listener wren = Enter("Wren");
        (wren.Hero!.Role.Worn, wren.Hero.Role.Won) = ([GONE, HAT], [GONE, SPEAR]);
        SetOut(wren, VALLEY);
        Assert.Equal([HAT, SPEAR], ProtoHelper.ToIntArray(Ask(wren, "getPlayerInfo")["magicalList"])!);
        Ask(wren, "enterComplete");
        // The spear was won but not yet handed over, so it arrives now. The unknown item is
        // dropped without an event.
        Assert.Equal(SPEAR, Assert.Single(wren.All("Got"))["itemId"]!.AsInt());
    }

    [Fact]
    public void Beasts_leave_nothing_twice_that_one_only_has_to_fetch_or_has_had()
    {
        Monster ram = Find<Monster>();
        mPlace = ram.Position;
        Listener wren = Enter("Wren", place: mPlace);
        // The second call finds the hat still lying there and must choose the next item, the
        // spear.
        Leave(wren, ram, CAIRN);
        Leave(wren, ram, CAIRN);
        Assert.Equal([HAT, SPEAR], World.StartPlace.Entities.OfType<DroppedItem>().Select(drop => drop.ItemId).Order());

        wren.Hero!.Wear(HAT);
        // Shows that an item the hero once had isn't new, even if it's no longer worn.
        wren.Hero.Role.Worn = [];
        Assert.False(Items.IsNewFor(wren.Hero, HAT));

        // A friend's thief may have had another one. His own doesn't lie there for good when he leaves.
        Items.Give(wren.Hero, HAT);
        World.Leave(wren);
        Assert.Empty(World.StartPlace.Entities.OfType<DroppedItem>());
    }

    /// <summary>He goes elsewhere, or out of the game, also by a lost connection.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void What_he_can_wear_waits_for_him_and_comes_after_him_and_all_else_blinks_before_it_goes(bool isOnTheWay)
    {
        const double LONG = 300;
        Monster ram = Find<Monster>();
        mPlace = ram.Position;
        Listener wren = Enter("Wren", place: mPlace), anna = Enter("Anna", place: mPlace);
        DroppedItem hat = Leave(wren, ram);
        // Put down directly, because the choice of a drop would prefer something to wear.
        DroppedItem.PutOnGround(World.StartPlace, mPlace, HORN, wren.Hero);
        DroppedItem horn = Find<DroppedItem>(drop => drop.ItemId == HORN);
        // The event "Passes" announces the end while the horn still lies there; it must then
        // vanish within 15 seconds.
        Until(() => wren.All("Passes").Any(told => told["eid"]!.AsLong() == horn.Id), 60);
        Assert.NotNull(horn.Place);
        Until(() => horn.Place is null, 15);
        Pass(LONG);
        Assert.Equal(World.StartPlace, hat.Place);
        // The only warning was the horn's, so the hat hasn't begun to blink in all that time.
        Assert.Single(wren.All("Passes"));

        Role role = wren.Hero!.Role;
        // If false, the player first leaves the world and joins again with the same role. Both
        // ways must end alike.
        if (!isOnTheWay)
        {
            World.Leave(wren);
            World.Join(wren, role);
        }
        SetOut(wren, HOLLOW);
        Assert.Null(hat.Place);
        Assert.Equal([HAT], ProtoHelper.ToIntArray(Ask(wren, "getPlayerInfo")["magicalList"])!);
        // The item already counts as worn, but its event waits until the hero has arrived.
        Assert.Empty(wren.All("Got"));
        Ask(wren, "enterComplete");
        SpObject got = Assert.Single(wren.All("Got"));
        Assert.Equal((HAT, true), (got["itemId"]!.AsInt(), got["isLate"]!.AsBoolean()));
        SetOut(wren, VALLEY);
        Ask(wren, "enterComplete");
        // Still the one event from before: a further change of place doesn't hand the hat over
        // again.
        Assert.Single(wren.All("Got"));
        Assert.Empty(anna.All("Got"));
    }

    [Fact]
    public void A_flower_refreshes_who_picks_it_and_grows_again()
    {
        Plant flower = Find<Plant>();
        Listener wren = Enter("Wren", place: flower.Position);
        Hero hero = wren.Hero!;
        // The hero must be hurt, or the flower would have nothing to restore.
        hero.TakeDamage(Find<Monster>(), hero.MaxLife / 2);
        int before = hero.Life;
        Assert.Equal(0, Take(wren, flower));
        Pass(1);
        Assert.Equal(SKYBELL, wren.All("Got").Single()["itemId"]!.AsInt());
        Assert.True(hero.Life > before);
        Assert.Null(flower.Place);
        // The same object comes back to the place, so it can be taken again below.
        Until(() => flower.Place == World.StartPlace);
        Assert.Equal(0, Take(wren, flower));
    }

    /// <summary>
    /// Each name must match a case of the switch below. Otherwise nothing is changed, the request
    /// succeeds and the test fails.
    /// </summary>
    public static TheoryData<string, int> Refusals => new()
    {
        { "too far away", 311 }, { "taken already", 310 }, { "somebody else's", 312 }, { "nothing that can be taken", 310 },
        { "unheard of", 310 }, { "while he lies there", 306 }, { "while he is nowhere", 306 },
    };

    [Theory]
    [MemberData(nameof(Refusals))]
    public void Nobody_takes_what_is(string what, int code)
    {
        Monster ram = Find<Monster>();
        mPlace = ram.Position;
        Listener wren = Enter("Wren", place: mPlace), anna = Enter("Anna", place: mPlace);
        DroppedItem drop = Leave(wren, ram);
        Listener taker = wren;
        long id = drop.Id;
        switch (what)
        {
            case "too far away": wren.Hero!.Position += new Vector3(0, 0, 6); break;
            case "taken already": Assert.Equal(0, Take(wren, drop)); break;
            // Anna stands at the same position, so only the ownership can be the reason for the
            // refusal.
            case "somebody else's": taker = anna; break;
            case "nothing that can be taken": id = anna.Hero!.Id; break;
            case "unheard of": id = long.MinValue; break;
            case "while he lies there": wren.Hero!.TakeDamage(ram, int.MaxValue); break;
            // Without "enterComplete", the hero has left the valley and hasn't arrived in the
            // hollow.
            case "while he is nowhere": SetOut(wren, HOLLOW); break;
        }
        // Counted after the switch and compared after only 0.2 seconds, because in the case "taken
        // already" the first, valid take is still under way and would deliver its item later.
        int before = taker.All("Got").Count();
        Assert.Equal(code, Try(taker, "take", ("eid", id))["retcode"]!.AsInt());
        Pass(0.2);
        Assert.Equal(before, taker.All("Got").Count());
    }

    [Fact]
    public void Who_falls_while_he_bends_down_leaves_it_there()
    {
        Monster ram = Find<Monster>();
        mPlace = ram.Position;
        Listener wren = Enter("Wren", place: mPlace);
        DroppedItem drop = Leave(wren, ram);
        Take(wren, drop);
        // The hero falls after the request was accepted but before the item is received.
        wren.Hero!.TakeDamage(ram, wren.Hero.MaxLife);
        Pass(1);
        Assert.Equal(World.StartPlace, drop.Place);
        // Taking reserves the drop, as the case "taken already" shows, so the reservation must be
        // lifted again.
        Assert.True(drop.IsAvailable);
        // A request without its field "eid" throws instead of returning a code.
        Assert.Throws<InvalidDataException>(() => Try(wren, "take"));
    }

    /// <summary>A beast falls beside its killer.</summary>
    private DroppedItem Leave(Listener killer, Monster ram, int row = RAM)
    {
        ram.Position = mPlace;
        // No thief comes for it.
        killer.Hero!.DroppedItemCount = 0;
        // The row decides what is dropped, and the ram only where, so one monster can serve for
        // each kind.
        DroppedItem.DropItems(ram, Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, row)!, [killer.Hero]);
        // Returns the first drop in the valley, which is the new one only if no other lies there.
        return Find<DroppedItem>();
    }

    /// <summary>
    /// Returns the reply's code. Zero means that the taking has begun, not that the hero has the
    /// item.
    /// </summary>
    private int Take(Listener player, Pickup thing) => Try(player, "take", ("eid", thing.Id))["retcode"]!.AsInt();
}
