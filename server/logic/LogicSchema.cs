using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>
/// The schemas of the game's messages, read from the same files that the client uses. Only one thread at a time can use
/// an instance.
/// </summary>
public sealed class LogicSchema
{
    /// <summary>
    /// The highest length of a message in bytes, because clients can't read more. Encoding a longer message causes an
    /// exception here, and not on the clients.
    /// </summary>
    private const int MAX_MESSAGE_LENGTH = 60_000;
    private const string AOI = "aoiEvent";
    private const string PUSH = "pushEvent";

    private readonly SpTypeManager mTypes;
    private readonly Dictionary<ScriptEvent, int> mScriptEventNumbers = ScriptEvents.ReadNumbers();
    private readonly SpStream mEncoded = new(MAX_MESSAGE_LENGTH);
    /// <summary>
    /// Holds an unpacked request. The size is limited, because a few packed bytes can stand for so many zeros that
    /// decoding them would stop the game for seconds.
    /// </summary>
    private readonly SpStream mUnpackedRequest = new(LogicPacket.MAX_PACK_LENGTH);

    public LogicSchema() => mTypes = SpTypeManager.Import(ReadSchemas());

    /// <summary>Returns the text of all schemas.</summary>
    public static string ReadSchemas()
    {
        ResourceDefine.Init();
        return string.Concat(ResourceDefine.protoDefines.Select(name => PublishedVersion.Current.ReadText($"Proto/{name}.txt")));
    }

    /// <summary>The number of events that were created so far.</summary>
    public int EventCount { get; private set; }

    public SpProtocol? FindProtocol(int tag) => mTypes.GetProtocolByTag(tag);

    /// <summary>Returns the arguments of a request; an empty table if it has none.</summary>
    public SpObject ReadRequest(SpProtocol protocol, ReadOnlyMemory<byte> body)
    {
        if (protocol.Request is null)
            return SpCache.Instance.GetCacheSpObj(SpCache.RECEIVE);
        byte[] bytes = body.ToArray();
        mUnpackedRequest.ClearBuffer();
        if (!SpPacker.Unpack(new SpStream(bytes, 0, bytes.Length, bytes.Length), mUnpackedRequest))
            throw new InvalidDataException("the request can't be unpacked, or is too long");
        mUnpackedRequest.Position = 0;
        return mTypes.Codec.Decode(protocol.Request, mUnpackedRequest) ??
            throw new InvalidDataException("the request doesn't fit its schema");
    }

    public byte[] EncodeReply(SpProtocol protocol, SpObject reply) =>
        protocol.Response is null ? [] : Encode(protocol.Response, reply);

    /// <summary>Creates an event for all players who see an entity.</summary>
    /// <param name="fill">
    /// Fills the event's record. The record's type in the schemas has the same name as the kind of event.
    /// </param>
    public byte[] CreateAoiEvent(AOIType kind, long entity, Action<SpObject> fill) =>
        CreateEvent(AOI, (int)kind, kind.ToString(), record =>
        {
            record.Insert("eid", entity);
            fill(record);
        });

    /// <summary>Creates an event for a single player.</summary>
    public byte[] CreatePushEvent(PushType kind, Action<SpObject> fill) =>
        CreateEvent(PUSH, (int)kind, kind.ToString(), fill);

    public byte[] CreatePushEvent(ScriptEvent kind, Action<SpObject> fill) =>
        CreateEvent(PUSH, mScriptEventNumbers[kind], kind.ToString(), fill);

    /// <summary>
    /// Returns whether an event only matters to players in the place where it happened. Clients treat events in the
    /// same way.
    /// </summary>
    public bool IsOnlyForPlayersInSamePlace(byte[] record)
    {
        (int tag, int length) = LogicPacket.ReadEventRecordHead(record);
        SpProtocol protocolOfEvent = mTypes.GetProtocolByTag(tag)!;
        var content = new SpStream(record, LogicPacket.EVENT_HEAD_LENGTH, length, length);
        SpObject message = mTypes.Codec.Decode(protocolOfEvent.Request, content)!;
        // The server puts a single event into each message.
        int kind = message["msgList"]!["0"]!["type"]!.AsInt();
        message.DestroyObj();
        // A change of clothes (ChangeEffectList) also matters in the next place, because the hero still wears them there.
        if (protocolOfEvent.Name == AOI)
            return kind != (int)AOIType.ChangeEffectList;
        // Of the push events, clients also drop only corrections of the position and damage when they leave a place.
        return kind is (int)PushType.PositionRevise or (int)PushType.EntityDamage;
    }

    /// <summary>Encodes a record as text, because some messages contain other records in this form.</summary>
    /// <exception cref="InvalidDataException">The schemas lack this type, or another one that it uses.</exception>
    public string EncodeAsText(string type, SpObject record)
    {
        SpType schema = mTypes.GetType(type) ??
            throw new InvalidDataException($"the schemas lack the record \".{type}\", or another one that it uses");
        return Convert.ToBase64String(Encode(schema, record));
    }

    /// <summary>Creates an event in the form that a batch contains: tag, length, message.</summary>
    private byte[] CreateEvent(string protocol, int kind, string type, Action<SpObject> fill)
    {
        SpObject record = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        fill(record);
        SpObject entry = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        entry.Insert("type", kind);
        entry.Insert("msg", EncodeAsText(type, record));
        // Messages contain a list of events, even if there is only one.
        SpObject list = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        list.Append(entry);
        SpObject message = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        message.Insert("msgList", list);

        EventCount++;
        SpProtocol protocolOfEvent = mTypes.GetProtocolByName(protocol)!;
        return LogicPacket.CreateEventRecord(protocolOfEvent.Tag, Encode(protocolOfEvent.Request!, message));
    }

    private byte[] Encode(SpType type, SpObject message)
    {
        mEncoded.ClearBuffer();
        bool isEncoded = mTypes.Codec.Encode(type, message, mEncoded);
        message.DestroyObj();
        if (!isEncoded)
            throw new InvalidDataException($"a message of type {type.Name} can't be encoded");
        return mEncoded.Buffer.AsSpan(0, mEncoded.Length).ToArray();
    }
}
