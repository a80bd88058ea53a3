using System.Diagnostics;
using System.Net.Sockets;
using System.Numerics;
using Kestrun.Server;
using Kestrun.Tests.Servers;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Net;

/// <summary>What the game's server bears from its clients, and from whom it parts.</summary>
public sealed class LogicServerTests : IDisposable
{
    private const int VALLEY = 1001;

    private readonly Sessions mSessions = new();
    private readonly LogicServer mServer;

    public LogicServerTests() => mServer = new LogicServer(mSessions);

    public void Dispose() => mServer.Dispose();

    [Fact]
    public void A_player_who_never_asks_for_events_is_sent_away_before_they_fill_the_memory()
    {
        using var idle = new Bot(mSessions, mServer.Port, "Idle", VALLEY);
        for (int i = 0; i < 200; i++)
            TellMuch();
        Assert.True(idle.IsSentAway());
        using var next = new Bot(mSessions, mServer.Port, "Next", VALLEY);
        next.Ask("logout");
    }

    /// <summary>His client would take whoever came into sight there for somebody here. What he put on he has on here, too.</summary>
    [Fact]
    public void What_still_waited_for_him_in_one_place_isnt_told_in_the_next()
    {
        const int HOLLOW = 5001, PONY = 4;
        using var server = new LogicServer(mSessions, hasClock: false);
        using var anna = new Bot(mSessions, server.Port, "Anna", VALLEY);
        server.ChangeWorld(world => world.PlayerHeroes.Single().Wear(PONY));
        anna.Ask("tryScene", ("sceneId", HOLLOW), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("dungeonId", 0L));
        anna.Ask("enterComplete");
        var heard = new Listener("Anna");
        anna.Hear().ForEach(heard.QueueEvent);
        SpObject kestrel = Assert.Single(heard.All("EntityAdd"));
        Assert.Equal(Kestrun.Data.EntityType.Pet, kestrel["etype"]!.AsInt());
        Assert.Single(heard.All("ChangeEffectList"));
        Assert.Empty(heard.All("EntityInfoChanged"));
    }

    /// <summary>The word must not get lost between two of his requests for events.</summary>
    [Fact]
    public void Who_is_sent_away_still_hears_why_with_his_next_request()
    {
        using var first = new Bot(mSessions, mServer.Port, "Anna");
        long role = first.Ask("createPlayer", ("name", "Anna"), ("prof", 1), ("serverId", 7))["player"]!["id"]!.AsLong();
        first.Ask("loginPlayer", ("playerId", role));
        using var second = new Bot(mSessions, mServer.Port, "Anna");
        second.Ask("loginPlayer", ("playerId", role));
        Assert.False(first.HasMail);
        // What else he wants is of no interest any more, and must not put the other one out.
        first.Post("loginPlayer", ("playerId", role));
        first.Post("requestEvent");
        first.Skip(1);
        Assert.True(first.IsSentAway());
        second.Ask("logout");
    }

    [Fact]
    public void A_player_who_reads_nothing_is_sent_away_and_holds_up_nobody()
    {
        using var busy = new Bot(mSessions, mServer.Port, "Busy");
        using var deaf = new Bot(mSessions, mServer.Port, "Deaf", VALLEY);
        // More than the system keeps for him.
        for (int i = 0; i < 1000; i++)
        {
            try
            {
                deaf.Post("requestEvent");
            }
            catch (IOException)
            {
                break;
            }
            TellMuch();
            busy.Ask("getRoles", ("serverId", 7));
        }
        Assert.True(deaf.IsSentAway());
    }

    /// <summary>
    /// Also what others hear of him counts: the first wave is one event, and each further one two, as the old one ends. Ways into a place
    /// cost all who are there far more than that.
    /// </summary>
    [Theory]
    [InlineData("getUp", 98, 1, 5)]
    [InlineData("gesture", 6, 1, 1)]
    [InlineData("enterComplete", 2, 20, 1)]
    public void Who_does_more_than_anybody_can_waits_for_the_world_instead_of_flooding_others(string deed, int atOnce, int steps, int more)
    {
        using var server = new LogicServer(mSessions, hasClock: false);
        using var busy = new Bot(mSessions, server.Port, "Busy", VALLEY);
        using var other = new Bot(mSessions, server.Port, "Other", VALLEY);
        (string, object)[] wave = [("emoji", 1), ("impart", 0)];
        for (int i = 0; i < 200; i++)
            busy.Post(deed, deed == "gesture" ? wave : []);
        busy.Skip(atOnce);
        other.Ask("getRoles", ("serverId", 7));
        Assert.False(busy.HasMail);
        for (int i = 0; i < steps; i++)
            server.Step();
        busy.Skip(more);
        other.Ask("getRoles", ("serverId", 7));
        Assert.False(busy.HasMail);
    }

