namespace Kestrun.Tests.Net;

public sealed class ProtoManagerTests : NetTest
{
    /// <summary>The tag of "aoiEvent", a protocol of events.</summary>
    private const int AOI_EVENT = 201;
    private const int UNKNOWN_TAG = 999;
    /// <summary>The maximum size of a packet in bytes. Its body can have 10 bytes less.</summary>
    private const int MAX_PACKET = 4096;
    private const int MAX_BODY = 4086;

    /// <summary>The values of the events that have reached their callback.</summary>
    private readonly List<int> mReceived = [];
    /// <summary>The session number of the last request for events.</summary>
    private int mEventSession;

    public ProtoManagerTests() =>
        ProtoHelper.RegProto("aoiEvent", proto => mReceived.Add(proto.originObj!["retcode"]!.AsInt()));

    [Fact]
    public void A_packet_contains_session_tag_body_and_running_number()
    {
        const int TAG = 0x0102;
        using var server = new SilentServer();
        Assert.True(Network.Connect("127.0.0.1", server.Port, Proto.RecvProto, bLogin: false));

        // The first request has no arguments, and therefore no body.
        Assert.Equal(1, Proto.SendProto("requestEvent", args: null));
        Assert.Equal(2, Proto.SendProto(TAG, new byte[MAX_BODY]));

        Until(() => server.Packets.Length == 2, "both packets");
        byte[][] packets = server.Packets;
        // The tag of "requestEvent" is 1.
        Assert.Equal("00000001" + "0001" + "00000001", Convert.ToHexString(packets[0]));
        Assert.Equal(MAX_PACKET, packets[1].Length);
        Assert.Equal("00000002" + "0102", Convert.ToHexString(packets[1][..6]));
        Assert.Equal("00000002", Convert.ToHexString(packets[1][^4..]));
    }

    [Fact]
    public void Invalid_requests_are_not_sent()
    {
        ExpectErrors();
        using var server = new SilentServer();
        Assert.True(Network.Connect("127.0.0.1", server.Port, Proto.RecvProto, bLogin: false));

        Assert.Equal(0, Proto.SendProto("no such request", args: null));
        Assert.Equal(0, Proto.SendProto(tag: 258, new byte[MAX_BODY + 1]));
        Assert.Equal(0, Proto.SendProto(tag: 65536, []));
        // The unknown request has used the session number 1.
        Assert.Equal(2, Proto.SendProto("requestEvent", args: null));

        Until(() => server.Packets.Length > 0, "the valid request");
        // The running number shows that this was the first packet.
        Assert.Equal("00000001", Convert.ToHexString(server.Packets[0][^4..]));
        Assert.Equal(
            [
                "request proto failure: no such request", $"data length too large:{MAX_BODY + 1}",
                "tag id is overflow:65536",
            ], Errors);
    }

    [Fact]
    public void The_events_of_a_batch_keep_their_order()
    {
        ReceiveBatch([CreateEvent(AOI_EVENT, 1), CreateEvent(AOI_EVENT, 2), CreateEvent(AOI_EVENT, 3)]);
        ReceiveBatch([]);

        Assert.Equal([1, 2, 3], mReceived);
    }

    [Fact]
    public void Events_that_were_held_back_keep_their_order()
    {
        RequestEvents();
        Proto.specialPaused = true;
        ReceiveBatch([CreateEvent(AOI_EVENT, 1), CreateEvent(AOI_EVENT, 2)]);
        Step();
        Assert.Empty(mReceived);

        Proto.specialPaused = false;
        Step();

        Assert.Equal([1, 2], mReceived);
    }

    [Fact]
    public void Invalid_events_do_not_affect_the_events_before_them()
    {
        // The message of this event has only one byte, which is too short for a record.
        byte[] malformed = [0, AOI_EVENT, 0, 1, 7];
        // An event with the tag 0 has no message. After an unknown tag, the rest of the batch is lost.
        ReceiveBatch(
        [
            CreateEvent(0, null), CreateEvent(AOI_EVENT, 1), malformed, CreateEvent(AOI_EVENT, 2),
            CreateEvent(UNKNOWN_TAG, 3), CreateEvent(AOI_EVENT, 4),
        ]);
        Step();

        Assert.Equal([1, 2], mReceived);
        Assert.Contains("parse single pack error.", Errors);
        // The batch is one reply, and the client couldn't read it to its end.
        AssertOneFailedReply();
    }

