using System.Net;
using System.Net.Sockets;
using Engine;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

public sealed class NetworkManagerTests : NetTest
{
    /// <summary>The number of failed checks after which the client gives up the connection.</summary>
    private const int MAX_FAILED_CHECKS = 6;
    /// <summary>A little more than the time between two checks, in seconds.</summary>
    private const float CHECK_INTERVAL = 3.01f;
    /// <summary>The shortest pause after which the client gives up the connection, in seconds.</summary>
    private const int TOO_LONG_PAUSE = 160;

    /// <summary>The events that show or hide the wait circle.</summary>
    private readonly List<object?[]> mWaitCircle;
    private readonly List<object?[]> mErrors;
    /// <summary>Its completion makes the server close its connections.</summary>
    private readonly TaskCompletionSource mServerEnd = new();

    public NetworkManagerTests()
    {
        mWaitCircle = RecordEvents(KxEventType.OnShowOrHideWaitCircle);
        mErrors = RecordEvents(KxEventType.OnNetError);
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        GlobalContext.appMgr.isLoadComplete = true;
        Network.GetReachability = () => Reachability.Local;
        Step();
    }

    [Fact]
    public void The_sixth_check_without_a_network_ends_the_connection()
    {
        using TcpService server = ConnectToServer();
        Network.GetReachability = () => Reachability.None;

        RunChecks(MAX_FAILED_CHECKS - 1);
        // The player sees the wait circle, without a text.
        Assert.Equal([true, ""], Assert.Single(mWaitCircle));
        Assert.True(Network.IsConnected());

        RunChecks(1);
        Assert.Single(mErrors);
        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void The_connection_continues_when_the_network_returns_in_time()
    {
        // The scripts receive this number for a mobile network.
        const long MOBILE = 1;
        using TcpService server = ConnectToServer();
        List<object?[]> changes = RecordEvents(KxEventType.OnNetChange);

        Network.GetReachability = () => Reachability.None;
        RunChecks(2);
        Network.GetReachability = () => Reachability.Mobile;
        RunChecks(10);

        Assert.Equal(MOBILE, Assert.Single(changes)[0]);
        Assert.Equal([true, false], mWaitCircle.Select(args => args[0]));
        Assert.Empty(mErrors);
        Assert.True(Network.IsConnected());
    }

    [Fact]
    public void A_lost_connection_is_reported_only_once()
    {
        using TcpService server = ConnectToServer();
        mServerEnd.SetResult();
        Until(Network.HasConnectionFailed, "the end of the connection");

        RunChecks(MAX_FAILED_CHECKS + 2);

        Assert.Single(mErrors);
    }

    /// <summary>A phone stops the game during a pause, and the server ends the session after a while.</summary>
    [Theory]
    [InlineData(TOO_LONG_PAUSE - 1, true)]
    [InlineData(TOO_LONG_PAUSE, false)]
    public void The_connection_survives_only_a_short_pause(int seconds, bool survives)
    {
        using TcpService server = ConnectToServer();
        long now = 1000;
        Network.GetClockSeconds = () => now;

        GlobalContext.eventDispatcher.Execute(KxEventType.OnPause, []);
        now += seconds;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnResume, []);

        Assert.Equal(survives, Network.IsConnected());
        Assert.Equal(survives, mErrors.Count == 0);
    }

    /// <summary>A minimized window counts as paused, but the game still runs and keeps its connection.</summary>
    [Fact]
    public void The_connection_survives_a_long_pause_if_the_game_continues_to_run()
    {
        using TcpService server = ConnectToServer();
        long now = 1000;
        Network.GetClockSeconds = () => now;

        GlobalContext.eventDispatcher.Execute(KxEventType.OnPause, []);
        // The client checks the connection every 3 seconds. After 200 checks, the pause has lasted for ten minutes.
        for (int i = 0; i < 200; i++)
        {
            now += 3;
            RunChecks(1);
        }

        GlobalContext.eventDispatcher.Execute(KxEventType.OnResume, []);

        Assert.True(Network.IsConnected());
        Assert.Empty(mErrors);
    }

    [Fact]
    public void The_connection_of_a_minimized_game_ends_if_the_machine_was_asleep()
    {
        using TcpService server = ConnectToServer();
        long now = 1000;
        Network.GetClockSeconds = () => now;

        GlobalContext.eventDispatcher.Execute(KxEventType.OnPause, []);
        // No check has run for ten minutes.
        now += 600;
        RunChecks(1);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnResume, []);

        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void A_failed_attempt_does_not_affect_the_next_connection()
    {
        using (var listener = new TcpListener(IPAddress.Loopback, 0))
        {
            listener.Start();
            int unusedPort = ((IPEndPoint)listener.LocalEndpoint).Port;
            listener.Stop();
            Assert.False(Network.Connect("127.0.0.1", unusedPort, _ => { }, bLogin: false));
        }

        using TcpService server = ConnectToServer();
        RunChecks(10);

        Assert.True(Network.IsConnected());
        Assert.Empty(mErrors);
    }

