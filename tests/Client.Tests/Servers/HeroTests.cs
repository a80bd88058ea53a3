using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Where heroes are after something has come in between.</summary>
public sealed class HeroTests : ValleyTest
{
    [Fact]
    public void Who_leaves_before_his_first_scene_still_begins_at_its_entrance()
    {
        var wren = new Listener("Wren");
        long role = Ask(wren, "createPlayer", ("name", "Wren"), ("prof", DANCER), ("serverId", 1))["player"]!["id"]!.AsLong();
        for (int i = 0; i < 2; i++)
            Ask(wren, "loginPlayer", ("playerId", role));
        SetOut(wren, VALLEY);
        Assert.Equal(World.StartPlace.ArrivalPosition, wren.Hero!.Position);
    }

    [Theory]
    [InlineData(VALLEY, true)]
    [InlineData(HOLLOW, false)]
    public void Who_comes_again_stands_where_he_was_unless_all_begins_anew_there(int place, bool isSame)
    {
        Listener wren = Enter("Wren");
        SetOut(wren, place);
        Ask(wren, "enterComplete");
        Vector3 arrival = wren.Hero!.Place!.ArrivalPosition, there = wren.Hero.Position = arrival + new Vector3(1, 0, -3);
        wren.Hero.SavePosition();
        SetOut(wren, place);
        Assert.Equal(isSame ? there : arrival, wren.Hero.Position);
    }

    /// <summary>In the hollow his client alone knows how he is, and gives him all his life back.</summary>
    [Fact]
    public void Who_was_hurt_comes_unhurt_to_the_next_place_and_back()
    {
        Listener wren = Enter("Wren");
        wren.Hero!.TakeDamage(Find<Monster>(), 600);
        foreach (int place in (int[])[HOLLOW, VALLEY])
        {
            SetOut(wren, place);
            SpObject told = Ask(wren, "getPlayerInfo")["extraAttr"]!;
            Assert.Equal(told["hpMax"]!.AsInt(), told["hp"]!.AsInt());
            Ask(wren, "enterComplete");
        }
    }

    [Fact]
    public void Nobody_arrives_in_somebody_else_who_is_there_or_on_his_way()
    {
        Listener[] friends = [Enter("Wren"), .. new[] { "Anna", "Mira", "Odo" }.Select(name =>
        {
            var friend = new Listener(name);
            long role = Ask(friend, "createPlayer", ("name", name), ("prof", DANCER), ("serverId", 1))["player"]!["id"]!.AsLong();
            Ask(friend, "loginPlayer", ("playerId", role));
            SetOut(friend, VALLEY);
            return friend;
        })];
        foreach (Listener one in friends)
            foreach (Listener other in friends.Where(other => other != one))
                Assert.True(one.Hero!.DistanceTo(other.Hero!.Position) >= Spacing.MIN_DISTANCE);
        Assert.All(friends, friend => Assert.True(friend.Hero!.DistanceTo(World.StartPlace.ArrivalPosition) < 3));
    }

    [Fact]
    public void Who_cant_be_saved_hears_of_it_and_of_its_end_and_the_terminal_only_once()
    {
        using var folder = new TestFolder();
        using (var roles = new Roles(folder))
        {
            roles.Add("Wren", new Role { Name = "Wren", Prof = DANCER, SceneId = VALLEY });
            roles.Add("Anna", new Role { Name = "Anna", Prof = DANCER });
        }
        string[] files = Directory.GetFiles(folder);
        TextWriter terminal = Console.Error;
        using var told = new StringWriter();
        Console.SetError(TextWriter.Synchronized(told));
        try
        {
            using var roles = new Roles(folder);
            foreach (string file in files)
            {
                File.Delete(file);
                Directory.CreateDirectory(file);
            }
            var world = new World(new LogicSchema(), roles);
            var wren = new Listener("Wren");
            world.Join(wren, roles.GetRoles("Wren")[0]);
            Hear(wren, true);
            roles.GetRoles("Anna")[0].Experience = 5;
            roles.Save("Anna");
            Poll.Until(() => roles.HasUnsavedChanges("Anna"));
            foreach (string file in files)
                Directory.Delete(file);
            Hear(wren, true, false);
            // Whoever comes again may have gone while it failed.
            var again = new Listener("Wren");
            world.Join(again, roles.GetRoles("Wren")[0]);
            Hear(again, false);

            // The first failure may take a while.
            void Hear(Listener player, params bool[] news) => Poll.Until(() =>
            {
                world.Step();
                IEnumerable<bool> told = player.All("Saving").Select(saving => saving["fails"]!.AsBoolean());
                return told.SkipWhile(fails => !fails && news[0]).SequenceEqual(news);
            }, "the news");
        }
        finally
        {
            Console.SetError(terminal);
        }
        Assert.Single(told.ToString().Split('\n'), line => line.Contains(folder));
    }

