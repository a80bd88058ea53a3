using System.Diagnostics;
using System.Globalization;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// The game's own server: lets sessions of the login server in, and plays the sample game with them. All clients share
/// one world, which one of them at a time may touch.
/// </summary>
public sealed class LogicServer : IDisposable
{
    /// <summary>Seconds between two states of the world.</summary>
    public const float STEP = World.STEP;

    /// <summary>Clients ask for the time every few seconds, and give themselves up after such a pause too.</summary>
    private static readonly TimeSpan mLongestSilence = TimeSpan.FromSeconds(160);

    private const string TEST = "testReq", EVENTS = "requestEvent";
    private const string LOGIN = "loginPlayer", SET_OUT = "tryScene", COME = "enterComplete";

    /// <summary>Seconds.</summary>
    private const double MOST_MISSED = 2;

    private readonly Sessions mSessions;
    private readonly LogicSchema mSchema = new();
    private readonly List<LogicClient> mClients = [];
    private readonly Roles mRoles;
    private readonly World mWorld;
    private readonly RequestTable mRequests;
    private readonly TcpService mService;
    /// <summary>Requests of all clients that only measure the way here.</summary>
    private readonly Turns mTests = new(10_000, 200);
    private readonly CancellationTokenSource mEnd = new();
    private readonly Task mTime;

    /// <param name="rolesFolder">Where the roles are kept; null to forget them.</param>
    /// <param name="port">0 for one that the system chooses.</param>
    /// <param name="hasClock">Otherwise time passes in the world only by <see cref="Step"/>.</param>
    /// <param name="seed">Of all that chance decides in the world.</param>
    public LogicServer(Sessions sessions, string? rolesFolder = null, int port = 0, bool hasClock = true, int? seed = null)
    {
        mSessions = sessions;
        mRoles = new Roles(rolesFolder);
        mWorld = new World(mSchema, mRoles, seed) { Complain = Complain };
        mRequests = new RequestTable(mWorld);
        mService = new TcpService(port, Serve);
        mTime = hasClock ? Task.Run(KeepTime) : Task.CompletedTask;
    }

    public int Port => mService.Port;

    /// <summary>How long a new connection may take to say whose it is.</summary>
    public TimeSpan Patience { get; set; } = TimeSpan.FromSeconds(30);

    /// <summary>Hears who comes and goes, and who is sent away.</summary>
    public Action<string> Report { set => mWorld.Report = mService.Report = value; }

    /// <summary>Everybody leaves the world first, so that it is kept as it was.</summary>
    public void Dispose()
    {
        mEnd.Cancel();
        mTime.Wait();
        mService.Dispose();
        mRoles.Dispose();
    }

    /// <summary>Fills the valley with heroes whom the server plays itself.</summary>
    public void Invite(int strangers) => Touch(() => mWorld.Invite(strangers));

    /// <summary>Lets <see cref="STEP"/> pass in the world.</summary>
    public void Step() => Touch(() =>
    {
        foreach (LogicClient client in mClients)
            client.Grant();
        mTests.Grant();
        mWorld.Step();
    });

    /// <summary>Tells every player in the game of something, as if it had happened around him.</summary>
    /// <param name="fill">Fills the record, which has the type of the kind's name.</param>
    public void Tell(AOIType kind, Action<SpObject> fill) => Touch(() => mWorld.TellAll(kind, fill));

    /// <summary>Does something in the world, of which everybody hears.</summary>
    internal void Touch(Action<World> change) => Touch(() => change(mWorld));

