using Engine;

namespace Kestrun.Data;

/// <summary>Changes that the scripts don't know of yet. They get each burst at once, when it is over.</summary>
/// <param name="delay">Seconds.</param>
public struct PendingChanges(double delay)
{
    private double mLastTime;
    private bool mIsPending;

    public void Add()
    {
        mIsPending = true;
        mLastTime = Time.ExactNow;
    }

    /// <summary>True once for each burst.</summary>
    public bool TakeDue()
    {
        if (!mIsPending || Time.ExactNow - mLastTime <= delay)
            return false;
        mIsPending = false;
        return true;
    }
}
