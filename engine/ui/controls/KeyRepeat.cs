namespace Engine;

/// <summary>Repeats a key that is held, after a short delay.</summary>
internal sealed class KeyRepeat
{
    private const float DELAY = 0.4f;
    private const float PERIOD = 0.035f;

    private Key mHeld;
    private double mNext;

    /// <summary>
    /// Returns true if the key was pressed in this frame, or if it is held and its next repetition is due.
    /// </summary>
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
