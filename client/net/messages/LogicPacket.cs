using System.Buffers.Binary;

namespace Kestrun;

/// <summary>
/// The form in which client and logic server talk. All numbers have their high byte first, and each packet follows its
/// length.
/// <list type="bullet">
/// <item>A request: session, tag, body, running number. Its first bytes are masked with the session's secret, because
/// the server expects it so; it hides nothing from anybody who looks.</item>
/// <item>A reply: the request's session, body, a status, running number.</item>
/// <item>A batch of events: their count, then for each of them its tag, its length and its message.</item>
/// </list>
/// </summary>
public static class LogicPacket
{
    public const int FRAME_HEAD_SIZE = 2;
    /// <summary>Bytes of a whole request.</summary>
    public const int MAX_PACK_LENGTH = 4096;
    public const int MAX_BODY_LENGTH = MAX_PACK_LENGTH - PACK_HEAD_LENGTH;
    public const int RECORD_HEAD_LENGTH = TAG_LENGTH + 2;

    private const int SESSION_LENGTH = 4;
    private const int TAG_LENGTH = 2;
    private const int TAIL_LENGTH = 4;
    private const int PACK_HEAD_LENGTH = SESSION_LENGTH + TAG_LENGTH + TAIL_LENGTH;
    /// <summary>A status and a running number, which no client reads.</summary>
    private const int RECV_REVISE_LENGTH = 5;
    private const int CRYPT_SIZE = 32;

    /// <summary>A request with the mask taken off.</summary>
    /// <param name="Index">Rises from one request to the next.</param>
    public readonly record struct Request(int Session, int Tag, ReadOnlyMemory<byte> Body, int Index);

    /// <returns>The packet's length.</returns>
    public static int WriteRequest(
        Span<byte> packet, int session, int tag, ReadOnlySpan<byte> body, int index, ReadOnlySpan<byte> key)
    {
        packet = packet[..(body.Length + PACK_HEAD_LENGTH)];
        BinaryPrimitives.WriteInt32BigEndian(packet, session);
        BinaryPrimitives.WriteUInt16BigEndian(packet[SESSION_LENGTH..], (ushort)tag);
        body.CopyTo(packet[(SESSION_LENGTH + TAG_LENGTH)..]);
        BinaryPrimitives.WriteInt32BigEndian(packet[^TAIL_LENGTH..], index);
        Mask(packet, key);
        return packet.Length;
    }

    /// <param name="packet">Is left without its mask.</param>
    public static Request ReadRequest(byte[] packet, ReadOnlySpan<byte> key)
    {
        if (packet.Length < PACK_HEAD_LENGTH)
            throw new InvalidDataException($"a packet of {packet.Length} bytes is too short");
        Mask(packet, key);
        return new Request(
            BinaryPrimitives.ReadInt32BigEndian(packet),
            BinaryPrimitives.ReadUInt16BigEndian(packet.AsSpan(SESSION_LENGTH)),
            packet.AsMemory((SESSION_LENGTH + TAG_LENGTH)..^TAIL_LENGTH),
            BinaryPrimitives.ReadInt32BigEndian(packet.AsSpan(^TAIL_LENGTH..)));
    }

    /// <param name="session">That of the request.</param>
    public static byte[] MakeReply(int session, ReadOnlySpan<byte> body)
    {
        byte[] packet = new byte[SESSION_LENGTH + body.Length + RECV_REVISE_LENGTH];
        BinaryPrimitives.WriteInt32BigEndian(packet, session);
        body.CopyTo(packet.AsSpan(SESSION_LENGTH));
        return packet;
    }

    public static (int Session, ArraySegment<byte> Body) ReadReply(byte[] packet)
    {
        int length = packet.Length - SESSION_LENGTH - RECV_REVISE_LENGTH;
        if (length < 0)
            throw new InvalidDataException($"a frame of {packet.Length} bytes has no room for a reply");
        return (BinaryPrimitives.ReadInt32BigEndian(packet), new ArraySegment<byte>(packet, SESSION_LENGTH, length));
    }

    /// <summary>An event as a batch holds it.</summary>
    public static byte[] MakeRecord(int tag, ReadOnlySpan<byte> message)
    {
        byte[] record = new byte[RECORD_HEAD_LENGTH + message.Length];
        BinaryPrimitives.WriteUInt16BigEndian(record, (ushort)tag);
        BinaryPrimitives.WriteUInt16BigEndian(record.AsSpan(TAG_LENGTH), checked((ushort)message.Length));
        message.CopyTo(record.AsSpan(RECORD_HEAD_LENGTH));
        return record;
    }

    public static (int Tag, int Length) ReadRecordHead(ReadOnlySpan<byte> record) =>
        (BinaryPrimitives.ReadUInt16BigEndian(record), BinaryPrimitives.ReadUInt16BigEndian(record[TAG_LENGTH..]));

    /// <summary>A packet behind its length, as it travels.</summary>
    public static byte[] MakeFrame(ReadOnlySpan<byte> packet)
    {
        byte[] frame = new byte[FRAME_HEAD_SIZE + packet.Length];
        WriteLength(frame, packet.Length);
        packet.CopyTo(frame.AsSpan(FRAME_HEAD_SIZE));
        return frame;
    }

    public static void WriteLength(Span<byte> frame, int length) =>
        BinaryPrimitives.WriteUInt16BigEndian(frame, checked((ushort)length));

    public static int ReadLength(ReadOnlySpan<byte> frame) => BinaryPrimitives.ReadUInt16BigEndian(frame);

    private static void Mask(Span<byte> packet, ReadOnlySpan<byte> key)
    {
        for (int i = 0; i < packet.Length && i < CRYPT_SIZE; i++)
            packet[i] ^= key[i % key.Length];
    }
}
