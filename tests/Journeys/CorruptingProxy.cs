using System.Net.Sockets;
using System.Text;
using Kestrun.Server;
using Kestrun.Tests;

namespace Kestrun.Journeys;

/// <summary>
/// A proxy between the client and the logic server that damages the server's messages at random: fields are missing or have other values,
/// events come twice, in another order or not at all, and some bytes are changed. With the same seed the damage is the same.
/// </summary>
internal sealed class CorruptingProxy : IDisposable
{
    /// <summary>The request whose reply is a batch of events. The client always has one of these open.</summary>
    private const string EVENT_REQUEST = "requestEvent";
    /// <summary>The number of events in a batch is sent as one byte.</summary>
    private const int MAX_BATCH_SIZE = byte.MaxValue;
    private const int MAX_KNOWN_IDS = 1000;

    private readonly Sessions mSessions;
    private readonly int mServerPort;
    private readonly Random mRandom;
    /// <summary>Locked while a reply is changed or a request is noted, because several tasks do that.</summary>
    private readonly SpTypeManager mTypes = SpTypeManager.Import(LogicSchema.ReadSchemas());
    private readonly Dictionary<int, ScriptEvent> mScriptEvents =
        ScriptEvents.ReadNumbers().ToDictionary(pair => pair.Value, pair => pair.Key);
    private readonly RandomRecords mRecords;
    private readonly TcpService mService;
    /// <summary>The largest possible batch of events, packed.</summary>
    private readonly Lazy<byte[]> mFullBatch = new(() =>
    {
        byte[] record = new LogicSchema().CreateAoiEvent(Data.AoiMgr.AOIType.EntityAttrChanged, 1, _ => { });
        return Pack(CreateBatch(Enumerable.Repeat(record, MAX_BATCH_SIZE)));
    });
    /// <summary>IDs of entities that were in the server's messages. Invented events are mostly about these.</summary>
    private readonly List<long> mKnownIds = [1];

    public CorruptingProxy(Sessions sessions, int serverPort, int seed)
    {
        mSessions = sessions;
        mServerPort = serverPort;
        mRandom = new Random(seed);
        mRecords = new RandomRecords(mRandom, mTypes) { GetEntityId = () => mKnownIds[mRandom.Next(mKnownIds.Count)] };
        mService = new TcpService(0, Serve);
    }

    public int Port => mService.Port;

    /// <summary>On average, one of this number of replies and events is damaged. 0 for none.</summary>
    public int CorruptionInterval { get; set; }

    /// <summary>True to answer each request for events at once, with the largest possible batch.</summary>
    public bool FloodsClient { get; set; }

    private bool IsNextDamaged => mRandom.Next(CorruptionInterval) == 0;

    public void Dispose() => mService.Dispose();

