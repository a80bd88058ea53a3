namespace Kestrun.Test;

/// <summary>
/// How long the way to the logic server and back takes, under 24 loads from light to heavy. Each ends with a report in the
/// log.
/// </summary>
public sealed class TestNetworkCase : BaseCase
{
    private static readonly int[] mPacks = [100, 200, 300, 400, 500, 1000], mFrames = [1, 2, 5, 10];

    private readonly Queue<NetworkScheme> mSchemes = [];
    private readonly Listeners<KxEventType> mEvents = EventDispatcher.NewListeners();
    private NetworkCase? mCurrNetworkCase;

    public override void Enter(string[] param)
    {
        ProtoHelper.RegProto("testReq", OnReply);
        mEvents.Listen(KxEventType.OnTestRecvPush, (object?[] args) =>
            OnRecvPushData((int)args[0]!, (long)args[1]!, (string?)args[2]));
        mEvents.Listen(KxEventType.OnTestRecvAoi, (object?[] args) =>
            OnRecvAoiData((int)args[0]!, (long)args[1]!, (string?)args[2]));
        foreach (int pack in mPacks)
            foreach (int frames in mFrames)
                mSchemes.Enqueue(new NetworkScheme(frames, pack));
        CreateNetworkCase();
    }

    public override void Update()
    {
        mCurrNetworkCase?.Update();
        if (mCurrNetworkCase?.CanQuit() == true)
            CreateNetworkCase();
    }

    public override bool CanQuit() => mCurrNetworkCase is null;

    /// <summary>Replies that still come find nobody.</summary>
    public override void Exit()
    {
        mEvents.End();
        mSchemes.Clear();
        mCurrNetworkCase = null;
    }

    public void OnRecvPushData(int index, long timestamp, string? guid) =>
        mCurrNetworkCase?.RecvPushData(index, timestamp, guid);

    public void OnRecvAoiData(int index, long timestamp, string? guid) =>
        mCurrNetworkCase?.RecvAoiData(index, timestamp, guid);

    private void OnReply(KxProto proto)
    {
        if (proto.IsSuccess() && proto.originObj is { } reply)
            mCurrNetworkCase?.RecvRespData(
                reply.Need("index").AsInt(), reply.Need("timestamp").AsLong(), reply.Need("guid").AsString());
    }

    private void CreateNetworkCase() => mCurrNetworkCase =
        mSchemes.TryDequeue(out NetworkScheme scheme) ? new NetworkCase(scheme.runFrameCount, scheme.perDataPack) : null;
}