    /// <summary>What a busy machine has missed is made up for, but not a night in which it slept.</summary>
    private async Task KeepTime()
    {
        using var timer = new PeriodicTimer(TimeSpan.FromSeconds(STEP));
        long last = Stopwatch.GetTimestamp();
        for (double due = 0; await WaitForNext(); )
        {
            due = Math.Min(due + Stopwatch.GetElapsedTime(last).TotalSeconds, MOST_MISSED);
            last = Stopwatch.GetTimestamp();
            for (; due >= STEP; due -= STEP)
                StepOn();
        }

        // One slip must not stop the world's clock for everybody.
        void StepOn()
        {
            try
            {
                Step();
            }
            catch (Exception e)
            {
                Complain($"A step of the world broke off: {e}");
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

    private void Complain(string problem)
    {
        // A terminal that takes nothing more must not hold up the world.
        Task.Run(() => Terminal.Tell(problem));
        mWorld.Report(problem);
    }

    private async Task Serve(NetworkStream stream, CancellationToken end)
    {
        using var life = CancellationTokenSource.CreateLinkedTokenSource(end);
        byte[] head = new byte[LogicPacket.FRAME_HEAD_SIZE];
        string claim = Encoding.ASCII.GetString(await ReadFrame(Patience));
        if (Accept(claim) is not { } session)
        {
            await WriteLine("401 Unauthorized");
            return;
        }

        mService.Welcome(stream);
        await WriteLine("200 OK");
        var client = new LogicClient(stream, session, mSchema);
        Touch(() => mClients.Add(client));
        Task sending = client.Send(life.Token), listening = Listen();
        try
        {
            await await Task.WhenAny(listening, sending);
        }
        finally
        {
            await life.CancelAsync();
            await Task.WhenAll(listening, sending).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            Touch(() =>
            {
                mClients.Remove(client);
                mWorld.Leave(client);
            });
        }

        async Task Listen()
        {
            while (true)
            {
                byte[] packet = await ReadFrame(mLongestSilence);
                string request = "";
                int news = 0;
                Touch(() =>
                {
                    int before = mSchema.Events;
                    request = Handle(client, packet);
                    news = mSchema.Events - before;
                });
                if (request == TEST)
                    await mTests.Take(1, life.Token);
                else if (request == COME)
                    await client.Arrivals.Take(1, life.Token);
                else
                {
                    if (request is LOGIN or SET_OUT)
                        await client.Departures.Take(1, life.Token);
                    await client.Requests.Take(1, life.Token);
                    await client.News.Take(news, life.Token);
                }
            }
        }

        async Task<byte[]> ReadFrame(TimeSpan patience)
        {
            life.CancelAfter(patience);
            await stream.ReadExactlyAsync(head, life.Token);
            int length = LogicPacket.ReadLength(head);
            if (length > LogicPacket.MAX_PACK_LENGTH)
                throw new InvalidDataException($"a packet of {length} bytes is too long");
            byte[] frame = new byte[length];
            await stream.ReadExactlyAsync(frame, life.Token);
            return frame;
        }

        ValueTask WriteLine(string text) =>
            stream.WriteAsync(LogicPacket.MakeFrame(Encoding.ASCII.GetBytes(text)), life.Token);
    }

    /// <summary>A claim names a session and proves that its sender knows the secret.</summary>
    private Session? Accept(string claim)
    {
        int split = claim.LastIndexOf(':');
        if (split < 0 || claim[..split].Split('@', '#', ':') is not [var user, var door, var id, var index])
            return null;
        try
        {
            if (mSessions.Find(int.Parse(Text(id), CultureInfo.InvariantCulture)) is not { } known)
                return null;
            byte[] proof = HandshakeCrypt.hmac64(HandshakeCrypt.hashkey(claim[..split]), known.Secret);
            bool isTrue = Text(user) == known.User && Text(door) == known.Door &&
                CryptographicOperations.FixedTimeEquals(proof, Convert.FromBase64String(claim[(split + 1)..]));
            return isTrue && known.TryUse(int.Parse(index, CultureInfo.InvariantCulture)) ? known : null;
        }
        catch (Exception e) when (e is FormatException or OverflowException)
        {
            return null;
        }

        static string Text(string base64) => Encoding.ASCII.GetString(Convert.FromBase64String(base64));
    }

    /// <summary>Lets one at a time change the world. Then everybody hears what has happened.</summary>
    private void Touch(Action change)
    {
        lock (mWorld)
        {
            change();
            foreach (LogicClient client in mClients)
                client.SendEvents();
        }
    }

    /// <returns>The request's name.</returns>
    private string Handle(LogicClient client, byte[] packet)
    {
        LogicPacket.Request request = client.Open(packet);
        SpProtocol protocol = mSchema.Find(request.Tag) ??
            throw new InvalidDataException($"nobody knows the request {request.Tag}");
        if (protocol.Name == EVENTS)
        {
            client.AskForEvents(request.Session);
            return EVENTS;
        }
        if (client.IsLeaving)
            return protocol.Name;

        try
        {
            SpObject args = mSchema.Read(protocol, request.Body);
            SpObject reply = mRequests.Answer(protocol.Name, client, args);
            args.DestroyObj();
            client.Reply(request.Session, mSchema.WriteReply(protocol, reply));
        }
        catch (Exception e)
        {
            // Who reads the log needs to know which of them was at fault.
            throw new InvalidDataException($"\"{protocol.Name}\": {(e is InvalidDataException or FormatException ? e.Message : e)}", e);
        }
        return protocol.Name;
    }
}
