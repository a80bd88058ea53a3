using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests where heroes arrive, what is saved about them, and what others see of them.</summary>
public sealed class HeroTests : ServerWorldTest
{
    private const int NO_GESTURE = 0;
    /// <summary>The field with the number 1 if a hero rests, which means that it sits on the ground.</summary>
    private const string IS_RESTING = "impart";

    [Fact]
    public void A_hero_that_left_the_game_before_its_first_place_still_starts_at_the_entrance()
    {
        var player = new FakePlayer("Wren");
        long role = CreateRole(player);
        // The second login ends the first one.
        LogIn(player, role);
        LogIn(player, role);

        LeaveForPlace(player, VALLEY);

        Assert.Equal(Valley.ArrivalPosition, player.Hero!.Position);
    }

    /// <summary>A place where the hero is alone starts again with each visit.</summary>
    [Theory]
    [InlineData(VALLEY, true)]
    [InlineData(HOLLOW, false)]
    public void A_hero_returns_to_its_last_position_only_in_a_shared_place(int place, bool isShared)
    {
        FakePlayer player = AddPlayer("Wren");
        GoTo(player, place);
        Hero hero = player.Hero!;
        Vector3 entrance = hero.Place!.ArrivalPosition;
        Vector3 lastPosition = entrance + new Vector3(1, 0, -3);
        hero.Position = lastPosition;
        hero.SavePosition();

        LeaveForPlace(player, place);

        Assert.Equal(isShared ? lastPosition : entrance, hero.Position);
    }

    [Fact]
    public void A_wounded_hero_has_all_its_health_again_in_the_next_place()
    {
        FakePlayer player = AddPlayer("Wren");
        player.Hero!.TakeDamage(FindEntity<Monster>(), damage: 600);

        foreach (int place in (int[])[HOLLOW, VALLEY])
        {
            LeaveForPlace(player, place);
            SpObject attributes = Request(player, "getPlayerInfo")["extraAttr"]!;
            Assert.Equal(attributes["hpMax"]!.AsInt(), attributes["hp"]!.AsInt());
            Request(player, "enterComplete");
        }
    }

    [Fact]
    public void Heroes_that_arrive_at_the_same_time_do_not_stand_inside_each_other()
    {
        // The first hero is already in the place, and the others are still loading it.
        List<Hero> heroes = [AddPlayer("Wren").Hero!];
        foreach (string name in (string[])["Anna", "Mira", "Odo"])
        {
            var player = new FakePlayer(name);
            LogIn(player, CreateRole(player));
            LeaveForPlace(player, VALLEY);
            heroes.Add(player.Hero!);
        }

        foreach (Hero hero in heroes)
        {
            foreach (Hero other in heroes.Where(other => other != hero))
                Assert.True(hero.GetHorizontalDistance(other.Position) >= Spacing.MIN_DISTANCE);
            Assert.True(hero.GetHorizontalDistance(Valley.ArrivalPosition) < 3);
        }
    }

