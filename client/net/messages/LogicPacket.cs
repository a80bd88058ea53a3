using System.Buffers.Binary;

namespace Kestrun;

/// <summary>
/// The format of the messages between the client and the logic server. All numbers have their high byte first, and the
/// length of each packet precedes it.
/// <list type="bullet">
/// <item>A request consists of a session number (which identifies the request), a tag (the number of its protocol), the
/// body and a running number. Its first bytes are masked with the secret of the login, because the server expects that.
/// The mask doesn't protect the content.</item>
/// <item>A reply consists of the request's session number, the body, a status and a running number.</item>
/// <item>A batch of events consists of their count, followed by the tag, length and message of each event.</item>
/// </list>
/// </summary>
public static class LogicPacket
{
    public const int FRAME_HEAD_SIZE = 2;
    /// <summary>The maximum size of a whole request in bytes.</summary>
    public const int MAX_PACK_LENGTH = 4096;
    public const int MAX_BODY_LENGTH = MAX_PACK_LENGTH - PACK_HEAD_LENGTH;
    public const int EVENT_HEAD_LENGTH = TAG_LENGTH + 2;

    private const int SESSION_LENGTH = 4;
    private const int TAG_LENGTH = 2;
    private const int TAIL_LENGTH = 4;
    private const int PACK_HEAD_LENGTH = SESSION_LENGTH + TAG_LENGTH + TAIL_LENGTH;
    /// <summary>The size of the status and the running number at the end of a reply. The client ignores both.</summary>
    private const int RECV_REVISE_LENGTH = 5;
    private const int CRYPT_SIZE = 32;

    /// <summary>A request after its mask was removed.</summary>
    /// <param name="Index">The running number, which rises from one request to the next.</param>
    public readonly record struct Request(int Session, int Tag, ReadOnlyMemory<byte> Body, int Index);

    /// <summary>Writes a masked request.</summary>
    /// <returns>The length of the packet.</returns>
    public static int WriteRequest(
        Span<byte> packet, int session, int tag, ReadOnlySpan<byte> body, int index, ReadOnlySpan<byte> key)
    {
        packet = packet[..(body.Length + PACK_HEAD_LENGTH)];
        BinaryPrimitives.WriteInt32BigEndian(packet, session);
        BinaryPrimitives.WriteUInt16BigEndian(packet[SESSION_LENGTH..], (ushort)tag);
        body.CopyTo(packet[(SESSION_LENGTH + TAG_LENGTH)..]);
        BinaryPrimitives.WriteInt32BigEndian(packet[^TAIL_LENGTH..], index);
        ApplyMask(packet, key);
        return packet.Length;
    }

    /// <summary>Reads a request and removes the mask from its packet.</summary>
    public static Request ReadRequest(byte[] packet, ReadOnlySpan<byte> key)
    {
        if (packet.Length < PACK_HEAD_LENGTH)
            throw new InvalidDataException($"a packet of {packet.Length} bytes is too short");
        ApplyMask(packet, key);
        return new Request(
            BinaryPrimitives.ReadInt32BigEndian(packet),
            BinaryPrimitives.ReadUInt16BigEndian(packet.AsSpan(SESSION_LENGTH)),
            packet.AsMemory((SESSION_LENGTH + TAG_LENGTH)..^TAIL_LENGTH),
            BinaryPrimitives.ReadInt32BigEndian(packet.AsSpan(^TAIL_LENGTH..)));
    }

    /// <param name="session">The session number of the request.</param>
    public static byte[] CreateReply(int session, ReadOnlySpan<byte> body)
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

    /// <summary>Returns an event in the form that it has in a batch.</summary>
    public static byte[] CreateEventRecord(int tag, ReadOnlySpan<byte> message)
    {
        byte[] record = new byte[EVENT_HEAD_LENGTH + message.Length];
        BinaryPrimitives.WriteUInt16BigEndian(record, (ushort)tag);
        BinaryPrimitives.WriteUInt16BigEndian(record.AsSpan(TAG_LENGTH), checked((ushort)message.Length));
        message.CopyTo(record.AsSpan(EVENT_HEAD_LENGTH));
        return record;
    }

    public static (int Tag, int Length) ReadEventRecordHead(ReadOnlySpan<byte> record) =>
        (BinaryPrimitives.ReadUInt16BigEndian(record), BinaryPrimitives.ReadUInt16BigEndian(record[TAG_LENGTH..]));

    /// <summary>Returns a packet with its length before it, as it is sent.</summary>
    public static byte[] CreateFrame(ReadOnlySpan<byte> packet)
    {
        byte[] frame = new byte[FRAME_HEAD_SIZE + packet.Length];
        WriteLength(frame, packet.Length);
        packet.CopyTo(frame.AsSpan(FRAME_HEAD_SIZE));
        return frame;
    }

    public static void WriteLength(Span<byte> frame, int length) =>
        BinaryPrimitives.WriteUInt16BigEndian(frame, checked((ushort)length));

    public static int ReadLength(ReadOnlySpan<byte> frame) => BinaryPrimitives.ReadUInt16BigEndian(frame);

    private static void ApplyMask(Span<byte> packet, ReadOnlySpan<byte> key)
    {
        for (int i = 0; i < packet.Length && i < CRYPT_SIZE; i++)
            packet[i] ^= key[i % key.Length];
    }
}
