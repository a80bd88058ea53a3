using System.Net.Sockets;
using System.Threading.Channels;

namespace Kestrun.Server;

/// <summary>
/// A client whose session the logic server has accepted: its requests come in, replies and events go out. Whoever has
/// something for it only puts that down: it is packed and sent by itself, and what goes wrong with that ends this connection and
/// concerns nobody else. Who lets too much pile up is sent away.
/// </summary>
internal sealed class LogicClient(NetworkStream stream, Session session, LogicSchema schema) : IPlayer
{
    /// <summary>The client reads no longer batches; the rest waits for its next request.</summary>
    private const int LARGEST_BATCH = 60_000;
    private const int MOST_RECORDS = 255;
    /// <summary>Bytes that may wait for the client. A crowd makes as many in about two minutes.</summary>
    private const int MOST_WAITING = 4 * 1024 * 1024;
    /// <summary>What a reply takes besides its body.</summary>
    private const int HEAD = 32;
    /// <summary>Batches of events between two steps. What happens in a crowd waits for the next one.</summary>
    private const int MOST_BATCHES = 2;
    /// <summary>Steps in which somebody who is sent away may ask for his last events: two seconds.</summary>
    private const int FAREWELL = 20;
    private const int NEVER = -1;

    /// <summary>Until then the client should have closed its side, too.</summary>
    private static readonly TimeSpan mLongestEnd = TimeSpan.FromSeconds(2);

    /// <summary>Also batches of events, each as the reply to the request for them.</summary>
    private readonly Channel<(int To, byte[] Body)> mReplies = Channel.CreateUnbounded<(int, byte[])>();
    private readonly Queue<byte[]> mEvents = new();
    /// <summary>The bytes in both.</summary>
    private int mWaiting;
    /// <summary>The session of the request for events that is out; 0 without one.</summary>
    private int mEventRequest;
    private int mLastIndex;
    private int mBatches;
    /// <summary>Steps that are left until it goes, whether it has asked for its last events or not.</summary>
    private int mFarewell = NEVER;

    public string User => session.User;
    public Hero? Hero { get; set; }

    /// <summary>Requests. Who plays needs half of that at most.</summary>
    public Turns Requests { get; } = new(100, 5);

    /// <summary>
    /// Events by which others hear of what he does, while they hear of all others, too. Who plays needs half of that. He begins with few,
    /// or who comes again and again could tell more than who stays.
    /// </summary>
    public Turns News { get; } = new(50, 1, first: 10);

    /// <summary>Heroes and places that have to be made for him, which costs as much as dozens of other requests.</summary>
    public Turns Departures { get; } = new(4, 1, steps: 10);

    /// <summary>Ways into a place, where all see each other anew, which costs as much as hundreds.</summary>
    public Turns Arrivals { get; } = new(2, 1, steps: 20);

    /// <summary>It is being sent away: from now on it only hears its last events.</summary>
    public bool IsLeaving => mFarewell != NEVER;

    /// <summary>Reads a request, which must be newer than the last one.</summary>
    public LogicPacket.Request Open(byte[] packet)
    {
        LogicPacket.Request request = LogicPacket.ReadRequest(packet, session.Secret);
        if (request.Index <= mLastIndex)
            throw new InvalidDataException($"packet {request.Index} came after packet {mLastIndex}");
        mLastIndex = request.Index;
        return request;
    }

    /// <summary>Another step of the world has passed.</summary>
    public void Grant()
    {
        mBatches = 0;
        if (mFarewell > 0 && --mFarewell == 0)
            mReplies.Writer.TryComplete();
        Requests.Grant();
        News.Grant();
        Departures.Grant();
        Arrivals.Grant();
    }

    public void Reply(int to, byte[] body)
    {
        mReplies.Writer.TryWrite((to, body));
        CountWaiting(HEAD + body.Length);
    }

    /// <summary>For the next <see cref="SendEvents"/>.</summary>
    public void Tell(byte[] record)
    {
        mEvents.Enqueue(record);
        CountWaiting(record.Length);
    }

    public void Forget(bool isGone)
    {
        byte[][] rest = isGone ? [] : [.. mEvents.Where(record => !schema.EndsWithPlace(record))];
        CountWaiting(rest.Sum(record => record.Length) - mEvents.Sum(record => record.Length));
        mEvents.Clear();
        foreach (byte[] record in rest)
            mEvents.Enqueue(record);
    }

    public void AskForEvents(int request) => mEventRequest = request;

    /// <summary>
    /// Answers the request for events, if it is out and there are any. While a place loads, the client would only keep them, and ask
    /// for no more: so they wait, and its request is left for what can't.
    /// </summary>
    public void SendEvents()
    {
        if (mEventRequest == 0 || mEvents.Count == 0 || Hero is { IsUnderway: true } || mBatches++ >= MOST_BATCHES)
            return;
        var batch = new List<byte> { 0 };
        while (batch[0] < MOST_RECORDS && mEvents.TryPeek(out byte[]? record) &&
            (batch[0] == 0 || batch.Count + record.Length < LARGEST_BATCH))
        {
            batch.AddRange(mEvents.Dequeue());
            batch[0]++;
            CountWaiting(-record.Length);
        }

        Reply(mEventRequest, [.. batch]);
        mEventRequest = 0;
        if (IsLeaving && mEvents.Count == 0)
            mReplies.Writer.TryComplete();
    }

    /// <summary>Brings the client what is for it, until it goes.</summary>
    public async Task Send(CancellationToken end)
    {
        var packed = new SpStream(ushort.MaxValue);
        await foreach ((int to, byte[] body) in mReplies.Reader.ReadAllAsync(end))
        {
            packed.Reset();
            if (!SpPacker.Pack(new SpStream(body, 0, body.Length, body.Length), packed))
                throw new InvalidDataException("a reply is too long");
            await stream.WriteAsync(LogicPacket.MakeFrame(LogicPacket.MakeReply(to, packed.Buffer.AsSpan(0, packed.Length))), end);
            CountWaiting(-HEAD - body.Length);
        }
        // Closed at once, with something of the client's unread, the connection would lose what the client hasn't read yet.
        stream.Socket.Shutdown(SocketShutdown.Send);
        await Task.Delay(mLongestEnd, end);
        stream.Close();
    }

    /// <summary>It hears of that with its next request for events, if none is out.</summary>
    public void Close(byte[] why)
    {
        Tell(why);
        mBatches = 0;
        mFarewell = FAREWELL;
        SendEvents();
    }

    private void CountWaiting(int bytes)
    {
        if (Interlocked.Add(ref mWaiting, bytes) > MOST_WAITING)
            stream.Close();
    }
}
