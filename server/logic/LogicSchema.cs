using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>The messages of the game, from the very files that the client reads. For one thread at a time.</summary>
public sealed class LogicSchema
{
    /// <summary>Bytes. No client reads longer messages, so whoever makes one hears that instead of those whom it is for.</summary>
    private const int LONGEST = 60_000;
    private const string AOI = "aoiEvent";
    private const string PUSH = "pushEvent";

    private readonly SpTypeManager mTypes;
    private readonly Dictionary<ScriptEvent, int> mNumbers = ScriptEvents.ReadNumbers();
    private readonly SpStream mPlain = new(LONGEST);
    /// <summary>A request, unpacked. Zeros travel in so few bytes that a longer one could hold up all others for seconds.</summary>
    private readonly SpStream mAsked = new(LogicPacket.MAX_PACK_LENGTH);

    public LogicSchema() => mTypes = SpTypeManager.Import(ReadText());

    /// <summary>The text of all schemas.</summary>
    public static string ReadText()
    {
        ResourceDefine.Init();
        return string.Concat(ResourceDefine.protoDefines.Select(name => Published.Current.ReadText($"Proto/{name}.txt")));
    }

    /// <summary>How many it has written so far.</summary>
    public int Events { get; private set; }

    public SpProtocol? Find(int tag) => mTypes.GetProtocolByTag(tag);

    /// <summary>The arguments of a request; an empty table when there are none.</summary>
    public SpObject Read(SpProtocol protocol, ReadOnlyMemory<byte> body)
    {
        if (protocol.Request is null)
            return SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        byte[] bytes = body.ToArray();
        mAsked.ClearBuffer();
        if (!SpPacker.Unpack(new SpStream(bytes, 0, bytes.Length, bytes.Length), mAsked))
            throw new InvalidDataException($"a request \"{protocol.Name}\" doesn't unpack, or is too long");
        mAsked.Position = 0;
        return mTypes.Codec.Decode(protocol.Request, mAsked) ??
            throw new InvalidDataException($"a request \"{protocol.Name}\" is malformed");
    }

    public byte[] WriteReply(SpProtocol protocol, SpObject reply) =>
        protocol.Response is null ? [] : Encode(protocol.Response, reply);

    /// <summary>An event for all who see an entity.</summary>
    /// <param name="fill">Fills the record, which has the type of the kind's name.</param>
    public byte[] Around(AOIType kind, long entity, Action<SpObject> fill) =>
        Event(AOI, (int)kind, kind.ToString(), record =>
        {
            record.Insert("eid", entity);
            fill(record);
        });

    /// <summary>An event for one player alone.</summary>
    public byte[] Push(PushType kind, Action<SpObject> fill) => Event(PUSH, (int)kind, kind.ToString(), fill);

    public byte[] Push(ScriptEvent kind, Action<SpObject> fill) => Event(PUSH, mNumbers[kind], kind.ToString(), fill);

    /// <summary>
    /// Whether an event concerns only who is still in the place where it happened, as clients have it. What somebody wears he takes along.
    /// </summary>
    public bool EndsWithPlace(byte[] record)
    {
        (int tag, int length) = LogicPacket.ReadRecordHead(record);
        SpProtocol known = mTypes.GetProtocolByTag(tag)!;
        SpObject message = mTypes.Codec.Decode(known.Request, new SpStream(record, LogicPacket.RECORD_HEAD_LENGTH, length, length))!;
        int kind = message["msgList"]!["0"]!["type"]!.AsInt();
        message.DestroyObj();
        return known.Name == AOI
            ? kind != (int)AOIType.ChangeEffectList
            : kind is (int)PushType.PositionRevise or (int)PushType.EntityDamage;
    }

    /// <summary>A record of a type as text, as some messages carry others.</summary>
    /// <exception cref="InvalidDataException">The schemas haven't got that type, or not all that it is made of.</exception>
    public string ToText(string type, SpObject record) => Convert.ToBase64String(Encode(
        mTypes.GetType(type) ?? throw new InvalidDataException($"the schemas have no whole record \".{type}\""), record));

    /// <summary>An event as a batch holds it: tag, length, message.</summary>
    private byte[] Event(string protocol, int kind, string type, Action<SpObject> fill)
    {
        SpObject record = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        fill(record);
        SpObject entry = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        entry.Insert("type", kind);
        entry.Insert("msg", ToText(type, record));
        SpObject list = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        list.Append(entry);
        SpObject message = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        message.Insert("msgList", list);

        Events++;
        SpProtocol known = mTypes.GetProtocolByName(protocol)!;
        return LogicPacket.MakeRecord(known.Tag, Encode(known.Request!, message));
    }

    private byte[] Encode(SpType type, SpObject message)
    {
        mPlain.ClearBuffer();
        bool isEncoded = mTypes.Codec.Encode(type, message, mPlain);
        message.DestroyObj();
        if (!isEncoded)
            throw new InvalidDataException($"a message of type {type.Name} can't be encoded");
        return mPlain.Buffer.AsSpan(0, mPlain.Length).ToArray();
    }
}
