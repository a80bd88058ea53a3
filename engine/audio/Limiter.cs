namespace Engine;

/// <summary>
/// Lowers the volume of the mix where it would be too loud for the device. The output is delayed a little, so that the
/// volume is already lower when a loud sound begins, and no wave is clipped.
/// </summary>
internal sealed class Limiter
{
    /// <summary>The number of samples by which the output is delayed, both channels together.</summary>
    public const int DELAY = PART_LENGTH * 2;

    /// <summary>
    /// The volume is chosen once for each part of this many samples, both channels together. It changes evenly within a
    /// part.
    /// </summary>
    private const int PART_LENGTH = 128;
    private const float MAX_LEVEL = 0.98f;
    /// <summary>
    /// After a loud sound, the volume rises by at most this much in each part, until it is 1 again. This takes a
    /// quarter of a second at most.
    /// </summary>
    private const float MAX_VOLUME_RISE = 0.006f;

    /// <summary>
    /// A ring buffer with the samples that haven't been played yet. Each new sample replaces the one that is played
    /// now.
    /// </summary>
    private readonly float[] mDelayBuffer = new float[DELAY];
    private int mIndex;
    /// <summary>The highest level so far in the part that is arriving, and the highest level in the part before it.</summary>
    private float mInputPeak, mPreviousPeak;
    /// <summary>The current volume, and its change from one sample to the next.</summary>
    private float mVolume = 1, mVolumeStep;

    /// <param name="samples">The samples of both channels, interleaved, at any volume. They are replaced by the
    /// output.</param>
    public void Apply(Span<float> samples)
    {
        foreach (ref float sample in samples)
        {
            if (mIndex % PART_LENGTH == 0)
                BeginPart();
            mInputPeak = Math.Max(mInputPeak, Math.Abs(sample));
            // Play an older sample, and keep this one for later. Meanwhile, the volume can fall if this one is loud.
            float output = mDelayBuffer[mIndex] * mVolume;
            mDelayBuffer[mIndex] = sample;
            sample = output;
            mVolume += mVolumeStep;
            mIndex = (mIndex + 1) % mDelayBuffer.Length;
        }
    }

    /// <summary>
    /// Chooses the volume for the end of the part that begins to play. It must be low enough for this part and for the
    /// next one, which begins with the same volume.
    /// </summary>
    private void BeginPart()
    {
        float peak = Math.Max(mPreviousPeak, mInputPeak);
        float maxVolume = MAX_LEVEL / Math.Max(peak, MAX_LEVEL);
        float endVolume = Math.Min(mVolume + MAX_VOLUME_RISE, maxVolume);
        mVolumeStep = (endVolume - mVolume) / PART_LENGTH;
        mPreviousPeak = mInputPeak;
        mInputPeak = 0;
    }
}