    [Fact]
    public void What_a_hero_has_done_is_kept_once_and_only_if_it_can_be_true()
    {
        const int SPEAR = 2, PONY = 4;
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Assert.Equal([], Remember("rode", "told"));
        wren.Hero!.Wear(PONY);
        Assert.Equal(["rode"], Remember("told", "rode", "flew", "rode"));
        wren.Hero.Wear(SPEAR);
        Assert.Equal(["rode"], Remember());
        Assert.Empty(anna.All("Hailed"));
        Assert.Equal(["rode", "told"], Remember("told"));
        Assert.Equal(["rode", "told"], Remember("told"));
        // The end of his story is a feast for all who are there.
        Assert.Equal(wren.Hero.Id, anna.All("Hailed").Single()["eid"]!.AsLong());
        Assert.Equal(["rode", "told"], World.Roles.GetRoles("Wren")[0].Deeds);

        string[] Remember(params string[] deeds)
        {
            SpObject list = ProtoHelper.GetObj();
            foreach (string deed in deeds)
                list.Append(deed);
            return [.. ProtoHelper.ToRecords(Ask(wren, "remember", ("deeds", list))["deeds"]).Select(deed => deed.AsString()!)];
        }
    }

    /// <summary>Also who comes later; until he walks on, is struck, or strikes.</summary>
    [Fact]
    public void Others_see_what_he_does_with_himself()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Ask(wren, "gesture", ("emoji", 2));
        Ask(wren, "gesture", ("emoji", 2));
        Assert.Equal([(2, 0), (0, 0), (2, 0)], SeenBy(anna));
        Ask(wren, "gesture", ("emoji", 0), ("impart", 1));
        Assert.Equal((0, 1), SeenBy(anna).Last());
        SpObject came = Enter("Bren").All("EntityAdd").First(told => told["eid"]!.AsLong() == wren.Hero!.Id);
        Assert.Equal(1, Listener.Open("PlayerExtraInfo", came["extra"]!)["extraAttr"]!["impart"]!.AsInt());

        wren.Hero!.TakeDamage(Find<Monster>(), 1);
        Assert.Equal((0, 0), SeenBy(anna).Last());
        Assert.NotEqual(0, Try(wren, "gesture", ("emoji", 6))["retcode"]!.AsInt());
        Ask(wren, "gesture", ("emoji", 1));
        Pass(1);
        Ask(wren, "move", ("curpos", ProtoHelper.Vector3ToSpObj(wren.Hero.Position)),
            ("tarpos", ProtoHelper.Vector3ToSpObj(wren.Hero.Position + new Vector3(0, 0, -1))), ("speed", 450L), ("skilling", 0));
        Assert.Equal([(1, 0), (0, 0)], SeenBy(anna).TakeLast(2));
        Assert.Empty(wren.All("EntityInfoChanged"));

        static IEnumerable<(int Gesture, int Sits)> SeenBy(Listener player) => player.All("EntityInfoChanged")
            .Select(told => told["extraAttr"]!).Select(seen => (seen["emoji"]!.AsInt(), seen["impart"]!.AsInt()));
    }

    [Fact]
    public void A_stranger_who_falls_on_his_way_doesnt_go_on_with_it_from_the_shrine()
    {
        World.AddBots(1);
        Enter("Wren");
        BotHero stranger = Find<BotHero>();
        Vector3 start = stranger.Position;
        Until(() => stranger.Position != start);
        stranger.TakeDamage(Find<Monster>(), stranger.MaxLife);
        Until(() => stranger.CanBeHit);
        Assert.Equal(World.StartPlace.ShrinePosition, stranger.Position);
        World.Step();
        Assert.Equal(World.StartPlace.ShrinePosition, stranger.Position);
    }

    [Theory]
    [InlineData(VALLEY, 0)]
    [InlineData(HOLLOW, 1)]
    public void A_squire_goes_along_to_where_one_is_alone(int place, int squires)
    {
        Listener wren = Enter("Wren");
        SetOut(wren, place);
        Ask(wren, "enterComplete");
        SpObject[] sent = [.. wren.All("PushDeputyInfo").SelectMany(record => ProtoHelper.ToRecords(record["deputyInfo"]))];
        Assert.Equal(squires, sent.Length);
        Assert.All(sent, squire => Assert.Equal(
            ("Squire", wren.Hero!.MaxLife), (squire["name"]!.AsString(), squire["fightAttr"]!["hpMax"]!.AsInt())));
    }
}