    [Fact]
    public void What_nobody_could_read_is_refused_to_whoever_says_it()
    {
        using var anna = new Bot(mSessions, mServer.Port, "Anna", VALLEY);
        Assert.Throws<InvalidDataException>(() =>
            mServer.SendToAll(AOIType.TestAoiData, record => record.Insert("guid", new string('x', 45_000))));
        anna.Ask("getRoles", ("serverId", 7));

        using var foe = new TcpClient("127.0.0.1", mServer.Port) { ReceiveTimeout = 20_000 };
        foe.GetStream().Write([0xFF, 0xFF]);
        Assert.Equal(-1, foe.GetStream().ReadByte());

        // They travel in a few bytes.
        anna.Post("testReq", ("index", 1), ("timestamp", 1L), ("guid", new string('\0', 30_000)));
        Assert.True(anna.IsSentAway());
    }

    [Fact]
    public void Whoever_cant_be_told_of_something_leaves_alone()
    {
        using var server = new LogicServer(mSessions, hasClock: false);
        using var anna = new Bot(mSessions, server.Port, "Anna", VALLEY);
        using var bo = new Bot(mSessions, server.Port, "Bo", VALLEY);
        anna.Hear();
        anna.Post("requestEvent");
        server.ChangeWorld(world =>
            world.PlayerHeroes.First(hero => hero.Name == "Anna").SendToPlayer([.. Enumerable.Repeat((byte)1, 70_000)]));
        Assert.True(anna.IsSentAway());
        bo.Ask("getRoles", ("serverId", 7));
    }

    [Fact]
    public void A_reply_says_what_it_answers_so_that_a_refusal_can_be_undone()
    {
        using var bot = new Bot(mSessions, mServer.Port, "Anna", VALLEY);
        SpObject place = ProtoHelper.Vector3ToSpObj(new Vector3(100, 2, 3));
        SpObject ahead = ProtoHelper.Vector3ToSpObj(Vector3.UnitZ);
        SpObject slide = bot.Try("sprint", ("forward", ahead), ("pos", place));
        Assert.Equal((306, -600), (slide["retcode"]!.AsInt(), (int)slide["pos"]!["x"]!.AsLong()));
        SpObject refused = bot.Try("skill", ("skill", 5), ("pos", place), ("forward", ahead), ("time", 77), ("step", 1), ("bullet", 0));
        Assert.Equal((306, 77), (refused["retcode"]!.AsInt(), refused["time"]!.AsInt()));
        Assert.False(bot.Ask("setVeteranMode", ("mode", true))["mode"]!.AsBoolean());
    }

    [Fact]
    public void A_connection_that_never_says_whose_it_is_ends()
    {
        mServer.LoginTimeout = TimeSpan.FromMilliseconds(20);
        using var client = new TcpClient("127.0.0.1", mServer.Port) { ReceiveTimeout = 20_000 };
        Assert.Equal(-1, client.GetStream().ReadByte());
    }

    [Fact]
    public void Silent_connections_make_room_for_newcomers_and_those_of_players_stay()
    {
        using var player = new Bot(mSessions, mServer.Port, "Anna", VALLEY);
        var strangers = new List<TcpClient>();
        long start = Stopwatch.GetTimestamp();
        for (int i = 0; i < 2 * TcpService.MAX_CONNECTIONS; i++)
            strangers.Add(new TcpClient("127.0.0.1", mServer.Port) { ReceiveTimeout = 20_000 });
        using var next = new Bot(mSessions, mServer.Port, "Next");
        Assert.Equal(-1, ReadByte(strangers[0]));
        // However fast they come, each has had time to log in.
        Assert.Equal(-1, ReadByte(strangers[TcpService.MAX_CONNECTIONS - 1]));
        Assert.True(Stopwatch.GetElapsedTime(start).TotalMilliseconds > TcpService.MAX_CONNECTIONS / 4);
        player.Ask("getRoles", ("serverId", 7));
        strangers.ForEach(stranger => stranger.Dispose());

        static int ReadByte(TcpClient client)
        {
            try
            {
                return client.GetStream().ReadByte();
            }
            catch (IOException)
            {
                return -1;
            }
        }
    }

