using Engine;

namespace Kestrun.Game;

/// <content>Calculates the server's current time, and measures the delay of the connection.</content>
public partial class ProtoManager
{
    private const float FIRST_CLOCK_DELAY = 1;
    private const float CLOCK_PERIOD = 5;
    /// <summary>The ping is an average. After this many measurements, a new average begins.</summary>
    private const int MAX_PING_SAMPLES = 10;
    /// <summary>The ping is measured in fifths of a millisecond, so a second has this many units.</summary>
    private const float PING_UNITS_PER_SECOND = 5000;
    /// <summary>
    /// The number of clock periods without any message from the server after which the connection counts as lost, even
    /// if it has reported no failure.
    /// </summary>
    private const int MAX_SILENT_PERIODS = 4;
    private const string TIMESTAMP = "timestamp";

    /// <summary>
    /// The speeds in bytes per second to which downloads are limited. Each speed applies if the ping is at least the
    /// value before it.
    /// </summary>
    private static readonly (float MinPing, int Speed)[] mDownloadLimits =
        [(1000, 30720), (700, 102400), (500, 307200), (200, 512000)];

    /// <summary>The server's time in milliseconds at <see cref="mLastUpdateTime"/>; 0 if it is unknown.</summary>
    private long mServerTime;
    private long mLastUpdateTime;
    private bool mIsFetching;
    /// <summary>
    /// The number of clock periods since the server's last message. It only rises while the client waits for the
    /// server's time.
    /// </summary>
    private int mSilentPeriods;
    private long mLastMessageTime;
    private int mDelay;
    private float mPing;
    /// <summary>
    /// The time of the last request for the server's time in seconds, by <see cref="Time.ExactNow"/>. Only the ping uses
    /// this more exact clock.
    /// </summary>
    private double mDelayTime;
    /// <summary>The sum of the measurements in the current average. Despite its name, it isn't their number.</summary>
    private float mPingCount;
    /// <summary>
    /// The number of measurements in the current average. It starts at 1 in a new process, so the first average is too
    /// low.
    /// </summary>
    private int mAvgCount = 1;
    /// <summary>
    /// The time of the last request for the server's time in ticks, by <see cref="NowTicks"/>; 0 before the first.
    /// </summary>
    private long mReqDelayTime;

    /// <summary>The server's time in milliseconds.</summary>
    public long serverTime
    {
        set
        {
            mServerTime = value;
            mLastUpdateTime = NowTicks;
        }
    }

    public long serverTimeSeconds => CalcServerTime(bSecond: true);
    [Given] public long serverTimeMilliSeconds => CalcServerTime(bSecond: false);
    /// <summary>
    /// Half the time of a round trip, in milliseconds. It is measured at each request for the server's time. If the
    /// current request already takes longer than the last one, half of its waiting time is used.
    /// </summary>
    public int delay => IsWaitingForTime ? Math.Max(mDelay, GetOneWayTime(mReqDelayTime)) : mDelay;
    /// <summary>The average time of a round trip, in fifths of a millisecond.</summary>
    [Given] public float ping => mPing;
    public int downSpeed => GetDownSpeed();

    /// <summary>True while the client waits for the server's time, or if the connection was lost while it waited.</summary>
    private bool IsWaitingForTime
    {
        get
        {
            if (mReqDelayTime <= 0)
                return false;
            bool isReplyExpected = mIsFetching && !IsRequestIgnored;
            return isReplyExpected || !GlobalContext.networkManager.IsConnected();
        }
    }

    /// <summary>
    /// True if the server ignores the request for its time: more than one clock period after the request, it still
    /// sends other messages.
    /// </summary>
    private bool IsRequestIgnored => mLastMessageTime - mReqDelayTime > CLOCK_PERIOD * TimeSpan.TicksPerSecond;

    /// <summary>The current time in ticks. It doesn't change when the device's clock is set.</summary>
    private static long NowTicks => (long)Math.Round(Time.RealNow * TimeSpan.TicksPerSecond);