    private async Task Serve(NetworkStream client, CancellationToken end)
    {
        using var connection = new TcpClient("127.0.0.1", mServerPort) { NoDelay = true };
        NetworkStream server = connection.GetStream();
        // The login isn't damaged.
        byte[] claim = await ReadFrame(client, end);
        byte[] secret = FindSecret(claim);
        await server.WriteAsync(LogicPacket.CreateFrame(claim), end);
        await client.WriteAsync(LogicPacket.CreateFrame(await ReadFrame(server, end)), end);

        // The protocol of each request, by its session number.
        var requests = new Dictionary<int, SpProtocol>();
        using var writeLock = new SemaphoreSlim(1);
        Task forwarding = ForwardRequests();
        try
        {
            while (true)
            {
                byte[] reply = await ReadFrame(server, end);
                byte[] changed;
                lock (mTypes)
                    changed = ChangeReply(reply, requests);
                await SendToClient(changed);
            }
        }
        finally
        {
            client.Close();
            connection.Close();
            await forwarding.ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        }

        async Task SendToClient(byte[] packet)
        {
            await writeLock.WaitAsync(end);
            await client.WriteAsync(LogicPacket.CreateFrame(packet), end);
            writeLock.Release();
        }

        async Task ForwardRequests()
        {
            try
            {
                while (true)
                {
                    byte[] packet = await ReadFrame(client, end);
                    // Reading decrypts the packet in its buffer, so read a copy.
                    LogicPacket.Request request = LogicPacket.ReadRequest([.. packet], secret);
                    SpProtocol protocol = mTypes.GetProtocolByTag(request.Tag)!;
                    if (FloodsClient && protocol.Name == EVENT_REQUEST)
                    {
                        await SendToClient(LogicPacket.CreateReply(request.Session, mFullBatch.Value));
                        continue;
                    }
                    lock (mTypes)
                        requests[request.Session] = protocol;
                    await server.WriteAsync(LogicPacket.CreateFrame(packet), end);
                }
            }
            finally
            {
                connection.Close();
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

    /// <summary>Finds the secret of the session that the client names in its first packet.</summary>
    private byte[] FindSecret(byte[] claim)
    {
        string sessionId = Encoding.ASCII.GetString(claim).Split('#', ':')[1];
        return mSessions.Find(int.Parse(Encoding.ASCII.GetString(Convert.FromBase64String(sessionId))))!.Secret;
    }

    /// <summary>Returns what the client receives in place of a reply, which may be the reply itself.</summary>
    private byte[] ChangeReply(byte[] packet, Dictionary<int, SpProtocol> requests)
    {
        (int session, ArraySegment<byte> body) = LogicPacket.ReadReply(packet);
        SpProtocol protocol = requests[session];
        if (CorruptionInterval == 0)
            return packet;
        bool isBatch = protocol.Name == EVENT_REQUEST;
        if (!isBatch && !IsNextDamaged)
            return packet;
        byte[] unpacked = Unpack(body);
        byte[] changed = isBatch ? ChangeBatch(unpacked) : DamageReply(protocol, unpacked);
        return LogicPacket.CreateReply(session, Pack(changed));
    }

    private byte[] DamageReply(SpProtocol protocol, byte[] reply)
    {
        if (protocol.Response is not { } type || mRandom.Next(4) == 0)
            return DamageBytes(reply);
        return Encode(type, ChangeFields(type, Decode(type, reply)));
    }

    /// <summary>Goes through a batch of events, and damages some of them.</summary>
    private byte[] ChangeBatch(byte[] batch)
    {
        var events = new List<byte[]>();
        int count = batch[0];
        int position = 1;
        for (int i = 0; i < count; i++)
        {
            (int tag, int length) = LogicPacket.ReadEventRecordHead(batch.AsSpan(position));
            position += LogicPacket.EVENT_HEAD_LENGTH;
            byte[] message = batch[position..(position + length)];
            position += length;
            if (!IsNextDamaged)
            {
                events.Add(LogicPacket.CreateEventRecord(tag, message));
                continue;
            }
            switch (mRandom.Next(8))
            {
                case 0:
                    events.Add(LogicPacket.CreateEventRecord(tag, DamageBytes(message)));
                    break;
                case 1:
                    // The event is lost.
                    break;
                case 2:
                    events.AddRange([LogicPacket.CreateEventRecord(tag, message), LogicPacket.CreateEventRecord(tag, message)]);
                    break;
                case 3:
                    // The event comes before others that the server had sent earlier.
                    events.Insert(mRandom.Next(events.Count + 1), LogicPacket.CreateEventRecord(tag, message));
                    break;
                default:
                    events.Add(LogicPacket.CreateEventRecord(tag, ChangeEvent(mTypes.GetProtocolByTag(tag)!, message)));
                    break;
            }
        }
        return CreateBatch(events);
    }

    private static byte[] CreateBatch(IEnumerable<byte[]> events)
    {
        byte[][] fitting = [.. events.Take(MAX_BATCH_SIZE)];
        return [(byte)fitting.Length, .. fitting.SelectMany(record => record)];
    }

    /// <summary>Changes the record within an event, or replaces it with a random one of another type.</summary>
    private byte[] ChangeEvent(SpProtocol protocol, byte[] message)
    {
        SpObject entry = ProtoHelper.ToRecords(Decode(protocol.Request!, message)["msgList"]).First();
        int originalType = entry["type"]!.AsInt();
        bool isAoiEvent = protocol.Name == "aoiEvent";
        int eventType = mRandom.Next(4) > 0 ? ChooseEventType(isAoiEvent) : originalType;
        if (mTypes.GetType(GetTypeName(eventType, isAoiEvent)) is not { } type)
            return message;

        SpObject record = eventType == originalType
            ? Decode(type, Convert.FromBase64String(entry["msg"]!.AsString()!))
            : mRecords.Create(type);
        if (record["eid"] is { } id && mKnownIds.Count < MAX_KNOWN_IDS)
            mKnownIds.Add(id.AsLong());

        SpObject changedEntry = ProtoHelper.GetObj();
        changedEntry.Insert("type", eventType);
        changedEntry.Insert("msg", Convert.ToBase64String(Encode(type, ChangeFields(type, record))));
        SpObject list = ProtoHelper.GetObj();
        list.Append(changedEntry);
        SpObject changedMessage = ProtoHelper.GetObj();
        changedMessage.Insert("msgList", list);
        return Encode(protocol.Request!, changedMessage);
    }

    /// <param name="isAoiEvent">True for an event about an entity near the hero, false for one about the hero or for the scripts.</param>
    private int ChooseEventType(bool isAoiEvent)
    {
        int[] types = isAoiEvent
            ? [.. Enum.GetValues<Data.AoiMgr.AOIType>().Cast<int>()]
            : [.. Enum.GetValues<Data.PushMgr.PushType>().Cast<int>(), .. mScriptEvents.Keys];
        return types[mRandom.Next(types.Length)];
    }

    /// <summary>Returns the name of an event's record in the schemas.</summary>
    private string GetTypeName(int eventType, bool isAoiEvent)
    {
        if (isAoiEvent)
            return $"{(Data.AoiMgr.AOIType)eventType}";
        return mScriptEvents.TryGetValue(eventType, out ScriptEvent scriptEvent)
            ? $"{scriptEvent}"
            : $"{(Data.PushMgr.PushType)eventType}";
    }

    /// <summary>Returns a copy of a record, in which some fields have random values and some are missing.</summary>
    private SpObject ChangeFields(SpType type, SpObject record)
    {
        SpObject changed = ProtoHelper.GetObj();
        foreach (SpField field in type.Fields.Values)
        {
            switch (mRandom.Next(10))
            {
                case 0:
                    changed.Insert(field.Name, mRecords.CreateField(field));
                    break;
                case 1:
                    // The field is missing.
                    break;
                default:
                    if (record[field.Name] is { } value)
                        changed.Insert(field.Name, value);
                    break;
            }
        }
        return changed;
    }

    private byte[] DamageBytes(byte[] bytes)
    {
        if (bytes.Length == 0)
            return bytes;
        byte[] damaged = [.. bytes];
        int length = DataCorruption.Apply(damaged, mRandom);
        return damaged[..length];
    }

    private SpObject Decode(SpType type, byte[] bytes) =>
        mTypes.Codec.Decode(type, new SpStream(bytes, 0, bytes.Length, bytes.Length))!;

    private byte[] Encode(SpType type, SpObject record)
    {
        var stream = new SpStream(1 << 16);
        mTypes.Codec.Encode(type, record, stream);
        return stream.Buffer[..Math.Min(stream.Position, stream.Buffer.Length)];
    }

    private static byte[] Unpack(ArraySegment<byte> packed)
    {
        var unpacked = new SpStream(1 << 16);
        SpPacker.Unpack(new SpStream(packed.Array!, packed.Offset, packed.Count, packed.Count), unpacked);
        return unpacked.Buffer[..unpacked.Position];
    }

    private static byte[] Pack(byte[] bytes)
    {
        var packed = new SpStream(1 << 16);
        SpPacker.Pack(new SpStream(bytes, 0, bytes.Length, bytes.Length), packed);
        return packed.Buffer[..packed.Position];
    }
}
