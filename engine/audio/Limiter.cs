namespace Engine;

/// <summary>
/// Turns the whole mix down where many sounds together are louder than a device can play. It hears everything a moment
/// before it plays it, so that it is softer in time and no wave is cut off.
/// </summary>
internal sealed class Limiter
{
    /// <summary>What comes out is so many samples late.</summary>
    public const int DELAY = PART * 2;

    /// <summary>Samples of both channels. Within a part the loudness changes evenly.</summary>
    private const int PART = 128;
    private const float LOUDEST = 0.98f;
    /// <summary>By so much more of the full loudness comes back with each part: all of it within a quarter of a second.</summary>
    private const float RETURN = 0.006f;

    /// <summary>The part that plays, and the one after it. What comes in takes the place of what has played.</summary>
    private readonly float[] mParts = new float[DELAY];
    private int mAt;
    private float mPeak, mNextPeak;
    private float mVolume = 1, mStep;

    /// <param name="samples">Both channels interleaved, at any loudness.</param>
    public void Apply(Span<float> samples)
    {
        foreach (ref float sample in samples)
        {
            if (mAt % PART == 0)
                BeginPart();
            mPeak = Math.Max(mPeak, Math.Abs(sample));
            (sample, mParts[mAt]) = (mParts[mAt] * mVolume, sample);
            mVolume += mStep;
            mAt = (mAt + 1) % mParts.Length;
        }
    }

    /// <summary>The part that begins to play must end as softly as the next one begins.</summary>
    private void BeginPart()
    {
        float end = Math.Min(mVolume + RETURN, LOUDEST / Math.Max(Math.Max(mNextPeak, mPeak), LOUDEST));
        mStep = (end - mVolume) / PART;
        (mNextPeak, mPeak) = (mPeak, 0);
    }
}
