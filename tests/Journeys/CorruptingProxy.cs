using System.Net.Sockets;
using System.Text;
using Kestrun.Server;
using Kestrun.Tests;

namespace Kestrun.Journeys;

/// <summary>
/// Lies between the client and the logic server, and changes what that one says: members are missing or mean something else,
/// events come twice, in another order or not at all, and some bytes are damaged. The same seed tells the same lies.
/// </summary>
internal sealed class CorruptingProxy : IDisposable
{
    private const string EVENTS = "requestEvent";
    private const int MOST_RECORDS = 255;

    private readonly Sessions mSessions;
    private readonly int mTarget;
    private readonly Random mRandom;
    private readonly SpTypeManager mTypes = SpTypeManager.Import(LogicSchema.ReadSchemas());
    private readonly Dictionary<int, ScriptEvent> mTold =
        ScriptEvents.ReadNumbers().ToDictionary(told => told.Value, told => told.Key);
    private readonly RandomRecords mRecords;
    private readonly TcpService mService;
    private readonly Lazy<byte[]> mFlood = new(() =>
    {
        byte[] record = new LogicSchema().CreateAoiEvent(Data.AoiMgr.AOIType.EntityAttrChanged, 1, _ => { });
        return Pack(Batch(Enumerable.Repeat(record, MOST_RECORDS)));
    });
    /// <summary>Entities of which the server has told.</summary>
    private readonly List<long> mKnown = [1];

    public CorruptingProxy(Sessions sessions, int target, int seed)
    {
        mSessions = sessions;
        mTarget = target;
        mRandom = new Random(seed);
        mRecords = new RandomRecords(mRandom, mTypes) { GetEntityId = () => mKnown[mRandom.Next(mKnown.Count)] };
        mService = new TcpService(0, Serve);
    }

    public int Port => mService.Port;

    /// <summary>One of so many things that the server says is changed; 0 for none.</summary>
    public int CorruptionInterval { get; set; }

    public int CorruptionCount { get; private set; }

    /// <summary>Each request for events is answered at once, with as many as a batch can hold.</summary>
    public bool FloodsClient { get; set; }

    public void Dispose() => mService.Dispose();

    private async Task Serve(NetworkStream client, CancellationToken end)
    {
        using var server = new TcpClient("127.0.0.1", mTarget) { NoDelay = true };
        NetworkStream target = server.GetStream();
        var asked = new Dictionary<int, SpProtocol>();
        byte[] claim = await ReadFrame(client, end);
        byte[] secret = FindSecret(claim);
        await target.WriteAsync(LogicPacket.CreateFrame(claim), end);
        await client.WriteAsync(LogicPacket.CreateFrame(await ReadFrame(target, end)), end);
        using var writing = new SemaphoreSlim(1);
        Task asking = Ask();
        try
        {
            while (true)
            {
                byte[] reply = await ReadFrame(target, end);
                List<byte[]> told;
                lock (mTypes)
                    told = Retell(reply, asked);
                foreach (byte[] packet in told)
                    await Tell(packet);
            }
        }
        finally
        {
            client.Close();
            server.Close();
            await asking.ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        }

        async Task Tell(byte[] packet)
        {
            await writing.WaitAsync(end);
            await client.WriteAsync(LogicPacket.CreateFrame(packet), end);
            writing.Release();
        }

        async Task Ask()
        {
            try
            {
                while (true)
                {
                    byte[] packet = await ReadFrame(client, end);
                    LogicPacket.Request request = LogicPacket.ReadRequest([.. packet], secret);
                    SpProtocol protocol = mTypes.GetProtocolByTag(request.Tag)!;
                    if (FloodsClient && protocol.Name == EVENTS)
                    {
                        await Tell(LogicPacket.CreateReply(request.Session, mFlood.Value));
                        continue;
                    }
                    lock (mTypes)
                        asked[request.Session] = protocol;
                    await target.WriteAsync(LogicPacket.CreateFrame(packet), end);
                }
            }
            finally
            {
                server.Close();
            }
        }
    }

    private static async Task<byte[]> ReadFrame(NetworkStream stream, CancellationToken end)
    {
        byte[] head = new byte[LogicPacket.FRAME_HEAD_SIZE];
        await stream.ReadExactlyAsync(head, end);
        byte[] packet = new byte[LogicPacket.ReadLength(head)];
        await stream.ReadExactlyAsync(packet, end);
        return packet;
    }

    private byte[] FindSecret(byte[] claim)
    {
        string id = Encoding.ASCII.GetString(claim).Split('#', ':')[1];
        return mSessions.Find(int.Parse(Encoding.ASCII.GetString(Convert.FromBase64String(id))))!.Secret;
    }

