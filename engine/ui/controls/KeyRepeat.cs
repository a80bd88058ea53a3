namespace Engine;

/// <summary>Repeats a key that is held, after a short delay.</summary>
internal sealed class KeyRepeat
{
    /// <summary>The time in seconds after which a held key is repeated for the first time.</summary>
    private const float DELAY = 0.4f;
    /// <summary>The time between two repetitions, in seconds.</summary>
    private const float PERIOD = 0.035f;

    private Key mHeldKey;
    /// <summary>The time of the next repetition.</summary>
    private double mNextTime;

    /// <summary>
    /// Returns true if the key was pressed in this frame, or if it is held and its next repetition is due. This counts as
    /// the repetition, so call it only once for a key in each frame.
    /// </summary>
    public bool IsDue(Key key)
    {
        if (Input.GetKeyDown(key))
        {
            mHeldKey = key;
            mNextTime = Time.RealNow + DELAY;
            return true;
        }
        if (mHeldKey != key || !Input.GetKey(key) || Time.RealNow < mNextTime)
            return false;
        mNextTime = Math.Max(mNextTime + PERIOD, Time.RealNow);
        return true;
    }
}
