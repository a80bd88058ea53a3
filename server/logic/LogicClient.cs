using System.Buffers.Binary;
using System.Net.Sockets;

namespace Kestrun.Server;

/// <summary>
/// A client whose session the logic server has accepted: its requests come in, replies and events go out.
/// </summary>
internal sealed class LogicClient(NetworkStream stream, Session session, LogicSchema schema)
{
    private const int MASKED = 32;
    private const int HEAD = 6;
    private const int TAIL = 4;
    private const int REVISE = 5;
    /// <summary>The client reads no longer batches; the rest waits for its next request.</summary>
    private const int LARGEST_BATCH = 60_000;
    private const int MOST_RECORDS = 255;
    private const long FIRST_ENTITY = 1_000_000;

    private readonly Queue<byte[]> mEvents = new();
    /// <summary>The session of the request for events that is out; 0 without one.</summary>
    private int mWaiting;
    private int mLastIndex;

    public Session Session => session;

    /// <summary>Who plays, once a role has been logged in.</summary>
    public Role? Role { get; set; }

    /// <summary>The scene in which others see the role; 0 while it is in none.</summary>
    public int SceneId { get; set; }

    public long EntityId => FIRST_ENTITY + Role!.Id;

    /// <summary>Takes the mask off a packet and splits it.</summary>
    public (int Session, int Tag, ReadOnlyMemory<byte> Body) Open(byte[] packet)
    {
        if (packet.Length < HEAD + TAIL)
            throw new InvalidDataException($"a packet of {packet.Length} bytes is too short");
        for (int i = 0; i < packet.Length && i < MASKED; i++)
            packet[i] ^= session.Secret[i % session.Secret.Length];
        int index = BinaryPrimitives.ReadInt32BigEndian(packet.AsSpan(^TAIL..));
        if (index <= mLastIndex)
            throw new InvalidDataException($"packet {index} came after packet {mLastIndex}");
        mLastIndex = index;
        return (BinaryPrimitives.ReadInt32BigEndian(packet),
            BinaryPrimitives.ReadUInt16BigEndian(packet.AsSpan(4)),
            packet.AsMemory(HEAD..^TAIL));
    }

    public void Reply(int to, ReadOnlySpan<byte> body)
    {
        byte[] frame = new byte[2 + 4 + body.Length + REVISE];
        BinaryPrimitives.WriteUInt16BigEndian(frame, (ushort)(frame.Length - 2));
        BinaryPrimitives.WriteInt32BigEndian(frame.AsSpan(2), to);
        body.CopyTo(frame.AsSpan(6));
        frame[^REVISE] = 1;
        try
        {
            stream.Write(frame);
        }
        catch (IOException)
        {
            // It may be another client that has something to tell: only this one ends.
            stream.Close();
        }
    }

    /// <summary>Keeps an event until the client asks, which it nearly always has done.</summary>
    public void Tell(byte[] record)
    {
        mEvents.Enqueue(record);
        SendEvents();
    }

    public void AskForEvents(int request)
    {
        mWaiting = request;
        SendEvents();
    }

    public void Close() => stream.Close();

    private void SendEvents()
    {
        if (mWaiting == 0 || mEvents.Count == 0)
            return;
        var batch = new List<byte> { 0 };
        while (batch[0] < MOST_RECORDS && mEvents.TryPeek(out byte[]? record) &&
            (batch[0] == 0 || batch.Count + record.Length < LARGEST_BATCH))
        {
            batch.AddRange(mEvents.Dequeue());
            batch[0]++;
        }

        Reply(mWaiting, schema.Pack([.. batch]));
        mWaiting = 0;
    }
}
