namespace Engine;

/// <summary>Makes a key that is held count again and again, after a moment.</summary>
internal sealed class KeyRepeat
{
    private const float DELAY = 0.4f;
    private const float PERIOD = 0.035f;

    private Key mHeld;
    private double mNext;

    /// <summary>Whether the key counts in this frame.</summary>
    public bool IsDue(Key key)
    {
        if (Input.GetKeyDown(key))
        {
            mHeld = key;
            mNext = Time.RealNow + DELAY;
            return true;
        }
        if (mHeld != key || !Input.GetKey(key) || Time.RealNow < mNext)
            return false;
        mNext = Math.Max(mNext + PERIOD, Time.RealNow);
        return true;
    }
}
