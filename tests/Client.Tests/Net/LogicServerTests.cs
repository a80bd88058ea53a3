using System.Net.Sockets;
using System.Numerics;
using Kestrun.Server;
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

    [Fact]
    public void Who_asks_for_more_than_anybody_can_do_waits_for_the_world_instead_of_flooding_others()
    {
        using var server = new LogicServer(mSessions, hasClock: false);
        using var busy = new Bot(mSessions, server.Port, "Busy", VALLEY);
        using var other = new Bot(mSessions, server.Port, "Other", VALLEY);
        for (int i = 0; i < 1000; i++)
            busy.Post("getUp");
        busy.Skip(97);
        other.Ask("getRoles", ("serverId", 7));
        Assert.False(busy.HasMail);
        server.Step();
        busy.Skip(5);
        other.Ask("getRoles", ("serverId", 7));
        Assert.False(busy.HasMail);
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
        mServer.Patience = TimeSpan.FromMilliseconds(20);
        using var client = new TcpClient("127.0.0.1", mServer.Port) { ReceiveTimeout = 20_000 };
        Assert.Equal(-1, client.GetStream().ReadByte());
    }

    [Fact]
    public void Who_opens_too_many_connections_gets_no_more_until_he_closes_some()
    {
        using var service = new TcpService(0, async (stream, end) =>
        {
            stream.WriteByte(7);
            await stream.ReadExactlyAsync(new byte[1], end);
        });
        TcpClient[] clients = [.. Enumerable.Range(0, TcpService.MOST).Select(_ => Connect())];
        Assert.All(clients, client => Assert.Equal(7, client.GetStream().ReadByte()));
        using (TcpClient refused = Connect())
            Assert.Equal(-1, refused.GetStream().ReadByte());
        Array.ForEach(clients, client => client.Dispose());
        Patience.Until(() =>
        {
            using TcpClient next = Connect();
            return next.GetStream().ReadByte() == 7;
        }, "another chance");

        TcpClient Connect() => new("127.0.0.1", service.Port) { ReceiveTimeout = 20_000 };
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
        string file = Path.Combine(folder, "roles.json");
        var place = new Vector3(-5.44f, 0.5f, 16.6f);
        using (var server = new LogicServer(mSessions, file))
        {
            using var wren = new Bot(mSessions, server.Port, "Wren", VALLEY);
            wren.Move(place, place);
            server.Dispose();
        }

        using var next = new LogicServer(mSessions, file);
        using var again = new Bot(mSessions, next.Port, "Wren");
        SpObject role = again.Ask("getRoles", ("serverId", 7))["playerList"]!["0"]!;
        Vector3 found = again.Enter(role["id"]!.AsLong(), VALLEY);
        Assert.Equal(0, ((found - place) with { Y = 0 }).Length(), 0.02f);
    }

    [Theory]
    [InlineData("{ \"Wren\": [")]
    [InlineData("{ \"Wren\": [ null ] }")]
    [InlineData("{ \"Wren\": [ { \"Name\": \"Wren\", \"Prof\": 99 } ] }")]
    public void Damaged_heroes_are_named_instead_of_lost(string text)
    {
        using var folder = new TestFolder();
        string file = Path.Combine(folder, "roles.json");
        File.WriteAllText(file, text);
        Assert.Contains(file, Assert.Throws<InvalidDataException>(() => new Roles(file)).Message);
        Assert.Equal(text, File.ReadAllText(file));
    }

    private void TellMuch() =>
        mServer.Tell(AOIType.TestAoiData, record => record.Insert("guid", new string('x', 30_000)));
}
