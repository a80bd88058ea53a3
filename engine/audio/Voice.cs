namespace Engine;

/// <summary>
/// A clip that the sound device is playing. The game's thread sets volume and speed; the device's thread reads the
/// samples. The volume changes gradually, because sudden changes click.
/// </summary>
internal sealed class Voice(AudioClip clip, bool loop, double start)
{
    private const float SAMPLE_SCALE = 1f / short.MaxValue;

    /// <summary>The position in the clip, in samples.</summary>
    private double mPosition = start * clip.SampleRate;
    /// <summary>The volumes at the end of the last buffer; -1 before the first one.</summary>
    private float mLastLeft = -1, mLastRight = -1;

    public AudioClip Clip => clip;
    public bool IsMusic { get; init; }
    /// <summary>
    /// The volume of each loudspeaker, which is reached at the end of the next buffer, and the speed; 1 is the recorded
    /// speed.
    /// </summary>
    public volatile float Left = 1, Right = 1, Pitch = 1;
    public volatile bool IsPaused;
    /// <summary>Set this to true to fade out the voice within the next buffer and then end it.</summary>
    public volatile bool IsFadingOut;
    public volatile bool HasEnded;

    /// <summary>Adds the voice's next samples to a buffer with both channels interleaved.</summary>
    public void MixInto(Span<float> output, int rate)
    {
        bool isSilent = IsPaused || IsFadingOut;
        float left = isSilent ? 0 : Left, right = isSilent ? 0 : Right;
        // A new voice begins at its full volume, without a fade.
        if (mLastLeft < 0)
        {
            mLastLeft = left;
            mLastRight = right;
        }
        // A voice that becomes silent still has to fade out.
        bool isFading = mLastLeft > 0 || mLastRight > 0;
        if (!isSilent || isFading)
            MixSamples(output, clip.SampleRate * (double)Pitch / rate, left, right);
        mLastLeft = left;
        mLastRight = right;
        if (IsFadingOut)
            HasEnded = true;
    }

    /// <param name="step">The number of samples by which the position advances for each sample of the output.</param>
    /// <param name="left">The volume that the left loudspeaker reaches at the end of the buffer.</param>
    /// <param name="right">The volume that the right loudspeaker reaches at the end of the buffer.</param>
    private void MixSamples(Span<float> output, double step, float left, float right)
    {
        ReadOnlySpan<short> samples = clip.Samples;
        int channels = clip.Channels;
        int rightChannel = channels > 1 ? 1 : 0;
        int count = clip.SampleCount, readyCount = clip.ReadyCount / channels;
        int frames = output.Length / 2;
        float leftStep = (left - mLastLeft) / frames, rightStep = (right - mLastRight) / frames;
        for (int i = 0; i < frames; i++)
        {
            // The two samples between which the position is.
            int index = (int)mPosition, next = index + 1;
            if (index >= count)
            {
                if (!loop || count == 0)
                {
                    HasEnded = true;
                    return;
                }
                // At a high speed, a single step may be longer than a short clip, so use the remainder.
                mPosition %= count;
                index = (int)mPosition;
                next = index + 1;
            }
            if (next >= count)
                next = loop ? 0 : index;
            // The next samples aren't decoded yet. Keep the position, and continue there with the next buffer.
            if (index >= readyCount || next >= readyCount)
                return;

            // Interpolate the two samples, and change the volume evenly over the buffer.
            float part = (float)(mPosition - index);
            float leftSample = samples[index * channels], rightSample = samples[index * channels + rightChannel];
            leftSample += (samples[next * channels] - leftSample) * part;
            rightSample += (samples[next * channels + rightChannel] - rightSample) * part;
            output[i * 2] += leftSample * (mLastLeft + leftStep * i) * SAMPLE_SCALE;
            output[i * 2 + 1] += rightSample * (mLastRight + rightStep * i) * SAMPLE_SCALE;
            mPosition += step;
        }
    }
}
