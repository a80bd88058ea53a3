using System.Net.Sockets;
using System.Numerics;
using System.Text;
using Kestrun.Server;

namespace Kestrun.Tests.Net;

/// <summary>Another player, who speaks to the logic server without a client around him.</summary>
internal sealed class Bot : IDisposable
{
    private readonly TcpClient mClient;
    private readonly NetworkStream mStream;
    private readonly SpRpc mRpc = SpRpc.Create(".package {\n type 0 : integer\n}", "package")!;
    private readonly SpStream mBody = new(4096);
    private readonly byte[] mSecret = HandshakeCrypt.randomkey();
    private int mIndex;

    /// <summary>Logs in, without any role.</summary>
    public Bot(Sessions sessions, int port, string name)
    {
        mRpc.Attach(LogicSchema.ReadSchemas());
        mClient = new TcpClient("127.0.0.1", port) { NoDelay = true, ReceiveTimeout = 20_000 };
        mStream = mClient.GetStream();
        Session session = sessions.Open(name, "server7", mSecret);
        string claim = $"{Base64(name)}@{Base64("server7")}#{Base64($"{session.Id}")}:1";
        byte[] proof = HandshakeCrypt.hmac64(HandshakeCrypt.hashkey(claim), mSecret);
        Send(Encoding.ASCII.GetBytes($"{claim}:{Convert.ToBase64String(proof)}"));
        Assert.StartsWith("200", Encoding.ASCII.GetString(Receive()));
    }

    /// <summary>Enters a scene with a new role.</summary>
    public Bot(Sessions sessions, int port, string name, int scene) : this(sessions, port, name)
    {
        SpObject role = Ask("createPlayer", ("name", name), ("prof", 1), ("serverId", 7))["player"]!;
        Enter(role["id"]!.AsLong(), scene);
    }

    public long EntityId { get; private set; }

    public void Dispose() => mClient.Dispose();

    /// <summary>Goes where the role was last in that scene.</summary>
    /// <returns>That place.</returns>
    public Vector3 Enter(long role, int scene)
    {
        Ask("loginPlayer", ("playerId", role));
        SpObject place = Ask("tryScene", ("sceneId", scene), ("type", 0), ("mapx", 0L), ("mapy", 0L), ("mapz", 0L),
            ("dungeonId", 0L));
        EntityId = place["eid"]!.AsLong();
        Ask("enterComplete");
        return new(ProtoHelper.ToFloat(place["mapx"]!), ProtoHelper.ToFloat(place["mapy"]!), ProtoHelper.ToFloat(place["mapz"]!));
    }

    public void Move(Vector3 from, Vector3 to) => Ask("move", ("curpos", ProtoHelper.Vector3ToSpObj(from)),
        ("tarpos", ProtoHelper.Vector3ToSpObj(to)), ("speed", 500L), ("skilling", 0));

    /// <summary>The reply to a request, which must succeed.</summary>
    public SpObject Ask(string request, params (string Name, object Value)[] members)
    {
        SpObject answer = Try(request, members);
        Assert.Equal(0, answer["retcode"]!.AsInt());
        return answer;
    }

    public SpObject Try(string request, params (string Name, object Value)[] members)
    {
        Post(request, members);
        (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(Receive());
        var stream = new SpStream(body.Array!, body.Offset, body.Count, body.Count);
        return mRpc.Dispatch(stream, session, withHeader: false)!.Arg!;
    }

    /// <summary>Sends a request and doesn't read the reply.</summary>
    public void Post(string request, params (string Name, object Value)[] members)
    {
        SpObject args = ProtoHelper.GetObj();
        foreach (var (name, value) in members)
            args.Insert(name, value);
        mBody.ClearBuffer();
        Assert.True(mRpc.Request(request, members.Length == 0 ? null : args, ++mIndex, mBody, withHeader: false));

        byte[] packet = new byte[LogicPacket.MAX_PACK_LENGTH];
        int size = LogicPacket.WriteRequest(
            packet, mIndex, mBody.tag, mBody.Buffer.AsSpan(0, mBody.Length), mIndex, mSecret);
        Send(packet.AsSpan(0, size));
    }

    /// <summary>Reads replies to what was posted.</summary>
    public void Skip(int replies)
    {
        for (int i = 0; i < replies; i++)
            Receive();
    }

    /// <summary>The events that wait for him, each as the server has written it.</summary>
    public List<byte[]> Hear()
    {
        Post("requestEvent");
        (_, ArraySegment<byte> body) = LogicPacket.ReadReply(Receive());
        var batch = new SpStream(65536);
        Assert.True(SpPacker.Unpack(new SpStream([.. body], 0, body.Count, body.Count), batch));
        List<byte[]> heard = [];
        for (int i = 0, start = 1, end; i < batch.Buffer[0]; i++, start = end)
        {
            end = start + LogicPacket.EVENT_HEAD_LENGTH + LogicPacket.ReadEventRecordHead(batch.Buffer.AsSpan(start)).Length;
            heard.Add(batch.Buffer[start..end]);
        }
        return heard;
    }

    public bool HasMail => mClient.Available > 0;

    /// <summary>Whether the server ends the connection, after all that it may have sent before.</summary>
    public bool IsSentAway()
    {
        try
        {
            while (mStream.ReadByte() >= 0)
            {
            }
        }
        catch (IOException e) when (e.InnerException is SocketException { SocketErrorCode: SocketError.ConnectionReset })
        {
            // It had still something to read itself.
        }
        return true;
    }

    private void Send(ReadOnlySpan<byte> packet) => mStream.Write(LogicPacket.CreateFrame(packet));

    private byte[] Receive()
    {
        byte[] head = new byte[LogicPacket.FRAME_HEAD_SIZE];
        mStream.ReadExactly(head);
        byte[] packet = new byte[LogicPacket.ReadLength(head)];
        mStream.ReadExactly(packet);
        return packet;
    }

    private static string Base64(string text) => Convert.ToBase64String(Encoding.ASCII.GetBytes(text));
}
