namespace Kestrun.Tests.Net;

/// <summary>
/// Compares packets with the exact bytes that other servers expect. Tests with the local server don't notice a changed
/// format, because client and server share the code for it.
/// </summary>
public sealed class LogicPacketTests
{
    private static readonly byte[] mKey = [0x10, 0x20, 0x30, 0x40, 0x50, 0x60, 0x70, 0x80];

    [Fact]
    public void The_first_32_bytes_of_a_request_are_masked()
    {
        const int SESSION = 0x01020304;
        const int TAG = 0x0506;
        const int INDEX = 0x0708090A;
        // Session, tag and running number need 10 bytes.
        const int SIZE = 40;
        const int MASKED_SIZE = 32;
        byte[] body = Enumerable.Repeat((byte)0xFF, 30).ToArray();
        byte[] expected = [0x01, 0x02, 0x03, 0x04, 0x05, 0x06, .. body, 0x07, 0x08, 0x09, 0x0A];
        // The mask is the key, repeated.
        for (int i = 0; i < MASKED_SIZE; i++)
            expected[i] ^= mKey[i % mKey.Length];
        byte[] packet = new byte[64];

        int size = LogicPacket.WriteRequest(packet, SESSION, TAG, body, INDEX, mKey);

        Assert.Equal(SIZE, size);
        Assert.Equal(Convert.ToHexString(expected), Convert.ToHexString(packet, 0, SIZE));

        LogicPacket.Request request = LogicPacket.ReadRequest(packet[..SIZE], mKey);
        Assert.Equal(SESSION, request.Session);
        Assert.Equal(TAG, request.Tag);
        Assert.Equal(INDEX, request.Index);
        Assert.Equal(body, request.Body.ToArray());
    }

    /// <summary>Session, tag and running number need 10 bytes.</summary>
    [Fact]
    public void A_request_that_is_too_short_causes_an_exception() =>
        Assert.Throws<InvalidDataException>(() => LogicPacket.ReadRequest(new byte[9], mKey));

    /// <summary>The last five bytes are for a status and a running number. The client ignores both, so they are 0.</summary>
    [Fact]
    public void A_reply_consists_of_the_session_the_body_and_five_more_bytes()
    {
        const int SESSION = 0x01020304;

        byte[] reply = LogicPacket.CreateReply(SESSION, [7, 8]);

        Assert.Equal("01020304" + "0708" + "0000000000", Convert.ToHexString(reply));
        (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(reply);
        Assert.Equal(SESSION, session);
        Assert.Equal([7, 8], body.ToArray());
    }

    [Fact]
    public void A_frame_begins_with_the_length_of_the_packet()
    {
        byte[] frame = LogicPacket.CreateFrame([1, 2, 3]);

        Assert.Equal("0003" + "010203", Convert.ToHexString(frame));
    }

    [Fact]
    public void An_event_begins_with_its_tag_and_length()
    {
        byte[] record = LogicPacket.CreateEventRecord(tag: 0x0102, [7, 8]);

        Assert.Equal("0102" + "0002" + "0708", Convert.ToHexString(record));
    }
}
