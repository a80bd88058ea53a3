using System.Diagnostics;
using System.Net.Sockets;
using System.Numerics;
using Kestrun.Data;
using Kestrun.Server;
using Kestrun.Tests.Servers;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Tests.Net;

/// <summary>Tests how the logic server treats clients that are faulty, too slow or too busy.</summary>
public sealed class LogicServerTests : IDisposable
{
    private const int VALLEY = 1001;
    private const int HOLLOW = 5001;
    private const int SERVER_ID = 7;

    private readonly Sessions mSessions = new();
    private readonly LogicServer mServer;

    public LogicServerTests() => mServer = new LogicServer(mSessions);

    public void Dispose() => mServer.Dispose();

    /// <summary>Otherwise the waiting events could fill the server's memory.</summary>
    [Fact]
    public void A_player_who_requests_no_events_is_disconnected_when_too_many_wait()
    {
        using var passivePlayer = new Bot(mSessions, mServer.Port, "Anna", VALLEY);

        // Together these events have at least 6 MB. The server disconnects a player for whom more than 4 MB wait.
        for (int i = 0; i < 200; i++)
            SendLongEventToAll();

        passivePlayer.AssertDisconnected();
        using var nextPlayer = new Bot(mSessions, mServer.Port, "Bo", VALLEY);
        nextPlayer.Request("logout");
    }

    /// <summary>The client would add the entities of the old place to the new one.</summary>
    [Fact]
    public void A_player_who_changes_the_place_receives_no_old_events_about_it()
    {
        const int PONY = 4;
        using var server = new LogicServer(mSessions, hasClock: false);
        using var player = new Bot(mSessions, server.Port, "Anna", VALLEY);
        // This causes the events EntityInfoChanged and ChangeEffectList in the old place.
        server.ChangeWorld(world => world.PlayerHeroes.Single().Wear(PONY));

        player.Request("tryScene", ("sceneId", HOLLOW), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L), ("dungeonId", 0L));
        player.Request("enterComplete");
        var events = new FakePlayer("Anna");
        player.ReceiveEvents().ForEach(events.QueueEvent);