    [Fact]
    public void An_event_that_is_longer_than_its_batch_does_not_affect_the_event_before_it()
    {
        // The last two bytes are the length of the event's message, which is missing.
        byte[] tooLong = [0, AOI_EVENT, 255, 255];

        ReceiveBatch([CreateEvent(AOI_EVENT, 1), tooLong]);
        Step();

        // The first event isn't read again.
        Assert.Equal([1], mReceived);
        AssertOneFailedReply();
    }

    /// <summary>A reply has at least 9 bytes.</summary>
    [Fact]
    public void A_reply_that_is_too_short_causes_an_error()
    {
        Proto.RecvProto([1, 2, 3, 4, 5, 6, 7, 8]);

        AssertOneFailedReply();
    }

    /// <summary>
    /// A frame without any content is invalid, so the client disconnects at once. It accepts up to 100 replies in a row
    /// that it hasn't requested.
    /// </summary>
    [Theory]
    [InlineData(0, 1)]
    // A reply has at least 9 bytes, so this one can't be read.
    [InlineData(8, 101)]
    // This one is long enough, but no request has its session number.
    [InlineData(20, 101)]
    public void The_client_disconnects_from_a_server_that_sends_only_invalid_replies(int length, int maxReplies)
    {
        ExpectErrors();
        using var server = new SilentServer();
        Assert.True(Network.Connect("127.0.0.1", server.Port, Proto.RecvProto, bLogin: false));

        for (int i = 0; i < maxReplies; i++)
        {
            Assert.True(Network.IsConnected());
            Proto.RecvProto([.. Enumerable.Repeat((byte)7, length)]);
        }

        Assert.False(Network.IsConnected());
    }

    [Fact]
    public void A_failing_callback_does_not_affect_the_next_event()
    {
        ProtoHelper.RegProto("aoiEvent", proto =>
        {
            mReceived.Add(proto.originObj!["retcode"]!.AsInt());
            if (mReceived.Count == 1)
                throw new InvalidOperationException("on purpose");
        });

        ReceiveBatch([CreateEvent(AOI_EVENT, 1), CreateEvent(AOI_EVENT, 2)]);
        Step();

        Assert.Equal([1, 2], mReceived);
        Assert.NotEmpty(Errors);
    }

    [Fact]
    public void A_refusal_is_passed_to_its_callback_and_then_raised_as_an_event()
    {
        const int CODE = 5;
        var order = new List<string>();
        GlobalContext.eventDispatcher.Register(KxEventType.OnErrorCode, (long code) => order.Add($"event {code}"));
        ProtoHelper.RegProto("logout", proto => order.Add($"callback {proto.retCode}"));
        int session = Proto.SendProto("logout", args: null);
        byte[] refusal = LogicPacket.CreateReply(session, Pack(CreateNumberRecord(CODE)));

        Proto.RecvProto(refusal);
        // The request is already answered, so the second reply is ignored.
        Proto.RecvProto(refusal);

        Assert.Equal([$"callback {CODE}", $"event {CODE}"], order);
    }

    /// <summary>Checks that the client has logged exactly one reply that it couldn't read.</summary>
    private void AssertOneFailedReply() =>
        Assert.Single(Errors, error => error.StartsWith("uppack response error:", StringComparison.Ordinal));

    private void RequestEvents()
    {
        Proto.StartSpecialProto();
        mEventSession++;
    }

    /// <summary>Passes a batch of events to the client, as the reply to its last request for events.</summary>
    private void ReceiveBatch(byte[][] events)
    {
        if (mEventSession == 0)
            RequestEvents();
        byte[] batch = [(byte)events.Length, .. events.SelectMany(bytes => bytes)];
        Proto.RecvProto(LogicPacket.CreateReply(mEventSession, Pack(batch)));
        // After each batch the client requests the next one, unless events are held back.
        if (!Proto.specialPaused)
            mEventSession++;
    }

    /// <param name="value">The value in the event's message; null for an event without a message.</param>
    private static byte[] CreateEvent(int tag, int? value) =>
        LogicPacket.CreateEventRecord(tag, value is null ? [] : CreateNumberRecord(value.Value));

    /// <summary>
    /// Creates a record whose first field has a small value: the number of words, and a word with the value, see
    /// <see cref="SpCodec"/>.
    /// </summary>
    private static byte[] CreateNumberRecord(int value) => [1, 0, (byte)(2 * value + 2), 0];

    private static byte[] Pack(byte[] bytes)
    {
        var packed = new SpStream(4096);
        SpPacker.Pack(new SpStream(bytes, 0, bytes.Length, bytes.Length), packed);
        return packed.Buffer[..packed.Length];
    }
}
