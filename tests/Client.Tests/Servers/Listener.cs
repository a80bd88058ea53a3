using System.Numerics;
using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Somebody who plays without a client, and remembers what he hears.</summary>
internal sealed class Listener(string name) : IPlayer
{
    /// <summary>Those of the game.</summary>
    public static SpTypeManager Schemas { get; } = SpTypeManager.Import(LogicSchema.ReadSchemas());

    private static readonly Dictionary<int, ScriptEvent> mTold =
        ScriptEvents.ReadNumbers().ToDictionary(told => told.Value, told => told.Key);

    public string User => name;
    public Hero? Hero { get; set; }
    public bool IsSentAway { get; private set; }

    /// <summary>What happened, by the names of the events, in its order.</summary>
    public List<(string Kind, SpObject Record)> Heard { get; } = [];

    public void QueueEvent(byte[] record) => Heard.AddRange(Read(record).Select(told => (NameOf(told.Batch, told.Type), told.Record)));

    /// <summary>The events in a record that a player hears: in which batch, of which type, as text and opened.</summary>
    public static IEnumerable<(string Batch, int Type, string Text, SpObject Record)> Read(byte[] record)
    {
        (int tag, int length) = LogicPacket.ReadEventRecordHead(record);
        SpProtocol batch = Schemas.GetProtocolByTag(tag)!;
        SpObject message = Decode(batch.Request!, record.AsSpan(LogicPacket.EVENT_HEAD_LENGTH, length));
        return [.. ProtoHelper.ToRecords(message["msgList"]).Select(entry =>
        {
            (int type, string text) = (entry["type"]!.AsInt(), entry["msg"]!.AsString()!);
            return (batch.Name, type, text, Decode(Schemas.GetType(NameOf(batch.Name, type))!, Convert.FromBase64String(text)));
        })];
    }

    private static string NameOf(string batch, int type) =>
        batch == ServerEvents.AOI_MESSAGE ? $"{(AoiMgr.AOIType)type}" :
        mTold.TryGetValue(type, out ScriptEvent told) ? $"{told}" : $"{(PushMgr.PushType)type}";

    /// <summary>He has heard of everything at once.</summary>
    public void RemoveOldEvents(bool isGone)
    {
    }

    public void Disconnect(byte[] why)
    {
        QueueEvent(why);
        IsSentAway = true;
    }

    public IEnumerable<SpObject> All(string kind) => Heard.Where(told => told.Kind == kind).Select(told => told.Record);

    /// <summary>A record that others carry as text.</summary>
    public static SpObject Open(string type, SpObject text) =>
        Decode(Schemas.GetType(type)!, Convert.FromBase64String(text.AsString()!));

    private static SpObject Decode(SpType type, ReadOnlySpan<byte> bytes) =>
        Schemas.Codec.Decode(type, new SpStream(bytes.ToArray(), 0, bytes.Length, bytes.Length))!;
}
