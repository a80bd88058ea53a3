/*
 * Lets a valley's world run and checks how its beasts fight, graze, recover, die and come back,
 * and how heroes heal and rise again. A test brings heroes in with Enter, deals blows through
 * Strike, Use or a direct TakeDamage, and lets time pass with Pass, Until or World.Step. It then
 * looks at the server's own entities, at the messages a Listener has heard, or at both. Messages
 * pile up in a Listener, so checks that use Last, Single or TakeLast depend on what has happened
 * before them, and the order of steps within a test matters.
 */
using System.Numerics;
using Kestrun.Config;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>The beasts of the valley, as a player's client hears of them.</summary>
public sealed class BeastTests : ValleyTest
{
    private const int LUNGE = 101;

    [Fact]
    public void Whoever_comes_sees_who_is_there_with_the_strength_that_they_have_where_one_plays_alone()
    {
        Listener wren = Enter("Wren");
        // The valley has several entities, so the ram is picked by 21, the same configId by which
        // another test finds its spawn row.
        SpObject ram = wren.All("EntityAdd").First(told => told["objId"]!.AsLong() == 21);
        Assert.Equal((2, "Mossram", 2), (ram["etype"]!.AsInt(), ram["name"]!.AsString(), ram["level"]!.AsInt()));
        // The extra field holds a message of its own, which has to be opened by its name before
        // its attributes can be read.
        SpObject strength = Listener.Open("MonsterExtraInfo", ram["extra"]!)["extraAttr"]!;
        Assert.Equal((360, 360, 3), (strength["hp"]!.AsInt(), strength["hpMax"]!.AsInt(), strength["speed"]!.AsInt()));
        Assert.Contains(wren.All("EntityAdd"), told => told["etype"]!.AsInt() == Data.EntityType.Npc);
    }

    [Fact]
    public void A_ram_that_is_struck_strikes_back_and_falls_and_leaves_something_and_comes_again()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Vector3 home = ram.Position;
        Listener wren = Enter("Wren", place: home + new Vector3(0, 0, 1.5f));
        // Counted once Wren is in, so it includes both her and the living ram; the count further
        // down relies on that.
        int before = World.StartPlace.Entities.Count();
        Strike(wren, ram);
        Pass(0.5);
        Assert.True(ram.Life < ram.MaxLife);
        Assert.Equal(ram.Life, wren.All("EntityHp").Last()["hp"]!.AsInt());

        // Wren does nothing here, so her loss of life shows that the ram answers the blow by
        // itself.
        Until(() => wren.Hero!.Life < wren.Hero.MaxLife);
        Assert.Contains(wren.All("EntitySkillNew"), told => told["eid"]!.AsLong() == ram.Id);
        Pass(0.2);
        Assert.Single(wren.All("EntityDamage"), told => told["eid"]!.AsLong() == ram.Id && told["exprId"] is not null);
        while (!ram.IsDead)
        {
            Strike(wren, ram);
            Pass(1);
        }

        Assert.Contains(wren.All("EntityDie"), told => told["eid"]!.AsLong() == ram.Id);
        // The drop is the newest entity only until the ram's successor appears, so this has to be
        // read before the waits below.
        SpObject drop = wren.All("EntityAdd").Last();
        Assert.Equal((Data.EntityType.Drop, "Traveller's Hat"), (drop["etype"]!.AsInt(), drop["name"]!.AsString()));
        Until(() => wren.All("EntityDel").Any(told => told["eid"]!.AsLong() == ram.Id));
        // The dead ram is gone (-1), while its drop still lies there (+1) and a successor has come
        // (+1), which makes before + 1.
        Until(() => World.StartPlace.Entities.Count() == before + 1);

