using System.Diagnostics;
using System.Globalization;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// The server on which the game takes place. It accepts clients with a session from the login server, and runs the
/// sample game for them. All clients share one world, which is locked whenever one of them uses it.
/// </summary>
public sealed class LogicServer : IDisposable
{
    /// <summary>Seconds between two steps of the world.</summary>
    public const float STEP_TIME = World.STEP_TIME;

    /// <summary>
    /// A client that sends nothing for this long is disconnected. Normally clients ask for the time every few
    /// seconds, and after such a long pause they expect to be disconnected.
    /// </summary>
    private static readonly TimeSpan mClientTimeout = TimeSpan.FromSeconds(160);

    private const string TEST_REQUEST = "testReq", REQUEST_EVENTS = "requestEvent";
    private const string LOGIN_PLAYER = "loginPlayer", TRY_SCENE = "tryScene", ENTER_COMPLETE = "enterComplete";

    /// <summary>The longest delay that the world catches up on, in seconds.</summary>
    private const double MAX_CATCH_UP = 2;

    private readonly Sessions mSessions;
    private readonly LogicSchema mSchema = new();
    private readonly List<LogicClient> mClients = [];
    private readonly Roles mRoles;
    private readonly World mWorld;
    private readonly RequestTable mRequests;
    private readonly TcpService mService;
    /// <summary>
    /// Limits the requests that clients send only to measure the connection. The limit applies to all clients together.
    /// </summary>
    private readonly RateLimiter mTestLimit = new(max: 10_000, refill: 200);
    private readonly CancellationTokenSource mEnd = new();
    private readonly Task mClock;

    /// <param name="rolesFolder">The folder for the heroes; null to keep them only in memory.</param>
    /// <param name="port">0 for any free port.</param>
    /// <param name="hasClock">
    /// True if time passes by itself. Otherwise it passes only when <see cref="Step"/> is called.
    /// </param>
    /// <param name="seed">The seed of the world's random numbers; null for a different one each time.</param>
    public LogicServer(Sessions sessions, string? rolesFolder = null, int port = 0, bool hasClock = true, int? seed = null)
    {
        mSessions = sessions;
        mRoles = new Roles(rolesFolder);
        mWorld = new World(mSchema, mRoles, seed) { ReportError = ReportError };
        mRequests = new RequestTable(mWorld);
        mService = new TcpService(port, HandleClient);
        mClock = hasClock ? Task.Run(RunClock) : Task.CompletedTask;
    }

    public int Port => mService.Port;

    /// <summary>How long a new connection may take until it sends its session.</summary>
    public TimeSpan LoginTimeout { get; set; } = TimeSpan.FromSeconds(30);

    /// <summary>Receives messages about players who join or leave, and about clients that are disconnected.</summary>
    public Action<string> Report { set => mWorld.Report = mService.Report = value; }

    /// <summary>
    /// Stops the server. It closes all connections before it stops saving, so that the last state of each hero is
    /// saved.
    /// </summary>
    public void Dispose()
    {
        mEnd.Cancel();
        mClock.Wait();
        mService.Dispose();
        mRoles.Dispose();
    }

    /// <summary>Adds heroes that the server plays itself to the place where new heroes begin.</summary>
    public void AddBots(int count) => ChangeWorld(() => mWorld.AddBots(count));

    /// <summary>Advances the world by <see cref="STEP_TIME"/> seconds.</summary>
    public void Step() => ChangeWorld(() =>
    {
        foreach (LogicClient client in mClients)
            client.OnStep();
        mTestLimit.OnStep();
        mWorld.Step();
    });

    /// <summary>Sends each player in the game an event about their own hero.</summary>
    /// <param name="fill">
    /// Fills the event's record. The record's type in the schemas has the same name as the kind of event.
    /// </param>
    public void SendToAll(AOIType kind, Action<SpObject> fill) => ChangeWorld(() => mWorld.SendToAll(kind, fill));

    /// <summary>Changes something in the world, and sends the resulting events to the players.</summary>
    internal void ChangeWorld(Action<World> change) => ChangeWorld(() => change(mWorld));

    /// <summary>
    /// Advances the world as time passes. After a delay, for example on a busy machine, the world catches up, but by at
    /// most <see cref="MAX_CATCH_UP"/> seconds. So a night in which the machine was asleep is skipped.
    /// </summary>
    private async Task RunClock()
    {
        using var timer = new PeriodicTimer(TimeSpan.FromSeconds(STEP_TIME));
        long last = Stopwatch.GetTimestamp();
        // The seconds by which the world is behind.
        double delay = 0;
        while (await WaitForNext())
        {
            delay = Math.Min(delay + Stopwatch.GetElapsedTime(last).TotalSeconds, MAX_CATCH_UP);
            last = Stopwatch.GetTimestamp();
            while (delay >= STEP_TIME)
            {
                StepSafely();
                delay -= STEP_TIME;
            }
        }

        // An exception in one step must not stop the world for all players.
        void StepSafely()
        {
            try
            {
                Step();
            }
            catch (Exception e)
            {
                ReportError($"Error in a step of the world: {e}");
            }
        }

        async Task<bool> WaitForNext()
        {
            try
            {
                return await timer.WaitForNextTickAsync(mEnd.Token);
            }
            catch (OperationCanceledException)
            {
                return false;
            }
        }
    }

    private void ReportError(string message)
    {
        // Don't wait for the terminal. If it is blocked, the world must still go on.
        Task.Run(() => Terminal.WriteLine(message));
        mWorld.Report(message);
    }

