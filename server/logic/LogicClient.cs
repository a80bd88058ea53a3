using System.Net.Sockets;
using System.Threading.Channels;

namespace Kestrun.Server;

/// <summary>
/// The connection to a client that has logged in. It receives the client's requests, and queues replies and events for
/// the client. A separate task packs and sends these, so an error there ends only this connection. A client that falls
/// too far behind is disconnected.
/// </summary>
internal sealed class LogicClient(NetworkStream stream, Session session, LogicSchema schema) : IPlayer
{
    /// <summary>
    /// The highest number of bytes in a batch of events, because clients can't read more. Further events wait for the
    /// next request.
    /// </summary>
    private const int MAX_BATCH_LENGTH = 60_000;
    private const int MAX_BATCH_EVENTS = 255;
    /// <summary>
    /// The highest number of bytes that can wait for the client. In a crowd, a client that reads nothing is
    /// disconnected after about two minutes.
    /// </summary>
    private const int MAX_WAITING_BYTES = 4 * 1024 * 1024;
    /// <summary>The bytes that a reply has in addition to its body.</summary>
    private const int REPLY_HEAD_LENGTH = 32;
    /// <summary>
    /// The highest number of event batches that a client can get in one step of the world. Further events wait for the
    /// next step.
    /// </summary>
    private const int MAX_BATCHES_PER_STEP = 2;
    /// <summary>
    /// The number of steps (two seconds in total) in which a client that is being disconnected can still fetch its last
    /// events.
    /// </summary>
    private const int CLOSING_STEPS = 20;
    private const int NOT_CLOSING = -1;

    /// <summary>How long the client may take to close its side of the connection.</summary>
    private static readonly TimeSpan mCloseTimeout = TimeSpan.FromSeconds(2);

    /// <summary>
    /// The replies to send, each with the number of its request. A batch of events is the reply to a request for events.
    /// </summary>
    private readonly Channel<(int Request, byte[] Body)> mReplies = Channel.CreateUnbounded<(int, byte[])>();
    private readonly Queue<byte[]> mEvents = new();
    /// <summary>The number of bytes that wait in the queues for replies and events.</summary>
    private int mWaitingBytes;
    /// <summary>The number of the open request for events; 0 if there is none.</summary>
    private int mEventRequest;
    /// <summary>The number of the client's last request. The numbers of its requests count up.</summary>
    private int mLastIndex;
    /// <summary>How many event batches the client has requested since the last step of the world.</summary>
    private int mBatchesInStep;
    /// <summary>
    /// The number of steps until the connection is closed, even if the client hasn't fetched its last events.
    /// </summary>
    private int mStepsToClose = NOT_CLOSING;

    public string User => session.User;
    public Hero? Hero { get; set; }

    /// <summary>Limits the client's requests. In normal play, a client needs at most half of what is allowed.</summary>
    public RateLimiter RequestLimit { get; } = new(max: 100, refill: 5);

    /// <summary>
    /// Limits the events that this client's requests cause for other players. In normal play, a client needs at most
    /// half of what is allowed. The limit starts low, because a client could otherwise cause more events by logging in
    /// again and again.
    /// </summary>
    public RateLimiter EventLimit { get; } = new(max: 50, refill: 1, first: 10);

    /// <summary>
    /// Limits logins and changes of place. Each makes the server create a hero or a place, which costs as much as
    /// dozens of other requests.
    /// </summary>
    public RateLimiter SceneChangeLimit { get; } = new(max: 4, refill: 1, period: 10);

    /// <summary>
    /// Limits arrivals in a place. For each arrival, the server describes all entities of the place to the new player,
    /// and the new hero to everybody else. This costs as much as hundreds of other requests.
    /// </summary>
    public RateLimiter ArrivalLimit { get; } = new(max: 2, refill: 1, period: 20);

    /// <summary>True if the client is being disconnected. In that time it only receives its last events.</summary>
    public bool IsClosing => mStepsToClose != NOT_CLOSING;

    /// <summary>Reads a request. The request's number must be higher than that of the last one.</summary>
    public LogicPacket.Request ReadRequest(byte[] packet)
    {
        LogicPacket.Request request = LogicPacket.ReadRequest(packet, session.Secret);
        if (request.Index <= mLastIndex)
            throw new InvalidDataException($"a packet has the number {request.Index}, but the last one had {mLastIndex}");
        mLastIndex = request.Index;
        return request;
    }

