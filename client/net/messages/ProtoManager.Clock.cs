using Engine;

namespace Kestrun.Game;

/// <content>The server's clock and the way to it, as far as its replies tell.</content>
public partial class ProtoManager
{
    private const float FIRST_CLOCK_REQUEST = 1;
    private const float CLOCK_PERIOD = 5;
    /// <summary>So many samples, then the average begins anew.</summary>
    private const int PING_WINDOW = 10;
    private const float SAMPLES_A_SECOND = 5000;
    /// <summary>So many periods in which nothing comes mean that the connection is dead, though it may not know yet.</summary>
    private const int MOST_UNANSWERED = 4;
    private const string TIMESTAMP = "timestamp";

    /// <summary>What to expect of a connection with such a ping, in bytes a second.</summary>
    private static readonly (float Ping, int Speed)[] mSpeeds =
        [(1000, 30720), (700, 102400), (500, 307200), (200, 512000)];

    /// <summary>Milliseconds, as of <see cref="mLastUpdateTime"/>; 0 while unknown.</summary>
    private long mServerTime;
    private long mLastUpdateTime;
    private bool mIsFetching;
    /// <summary>Periods that have passed with the request out, and without a word of the server.</summary>
    private int mUnanswered;
    private long mLastHeard;
    private int mDelay;
    private float mPing;
    private double mDelayTime;
    private float mPingCount;
    private int mAvgCount = 1;
    private long mReqDelayTime;

    /// <summary>Milliseconds.</summary>
    public long serverTime
    {
        set
        {
            mServerTime = value;
            mLastUpdateTime = Now;
        }
    }

    public long serverTimeSeconds => CalcServerTime(true);
    [Given] public long serverTimeMilliSeconds => CalcServerTime(false);
    /// <summary>Half a round trip, in milliseconds: the last one, or what is on the way already takes longer.</summary>
    public int delay => IsWaiting ? Math.Max(mDelay, HalfWaySince(mReqDelayTime)) : mDelay;
    [Given] public float ping => mPing;
    public int downSpeed => GetDownSpeed();

    /// <summary>For the server's time, or for a connection that has just been lost.</summary>
    private bool IsWaiting =>
        mReqDelayTime > 0 && (mIsFetching && !IsIgnored || !GlobalContext.networkManager.IsConnected());

    /// <summary>A server that still says other things a whole period later doesn't answer this question.</summary>
    private bool IsIgnored => mLastHeard - mReqDelayTime > CLOCK_PERIOD * TimeSpan.TicksPerSecond;

    /// <summary>The steady clock in ticks: no change of the local one disturbs what was measured.</summary>
    private static long Now => (long)Math.Round(Time.RealNow * TimeSpan.TicksPerSecond);

    public int GetDownSpeed()
    {
        foreach (var (least, speed) in mSpeeds)
        {
            if (mPing >= least)
                return speed;
        }

        return 0;
    }

    /// <summary>The server's time, or the local one while that is unknown.</summary>
    public long CalcServerTime(bool bSecond)
    {
        // Each part is rounded for itself.
        if (GlobalConstant.IS_NETWORK && mServerTime != 0)
        {
            long elapsed = mLastUpdateTime == 0 ? 0 : Now - mLastUpdateTime;
            return bSecond
                ? mServerTime / 1000 + elapsed / TimeSpan.TicksPerSecond
                : mServerTime + elapsed / TimeSpan.TicksPerMillisecond;
        }

        // Not by local time: its distance to the epoch has changed since, and changes with every summer.
        TimeSpan local = DateTime.UtcNow - DateTime.UnixEpoch;
        return (long)(bSecond ? local.TotalSeconds : local.TotalMilliseconds);
    }

    /// <summary>
    /// Asks for the server's time, once the server listens and the last answer has come. When neither that nor anything else comes,
    /// nothing will.
    /// </summary>
    public void FetchServerTime()
    {
        if (!GlobalConstant.IS_NETWORK || GlobalContext.networkManager == null ||
            !GlobalContext.networkManager.IsConnected() || GlobalContext.loginManager == null ||
            !GlobalContext.loginManager.IsLogined() || !GlobalContext.loginManager.isLogicConnected)
            return;
        if (mIsFetching)
        {
            if (++mUnanswered == MOST_UNANSWERED)
                GlobalContext.networkManager.GiveUp();
            return;
        }

        mIsFetching = true;
        mUnanswered = 0;
        mReqDelayTime = Now;
        mDelayTime = Time.ExactNow;
        SendProto(ADJUST_CLOCK, null);
    }

    /// <summary>Something has come, whatever it is.</summary>
    private void HearServer()
    {
        mLastHeard = Now;
        mUnanswered = 0;
    }

    public void OnAdjustClock(KxProto proto)
    {
        mIsFetching = false;
        long now = Now;
        if (mReqDelayTime > 0)
            mDelay = HalfWaySince(mReqDelayTime);
        mLastUpdateTime = now;
        mServerTime = proto.originObj!.Need(TIMESTAMP).AsLong() + mDelay;

        if (mAvgCount > PING_WINDOW)
        {
            mPingCount = 0;
            mAvgCount = 0;
        }

        mPingCount += MathF.Ceiling((float)(Time.ExactNow - mDelayTime) * SAMPLES_A_SECOND);
        mPing = MathF.Ceiling(mPingCount / ++mAvgCount);
    }

    private static int HalfWaySince(long start) => (int)((Now - start) / (2 * TimeSpan.TicksPerMillisecond));

    private void CleanClock()
    {
        mServerTime = 0;
        mLastUpdateTime = 0;
        mPing = 0;
        mDelayTime = 0;
        mPingCount = 0;
        mAvgCount = 0;
    }
}
