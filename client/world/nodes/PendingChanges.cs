using Engine;

namespace Kestrun.Data;

/// <summary>
/// Records whether there are changes that the scripts haven't received yet. Several changes in quick succession are
/// sent together.
/// </summary>
/// <param name="delay">The changes are sent when there was no further change for this many seconds.</param>
public struct PendingChanges(double delay)
{
    private double mLastTime;
    private bool mIsPending;

    public void MarkPending()
    {
        mIsPending = true;
        mLastTime = Time.ExactNow;
    }

    /// <summary>Returns true if there are changes to send now, and marks them as sent.</summary>
    public bool TryConsume()
    {
        if (!mIsPending || Time.ExactNow - mLastTime <= delay)
            return false;
        mIsPending = false;
        return true;
    }
}
