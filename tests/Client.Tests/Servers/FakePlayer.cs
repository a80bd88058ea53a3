using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>A player without a client and a connection, who records all events from the server.</summary>
internal sealed class FakePlayer(string name) : IPlayer
{
    /// <summary>The schemas of the sample game.</summary>
    public static SpTypeManager Schemas { get; } = SpTypeManager.Import(LogicSchema.ReadSchemas());

    private static readonly Dictionary<int, ScriptEvent> mScriptEvents =
        ScriptEvents.ReadNumbers().ToDictionary(pair => pair.Value, pair => pair.Key);

    public string User => name;
    public Hero? Hero { get; set; }
    public bool IsDisconnected { get; private set; }

    /// <summary>All events that the player has received, in their order. The kind is the event's name.</summary>
    public List<(string Kind, SpObject Record)> Events { get; } = [];

    public void QueueEvent(byte[] record)
    {
        foreach (var (message, type, _, content) in ReadEvents(record))
            Events.Add((GetEventName(message, type), content));
    }

    /// <summary>
    /// Reads the events in a record that the server sends to players. Each event has the name of its message, its number
    /// in this kind of message, and its content, both as text and decoded.
    /// </summary>
    public static IEnumerable<(string Message, int Type, string Text, SpObject Content)> ReadEvents(byte[] record)
    {
        (int tag, int length) = LogicPacket.ReadEventRecordHead(record);
        SpProtocol protocol = Schemas.GetProtocolByTag(tag)!;
        SpObject message = Decode(protocol.Request!, record.AsSpan(LogicPacket.EVENT_HEAD_LENGTH, length));
        return [.. ProtoHelper.ToRecords(message["msgList"]).Select(entry =>
        {
            int type = entry["type"]!.AsInt();
            SpObject text = entry["msg"]!;
            return (protocol.Name, type, text.AsString()!, Decode(GetEventName(protocol.Name, type), text));
        })];
    }

    public void RemoveOldEvents(bool isGone)
    {
        // The player has already received all events.
    }

    public void Disconnect(byte[] reason)
    {
        QueueEvent(reason);
        IsDisconnected = true;
    }

    /// <summary>Returns the events of one kind, in the order in which the player has received them.</summary>
    public IEnumerable<SpObject> GetEvents(string kind) => Events.Where(entry => entry.Kind == kind).Select(entry => entry.Record);

    /// <summary>Returns the events of one kind about an entity.</summary>
    public IEnumerable<SpObject> GetEvents(string kind, WorldEntity entity) =>
        GetEvents(kind).Where(record => record["eid"]!.AsLong() == entity.Id);

    /// <summary>Returns the events about damage that an entity has caused to others.</summary>
    public IEnumerable<SpObject> GetDamageBy(WorldEntity attacker) => GetEvents("EntityDamage", attacker);

    /// <summary>Decodes a record that another record contains as text.</summary>
    /// <param name="type">The record's type in the schemas.</param>
    public static SpObject Decode(string type, SpObject text) =>
        Decode(Schemas.GetType(type)!, Convert.FromBase64String(text.AsString()!));

    private static SpObject Decode(SpType type, ReadOnlySpan<byte> bytes) =>
        Schemas.Codec.Decode(type, new SpStream(bytes.ToArray(), 0, bytes.Length, bytes.Length))!;

    /// <summary>Returns the name of an event, which is also the name of its record in the schemas.</summary>
    private static string GetEventName(string message, int type)
    {
        if (message == ServerEvents.AOI_MESSAGE)
            return $"{(AoiMgr.AOIType)type}";
        return mScriptEvents.TryGetValue(type, out ScriptEvent scriptEvent) ? $"{scriptEvent}" : $"{(PushMgr.PushType)type}";
    }
}