    /// <summary>Refills the client's limits. Must be called after each step of the world.</summary>
    public void OnStep()
    {
        mBatchesInStep = 0;
        // A client that is being disconnected has this number of steps to fetch its last events.
        if (mStepsToClose > 0)
        {
            mStepsToClose--;
            if (mStepsToClose == 0)
                mReplies.Writer.TryComplete();
        }
        RequestLimit.OnStep();
        EventLimit.OnStep();
        SceneChangeLimit.OnStep();
        ArrivalLimit.OnStep();
    }

    public void QueueReply(int request, byte[] body)
    {
        mReplies.Writer.TryWrite((request, body));
        AddWaitingBytes(REPLY_HEAD_LENGTH + body.Length);
    }

    /// <summary>Queues an event for the next <see cref="SendEvents"/>.</summary>
    public void QueueEvent(byte[] record)
    {
        mEvents.Enqueue(record);
        AddWaitingBytes(record.Length);
    }

    public void RemoveOldEvents(bool hasLeftGame)
    {
        byte[][] remaining = hasLeftGame ? [] : [.. mEvents.Where(record => !schema.IsOnlyForPlayersInSamePlace(record))];
        AddWaitingBytes(remaining.Sum(record => record.Length) - mEvents.Sum(record => record.Length));
        mEvents.Clear();
        foreach (byte[] record in remaining)
            mEvents.Enqueue(record);
    }

    /// <summary>Called when the client requests events. <see cref="SendEvents"/> answers this request later.</summary>
    public void OnEventsRequested(int requestNumber) => mEventRequest = requestNumber;

    /// <summary>
    /// Answers the client's open request for events, if there is one and events are waiting. The request stays open
    /// while the client loads a place: the client would only store the events, and the server needs an open request in
    /// case it must disconnect the client.
    /// </summary>
    public void SendEvents()
    {
        // Events are only sent as the answer to a request of the client.
        if (mEventRequest == 0 || mEvents.Count == 0 || Hero is { IsLoadingPlace: true })
            return;
        mBatchesInStep++;
        if (mBatchesInStep > MAX_BATCHES_PER_STEP)
            return;

        // The first byte of a batch is the number of its events.
        var batch = new List<byte> { 0 };
        while (batch[0] < MAX_BATCH_EVENTS && mEvents.TryPeek(out byte[]? record))
        {
            // The first event is always sent, however long it is.
            bool isFull = batch[0] > 0 && batch.Count + record.Length >= MAX_BATCH_LENGTH;
            if (isFull)
                break;
            mEvents.Dequeue();
            batch.AddRange(record);
            batch[0]++;
            AddWaitingBytes(-record.Length);
        }

        QueueReply(mEventRequest, [.. batch]);
        mEventRequest = 0;
        if (IsClosing && mEvents.Count == 0)
            mReplies.Writer.TryComplete();
    }

    /// <summary>Sends queued replies until the connection ends.</summary>
    public async Task SendReplies(CancellationToken end)
    {
        var packed = new SpStream(ushort.MaxValue);
        await foreach ((int request, byte[] body) in mReplies.Reader.ReadAllAsync(end))
        {
            packed.Reset();
            if (!SpPacker.Pack(new SpStream(body, 0, body.Length, body.Length), packed))
                throw new InvalidDataException($"the reply to request {request} is too long: {body.Length} bytes");
            byte[] reply = LogicPacket.CreateReply(request, packed.Buffer.AsSpan(0, packed.Length));
            await stream.WriteAsync(LogicPacket.CreateFrame(reply), end);
            AddWaitingBytes(-REPLY_HEAD_LENGTH - body.Length);
        }
        // If the connection were closed at once while requests from the client are still unread, the client would
        // lose the last replies.
        stream.Socket.Shutdown(SocketShutdown.Send);
        await Task.Delay(mCloseTimeout, end);
        stream.Close();
    }

    /// <summary>
    /// Sends the reason to the client, and then closes the connection. If the client has no open request for events, it
    /// receives the reason as the reply to its next one.
    /// </summary>
    public void Disconnect(byte[] reason)
    {
        QueueEvent(reason);
        mBatchesInStep = 0;
        mStepsToClose = CLOSING_STEPS;
        SendEvents();
    }

    /// <summary>Counts the bytes that wait for the client, and disconnects a client that has fallen too far behind.</summary>
    /// <param name="bytes">The number of new bytes; negative if they don't wait any more.</param>
    private void AddWaitingBytes(int bytes)
    {
        int waitingBytes = Interlocked.Add(ref mWaitingBytes, bytes);
        if (waitingBytes > MAX_WAITING_BYTES)
            stream.Close();
    }
}
