using System.Net.Sockets;
using System.Threading.Channels;

namespace Kestrun.Server;

/// <summary>
/// A client whose session the logic server has accepted: its requests come in, replies and events go out. Whoever has
/// something for it never waits: it is sent from a thread of its own, and who lets too much pile up is sent away.
/// </summary>
internal sealed class LogicClient(NetworkStream stream, Session session, LogicSchema schema) : IPlayer
{
    /// <summary>The client reads no longer batches; the rest waits for its next request.</summary>
    private const int LARGEST_BATCH = 60_000;
    private const int MOST_RECORDS = 255;
    /// <summary>Bytes that may wait for the client. A crowd makes as many in about two minutes.</summary>
    private const int MOST_WAITING = 4 * 1024 * 1024;
    /// <summary>
    /// Requests of which others hear: how many of them may come at once, and how many more with each step of the world. Who
    /// plays needs a fifth of that.
    /// </summary>
    private const int MOST_TURNS = 100;
    private const int TURNS = 5;

    private readonly SemaphoreSlim mTurns = new(MOST_TURNS, MOST_TURNS);
    private readonly Channel<byte[]> mFrames = Channel.CreateUnbounded<byte[]>();
    private readonly Queue<byte[]> mEvents = new();
    /// <summary>The bytes in both.</summary>
    private int mWaiting;
    /// <summary>The session of the request for events that is out; 0 without one.</summary>
    private int mEventRequest;
    private int mLastIndex;

    public string User => session.User;
    public Hero? Hero { get; set; }

    /// <summary>Reads a request, which must be newer than the last one.</summary>
    public LogicPacket.Request Open(byte[] packet)
    {
        LogicPacket.Request request = LogicPacket.ReadRequest(packet, session.Secret);
        if (request.Index <= mLastIndex)
            throw new InvalidDataException($"packet {request.Index} came after packet {mLastIndex}");
        mLastIndex = request.Index;
        return request;
    }

    /// <summary>Who asks for more than he may isn't read until he may again, and so floods nobody.</summary>
    public Task WaitForTurn(CancellationToken end) => mTurns.WaitAsync(end);

    public void Grant()
    {
        int missing = MOST_TURNS - mTurns.CurrentCount;
        if (missing > 0)
            mTurns.Release(Math.Min(TURNS, missing));
    }

    public void Reply(int to, ReadOnlySpan<byte> body)
    {
        byte[] frame = LogicPacket.MakeFrame(LogicPacket.MakeReply(to, body));
        mFrames.Writer.TryWrite(frame);
        CountWaiting(frame.Length);
    }

    /// <summary>For the next <see cref="SendEvents"/>.</summary>
    public void Tell(byte[] record)
    {
        mEvents.Enqueue(record);
        CountWaiting(record.Length);
    }

    public void AskForEvents(int request) => mEventRequest = request;

    /// <summary>Answers the request for events, if it is out and there are any.</summary>
    public void SendEvents()
    {
        if (mEventRequest == 0 || mEvents.Count == 0)
            return;
        var batch = new List<byte> { 0 };
        while (batch[0] < MOST_RECORDS && mEvents.TryPeek(out byte[]? record) &&
            (batch[0] == 0 || batch.Count + record.Length < LARGEST_BATCH))
        {
            batch.AddRange(mEvents.Dequeue());
            batch[0]++;
            CountWaiting(-record.Length);
        }

        Reply(mEventRequest, schema.Pack([.. batch]));
        mEventRequest = 0;
    }

    /// <summary>Brings the client what is for it, until it goes.</summary>
    public async Task SendFrames(CancellationToken end)
    {
        await foreach (byte[] frame in mFrames.Reader.ReadAllAsync(end))
        {
            await stream.WriteAsync(frame, end);
            CountWaiting(-frame.Length);
        }
        // Its server side then hears that it has gone.
        stream.Close();
    }

    /// <summary>It still gets what it was told before.</summary>
    public void Close()
    {
        SendEvents();
        mFrames.Writer.TryComplete();
    }

    private void CountWaiting(int bytes)
    {
        if (Interlocked.Add(ref mWaiting, bytes) > MOST_WAITING)
            stream.Close();
    }
}