        // The next one walks in from elsewhere.
        Monster next = World.StartPlace.Entities.OfType<Monster>().MaxBy(beast => beast.Id)!;
        Assert.True(next.DistanceTo(wren.Hero!.Position) > 8, $"it came {next.DistanceTo(wren.Hero.Position)} m away");
        // Clients don't see it go before they have made it.
        Pass(MonsterRespawn.WAIT_TIME / 2);
        // Half of the waiting time has passed, and the newcomer must still stand where it
        // appeared, without a path.
        Assert.Null(next.PathEnd);
        Until(() => next.DistanceTo(home) < 4);
        // Some kinds have a motion for that, which whoever comes later doesn't see.
        Assert.Equal((true, false), (IsAppearing(wren), IsAppearing(Enter("Ash", place: home))));

        // Single also requires that the player has been told of the newcomer exactly once. Wren
        // was there when it came, whereas Ash enters only while the tuple above is evaluated,
        // after its walk.
        bool IsAppearing(Listener player) => Listener.Open("MonsterExtraInfo",
            player.All("EntityAdd").Single(told => told["eid"]!.AsLong() == next.Id)["extra"]!)["isAppearing"]!.AsBoolean();
    }

    /// <summary>Whose blow is the last one doesn't matter, but who has only watched or has left gets nothing.</summary>
    [Fact]
    public void All_who_have_struck_a_ram_since_it_was_calm_win_and_find_something_of_their_own()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        // The names' order is that of the expected experience below. Odd gets no variable because
        // he only watches.
        Listener[] all = [.. new[] { "Wren", "Anna", "Mira", "Dov", "Odd" }.Select(name => Enter(name, place: ram.Position))];
        (Listener wren, Listener anna, Listener mira, Listener dov) = (all[0], all[1], all[2], all[3]);
        // Dov's blow must not count: he goes 60 m away, and the ram becomes calm and whole again
        // before the others strike.
        ram.TakeDamage(dov.Hero!, 1);
        dov.Hero!.Position = ram.Position + new Vector3(0, 0, 60);
        Until(() => ram.Life == ram.MaxLife && ram.IsAtPeace);
        foreach (Listener hunter in (Listener[])[mira, wren, anna])
            ram.TakeDamage(hunter.Hero!, 1);
        // Mira has struck in the same fight as Wren and Anna, but leaves the place before the ram
        // dies, so she gets nothing.
        SetOut(mira, HOLLOW);
        // The three blows before took only 1 each, so damage of the full MaxLife surely kills.
        // Anna deals it, yet Wren wins just as much: for a ram of level 2 the experience is 2, 2,
        // 0, 0, 0.
        ram.TakeDamage(anna.Hero!, ram.MaxLife);
        Assert.Equal([ram.Level, ram.Level, 0, 0, 0], all.Select(player => player.Hero!.Role.Experience));
        DroppedItem[] left = [.. World.StartPlace.Entities.OfType<DroppedItem>()];
        Assert.Equal(2, left.Length);
        // There are two items, and each winner may take exactly one of them.
        Assert.All([wren, anna], player => Assert.Single(left, drop => drop.CanBeTakenBy(player.Hero!)));
    }

    /// <summary>As long as clients show it in the air or on the ground.</summary>
    [Fact]
    public void One_that_a_blow_lifts_neither_walks_nor_strikes_for_a_while()
    {
        const int GALE = 104;
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        Use(wren, GALE, 1);
        Use(wren, GALE, 2, ram.Id);
        Until(() => ram.Life < ram.MaxLife);
        // Wren moves out of reach so that the ram has a reason to walk. If she stayed beside it,
        // standing still would prove nothing.
        wren.Hero!.Position = World.StartPlace.Ground.FindNearest(ram.Position + new Vector3(0, 0, 6));
        Vector3 place = ram.Position;
        Pass(2.4);
        // Exact equality is meant: the ram may not move at all during these 2.4 seconds, but has
        // to set out soon afterwards.
        Assert.Equal(place, ram.Position);
        Until(() => ram.Position != place, 2);
    }

    [Fact]
    public void One_without_skills_lives_and_never_strikes()
    {
        MonsterDistributeConfig home = Tables.GetSpawns<MonsterDistributeConfig>(VALLEY, "monster").First(row => row.configId == 21);
        MonsterConfig row = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, home.configId)!;
        // The row belongs to the shared table, so its skills are taken away only while the hare is
        // constructed and put back right after it. Restoring them before the constructor runs
        // would give the hare skills, and leaving them out would change beasts made later.
        int[]? skills = row.skillIds;
        row.skillIds = null;
        var hare = new Monster(World, home);
        row.skillIds = skills;
        World.StartPlace.Add(hare);
        Listener wren = Enter("Wren", place: hare.Position + new Vector3(0, 0, 1.5f));
        Strike(wren, hare);
        Pass(0.5);
        Assert.True(hare.Life < hare.MaxLife);
        // It gets over that, as others do.
        Until(() => hare.Life == hare.MaxLife);
        // Checked only after the hare has recovered, so that it covers the whole time in which a
        // beast with skills would have struck back.
        Assert.DoesNotContain(wren.All("EntitySkillNew"), told => told["eid"]!.AsLong() == hare.Id);
    }

    [Fact]
    public void A_ram_that_is_struck_on_its_way_home_strikes_back_however_far_that_still_is()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        // Puts the ram 24 m from its place without a fight, so that it has a long way home when
        // Wren strikes it.
        ram.Position = World.StartPlace.Ground.FindNearest(ram.Position + new Vector3(0, 0, 24));
        Listener wren = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.5f));
        Strike(wren, ram);
        Until(() => wren.Hero!.Life < wren.Hero.MaxLife);
    }

    [Fact]
    public void Who_leaves_a_ram_alone_lets_it_run_home_and_recover()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Vector3 home = ram.Position;
        Listener wren = Enter("Wren", place: home + new Vector3(0, 0, 1.5f));
        Strike(wren, ram);
        Until(() => ram.Life < ram.MaxLife);
        wren.Hero!.Position = home + new Vector3(0, 0, 60);
        // The ram has to have followed her first; otherwise the wait for its return below would be
        // over at once.
        Until(() => ram.DistanceTo(home) > 10);
        int left = ram.Life;
        Until(() => ram.DistanceTo(home) < 1);
        Pass(5);
        // Its life is the same as far out, so it has recovered neither on the way nor in the 5
        // seconds after it came back. Only then may it become whole.
        Assert.Equal(left, ram.Life);
        Until(() => ram.Life == ram.MaxLife && ram.DistanceTo(home) < 4);
    }

    [Fact]
    public void A_hero_gets_his_life_back_while_nobody_fights_with_him()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren");
        Hero hero = wren.Hero!;
        hero.TakeDamage(ram, hero.MaxLife / 2);
        int left = hero.Life;
        for (int i = 0; i < 3; i++)
        {
            Pass(4);
            // The hero is the one who strikes here. A blow every 4 seconds keeps the fight going
            // for 12 seconds, in which he must not gain life; he may lose some, hence the <=
            // below.
            ram.TakeDamage(hero, 1);
        }
        Assert.True(hero.Life <= left);
        // At 60 m the ram can no longer keep him in the fight, so his life may return.
        hero.Position = World.StartPlace.Ground.FindNearest(ram.Position + new Vector3(0, 0, 60));
        Until(() => hero.Life == hero.MaxLife);
        Assert.Equal(hero.Life, wren.All("EntityHp").Last(told => told["eid"]!.AsLong() == hero.Id)["hp"]!.AsInt());
    }

    [Fact]
    public void A_grazing_ram_walks_round_whoever_stands_in_its_way()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Hero hero = Enter("Wren", place: ram.Position + new Vector3(0, 0, 1.6f)).Hero!;
        Vector3 last = ram.Position;
        float walked = 0, nearest = float.MaxValue;
        // That is 300 seconds, taken in single steps so that no position between two checks is
        // missed.
        for (int i = 0; i < 300 / World.STEP_TIME; i++)
        {
            World.Step();
            walked += ram.DistanceTo(last);
            last = ram.Position;
            nearest = Math.Min(nearest, ram.DistanceTo(hero.Position));
        }
        // Without this, a ram that never moved would pass, since it begins 1.6 m from the hero.
        Assert.True(walked > 30, $"it went only {walked} m");
        Assert.True(nearest > 1, $"it came as near as {nearest} m");
    }

    /// <summary>It goes on afterwards.</summary>
    [Fact]
    public void Nor_does_it_walk_through_who_steps_into_its_way()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Hero hero = Enter("Wren").Hero!;
        for (int ways = 0; ways < 12; ways++)
        {
            // Keeps the hero away while the ram finishes its old way and chooses a new one, so
            // that the new path isn't planned around him.
            hero.Position = ram.Position + new Vector3(0, 0, 20);
            Until(() => ram.PathEnd is null);
            Until(() => ram.PathEnd is { } aim && ram.DistanceTo(aim) > 3.9f, 900);
            Vector3 start = ram.Position, aim = ram.PathEnd!.Value;
            hero.Position = Vector3.Lerp(start, aim, 1.8f / ram.DistanceTo(aim));
            float nearest = float.MaxValue;
            Until(() =>
            {
                // The condition also measures: it notes the distance whenever it is evaluated,
                // until the path ends.
                nearest = Math.Min(nearest, ram.DistanceTo(hero.Position));
                return ram.PathEnd is null;
            });
            Assert.True(nearest > 1, $"way {ways}: it came as near as {nearest} m");
            Assert.True(ram.DistanceTo(aim) < 0.5f, $"way {ways}: it stopped {ram.DistanceTo(aim)} m before its end");
        }
    }

    /// <summary>Then it doesn't go the rest of a step that would lead it into him.</summary>
    [Fact]
    public void It_stops_at_once_before_who_steps_close_to_it()
    {
        const float BEFORE = 0.9f;
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Hero hero = Enter("Wren").Hero!;
        List<float> nearest = [];
        // Counts only tries that were measured. One in which the nearest ground is less than 0.8 m
        // from the ram is dropped and repeated, as the hero would begin too close.
        while (nearest.Count < 300)
        {
            hero.Position = ram.Position + new Vector3(0, 0, 20);
            Until(() => ram.PathEnd is null);
            Vector3 start = ram.Position;
            // The ram has to be walking already, so that its Forward points along its way and it
            // is caught in motion.
            Until(() => ram.PathEnd is not null && ram.DistanceTo(start) > 0.3f);
            hero.Position = World.StartPlace.Ground.FindNearest(ram.Position + BEFORE * ram.Forward);
            // The ground may end there.
            if (ram.DistanceTo(hero.Position) < BEFORE - 0.1f)
                continue;
            float near = BEFORE;
            Until(() =>
            {
                near = Math.Min(near, ram.DistanceTo(hero.Position));
                return ram.PathEnd is null;
            });
            nearest.Add(near);
        }
        // The hero appears about 0.9 m ahead, so the ram may come roughly 0.3 m closer before it
        // has to stand.
        Assert.True(nearest.Min() > 0.6f, $"{nearest.Count(near => near <= 0.6f)} times it came too near, once {nearest.Min()} m");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void It_comes_out_of_who_steps_into_it_at_once(bool isUpset)
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Hero hero = Enter("Wren", place: ram.Position + new Vector3(0, 0, 60)).Hero!;
        if (isUpset)
            ram.TakeDamage(hero, 1);
        // An upset ram is awaited only until it is at peace, not until it is whole. The last check
        // confirms that it is still hurt then, so the two cases really differ.
        Until(() => ram.IsAtPeace && ram.PathEnd is null);
        // Both are at the very same point now, so there is no direction between them that would
        // tell the ram where to go.
        hero.Position = ram.Position;
        Until(() => ram.DistanceTo(hero.Position) > 1, 1);
        Assert.Equal(!isUpset, ram.Life == ram.MaxLife);
    }

    /// <summary>A moment after it has stopped they hear so once more, which may be just when it goes on.</summary>
    [Fact]
    public void Nobody_hears_that_a_beast_rests_which_has_just_set_out()
    {
        Listener wren = Enter("Wren");
        World.AddBots(8);
        for (float passed = 0; passed < 60; passed += World.STEP_TIME)
        {
            // Leaves only the messages of the coming step, so that they can be compared with the
            // paths the beasts have right after it.
            wren.Heard.Clear();
            World.Step();
            Assert.DoesNotContain(wren.All("EntityMove"), told => IsRest(told) &&
                World.StartPlace.Find(told["eid"]!.AsLong()) is Monster { PathEnd: not null });
        }

        // A move whose current position equals its target tells clients that the entity stands
        // still.
        static bool IsRest(SpObject told) => ProtoHelper.ToVector3(told, "curx", "cury", "curz") ==
            ProtoHelper.ToVector3(told, "tarx", "tary", "tarz");
    }

    /// <summary>All are beside one another in the end, and none keeps stepping aside.</summary>
    [Fact]
    public void Bodies_keep_apart_where_they_stop()
    {
        for (int i = 0; i < 30; i++)
            World.StartPlace.Add(BotHero.Create(World, i));
        Monster ram = Find<Monster>();
        Enter("Wren", place: ram.Position);
        int met = 0, standing = 0;
        Pass(5);
        for (int second = 0; second < 120; second++)
        {
            Pass(1);
            // Only those who stand are compared, since walkers may pass close by. The condition on
            // IsDead applies to monsters, not to heroes.
            WorldEntity[] all =
                [.. World.StartPlace.Entities.Where(being => being is Hero or Monster { IsDead: false } && being.PathEnd is null)];
            standing += all.Length;
            // Two who stand in each other count as two, once from either side.
            met += all.Count(being => all.Any(other => other != being && other.DistanceTo(being.Position) < 0.7f));
        }
        // Less than 2% may overlap. With 4000 counted as standing, 79 pass and 80 fail.
        Assert.True(met < standing / 50, $"{met} of {standing} stood in others");
    }

    [Fact]
    public void Who_is_defeated_walks_as_a_shade_until_he_gets_up_at_the_shrine()
    {
        Listener wren = Enter("Wren");
        Monster ram = Find<Monster>();
        Hero hero = wren.Hero!;
        // Getting up is refused to the living, and again below right after the defeat; it works
        // only once he is a shade.
        Assert.NotEqual(0, Try(wren, "getUp")["retcode"]!.AsInt());
        hero.TakeDamage(ram, hero.MaxLife);
        Assert.Contains(wren.All("EntityDie"), told => told["eid"]!.AsLong() == hero.Id);
        Assert.False(hero.CanBeHit);
        Assert.NotEqual(0, Try(wren, "getUp")["retcode"]!.AsInt());
        Pass(3);
        Assert.Equal(1, wren.All("EntityInfoChanged").Last()["extraAttr"]!["isSoul"]!.AsInt());
        Assert.False(hero.CanBeHit);
        Ask(wren, "getUp");
        Assert.Equal((hero.MaxLife, World.StartPlace.ShrinePosition), (hero.Life, hero.Position));
        // The client has to hear of the new position before the revival, and both must be the last
        // things it hears.
        Assert.Equal(["TransmitPosition", "EntityRevive"], wren.Heard.TakeLast(2).Select(told => told.Kind));
    }

    /// <summary>The client tells of the skill's beginning, and then whom it met.</summary>
    private void Strike(Listener player, Fighter target)
    {
        // The two calls are the two stages of one skill, and only the second names the target.
        // Callers let time pass before they look at the damage.
        Use(player, LUNGE, 1);
        Use(player, LUNGE, 2, target.Id);
    }
}