    /// <summary>
    /// Returns the speed to which downloads are limited, in bytes per second. 0 if the ping is below all values of the
    /// table.
    /// </summary>
    public int GetDownSpeed()
    {
        // Downloads share the connection with the messages of the game. The longer these take, the less may be
        // downloaded.
        foreach (var (minPing, speed) in mDownloadLimits)
        {
            if (mPing >= minPing)
                return speed;
        }

        // While the ping is low or unknown, every transfer counts as too fast, and pauses again and again.
        return 0;
    }

    /// <summary>Returns the server's time, or the device's time if the server's is unknown.</summary>
    public long CalcServerTime(bool bSecond)
    {
        // The server's time and the elapsed time are rounded down separately, so the result in seconds can be 1 too
        // low.
        if (GlobalConstant.IS_NETWORK && mServerTime != 0)
        {
            long elapsed = mLastUpdateTime == 0 ? 0 : NowTicks - mLastUpdateTime;
            return bSecond
                ? mServerTime / 1000 + elapsed / TimeSpan.TicksPerSecond
                : mServerTime + elapsed / TimeSpan.TicksPerMillisecond;
        }

        // Use UTC: the difference between local time and the epoch changes with daylight saving time.
        TimeSpan local = DateTime.UtcNow - DateTime.UnixEpoch;
        return (long)(bSecond ? local.TotalSeconds : local.TotalMilliseconds);
    }

    /// <summary>
    /// Requests the server's time, unless the last request is still unanswered. Closes the connection if no message at
    /// all has arrived for several clock periods.
    /// </summary>
    public void FetchServerTime()
    {
        if (!IsLogicServerReady())
            return;
        if (mIsFetching)
        {
            mSilentPeriods++;
            if (mSilentPeriods == MAX_SILENT_PERIODS)
                GlobalContext.networkManager.DropConnection();
            return;
        }

        mIsFetching = true;
        mSilentPeriods = 0;
        // When the reply arrives, OnAdjustClock calculates the delay from this time.
        mReqDelayTime = NowTicks;
        // It calculates the ping from this one, which is more exact.
        mDelayTime = Time.ExactNow;
        SendProto(ADJUST_CLOCK, args: null);
    }

    /// <summary>Returns whether the client is connected to the logic server and can send it requests.</summary>
    private static bool IsLogicServerReady()
    {
        NetworkManager network = GlobalContext.networkManager;
        LoginManager login = GlobalContext.loginManager;
        if (!GlobalConstant.IS_NETWORK || network == null || login == null)
            return false;
        return network.IsConnected() && login.IsLogined() && login.isLogicConnected;
    }

    /// <summary>Called for each message of the server, whatever it contains.</summary>
    private void OnMessageReceived()
    {
        mLastMessageTime = NowTicks;
        mSilentPeriods = 0;
    }

    /// <summary>Handles the reply with the server's time.</summary>
    public void OnAdjustClock(KxProto proto)
    {
        mIsFetching = false;
        long now = NowTicks;
        if (mReqDelayTime > 0)
            mDelay = GetOneWayTime(mReqDelayTime);
        mLastUpdateTime = now;
        // The server has read its clock when it sent the reply, so add the time that the reply was on its way.
        mServerTime = proto.originObj!.GetRequired(TIMESTAMP).AsLong() + mDelay;

        // The ping is the average time of a round trip: the sum of the measured times (mPingCount), divided by their number.
        // It has its own, more exact clock than the delay above.
        if (mAvgCount > MAX_PING_SAMPLES)
        {
            mPingCount = 0;
            mAvgCount = 0;
        }

        mPingCount += MathF.Ceiling((float)(Time.ExactNow - mDelayTime) * PING_UNITS_PER_SECOND);
        mAvgCount++;
        mPing = MathF.Ceiling(mPingCount / mAvgCount);
    }

    /// <summary>Returns half of the time since a request, in milliseconds.</summary>
    private static int GetOneWayTime(long requestTime) => (int)((NowTicks - requestTime) / (2 * TimeSpan.TicksPerMillisecond));

    private void ResetClock()
    {
        mServerTime = 0;
        mLastUpdateTime = 0;
        mPing = 0;
        mDelayTime = 0;
        mPingCount = 0;
        mAvgCount = 0;
    }
}