        // In the new place there is only the hero's own pet.
        SpObject entity = Assert.Single(events.GetEvents("EntityAdd"));
        Assert.Equal(EntityType.Pet, entity["etype"]!.AsInt());
        Assert.Empty(events.GetEvents("EntityInfoChanged"));
        // What the hero wears doesn't depend on the place, so this event is kept.
        Assert.Single(events.GetEvents("ChangeEffectList"));
    }

    /// <summary>The server has to wait for the player's next request for events before it can send the reason.</summary>
    [Fact]
    public void A_player_whose_role_logs_in_elsewhere_receives_the_reason_before_the_connection_ends()
    {
        using var first = new Bot(mSessions, mServer.Port, "Anna");
        SpObject reply = first.Request("createPlayer", ("name", "Anna"), ("prof", 1), ("serverId", SERVER_ID));
        long role = reply["player"]!["id"]!.AsLong();
        first.Request("loginPlayer", ("playerId", role));

        using var second = new Bot(mSessions, mServer.Port, "Anna");
        second.Request("loginPlayer", ("playerId", role));
        Assert.False(first.HasUnreadData);

        // The server ignores all other requests by now. This one would log out the second player.
        first.SendRequest("loginPlayer", ("playerId", role));
        first.SendRequest("requestEvent");
        // The reply to the request for events contains the reason.
        first.SkipReplies(1);
        first.AssertDisconnected();
        // The second player is still in the game.
        second.Request("logout");
    }

    [Fact]
    public void A_player_who_reads_nothing_is_disconnected_without_delaying_others()
    {
        using var otherPlayer = new Bot(mSessions, mServer.Port, "Bo");
        using var silentPlayer = new Bot(mSessions, mServer.Port, "Anna", VALLEY);

        // The silent player requests events, but never reads them. Together, 1000 long events are more than the operating system
        // stores for a connection.
        for (int i = 0; i < 1000; i++)
        {
            try
            {
                silentPlayer.SendRequest("requestEvent");
            }
            catch (IOException)
            {
                // The server has closed the connection.
                break;
            }

            SendLongEventToAll();
            otherPlayer.Request("getRoles", ("serverId", SERVER_ID));
        }

        silentPlayer.AssertDisconnected();
    }

    /// <summary>
    /// Each kind of limit allows a number of requests at once, and some more after a number of steps of the world. The
    /// server answers a request before it waits, so the player always receives one reply more than the limit allows.
    /// </summary>
    [Theory]
    // A player can send 100 requests at once, of which entering the game has used 3. Each step allows 5 more.
    [InlineData("getUp", 98, 1, 5)]
    // A player can cause 10 events at once. The first gesture causes 1 event. Each further one causes 2, because it also
    // ends the last one. So 6 gestures cause 11 events. Each step allows 1 more event, so the server waits for one step.
    [InlineData("gesture", 6, 1, 1)]
    // A player can arrive in a place 2 times at once, of which entering the game has used 1. Each 20 steps allow 1 more.
    [InlineData("enterComplete", 2, 20, 1)]
    public void A_player_who_sends_too_many_requests_has_to_wait(
        string request, int repliesAtOnce, int steps, int repliesAfterSteps)
    {
        using var server = new LogicServer(mSessions, hasClock: false);
        using var busyPlayer = new Bot(mSessions, server.Port, "Anna", VALLEY);
        using var otherPlayer = new Bot(mSessions, server.Port, "Bo", VALLEY);
        (string, object)[] args = request == "gesture" ? [("emoji", 1), ("impart", 0)] : [];
        for (int i = 0; i < 200; i++)
            busyPlayer.SendRequest(request, args);

        busyPlayer.SkipReplies(repliesAtOnce);
        AssertNoFurtherReply();

        for (int i = 0; i < steps; i++)
            server.Step();
        busyPlayer.SkipReplies(repliesAfterSteps);
        AssertNoFurtherReply();

        void AssertNoFurtherReply()
        {
            // This request gives the server time to send a further reply.
            otherPlayer.Request("getRoles", ("serverId", SERVER_ID));
            Assert.False(busyPlayer.HasUnreadData);
        }
    }

    [Fact]
    public void An_event_that_is_too_long_is_refused_without_affecting_the_players()
    {
        // An event can have 60,000 bytes. It contains its data as base64, which needs 4 bytes for 3 characters.
        string tooLongText = new('x', 45_000);
        using var player = new Bot(mSessions, mServer.Port, "Anna", VALLEY);

        Assert.Throws<InvalidDataException>(() =>
            mServer.SendToAll(AOIType.TestAoiData, record => record.Insert("guid", tooLongText)));

        player.Request("getRoles", ("serverId", SERVER_ID));
    }

    [Fact]
    public void A_client_that_announces_a_packet_that_is_too_long_is_disconnected()
    {
        using var client = new TcpClient("127.0.0.1", mServer.Port) { ReceiveTimeout = 20_000 };

        client.GetStream().Write([0xFF, 0xFF]);

        Assert.Equal(-1, client.GetStream().ReadByte());
    }

    [Fact]
    public void A_player_whose_request_is_too_long_after_unpacking_is_disconnected()
    {
        using var player = new Bot(mSessions, mServer.Port, "Anna", VALLEY);

        // These zeros need only a few bytes in a packet, but more than the maximum after unpacking.
        string zeros = new('\0', LogicPacket.MAX_PACK_LENGTH + 1);
        player.SendRequest("testReq", ("index", 1), ("timestamp", 1L), ("guid", zeros));

        player.AssertDisconnected();
    }

    [Fact]
    public void Only_the_player_whose_event_can_not_be_sent_is_disconnected()
    {
        using var server = new LogicServer(mSessions, hasClock: false);
        using var player = new Bot(mSessions, server.Port, "Anna", VALLEY);
        using var otherPlayer = new Bot(mSessions, server.Port, "Bo", VALLEY);
        player.ReceiveEvents();
        // The server sends events only as the reply to this request.
        player.SendRequest("requestEvent");
        // The length of a packet is sent as two bytes, so no packet can contain this event.
        byte[] tooLongEvent = [.. Enumerable.Repeat((byte)1, 70_000)];

        server.ChangeWorld(world => world.PlayerHeroes.First(hero => hero.Name == "Anna").SendToPlayer(tooLongEvent));

        player.AssertDisconnected();
        otherPlayer.Request("getRoles", ("serverId", SERVER_ID));
    }

    /// <summary>The client has already begun to roll, and must return the hero to this position.</summary>
    [Fact]
    public void The_refusal_of_a_roll_contains_the_position_of_the_hero()
    {
        // The server refuses to roll from a position that the hero can't have reached.
        var farPosition = new Vector3(100, 2, 3);
        using var player = new Bot(mSessions, mServer.Port, "Anna", VALLEY);
        Vector3 heroPosition = default;
        mServer.ChangeWorld(world => heroPosition = world.PlayerHeroes.Single().Position);

        SpObject reply = player.GetReply("sprint",
            ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)), ("pos", ProtoHelper.Vector3ToSpObj(farPosition)));

        Assert.Equal(Refusal.NOT_NOW, reply["retcode"]!.AsInt());
        Assert.Equal(heroPosition.X, ProtoHelper.ToVector3(reply["pos"]!).X, 0.01f);
    }

    /// <summary>The client has already begun the attack, and finds it by the number in the member "time".</summary>
    [Fact]
    public void The_refusal_of_a_skill_contains_the_number_of_the_attack()
    {
        const int ATTACK = 77;
        const int MISSING_SKILL = 5;
        using var player = new Bot(mSessions, mServer.Port, "Anna", VALLEY);

        SpObject reply = player.GetReply("skill",
            ("skill", MISSING_SKILL), ("pos", ProtoHelper.Vector3ToSpObj(Vector3.Zero)),
            ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)), ("time", ATTACK), ("step", 1), ("bullet", 0));

        Assert.Equal(Refusal.NOT_NOW, reply["retcode"]!.AsInt());
        Assert.Equal(ATTACK, reply["time"]!.AsInt());
    }

    [Fact]
    public void The_server_does_not_support_the_veteran_mode()
    {
        using var player = new Bot(mSessions, mServer.Port, "Anna", VALLEY);

        SpObject reply = player.Request("setVeteranMode", ("mode", true));

        Assert.False(reply["mode"]!.AsBoolean());
    }

    [Fact]
    public void A_client_that_does_not_log_in_is_disconnected()
    {
        mServer.LoginTimeout = TimeSpan.FromMilliseconds(20);

        using var client = new TcpClient("127.0.0.1", mServer.Port) { ReceiveTimeout = 20_000 };

        Assert.Equal(-1, client.GetStream().ReadByte());
    }

    [Fact]
    public void New_connections_replace_old_ones_that_have_not_logged_in()
    {
        using var player = new Bot(mSessions, mServer.Port, "Anna", VALLEY);
        var clients = new List<TcpClient>();
        long start = Stopwatch.GetTimestamp();

        for (int i = 0; i < 2 * TcpService.MAX_CONNECTIONS; i++)
            clients.Add(new TcpClient("127.0.0.1", mServer.Port) { ReceiveTimeout = 20_000 });
        using var nextPlayer = new Bot(mSessions, mServer.Port, "Bo");

        Assert.True(IsDisconnected(clients[0]));
        Assert.True(IsDisconnected(clients[TcpService.MAX_CONNECTIONS - 1]));
        // Once all connections are in use, the server accepts only one new client per millisecond, so that each has time
        // to log in. A part of that time is enough here, because timers aren't exact.
        Assert.True(Stopwatch.GetElapsedTime(start).TotalMilliseconds > TcpService.MAX_CONNECTIONS / 4);
        player.Request("getRoles", ("serverId", SERVER_ID));
        clients.ForEach(client => client.Dispose());

        static bool IsDisconnected(TcpClient client)
        {
            try
            {
                return client.GetStream().ReadByte() == -1;
            }
            catch (IOException)
            {
                return true;
            }
        }
    }

    /// <summary>The limit applies to all servers of the account together.</summary>
    [Fact]
    public void An_account_can_have_only_as_many_roles_as_fit_into_one_reply()
    {
        using var player = new Bot(mSessions, mServer.Port, "Anna");
        int roleCount = 0;
        // Use names of the maximum length, which need the most space in the reply.
        while (CreateRole($"{roleCount:D14}", SERVER_ID) == 0)
            roleCount++;

        Assert.Equal(Refusal.TOO_MANY_ROLES, CreateRole("One more", SERVER_ID));
        Assert.Equal(Refusal.TOO_MANY_ROLES, CreateRole("Elsewhere", serverId: 8));
        SpObject reply = player.Request("getRoles", ("serverId", SERVER_ID));
        Assert.Equal(roleCount, reply["playerList"]!.AsTable()!.Count);

        int CreateRole(string name, int serverId) =>
            player.GetResultCode("createPlayer", ("name", name), ("prof", 1), ("serverId", serverId));
    }

    /// <summary>Sends an event of 30 KB to all players in the game.</summary>
    private void SendLongEventToAll() =>
        mServer.SendToAll(AOIType.TestAoiData, record => record.Insert("guid", new string('x', 30_000)));
}
