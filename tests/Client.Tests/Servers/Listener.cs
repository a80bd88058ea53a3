using System.Numerics;
using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Somebody who plays without a client, and remembers what he hears.</summary>
internal sealed class Listener(string name) : IPlayer
{
    /// <summary>Those of the game.</summary>
    public static SpTypeManager Schemas { get; } = SpTypeManager.Import(LogicSchema.ReadText());

    private static readonly Dictionary<int, ScriptEvent> mTold =
        ScriptEvents.ReadNumbers().ToDictionary(told => told.Value, told => told.Key);

    public string User => name;
    public Hero? Hero { get; set; }
    public bool IsSentAway { get; private set; }

    /// <summary>What happened, by the names of the events, in its order.</summary>
    public List<(string Kind, SpObject Record)> Heard { get; } = [];

    public void Tell(byte[] record)
    {
        (int tag, int length) = LogicPacket.ReadRecordHead(record);
        SpObject message = Decode(Schemas.GetProtocolByTag(tag)!.Request!, record.AsSpan(LogicPacket.RECORD_HEAD_LENGTH, length));
        bool isAround = Schemas.GetProtocolByTag(tag)!.Name == "aoiEvent";
        foreach (SpObject entry in ProtoHelper.ToRecords(message["msgList"]))
        {
            int type = entry["type"]!.AsInt();
            string kind = isAround ? $"{(AoiMgr.AOIType)type}" :
                mTold.TryGetValue(type, out ScriptEvent told) ? $"{told}" : $"{(PushMgr.PushType)type}";
            Heard.Add((kind, Decode(Schemas.GetType(kind)!, Convert.FromBase64String(entry["msg"]!.AsString()!))));
        }
    }

    /// <summary>He has heard of everything at once.</summary>
    public void Forget(bool isGone)
    {
    }

    public void Close(byte[] why)
    {
        Tell(why);
        IsSentAway = true;
    }

    public IEnumerable<SpObject> All(string kind) => Heard.Where(told => told.Kind == kind).Select(told => told.Record);

    /// <summary>A record that others carry as text.</summary>
    public static SpObject Open(string type, SpObject text) =>
        Decode(Schemas.GetType(type)!, Convert.FromBase64String(text.AsString()!));

    private static SpObject Decode(SpType type, ReadOnlySpan<byte> bytes) =>
        Schemas.Codec.Decode(type, new SpStream(bytes.ToArray(), 0, bytes.Length, bytes.Length))!;
}