    [Fact]
    public void An_account_takes_so_many_heroes_that_their_list_can_still_be_sent()
    {
        using var player = new Bot(mSessions, mServer.Port, "Anna");
        int count = 0;
        int code;
        do
            code = player.Try("createPlayer", ("name", $"{++count:D14}"), ("prof", 1), ("serverId", 7))["retcode"]!.AsInt();
        while (code == 0);
        Assert.Equal(305, code);
        Assert.Equal(305, player.Try("createPlayer", ("name", "Elsewhere"), ("prof", 1), ("serverId", 8))["retcode"]!.AsInt());
        Assert.Equal(count - 1, player.Ask("getRoles", ("serverId", 7))["playerList"]!.AsTable()!.Count);
    }

    [Fact]
    public void A_hero_and_his_place_outlive_the_server_also_when_it_ends_while_he_plays()
    {
        using var folder = new TestFolder();
        var place = new Vector3(-5.44f, 0.5f, 16.6f);
        using (var server = new LogicServer(mSessions, folder))
        {
            using var wren = new Bot(mSessions, server.Port, "Wren", VALLEY);
            wren.Move(place, place);
            server.Dispose();
        }

        using var next = new LogicServer(mSessions, folder);
        using var again = new Bot(mSessions, next.Port, "Wren");
        SpObject role = again.Ask("getRoles", ("serverId", 7))["playerList"]!["0"]!;
        Vector3 found = again.Enter(role["id"]!.AsLong(), VALLEY);
        Assert.Equal(0, ((found - place) with { Y = 0 }).Length(), 0.02f);
    }

    /// <summary>As with other content than before. Nobody could come into the game there.</summary>
    [Fact]
    public void Whose_place_is_gone_begins_at_home()
    {
        using var folder = new TestFolder();
        using (var roles = new Roles(folder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, ServerId = 7, SceneId = 999 });
        using var server = new LogicServer(mSessions, folder);
        using var wren = new Bot(mSessions, server.Port, "Wren");
        Assert.Equal(VALLEY, wren.Ask("getRoles", ("serverId", 7))["playerList"]!["0"]!["sceneId"]!.AsInt());
    }

