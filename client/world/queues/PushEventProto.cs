namespace Kestrun.Data;

/// <summary>An event that concerns the hero or a fight, in the queue of <see cref="PushMgr"/>.</summary>
public readonly record struct PushMsgStruct(int type, string? msg);

/// <summary>A message from the server with several events that concern the hero or a fight.</summary>
public sealed class PushEventProto : KxProto
{
    public readonly List<PushMsgStruct> pushMsgs = [];

    public override void Clean()
    {
        base.Clean();
        pushMsgs.Clear();
    }
}

public sealed class PushEventProtoParser : KxProtoParser
{
    private readonly PushEventProto mProto = new();

    public PushEventProtoParser() => protoObj = mProto;

    public override void ParseData(SpObject data)
    {
        foreach (var (type, msg) in EventReader.Read(data, "push"))
            mProto.pushMsgs.Add(new(type, msg));
    }
}
