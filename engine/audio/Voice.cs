namespace Engine;

/// <summary>
/// A clip that the sound device is playing. The game's thread sets volume and speed; the device's thread reads the
/// samples. The volume changes gradually, because sudden changes click.
/// </summary>
internal sealed class Voice(AudioClip clip, bool loop, double start)
{
    private const float SAMPLE_SCALE = 1f / short.MaxValue;

    private double mPosition = start * clip.SampleRate;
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
            (mLastLeft, mLastRight) = (left, right);
        if (!isSilent || mLastLeft > 0 || mLastRight > 0)
            MixSamples(output, clip.SampleRate * (double)Pitch / rate, left, right);
        (mLastLeft, mLastRight) = (left, right);
        if (IsFadingOut)
            HasEnded = true;
    }

    private void MixSamples(Span<float> output, double step, float left, float right)
    {
        ReadOnlySpan<short> samples = clip.Samples;
        int channels = clip.Channels, second = channels > 1 ? 1 : 0;
        int count = clip.SampleCount, ready = clip.ReadyCount / channels;
        int frames = output.Length / 2;
        float leftStep = (left - mLastLeft) / frames, rightStep = (right - mLastRight) / frames;
        for (int i = 0; i < frames; i++)
        {
            int at = (int)mPosition, next = at + 1;
            if (at >= count)
            {
                if (!loop || count == 0)
                {
                    HasEnded = true;
                    return;
                }
                // At a high speed, a single step may be longer than a short clip, so use the remainder.
                mPosition %= count;
                at = (int)mPosition;
                next = at + 1;
            }
            if (next >= count)
                next = loop ? 0 : at;
            // The next samples aren't decoded yet. Keep the position, and continue there with the next buffer.
            if (at >= ready || next >= ready)
                return;
            float part = (float)(mPosition - at);
            float a = samples[at * channels], b = samples[at * channels + second];
            a += (samples[next * channels] - a) * part;
            b += (samples[next * channels + second] - b) * part;
            output[i * 2] += a * (mLastLeft + leftStep * i) * SAMPLE_SCALE;
            output[i * 2 + 1] += b * (mLastRight + rightStep * i) * SAMPLE_SCALE;
            mPosition += step;
        }
    }
}
