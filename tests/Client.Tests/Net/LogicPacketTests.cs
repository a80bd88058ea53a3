namespace Kestrun.Tests.Net;

/// <summary>
/// Client, local server and bots share the code for this form, so its bytes stand here once more: other servers know
/// nothing of that code.
/// </summary>
public sealed class LogicPacketTests
{
    private static readonly byte[] mKey = [0x10, 0x20, 0x30, 0x40, 0x50, 0x60, 0x70, 0x80];

    [Fact]
    public void A_request_has_its_first_32_bytes_masked()
    {
        byte[] packet = new byte[64];
        byte[] body = Enumerable.Repeat((byte)0xFF, 30).ToArray();
        Assert.Equal(40, LogicPacket.WriteRequest(packet, 0x01020304, 0x0506, body, 0x0708090A, mKey));
        Assert.Equal(
            "1122334455668F7F" + "EFDFCFBFAF9F8F7F" + "EFDFCFBFAF9F8F7F" + "EFDFCFBFAF9F8F7F" + "FFFFFFFF0708090A",
            Convert.ToHexString(packet, 0, 40));

        LogicPacket.Request request = LogicPacket.ReadRequest(packet[..40], mKey);
        Assert.Equal((0x01020304, 0x0506, 0x0708090A), (request.Session, request.Tag, request.Index));
        Assert.Equal(body, request.Body.ToArray());
        Assert.Throws<InvalidDataException>(() => LogicPacket.ReadRequest(new byte[9], mKey));
    }

    [Fact]
    public void A_reply_has_nine_bytes_around_its_body_and_its_length_before_it()
    {
        byte[] reply = LogicPacket.CreateReply(0x01020304, [7, 8]);
        Assert.Equal("01020304" + "0708" + "0000000000", Convert.ToHexString(reply));
        Assert.Equal("000B01020304", Convert.ToHexString(LogicPacket.CreateFrame(reply), 0, 6));
        (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(reply);
        Assert.Equal(0x01020304, session);
        Assert.Equal([7, 8], body.ToArray());
    }

    [Fact]
    public void An_event_follows_its_tag_and_length() =>
        Assert.Equal("010200020708", Convert.ToHexString(LogicPacket.CreateEventRecord(0x0102, [7, 8])));
}