    /// <summary>
    /// The server accepts the connection only after some frames. If the client waited for that, the test would never
    /// end.
    /// </summary>
    [Fact]
    public void The_game_continues_while_a_connection_is_established()
    {
        using var listener = new Socket(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);
        listener.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        listener.Listen(0);
        int port = ((IPEndPoint)listener.LocalEndPoint!).Port;
        // The operating system accepts one connection itself. This one makes all further connections wait.
        using var first = new TcpClient("127.0.0.1", port);

        bool isOpened = false;
        Network.ConnectInBackground("127.0.0.1", port, _ => { }, bLogin: false, () => isOpened = true);
        Step(5);
        Assert.False(Network.IsConnected());

        using Socket accepted = listener.Accept();
        Until(() => isOpened, "the connection");
        Assert.True(Network.IsConnected());
    }

    [Fact]
    public void A_cancelled_attempt_to_connect_has_no_effect()
    {
        using var server = new TcpService(0, (_, end) => mServerEnd.Task.WaitAsync(end));

        Network.ConnectInBackground(
            "127.0.0.1", server.Port, _ => { }, bLogin: false, () => Assert.Fail("The connection was cancelled before."));
        Network.Disconnect();
        Step(5);

        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void Data_of_an_old_connection_is_dropped()
    {
        byte[] frame = LogicPacket.CreateFrame([65]);
        using var server = new TcpService(0, async (stream, end) =>
        {
            await stream.WriteAsync(frame, end);
            await Task.Delay(Timeout.Infinite, end);
        });
        for (int i = 0; i < 20; i++)
        {
            Assert.True(Network.Connect("127.0.0.1", server.Port, _ => Assert.Fail("This connection is old."), bLogin: false));
            // Sometimes the data has arrived by now, but the game handles it only in the next frame.
            Thread.Yield();
        }

        var received = new List<byte[]>();
        Assert.True(Network.Connect("127.0.0.1", server.Port, received.Add, bLogin: false));
        Until(() => received.Count > 0, "the message");
        Step(5);

        Assert.Equal([65], Assert.Single(received));
    }

    /// <summary>
    /// The client stops reading when more than 4 MB wait for the game. Empty messages count, too, with 64 bytes each.
    /// </summary>
    [Theory]
    [InlineData(1, 60_000)]
    [InlineData(30_000, 0)]
    public void The_client_disconnects_from_a_server_that_sends_too_much(int messageCount, int messageLength)
    {
        byte[] message = LogicPacket.CreateFrame(new byte[messageLength]);
        byte[] data = [.. Enumerable.Repeat(message, messageCount).SelectMany(bytes => bytes)];
        using var server = new TcpService(0, async (stream, end) =>
        {
            while (true)
                await stream.WriteAsync(data, end);
        });

        Assert.True(Network.Connect("127.0.0.1", server.Port, _ => { }, bLogin: false));
        // The game handles no data meanwhile, because no frames pass.
        Poll.Until(Network.HasConnectionFailed);
        // The client reports the lost connection only after these checks.
        RunChecks(MAX_FAILED_CHECKS);

        Assert.Single(mErrors);
    }

    [Fact]
    public void A_message_that_is_too_long_is_not_encoded()
    {
        // With the two bytes of its length, this message is one byte shorter than the buffer.
        const int MAX_LENGTH = KxConnection.MAX_BUFFER_SIZE - 3;
        var connection = new KxConnection(bLogin: false);
        byte[] message = new byte[KxConnection.MAX_BUFFER_SIZE];

        connection.Encode(message, MAX_LENGTH, out int size, bHeader: true);
        Assert.Equal(MAX_LENGTH + 2, size);

        connection.Encode(message, MAX_LENGTH + 1, out size, bHeader: true);
        Assert.Equal(0, size);
        Assert.Equal([$"encode data too long:{MAX_LENGTH + 1}"], Errors);
    }

    /// <summary>If a server was merged into another one, the ID of that server counts.</summary>
    [Theory]
    [InlineData("3", "server3")]
    [InlineData("0", "server7")]
    [InlineData("-1", "server7")]
    public void The_server_name_contains_the_id_of_the_merged_server(string masterId, string serverName)
    {
        ConnectHelper.connectParams.serverId = "7";
        ConnectHelper.connectParams.masterId = masterId;

        Assert.Equal(serverName, ConnectHelper.connectParams.GetDoor());
    }

    [Theory]
    [InlineData("::1&&ipv6", "::1", AddressFamily.InterNetworkV6)]
    [InlineData("127.0.0.1", "127.0.0.1", AddressFamily.InterNetwork)]
    [InlineData("game.example", "game.example", AddressFamily.InterNetwork)]
    public void An_address_is_ipv4_unless_it_is_marked_as_ipv6(string address, string addressWithoutMark, AddressFamily family)
    {
        CompatibilityIP.GetIpType(address, serverPort: "1", out string foundAddress, out AddressFamily foundFamily);

        Assert.Equal(addressWithoutMark, foundAddress);
        Assert.Equal(family, foundFamily);
    }

    private TcpService ConnectToServer()
    {
        var server = new TcpService(0, (_, end) => mServerEnd.Task.WaitAsync(end));
        Assert.True(Network.Connect("127.0.0.1", server.Port, _ => { }, bLogin: false));
        return server;
    }

    /// <summary>Advances the time until the client has checked the connection this many times.</summary>
    private void RunChecks(int count) => Step(count, CHECK_INTERVAL);
}
