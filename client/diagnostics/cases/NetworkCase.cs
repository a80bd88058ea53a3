using System.Diagnostics;

namespace Kestrun.Test;

/// <summary>Says how many requests a measurement sends.</summary>
/// <param name="runFrameCount">The number of frames in which requests are sent.</param>
/// <param name="perDataPack">The number of requests in each of these frames.</param>
public readonly record struct NetworkScheme(int runFrameCount, int perDataPack);

/// <summary>
/// The average delay of the server's answers in milliseconds: as a direct reply, as a push event, and as an event about
/// entities in view (AOI).
/// </summary>
public struct StatData
{
    public float resp, push, aoi;
}

/// <summary>
/// Sends a number of test requests and measures the delay of the answers. The server answers each request three times:
/// with a reply, with a push event and with an AOI event.
/// </summary>
public sealed class NetworkCase(int runFrameCount, int perDataPack)
{
    /// <summary>The local time at which the counter of <see cref="Stopwatch"/> was 0.</summary>
    private static readonly DateTime mClockStart = DateTime.Now - Stopwatch.GetElapsedTime(0);

    /// <summary>
    /// The ID of this measurement. Answers with another ID belong to an earlier measurement and are ignored.
    /// </summary>
    private readonly string mGuid = Guid.NewGuid().ToString();
    private readonly Dictionary<int, int> mReqStats = [], mPushStats = [], mAoiStats = [];
    private int mCurSendCount;
    private readonly int mSampleTotal = runFrameCount * perDataPack;
    private StatData mStatData;

    /// <summary>
    /// Returns the local time in milliseconds. Changes of the system clock don't affect it while the game is running.
    /// </summary>
    public static long GetCurTime() => (mClockStart + Stopwatch.GetElapsedTime(0)).Ticks / TimeSpan.TicksPerMillisecond;

    public bool CanQuit() =>
        mReqStats.Count == mSampleTotal && mPushStats.Count == mSampleTotal && mAoiStats.Count == mSampleTotal;

    public void Update()
    {
        if (mCurSendCount >= mSampleTotal)
            return;
        for (int i = 0; i < perDataPack; i++)
        {
            mCurSendCount++;
            ProtoHelper.SendTestProto(mCurSendCount, GetCurTime(), mGuid);
        }
    }

    public void RecvRespData(int index, long timestamp, string? guid) =>
        RecordDelay(mReqStats, ref mStatData.resp, index, timestamp, guid);

    public void RecvPushData(int index, long timestamp, string? guid) =>
        RecordDelay(mPushStats, ref mStatData.push, index, timestamp, guid);

    public void RecvAoiData(int index, long timestamp, string? guid) =>
        RecordDelay(mAoiStats, ref mStatData.aoi, index, timestamp, guid);

    /// <summary>
    /// Records the delay of an answer. After the last answer of one kind, calculates the average of this kind. After the
    /// last answer of all kinds, writes the result to the log.
    /// </summary>
    /// <param name="index">The number of the request. A second answer to the same request is ignored.</param>
    /// <param name="timestamp">The time at which the request was sent.</param>
    private void RecordDelay(Dictionary<int, int> delays, ref float average, int index, long timestamp, string? guid)
    {
        if (guid != mGuid)
            return;
        bool isNew = delays.TryAdd(index, (int)(GetCurTime() - timestamp));
        if (!isNew || delays.Count < mSampleTotal)
            return;
        average = (float)delays.Values.Average();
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