    private async Task HandleClient(NetworkStream stream, CancellationToken end)
    {
        using var closing = CancellationTokenSource.CreateLinkedTokenSource(end);
        byte[] head = new byte[LogicPacket.FRAME_HEAD_SIZE];
        string claim = Encoding.ASCII.GetString(await ReadFrame(LoginTimeout));
        Session? session = FindSession(claim);
        if (session is null)
        {
            await WriteLine("401 Unauthorized");
            return;
        }

        mService.MarkLoggedIn(stream);
        await WriteLine("200 OK");
        var client = new LogicClient(stream, session, mSchema);
        ChangeWorld(() => mClients.Add(client));
        Task sending = client.SendReplies(closing.Token);
        Task listening = Listen();
        try
        {
            Task finished = await Task.WhenAny(listening, sending);
            // If the task has failed, this throws its exception.
            await finished;
        }
        finally
        {
            await closing.CancelAsync();
            await Task.WhenAll(listening, sending).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            ChangeWorld(() =>
            {
                mClients.Remove(client);
                mWorld.Leave(client);
            });
        }

        async Task Listen()
        {
            while (true)
            {
                byte[] packet = await ReadFrame(mClientTimeout);
                string request = "";
                int newEvents = 0;
                ChangeWorld(() =>
                {
                    int eventsBefore = mSchema.EventCount;
                    request = HandleRequest(client, packet);
                    newEvents = mSchema.EventCount - eventsBefore;
                });
                await WaitForPermits(request, newEvents);
            }
        }

        // Waits until the client may send its next request.
        async Task WaitForPermits(string request, int newEvents)
        {
            if (request == TEST_REQUEST)
            {
                await mTestLimit.Acquire(1, closing.Token);
                return;
            }
            if (request == ENTER_COMPLETE)
            {
                await client.ArrivalLimit.Acquire(1, closing.Token);
                return;
            }
            if (request is LOGIN_PLAYER or TRY_SCENE)
                await client.SceneChangeLimit.Acquire(1, closing.Token);
            await client.RequestLimit.Acquire(1, closing.Token);
            await client.EventLimit.Acquire(newEvents, closing.Token);
        }

        // Reads the client's next frame. After the timeout, the client is disconnected.
        async Task<byte[]> ReadFrame(TimeSpan timeout)
        {
            closing.CancelAfter(timeout);
            await stream.ReadExactlyAsync(head, closing.Token);
            int length = LogicPacket.ReadLength(head);
            if (length > LogicPacket.MAX_PACK_LENGTH)
                throw new InvalidDataException($"a packet is too long: {length} bytes, and the limit is {LogicPacket.MAX_PACK_LENGTH}");
            byte[] frame = new byte[length];
            await stream.ReadExactlyAsync(frame, closing.Token);
            return frame;
        }

        ValueTask WriteLine(string text) =>
            stream.WriteAsync(LogicPacket.CreateFrame(Encoding.ASCII.GetBytes(text)), closing.Token);
    }

    /// <summary>
    /// Returns the session that a new connection names in its first message. Returns null if there is no such session,
    /// or if the message doesn't prove that the client knows the session's secret.
    /// </summary>
    private Session? FindSession(string claim)
    {
        int split = claim.LastIndexOf(':');
        if (split < 0)
            return null;
        string content = claim[..split];
        string proof = claim[(split + 1)..];
        if (content.Split('@', '#', ':') is not [var user, var serverName, var id, var index])
            return null;
        try
        {
            Session? session = mSessions.Find(int.Parse(Decode(id), CultureInfo.InvariantCulture));
            if (session is null)
                return null;
            byte[] expectedProof = HandshakeCrypt.hmac64(HandshakeCrypt.hashkey(content), session.Secret);
            bool isProven = Decode(user) == session.User && Decode(serverName) == session.ServerName &&
                CryptographicOperations.FixedTimeEquals(expectedProof, Convert.FromBase64String(proof));
            if (!isProven)
                return null;
            bool isNewHandshake = session.TryUseHandshake(int.Parse(index, CultureInfo.InvariantCulture));
            return isNewHandshake ? session : null;
        }
        catch (Exception e) when (e is FormatException or OverflowException)
        {
            return null;
        }

        static string Decode(string base64) => Encoding.ASCII.GetString(Convert.FromBase64String(base64));
    }

    /// <summary>Locks the world for a change, and then sends the resulting events to all clients.</summary>
    private void ChangeWorld(Action change)
    {
        lock (mWorld)
        {
            change();
            foreach (LogicClient client in mClients)
                client.SendEvents();
        }
    }

    /// <summary>Answers a request.</summary>
    /// <returns>The name of the request.</returns>
    private string HandleRequest(LogicClient client, byte[] packet)
    {
        LogicPacket.Request request = client.ReadRequest(packet);
        SpProtocol protocol = mSchema.FindProtocol(request.Tag) ??
            throw new InvalidDataException($"unknown request {request.Tag}");
        if (protocol.Name == REQUEST_EVENTS)
        {
            client.OnEventsRequested(request.Session);
            return REQUEST_EVENTS;
        }
        if (client.IsClosing)
            return protocol.Name;

        try
        {
            SpObject args = mSchema.ReadRequest(protocol, request.Body);
            SpObject reply = mRequests.Handle(protocol.Name, client, args);
            args.DestroyObj();
            client.QueueReply(request.Session, mSchema.EncodeReply(protocol, reply));
        }
        catch (Exception e)
        {
            // Add the name of the request, so that the log shows which one has failed.
            string reason = e is InvalidDataException or FormatException ? e.Message : e.ToString();
            throw new InvalidDataException($"error in the request \"{protocol.Name}\": {reason}", e);
        }
        return protocol.Name;
    }
}
