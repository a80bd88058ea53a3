namespace Kestrun.Data;

/// <summary>
/// An event about an entity around the hero. It waits in <see cref="AoiMgr"/> until it is decoded, and then in an
/// <see cref="EntityEventQueue"/> until the entity can handle it.
/// </summary>
public struct AoiMsgStruct
{
    /// <summary>One of <see cref="AoiMgr.AOIType"/>.</summary>
    public int type;
    /// <summary>The event's record as base64 text.</summary>
    public string? msg;
    /// <summary>The decoded record, or null if the event hasn't been decoded yet.</summary>
    public SpObject? data;
    /// <summary>The number of frames that the event has waited.</summary>
    public int waitCount;
}

/// <summary>A message from the server with several events about entities around the hero.</summary>
public sealed class AOIEventProto : KxProto
{
    public readonly List<AoiMsgStruct> aoiMsgs = [];

    public override void Clean()
    {
        base.Clean();
        aoiMsgs.Clear();
    }
}

public sealed class AOIEventProtoParser : KxProtoParser
{
    private readonly AOIEventProto mProto = new();

    public AOIEventProtoParser() => protoObj = mProto;

    public override void ParseData(SpObject data)
    {
        foreach (var (type, msg) in EventReader.Read(data, "aoi"))
            mProto.aoiMsgs.Add(new() { type = type, msg = msg });
    }
}
