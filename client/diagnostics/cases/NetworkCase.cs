using System.Diagnostics;

namespace Kestrun.Test;

/// <summary>So many requests in each of so many frames.</summary>
public readonly record struct NetworkScheme(int runFrameCount, int perDataPack);

/// <summary>How long an answer takes on average on each way, in milliseconds.</summary>
public struct StatData
{
    public float resp, push, aoi;
}

/// <summary>
/// Sends the requests of a scheme, and reckons how long their answers take: the reply itself, and the same as an event of
/// either kind.
/// </summary>
public sealed class NetworkCase(int runFrameCount, int perDataPack)
{
    private static readonly DateTime mStart = DateTime.Now - Stopwatch.GetElapsedTime(0);

    /// <summary>Answers that carry another one belong to an earlier run.</summary>
    private readonly string mGuid = Guid.NewGuid().ToString();
    private readonly Dictionary<int, int> mReqStats = [], mPushStats = [], mAoiStats = [];
    private int mCurSendCount;
    private readonly int mSampleTotal = runFrameCount * perDataPack;
    private StatData mStatData;

    /// <summary>The local time in milliseconds, which goes on evenly when somebody sets the clock.</summary>
    public static long GetCurTime() => (mStart + Stopwatch.GetElapsedTime(0)).Ticks / TimeSpan.TicksPerMillisecond;

    public bool CanQuit() =>
        mReqStats.Count == mSampleTotal && mPushStats.Count == mSampleTotal && mAoiStats.Count == mSampleTotal;

    public void Update()
    {
        if (mCurSendCount >= mSampleTotal)
            return;
        for (int i = 0; i < perDataPack; i++)
            ProtoHelper.SendTestProto(++mCurSendCount, GetCurTime(), mGuid);
    }

    public void RecvRespData(int index, long timestamp, string? guid) =>
        Receive(mReqStats, ref mStatData.resp, index, timestamp, guid);

    public void RecvPushData(int index, long timestamp, string? guid) =>
        Receive(mPushStats, ref mStatData.push, index, timestamp, guid);

    public void RecvAoiData(int index, long timestamp, string? guid) =>
        Receive(mAoiStats, ref mStatData.aoi, index, timestamp, guid);

    private void Receive(Dictionary<int, int> delays, ref float mean, int index, long timestamp, string? guid)
    {
        if (guid != mGuid || !delays.TryAdd(index, (int)(GetCurTime() - timestamp)) || delays.Count < mSampleTotal)
            return;
        mean = (float)delays.Values.Average();
        if (CanQuit())
            StatOutput();
    }

    private void StatOutput() => LogHelper.Info(FormattableString.Invariant(
        $"""
        case: {runFrameCount} * {perDataPack} = {mSampleTotal}
        resp: {mStatData.resp:f}
        push: {mStatData.push:f}
        aoi: {mStatData.aoi:f}
        """));
}
