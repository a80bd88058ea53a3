using System.Net;
using System.Net.Sockets;
using Engine;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

public sealed class NetworkManagerTests : NetTest
{
    private readonly List<object?[]> mCircle;
    private readonly List<object?[]> mErrors;
    private readonly TaskCompletionSource mCut = new();

    public NetworkManagerTests()
    {
        mCircle = Listen(KxEventType.OnShowOrHideWaitCircle);
        mErrors = Listen(KxEventType.OnNetError);
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        GlobalContext.appMgr.isLoadComplete = true;
        Network.GetReachability = () => Reachability.Local;
        Step();
    }

    [Fact]
    public void The_sixth_check_without_a_network_gives_the_connection_up()
    {
        using TcpService server = Connect();
        Network.GetReachability = () => Reachability.None;
        Check(5);
        Assert.Equal([true, ""], Assert.Single(mCircle));
        Assert.True(Network.IsConnected());
        Check(1);
        Assert.Single(mErrors);
        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void A_network_that_returns_is_told_of()
    {
        using TcpService server = Connect();
        List<object?[]> changes = Listen(KxEventType.OnNetChange);
        Network.GetReachability = () => Reachability.None;
        Check(2);
        Network.GetReachability = () => Reachability.Mobile;
        Check(10);
        Assert.Equal(1L, Assert.Single(changes)[0]);
        Assert.Equal([true, false], mCircle.Select(args => args[0]));
        Assert.Empty(mErrors);
        Assert.True(Network.IsConnected());
    }

    [Fact]
    public void A_cut_connection_is_given_up_after_six_checks_once()
    {
        using TcpService server = Connect();
        mCut.SetResult();
        Until(Network.HasFailed, "the cut");
        mErrors.Clear();
        GlobalContext.appMgr.isLoadComplete = true;
        Check(8);
        Assert.Single(mErrors);
    }

    /// <summary>A phone's game sleeps meanwhile, and its server gives it up. A minimized window plays on.</summary>
    [Theory]
    [InlineData(159, false, true)]
    [InlineData(160, false, false)]
    [InlineData(600, true, true)]
    public void After_a_pause_a_connection_serves_if_it_was_short_or_the_game_ran_on(int seconds, bool runsOn, bool isKept)
    {
        using TcpService server = Connect();
        long now = 1000;
        Network.GetClockSeconds = () => now;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnPause, []);
        for (int left = seconds; left > 0; left -= runsOn ? 3 : seconds)
        {
            now += runsOn ? 3 : seconds;
            if (runsOn)
                Check(1);
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnResume, []);
        Assert.Equal(isKept, Network.IsConnected());
        Assert.Equal(isKept, mErrors.Count == 0);
    }