    [Fact]
    public void Players_are_informed_when_saving_fails_and_when_it_works_again_and_the_error_is_printed_once()
    {
        using var folder = new TestFolder();
        using (var roles = new Roles(folder))
        {
            roles.Add("Wren", new Role { Name = "Wren", Prof = DANCER, SceneId = VALLEY });
            roles.Add("Anna", new Role { Name = "Anna", Prof = DANCER });
        }
        string[] files = Directory.GetFiles(folder);
        TextWriter terminal = Console.Error;
        using var output = new StringWriter();
        Console.SetError(TextWriter.Synchronized(output));
        try
        {
            using var roles = new Roles(folder);
            // A folder with the name of a file makes it impossible to write the file.
            foreach (string file in files)
            {
                File.Delete(file);
                Directory.CreateDirectory(file);
            }
            var world = new World(new LogicSchema(), roles);
            var player = new FakePlayer("Wren");
            world.Join(player, roles.GetRoles("Wren")[0]);
            WaitForReports(player, true);

            roles.GetRoles("Anna")[0].Experience = 5;
            roles.Save("Anna");
            Poll.Until(() => roles.HasUnsavedChanges("Anna"));

            foreach (string file in files)
                Directory.Delete(file);
            WaitForReports(player, true, false);

            // A client that connects again may still remember the failure, so it is always informed.
            var newConnection = new FakePlayer("Wren");
            world.Join(newConnection, roles.GetRoles("Wren")[0]);
            WaitForReports(newConnection, false);

            // Waits until the player has received these reports. Each says whether saving fails.
            void WaitForReports(FakePlayer receiver, params bool[] expected) => Poll.Until(() =>
            {
                world.Step();
                IEnumerable<bool> reports = receiver.GetEvents("Saving").Select(report => report["fails"]!.AsBoolean());
                // The first attempt to save takes a while. Until it has failed, the server reports that saving works.
                if (expected[0])
                    reports = reports.SkipWhile(fails => !fails);
                return reports.SequenceEqual(expected);
            }, "the reports about saving");
        }
        finally
        {
            Console.SetError(terminal);
        }
        Assert.Single(output.ToString().Split('\n'), line => line.Contains(folder));
    }

    /// <summary>A hero can only have ridden if it has a horse, and can only report its victory if it has a weapon.</summary>
    [Fact]
    public void Each_deed_of_a_hero_is_saved_once_and_only_if_it_can_be_true()
    {
        const int SPEAR = 2;
        const string FIRST_RIDE = "rode", REPORT_OF_VICTORY = "told";
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna");
        Assert.Equal([], SaveDeeds(FIRST_RIDE, REPORT_OF_VICTORY));

        player.Hero!.Wear(PONY);
        Assert.Equal([FIRST_RIDE], SaveDeeds(REPORT_OF_VICTORY, FIRST_RIDE, "unknown deed", FIRST_RIDE));

        player.Hero.Wear(SPEAR);
        Assert.Equal([FIRST_RIDE], SaveDeeds());
        Assert.Empty(friend.GetEvents("Hailed"));

        Assert.Equal([FIRST_RIDE, REPORT_OF_VICTORY], SaveDeeds(REPORT_OF_VICTORY));
        Assert.Equal([FIRST_RIDE, REPORT_OF_VICTORY], SaveDeeds(REPORT_OF_VICTORY));
        // The report completes the story, and everybody nearby is informed of that.
        Assert.Equal(player.Hero.Id, friend.GetEvents("Hailed").Single()["eid"]!.AsLong());
        Assert.Equal([FIRST_RIDE, REPORT_OF_VICTORY], World.Roles.GetRoles("Wren")[0].Deeds);

        // Returns all deeds that are saved now.
        string[] SaveDeeds(params string[] deeds)
        {
            SpObject list = ProtoHelper.GetObj();
            foreach (string deed in deeds)
                list.Append(deed);
            SpObject reply = Request(player, "remember", ("deeds", list));
            return [.. ProtoHelper.ToRecords(reply["deeds"]).Select(deed => deed.AsString()!)];
        }
    }

    [Fact]
    public void Other_players_see_each_gesture_of_a_hero()
    {
        const int GESTURE = 2, GESTURE_COUNT = 5;
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");

        Request(player, "gesture", ("emoji", GESTURE));
        Request(player, "gesture", ("emoji", GESTURE));
        Assert.Equal(Refusal.NOT_NOW, GetReplyCode(player, "gesture", ("emoji", GESTURE_COUNT + 1)));

        // Clients only react to changes, so the gesture has to end before it is repeated.
        Assert.Equal([GESTURE, NO_GESTURE, GESTURE], GetVisibleGestures(viewer));
        Assert.DoesNotContain(true, GetVisibleRests(viewer));
        // The hero's own client shows the gesture by itself.
        Assert.Empty(player.GetEvents("EntityInfoChanged"));
    }

