namespace Kestrun.Data;

/// <summary>An event around the hero, in the queue of <see cref="AoiMgr"/> and then in an <see cref="Inbox"/>.</summary>
public struct AoiMsgStruct
{
    /// <summary>One of <see cref="AoiMgr.AOIType"/>.</summary>
    public int type;
    /// <summary>The record as base64 text.</summary>
    public string? msg;
    /// <summary>The record itself, once it is read.</summary>
    public SpObject? data;
    /// <summary>Turns that it has let pass.</summary>
    public int waitCount;
}

/// <summary>A batch of such events.</summary>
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
        foreach (var (type, msg) in EventList.Read(data, "aoi"))
            mProto.aoiMsgs.Add(new() { type = type, msg = msg });
    }
}