    [Fact]
    public void A_machine_that_slept_behind_a_minimized_window_has_lost_its_connection()
    {
        using TcpService server = Connect();
        long now = 1000;
        Network.GetClockSeconds = () => now;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnPause, []);
        now += 600;
        Check(1);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnResume, []);
        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void An_attempt_that_failed_is_no_mark_against_the_next_connection()
    {
        using (var listener = new TcpListener(IPAddress.Loopback, 0))
        {
            listener.Start();
            int port = ((IPEndPoint)listener.LocalEndpoint).Port;
            listener.Stop();
            Assert.False(Network.Connect("127.0.0.1", port, _ => { }, bLogin: false));
        }

        using TcpService server = Connect();
        Check(10);
        Assert.True(Network.IsConnected());
        Assert.Empty(mErrors);
    }

    /// <summary>If this waited, it would do so for ever: only afterwards is there anybody to answer.</summary>
    [Fact]
    public void Frames_go_on_while_a_connection_comes_about()
    {
        using var listener = new Socket(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);
        listener.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        listener.Listen(0);
        var address = (IPEndPoint)listener.LocalEndPoint!;
        // The one that the system lets wait; it doesn't answer the next.
        using var first = new TcpClient("127.0.0.1", address.Port);

        bool isOpened = false;
        Network.ConnectInBackground("127.0.0.1", address.Port, _ => { }, bLogin: false, () => isOpened = true);
        Step(5);
        Assert.False(Network.IsConnected());
        using Socket accepted = listener.Accept();
        Until(() => isOpened, "the connection");
        Assert.True(Network.IsConnected());

        Network.ConnectInBackground("127.0.0.1", address.Port, _ => { }, bLogin: false, () => Assert.Fail("too late"));
        Network.Disconnect();
        Step(5);
        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void What_an_old_connection_had_received_reaches_nobody()
    {
        using var talker = new TcpService(0, async (stream, end) =>
        {
            await stream.WriteAsync((byte[])[0, 1, 65], end);
            await Task.Delay(Timeout.Infinite, end);
        });
        var received = new List<byte[]>();
        for (int i = 0; i < 20; i++)
        {
            Assert.True(Network.Connect("127.0.0.1", talker.Port, _ => Assert.Fail("too late"), bLogin: false));
            // Now and then the byte has come already, but no frame has passed.
            Thread.Yield();
        }

        Assert.True(Network.Connect("127.0.0.1", talker.Port, received.Add, bLogin: false));
        Until(() => received.Count > 0, "the message");
        Step(5);
        Assert.Equal([65], Assert.Single(received));
    }

    /// <summary>Also when there is nothing in its messages.</summary>
    [Theory]
    [InlineData(1, 60_000)]
    [InlineData(30_000, 0)]
    public void A_server_that_sends_more_than_frames_can_read_is_given_up(int count, int length)
    {
        byte[] frame = [.. Enumerable.Repeat(LogicPacket.CreateFrame(new byte[length]), count).SelectMany(part => part)];
        using var talker = new TcpService(0, async (stream, end) =>
        {
            while (true)
                await stream.WriteAsync(frame, end);
        });
        Assert.True(Network.Connect("127.0.0.1", talker.Port, _ => { }, bLogin: false));
        // No frame passes meanwhile.
        Patience.Until(Network.HasFailed);
        Check(6);
        Assert.Single(mErrors);
    }

    [Fact]
    public void A_message_that_fits_no_frame_is_refused()
    {
        var connection = new KxConnection(bLogin: false);
        connection.Encode(new byte[65535], 65532, out int size, bHeader: true);
        Assert.Equal(65534, size);
        connection.Encode(new byte[65535], 65533, out size, bHeader: true);
        Assert.Equal(0, size);
        Assert.Equal(["encode data too long:65533"], Errors);
    }

    [Theory]
    [InlineData("3", "server3")]
    [InlineData("0", "server7")]
    [InlineData("-1", "server7")]
    public void A_merged_server_is_known_by_its_master(string master, string door)
    {
        ConnectHelper.connectParams.serverId = "7";
        ConnectHelper.connectParams.masterId = master;
        Assert.Equal(door, ConnectHelper.connectParams.GetDoor());
    }

    [Theory]
    [InlineData("::1&&ipv6", "::1", AddressFamily.InterNetworkV6)]
    [InlineData("127.0.0.1", "127.0.0.1", AddressFamily.InterNetwork)]
    [InlineData("game.example", "game.example", AddressFamily.InterNetwork)]
    public void A_mark_selects_the_address_family(string host, string address, AddressFamily family)
    {
        CompatibilityIP.GetIpType(host, "1", out string found, out AddressFamily foundFamily);
        Assert.Equal((address, family), (found, foundFamily));
    }

    private TcpService Connect()
    {
        var server = new TcpService(0, (_, end) => mCut.Task.WaitAsync(end));
        Assert.True(Network.Connect("127.0.0.1", server.Port, _ => { }, bLogin: false));
        return server;
    }

    /// <summary>Lets so many checks come due.</summary>
    private void Check(int count) => Step(count, 3.01f);
}
