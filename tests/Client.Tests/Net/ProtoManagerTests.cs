namespace Kestrun.Tests.Net;

public sealed class ProtoManagerTests : NetTest
{
    private const int EVENTS = 201;

    private readonly List<int> mTimes = [];
    /// <summary>Of the latest request for events; sessions count upwards.</summary>
    private int mPolls;

    public ProtoManagerTests() =>
        ProtoHelper.RegProto("aoiEvent", proto => mTimes.Add(proto.originObj!["retcode"]!.AsInt()));

    [Fact]
    public void A_packet_holds_session_tag_body_and_a_running_number()
    {
        ExpectErrors();
        using var server = new SilentServer();
        Assert.True(Network.Connect("127.0.0.1", server.Port, Proto.RecvProto, bLogin: false));
        Assert.Equal(1, Proto.SendProto("requestEvent", null));
        Assert.Equal(0, Proto.SendProto("no such request", null));
        Assert.Equal(3, Proto.SendProto(258, new byte[4086]));
        Assert.Equal(0, Proto.SendProto(258, new byte[4087]));
        Assert.Equal(0, Proto.SendProto(65536, []));
        Until(() => server.Packets.Length == 2, "both packets");
        byte[][] packets = server.Packets;
        Assert.Equal("00000001" + "0001" + "00000001", Convert.ToHexString(packets[0]));
        Assert.Equal(4096, packets[1].Length);
        Assert.Equal("00000003" + "0102", Convert.ToHexString(packets[1], 0, 6));
        Assert.Equal("00000002", Convert.ToHexString(packets[1], 4092, 4));
        Assert.Equal(
            [
                "request proto failure: no such request", "data length too large:4087", "tag id is overflow:65536",
            ], Errors);
    }

    [Fact]
    public void A_batch_is_handed_on_in_its_order()
    {
        Receive([Record(EVENTS, 1), Record(EVENTS, 2), Record(EVENTS, 3)]);
        Receive([]);
        Assert.Equal([1, 2, 3], mTimes);
    }

    [Fact]
    public void What_is_held_back_keeps_its_order()
    {
        Poll();
        Proto.specialPaused = true;
        Receive([Record(EVENTS, 1), Record(EVENTS, 2)], isPolled: true);
        Step();
        Assert.Empty(mTimes);
        Proto.specialPaused = false;
        Step();
        Assert.Equal([1, 2], mTimes);
    }

    [Fact]
    public void Broken_records_spoil_no_more_than_they_must()
    {
        // A record of tag 0 is its head alone. Of unknown kinds nobody knows what follows.
        Receive(
        [
            Record(0, null), Record(EVENTS, 1), [0, EVENTS, 0, 1, 7], Record(EVENTS, 2), Record(999, 3),
            Record(EVENTS, 4),
        ]);
        Step();
        Assert.Equal([1, 2], mTimes);
        // A length that lies must not make the rest be read again and again.
        Receive([Record(EVENTS, 5), [0, EVENTS, 255, 255]]);
        Step();
        Assert.Equal([1, 2, 5], mTimes);
        Proto.RecvProto([1, 2, 3, 4, 5, 6, 7, 8]);
        Assert.Contains("parse single pack error.", Errors);
        Assert.Equal(3, Errors.Count(error => error.StartsWith("uppack response error:", StringComparison.Ordinal)));
    }

    [Theory]
    [InlineData(0, 1)]
    [InlineData(8, 101)]
    [InlineData(20, 101)]
    public void A_server_that_only_talks_nonsense_is_given_up(int length, int count)
    {
        ExpectErrors();
        using var server = new SilentServer();
        Assert.True(Network.Connect("127.0.0.1", server.Port, Proto.RecvProto, bLogin: false));
        for (int i = 0; i < count; i++)
        {
            Assert.True(Network.IsConnected());
            Proto.RecvProto([.. Enumerable.Repeat((byte)7, length)]);
        }
        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void A_callback_that_fails_keeps_the_next_ones_from_nothing()
    {
        ProtoHelper.RegProto("aoiEvent", proto =>
        {
            mTimes.Add(proto.originObj!["retcode"]!.AsInt());
            if (mTimes.Count == 1)
                throw new InvalidOperationException("on purpose");
        });
        Receive([Record(EVENTS, 1), Record(EVENTS, 2)]);
        Step();
        Assert.Equal([1, 2], mTimes);
        Assert.NotEmpty(Errors);
    }

    [Fact]
    public void A_refusal_reaches_its_callback_and_then_everybody()
    {
        var seen = new List<string>();
        GlobalContext.eventDispatcher.Register(KxEventType.OnErrorCode, (long code) => seen.Add($"event {code}"));
        ProtoHelper.RegProto("logout", proto => seen.Add($"reply {proto.retCode}"));
        int session = Proto.SendProto("logout", null);
        Proto.RecvProto(LogicPacket.CreateReply(session, Pack([1, 0, 12, 0])));
        Proto.RecvProto(LogicPacket.CreateReply(session, Pack([1, 0, 12, 0])));
        Assert.Equal(["reply 5", "event 5"], seen);
    }

    private void Poll()
    {
        Proto.StartSpecialProto();
        mPolls++;
    }

    private void Receive(byte[][] records, bool isPolled = false)
    {
        if (!isPolled && mPolls == 0)
            Poll();
        Proto.RecvProto(LogicPacket.CreateReply(mPolls, Pack([(byte)records.Length, .. records.SelectMany(record => record)])));
        // The reply has sent the next request for events, unless they are held back.
        if (!Proto.specialPaused)
            mPolls++;
    }

    /// <summary>A record whose message has one small number.</summary>
    private static byte[] Record(int tag, int? value) =>
        LogicPacket.CreateEventRecord(tag, value is { } number ? [1, 0, (byte)(2 * number + 2), 0] : []);

    private static byte[] Pack(byte[] plain)
    {
        var packed = new SpStream(4096);
        SpPacker.Pack(new SpStream(plain, 0, plain.Length, plain.Length), packed);
        return packed.Buffer[..packed.Length];
    }
}