    [Fact]
    public void What_couldnt_be_saved_of_somebody_who_has_left_is_saved_once_there_is_room()
    {
        using var folder = new TestFolder();
        string place = Path.Combine(folder, "roles");
        using (var roles = new Roles(place))
        {
            Directory.Delete(place);
            File.WriteAllText(place, "in its place");
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, ServerId = 7, SceneId = VALLEY });
            Patience.Until(() => roles.HasUnsavedChanges("Wren"), "the failure");
            File.Delete(place);
        }
        using var next = new Roles(place);
        Assert.Equal("Wren", Assert.Single(next.GetRoles("Wren")).Name);
    }

    [Fact]
    public void A_server_waits_for_heroes_whose_file_another_program_has_open()
    {
        using var folder = new TestFolder();
        using (var roles = new Roles(folder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1, ServerId = 7, SceneId = VALLEY });
        using var held = new HeldFile(Assert.Single(Directory.GetFiles(folder)));
        using var next = new Roles(folder);
        Assert.Equal(("Wren", true), (Assert.Single(next.GetRoles("Wren")).Name, held.WasRefused));
    }

    [Fact]
    public void What_a_hero_does_is_on_the_disk_a_moment_later()
    {
        using var folder = new TestFolder();
        using var server = new LogicServer(mSessions, folder, hasClock: false);
        using var wren = new Bot(mSessions, server.Port, "Wren", VALLEY);
        using var anna = new Bot(mSessions, server.Port, "Anna", VALLEY);
        PassSecond();
        string[] files = [], before = [];
        Patience.Until(() =>
        {
            files = Directory.GetFiles(folder, "*.json");
            before = [.. files.Select(File.ReadAllText)];
            return files.Length == 2 && !before.Any(text => text.Contains("\"Position\": null"));
        }, "a file for each");
        wren.Move(new(-5.44f, 0.5f, 16.6f), new(-5.44f, 0.5f, 16.6f));
        PassSecond();
        Patience.Until(() => files.Where((file, i) => File.ReadAllText(file) != before[i]).Count() == 1, "his new place");

        void PassSecond()
        {
            for (float passed = 0; passed <= 1; passed += LogicServer.STEP_TIME)
                server.Step();
        }
    }

    /// <summary>Both are played at the same time now and then, and alone at others.</summary>
    [Fact]
    public void Two_copies_of_the_game_know_the_heroes_of_both_and_none_is_ever_lost()
    {
        using var folder = new TestFolder();
        string first = Path.Combine(folder, "roles"), second = Path.Combine(folder, "beside", "roles");
        Add(first, "Wren", "Wren");
        RoleFiles.Import(second, first);
        Add(second, "Wren", "Anna");
        Add(second, "Bo", "Bo");
        Add(first, "Wren", "Cy");
        // She has come farther there, and in the end here.
        Gain(second, 300);
        RoleFiles.Import(first, second);
        Assert.Equal(["Wren 300", "Cy 0", "Anna 0"], Read(first, "Wren"));
        Assert.Equal(["Bo 0"], Read(first, "Bo"));
        Gain(first, 500);
        RoleFiles.Import(first, second);
        RoleFiles.Import(second, first);
        Assert.Equal(["Wren 500", "Anna 0", "Cy 0"], Read(second, "Wren"));
        Assert.Equal(["Wren 500", "Cy 0", "Anna 0"], Read(first, "Wren"));

        // One of newer content stays where he is known, and whoever is damaged hides nobody.
        string bo = Directory.GetFiles(second).Single(file => File.ReadAllText(file).Contains("\"Bo\""));
        File.WriteAllText(bo, File.ReadAllText(bo).Replace("\"Prof\": 1", "\"Prof\": 99"));
        File.Delete(Path.Combine(first, Path.GetFileName(bo)));
        RoleFiles.Import(first, second);
        Assert.Empty(Read(first, "Bo"));
        File.WriteAllText(bo, "{");
        RoleFiles.Import(first, second);
        Assert.Equal(3, Read(first, "Wren").Length);

        static void Add(string folder, string user, string name)
        {
            using var roles = new Roles(folder);
            roles.Add(user, new Role { Name = name, Prof = 1, Created = 7 });
        }

        static void Gain(string folder, int experience)
        {
            using var roles = new Roles(folder);
            roles.GetRoles("Wren")[0].Experience = experience;
            roles.Save("Wren");
        }

        static string[] Read(string folder, string user)
        {
            long[] numbers;
            using (var roles = new Roles(folder))
                numbers = [.. roles.GetRoles(user).Select(role => role.Id)];
            using var again = new Roles(folder);
            Assert.Equal(numbers, again.GetRoles(user).Select(role => role.Id));
            Assert.Equal(numbers.Length, numbers.Where(number => number > 0).Distinct().Count());
            return [.. again.GetRoles(user).Select(role => $"{role.Name} {role.Experience}")];
        }
    }

    /// <summary>Games choose heroes by their names: of two who share one, the second could never be played.</summary>
    [Fact]
    public void A_hero_of_another_copy_stays_there_while_somebody_here_has_his_name()
    {
        using var folder = new TestFolder();
        string first = Path.Combine(folder, "roles"), second = Path.Combine(folder, "beside", "roles");
        using (var roles = new Roles(first))
            roles.Add("Wren", new Role { Name = "Dee", Prof = 1 });
        using (var roles = new Roles(second))
        {
            roles.Add("Wren", new Role { Name = "Dee", Prof = 2, Created = 7, Experience = 300 });
            roles.Add("Bo", new Role { Name = "dee", Prof = 2, Created = 8 });
        }
        RoleFiles.Import(first, second);
        RoleFiles.Import(second, first);
        using var here = new Roles(first);
        using var there = new Roles(second);
        Assert.Equal((1, 2), (Assert.Single(here.GetRoles("Wren")).Prof, Assert.Single(there.GetRoles("Wren")).Prof));
        Assert.Equal((0, 1), (here.GetRoles("Bo").Count, there.GetRoles("Bo").Count));
    }

    [Theory]
    [InlineData("")]
    [InlineData("""{ "User": "Wren", "Roles": [""")]
    [InlineData("""{ "User": "Wren", "Roles": [ null ] }""")]
    [InlineData("""{ "User": "Wren", "Roles": [ { "Name": "Wren", "Prof": 99 } ] }""")]
    public void Damaged_heroes_are_named_instead_of_lost(string text)
    {
        using var folder = new TestFolder();
        using (var roles = new Roles(folder))
            roles.Add("Wren", new Role { Name = "Wren", Prof = 1 });
        string file = Assert.Single(Directory.GetFiles(folder));
        File.WriteAllText(file, text);
        Assert.Contains(file, Assert.Throws<InvalidDataException>(() => new Roles(folder)).Message);
        Assert.Equal(text, File.ReadAllText(file));
    }

    private void TellMuch() =>
        mServer.SendToAll(AOIType.TestAoiData, record => record.Insert("guid", new string('x', 30_000)));
}