    /// <returns>What the client hears in place of a reply.</returns>
    private List<byte[]> Retell(byte[] packet, Dictionary<int, SpProtocol> asked)
    {
        (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(packet);
        SpProtocol protocol = asked[session];
        if (CorruptionInterval == 0)
            return [packet];
        bool isBatch = protocol.Name == EVENTS;
        if (!isBatch && mRandom.Next(CorruptionInterval) > 0)
            return [packet];
        byte[] plain = Unpack(body);
        byte[] changed = isBatch ? RetellBatch(plain) : RetellReply(protocol, plain);
        return [LogicPacket.CreateReply(session, Pack(changed))];
    }

    private byte[] RetellReply(SpProtocol protocol, byte[] plain)
    {
        CorruptionCount++;
        if (protocol.Response is not { } type || mRandom.Next(4) == 0)
            return Spoil(plain);
        return Encode(type, Mix(type, Decode(type, plain)));
    }

    private byte[] RetellBatch(byte[] plain)
    {
        var events = new List<byte[]>();
        for (int i = 0, at = 1; i < plain[0]; i++)
        {
            (int tag, int length) = LogicPacket.ReadEventRecordHead(plain.AsSpan(at));
            at += LogicPacket.EVENT_HEAD_LENGTH;
            byte[] message = plain[at..(at + length)];
            at += length;
            if (mRandom.Next(CorruptionInterval) > 0)
            {
                events.Add(LogicPacket.CreateEventRecord(tag, message));
                continue;
            }
            CorruptionCount++;
            switch (mRandom.Next(8))
            {
                case 0:
                    events.Add(LogicPacket.CreateEventRecord(tag, Spoil(message)));
                    break;
                case 1:
                    break;
                case 2:
                    events.AddRange([LogicPacket.CreateEventRecord(tag, message), LogicPacket.CreateEventRecord(tag, message)]);
                    break;
                case 3:
                    events.Insert(mRandom.Next(events.Count + 1), LogicPacket.CreateEventRecord(tag, message));
                    break;
                default:
                    events.Add(LogicPacket.CreateEventRecord(tag, Retell(mTypes.GetProtocolByTag(tag)!, message)));
                    break;
            }
        }
        return Batch(events);
    }

    private static byte[] Batch(IEnumerable<byte[]> records)
    {
        byte[][] all = [.. records.Take(MOST_RECORDS)];
        return [(byte)all.Length, .. all.SelectMany(record => record)];
    }

    /// <summary>Changes the record within an event, or invents another one.</summary>
    private byte[] Retell(SpProtocol protocol, byte[] message)
    {
        SpObject entry = ProtoHelper.ToRecords(Decode(protocol.Request!, message)["msgList"]).First();
        int kind = entry["type"]!.AsInt();
        bool isAround = protocol.Name == "aoiEvent";
        if (mRandom.Next(4) > 0)
            kind = Invent(isAround);
        if (mTypes.GetType(NameOf(kind, isAround)) is not { } type)
            return message;
        SpObject good = kind == entry["type"]!.AsInt()
            ? Decode(type, Convert.FromBase64String(entry["msg"]!.AsString()!))
            : mRecords.Create(type);
        if (good["eid"] is { } id && mKnown.Count < 1000)
            mKnown.Add(id.AsLong());
        SpObject list = ProtoHelper.GetObj(), changed = ProtoHelper.GetObj(), batch = ProtoHelper.GetObj();
        changed.Insert("type", kind);
        changed.Insert("msg", Convert.ToBase64String(Encode(type, Mix(type, good))));
        list.Append(changed);
        batch.Insert("msgList", list);
        return Encode(protocol.Request!, batch);
    }

    private int Invent(bool isAround)
    {
        int[] kinds = isAround ? [.. Enum.GetValues<Data.AoiMgr.AOIType>().Cast<int>()]
            : [.. Enum.GetValues<Data.PushMgr.PushType>().Cast<int>(), .. mTold.Keys];
        return kinds[mRandom.Next(kinds.Length)];
    }

    private string NameOf(int kind, bool isAround) => isAround ? $"{(Data.AoiMgr.AOIType)kind}"
        : mTold.TryGetValue(kind, out ScriptEvent told) ? $"{told}" : $"{(Data.PushMgr.PushType)kind}";

    /// <summary>Some members are missing, and some mean something else.</summary>
    private SpObject Mix(SpType type, SpObject good)
    {
        SpObject mixed = ProtoHelper.GetObj();
        foreach (SpField field in type.Fields.Values)
        {
            int luck = mRandom.Next(10);
            if (luck == 0)
                mixed.Insert(field.Name, mRecords.CreateField(field));
            else if (luck > 1 && good[field.Name] is { } member)
                mixed.Insert(field.Name, member);
        }
        return mixed;
    }

    private byte[] Spoil(byte[] bytes)
    {
        byte[] spoilt = [.. bytes];
        return spoilt.Length == 0 ? spoilt : spoilt[..DataCorruption.Apply(spoilt, mRandom)];
    }

    private SpObject Decode(SpType type, byte[] plain) =>
        mTypes.Codec.Decode(type, new SpStream(plain, 0, plain.Length, plain.Length))!;

    private byte[] Encode(SpType type, SpObject record)
    {
        var stream = new SpStream(1 << 16);
        mTypes.Codec.Encode(type, record, stream);
        return stream.Buffer[..Math.Min(stream.Position, stream.Buffer.Length)];
    }

    private static byte[] Unpack(ArraySegment<byte> packed)
    {
        var plain = new SpStream(1 << 16);
        SpPacker.Unpack(new SpStream(packed.Array!, packed.Offset, packed.Count, packed.Count), plain);
        return plain.Buffer[..plain.Position];
    }

    private static byte[] Pack(byte[] plain)
    {
        var packed = new SpStream(1 << 16);
        SpPacker.Pack(new SpStream(plain, 0, plain.Length, plain.Length), packed);
        return packed.Buffer[..packed.Position];
    }
}
