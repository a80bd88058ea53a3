using System.Net.Sockets;
using System.Numerics;
using System.Text;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>A player that the test controls. It sends its requests to the logic server directly, without a client.</summary>
internal sealed class Bot : IDisposable
{
    private const int SERVER_ID = 7;
    private const string SERVER_NAME = "server7";

    private readonly TcpClient mClient;
    private readonly NetworkStream mStream;
    private readonly SpRpc mRpc = SpRpc.Create(".package {\n type 0 : integer\n}", "package")!;
    private readonly SpStream mBody = new(4096);
    private readonly byte[] mSecret = HandshakeCrypt.randomkey();
    /// <summary>The number of the last request. It is used as the session number, too.</summary>
    private int mLastIndex;

    /// <summary>Logs in to an account, without a role.</summary>
    public Bot(Sessions sessions, int port, string account)
    {
        mRpc.Attach(LogicSchema.ReadSchemas());
        mClient = new TcpClient("127.0.0.1", port) { NoDelay = true, ReceiveTimeout = 20_000 };
        mStream = mClient.GetStream();

        Session session = sessions.Open(account, SERVER_NAME, mSecret);
        string claim = $"{ToBase64(account)}@{ToBase64(SERVER_NAME)}#{ToBase64($"{session.Id}")}:1";
        byte[] proof = HandshakeCrypt.hmac64(HandshakeCrypt.hashkey(claim), mSecret);
        SendPacket(Encoding.ASCII.GetBytes($"{claim}:{Convert.ToBase64String(proof)}"));
        Assert.StartsWith("200", Encoding.ASCII.GetString(ReceivePacket()));
    }

    /// <summary>Logs in, and enters a scene with a new role that has the name of the account.</summary>
    public Bot(Sessions sessions, int port, string name, int scene) : this(sessions, port, name)
    {
        SpObject reply = Request("createPlayer", ("name", name), ("prof", 1), ("serverId", SERVER_ID));
        EnterScene(reply["player"]!["id"]!.AsLong(), scene);
    }

    public long EntityId { get; private set; }

    /// <summary>True if the server has sent something that wasn't read yet.</summary>
    public bool HasUnreadData => mClient.Available > 0;

    public void Dispose() => mClient.Dispose();

    /// <summary>Enters a scene with a role. Returns the role's position there, which the server has stored.</summary>
    public Vector3 EnterScene(long role, int scene)
    {
        Request("loginPlayer", ("playerId", role));
        SpObject arrival = Request("tryScene", ("sceneId", scene), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L),
            ("dungeonId", 0L));
        EntityId = arrival["eid"]!.AsLong();
        Request("enterComplete");
        return ProtoHelper.ToVector3(arrival, "mapx", "mapy", "mapz");
    }

    /// <summary>Reports a movement with a speed of 5 metres per second. Speeds are sent in hundredths.</summary>
    public void Move(Vector3 from, Vector3 to) => Request("move", ("curpos", ProtoHelper.Vector3ToSpObj(from)),
        ("tarpos", ProtoHelper.Vector3ToSpObj(to)), ("speed", 500L), ("skilling", 0));

    /// <summary>Sends a request that must succeed, and returns the reply.</summary>
    public SpObject Request(string name, params (string Name, object Value)[] members)
    {
        SpObject reply = GetReply(name, members);
        Assert.Equal(0, reply["retcode"]!.AsInt());
        return reply;
    }

    /// <summary>Sends a request, and returns the result code of the reply.</summary>
    public int GetResultCode(string name, params (string Name, object Value)[] members) =>
        GetReply(name, members)["retcode"]!.AsInt();

    /// <summary>Sends a request, and returns the reply, even if it is a refusal.</summary>
    public SpObject GetReply(string name, params (string Name, object Value)[] members)
    {
        SendRequest(name, members);
        (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(ReceivePacket());
        var stream = new SpStream(body.Array!, body.Offset, body.Count, body.Count);
        return mRpc.Dispatch(stream, session, withHeader: false)!.Arg!;
    }

    /// <summary>Sends a request without reading the reply.</summary>
    public void SendRequest(string name, params (string Name, object Value)[] members)
    {
        SpObject args = ProtoHelper.GetObj();
        foreach (var (member, value) in members)
            args.Insert(member, value);
        mLastIndex++;
        mBody.ClearBuffer();
        Assert.True(mRpc.Request(name, members.Length == 0 ? null : args, mLastIndex, mBody, withHeader: false));

        byte[] packet = new byte[LogicPacket.MAX_PACK_LENGTH];
        int size = LogicPacket.WriteRequest(
            packet, session: mLastIndex, mBody.tag, mBody.Buffer.AsSpan(0, mBody.Length), index: mLastIndex, mSecret);
        SendPacket(packet.AsSpan(0, size));
    }

    /// <summary>Waits for the replies to earlier requests, and ignores their content.</summary>
    public void SkipReplies(int count)
    {
        for (int i = 0; i < count; i++)
            ReceivePacket();
    }

    /// <summary>Requests the next batch of events. Returns each with its tag and length, as the server has written it.</summary>
    public List<byte[]> ReceiveEvents()
    {
        SendRequest("requestEvent");
        (_, ArraySegment<byte> body) = LogicPacket.ReadReply(ReceivePacket());
        var batch = new SpStream(65536);
        Assert.True(SpPacker.Unpack(new SpStream([.. body], 0, body.Count, body.Count), batch));

        List<byte[]> events = [];
        // The first byte of the batch is the number of events.
        int count = batch.Buffer[0];
        int start = 1;
        for (int i = 0; i < count; i++)
        {
            (_, int length) = LogicPacket.ReadEventRecordHead(batch.Buffer.AsSpan(start));
            int end = start + LogicPacket.EVENT_HEAD_LENGTH + length;
            events.Add(batch.Buffer[start..end]);
            start = end;
        }

        return events;
    }

    /// <summary>
    /// Fails if the server doesn't close the connection. Ignores everything that the server has sent before.
    /// </summary>
    public void AssertDisconnected()
    {
        try
        {
            while (mStream.ReadByte() >= 0)
            {
            }
        }
        catch (IOException e) when (e.InnerException is SocketException { SocketErrorCode: SocketError.ConnectionReset })
        {
            // The server has closed the connection before it had read everything.
        }
    }

    private void SendPacket(ReadOnlySpan<byte> packet) => mStream.Write(LogicPacket.CreateFrame(packet));

    private byte[] ReceivePacket()
    {
        byte[] head = new byte[LogicPacket.FRAME_HEAD_SIZE];
        mStream.ReadExactly(head);
        byte[] packet = new byte[LogicPacket.ReadLength(head)];
        mStream.ReadExactly(packet);
        return packet;
    }

    private static string ToBase64(string text) => Convert.ToBase64String(Encoding.ASCII.GetBytes(text));
}
