namespace Kestrun.Test;

/// <summary>
/// Measures the delay of the logic server's answers with 24 different loads, from light to heavy. The result of each is
/// written to the log.
/// </summary>
public sealed class TestNetworkCase : BaseCase
{
    /// <summary>How many requests a measurement sends in each of its frames. There are measurements with each number.</summary>
    private static readonly int[] mPacks = [100, 200, 300, 400, 500, 1000];
    /// <summary>In how many frames a measurement sends requests. Each number is combined with each of the others.</summary>
    private static readonly int[] mFrames = [1, 2, 5, 10];

    private readonly Queue<NetworkScheme> mSchemes = [];
    private readonly Listeners<KxEventType> mEvents = EventDispatcher.CreateListeners();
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

    /// <summary>Clears the current measurement, so that late answers are ignored.</summary>
    public override void Exit()
    {
        mEvents.RemoveAll();
        mSchemes.Clear();
        mCurrNetworkCase = null;
    }

    public void OnRecvPushData(int index, long timestamp, string? guid) =>
        mCurrNetworkCase?.RecvPushData(index, timestamp, guid);

    public void OnRecvAoiData(int index, long timestamp, string? guid) =>
        mCurrNetworkCase?.RecvAoiData(index, timestamp, guid);

    private void OnReply(KxProto proto)
    {
        if (!proto.IsSuccess() || proto.originObj is not { } reply)
            return;
        mCurrNetworkCase?.RecvRespData(
            reply.GetRequired("index").AsInt(), reply.GetRequired("timestamp").AsLong(), reply.GetRequired("guid").AsString());
    }

    /// <summary>Starts the next measurement. After the last one, there is no current measurement.</summary>
    private void CreateNetworkCase()
    {
        bool hasNext = mSchemes.TryDequeue(out NetworkScheme scheme);
        mCurrNetworkCase = hasNext ? new NetworkCase(scheme.runFrameCount, scheme.perDataPack) : null;
    }
}
