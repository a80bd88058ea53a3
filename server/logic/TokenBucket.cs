namespace Kestrun.Server;

/// <summary>An amount that a player can spend on something. It grows with time, up to a limit (a token bucket).</summary>
/// <param name="max">The limit, which is also the amount at the start.</param>
internal sealed class TokenBucket(float max)
{
    private float mSpent;
    private double mLastTime;

    /// <summary>Returns how much can be spent now.</summary>
    /// <param name="rate">By how much the amount grows per second.</param>
    public float GetAvailable(double now, float rate)
    {
        mSpent = Math.Max(0, mSpent - (float)(now - mLastTime) * rate);
        mLastTime = now;
        return max - mSpent;
    }

    public void Spend(float amount) => mSpent += amount;
}