    [Fact]
    public void A_gesture_ends_when_the_hero_walks()
    {
        const int GESTURE = 1;
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");
        Vector3 position = player.Hero!.Position;

        Request(player, "gesture", ("emoji", GESTURE));
        Wait(1);
        RequestMove(player, position, position + new Vector3(0, 0, -1));

        Assert.Equal([GESTURE, NO_GESTURE], GetVisibleGestures(viewer));
        // Both events also say that the hero doesn't sit on the ground.
        Assert.Equal([false, false], GetVisibleRests(viewer));
        // The hero's own client shows and ends the gesture by itself.
        Assert.Empty(player.GetEvents("EntityInfoChanged"));
    }

    [Fact]
    public void Other_players_see_that_a_hero_rests_until_it_is_hit()
    {
        FakePlayer player = AddPlayer("Wren"), viewer = AddPlayer("Anna");
        Hero hero = player.Hero!;

        Request(player, "gesture", ("emoji", NO_GESTURE), (IS_RESTING, 1));
        Assert.True(GetVisibleRests(viewer).Last());
        // A player who comes later sees it, too.
        SpObject extra = AddPlayer("Bren").GetEvents("EntityAdd", hero).First()["extra"]!;
        Assert.Equal(1, FakePlayer.Decode("PlayerExtraInfo", extra)["extraAttr"]![IS_RESTING]!.AsInt());

        hero.TakeDamage(FindEntity<Monster>(), 1);
        Assert.False(GetVisibleRests(viewer).Last());
        Assert.All(GetVisibleGestures(viewer), gesture => Assert.Equal(NO_GESTURE, gesture));
        // The hero's own client lets it rest and get up by itself.
        Assert.Empty(player.GetEvents("EntityInfoChanged"));
    }

    /// <summary>Returns the gestures of heroes that a player has seen. A zero means that a gesture has ended.</summary>
    private static IEnumerable<int> GetVisibleGestures(FakePlayer viewer) =>
        viewer.GetEvents("EntityInfoChanged").Select(record => record["extraAttr"]!["emoji"]!.AsInt());

    /// <summary>Returns for each change of a hero that a player has seen whether the hero rests since then.</summary>
    private static IEnumerable<bool> GetVisibleRests(FakePlayer viewer) =>
        viewer.GetEvents("EntityInfoChanged").Select(record => record["extraAttr"]![IS_RESTING]!.AsInt() == 1);

    [Fact]
    public void A_bot_that_is_defeated_on_its_way_does_not_continue_that_way_from_the_shrine()
    {
        World.AddBots(1);
        AddPlayer("Wren");
        BotHero bot = FindEntity<BotHero>();
        Vector3 start = bot.Position;
        WaitUntil(() => bot.Position != start);

        bot.TakeDamage(FindEntity<Monster>(), bot.MaxHealth);
        WaitUntil(() => bot.CanBeHit);
        Assert.Equal(Valley.ShrinePosition, bot.Position);

        World.Step();
        Assert.Equal(Valley.ShrinePosition, bot.Position);
    }

    [Theory]
    [InlineData(VALLEY, 0)]
    [InlineData(HOLLOW, 1)]
    public void A_squire_accompanies_the_hero_only_in_places_where_it_is_alone(int place, int expectedCount)
    {
        FakePlayer player = AddPlayer("Wren");

        GoTo(player, place);

        SpObject[] squires =
            [.. player.GetEvents("PushDeputyInfo").SelectMany(record => ProtoHelper.ToRecords(record["deputyInfo"]))];
        Assert.Equal(expectedCount, squires.Length);
        Assert.All(squires, squire =>
        {
            Assert.Equal("Squire", squire["name"]!.AsString());
            // The squire is as strong as the hero.
            Assert.Equal(player.Hero!.MaxHealth, squire["fightAttr"]!["hpMax"]!.AsInt());
        });
    }
}
