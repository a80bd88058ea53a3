namespace Engine;

/// <summary>
/// A clip that the sound device plays. The game says how it should sound, the device's own thread goes through the
/// samples; loudness changes smoothly, so that nothing clicks.
/// </summary>
internal sealed class Voice(AudioClip clip, bool loop, double start)
{
    private const float LOUDEST = 1f / short.MaxValue;

    private double mPlace = start * clip.SampleRate;
    private float mLeft = -1, mRight = -1;

    public AudioClip Clip => clip;
    public bool IsMusic { get; init; }
    /// <summary>How loud it should be on each side, and how fast; 1 as recorded.</summary>
    public volatile float Left = 1, Right = 1, Pitch = 1;
    public volatile bool IsPaused;
    /// <summary>Fades out within a moment, and ends.</summary>
    public volatile bool IsLeaving;
    public volatile bool HasEnded;

    /// <summary>Adds it to a stretch of both channels, interleaved.</summary>
    public void AddTo(Span<float> output, int rate)
    {
        bool isSilent = IsPaused || IsLeaving;
        float left = isSilent ? 0 : Left, right = isSilent ? 0 : Right;
        // It begins as loud as it is.
        if (mLeft < 0)
            (mLeft, mRight) = (left, right);
        if (!isSilent || mLeft > 0 || mRight > 0)
            Play(output, clip.SampleRate * (double)Pitch / rate, left, right);
        (mLeft, mRight) = (left, right);
        if (IsLeaving)
            HasEnded = true;
    }

    private void Play(Span<float> output, double step, float left, float right)
    {
        ReadOnlySpan<short> samples = clip.Samples;
        int channels = clip.Channels, second = channels > 1 ? 1 : 0;
        int count = clip.SampleCount, ready = clip.Ready / channels;
        int frames = output.Length / 2;
        float leftStep = (left - mLeft) / frames, rightStep = (right - mRight) / frames;
        for (int i = 0; i < frames; i++)
        {
            int at = (int)mPlace, next = at + 1;
            if (at >= count)
            {
                if (!loop || count == 0)
                {
                    HasEnded = true;
                    return;
                }
                // A short one may have passed several times.
                mPlace %= count;
                at = (int)mPlace;
                next = at + 1;
            }
            if (next >= count)
                next = loop ? 0 : at;
            // Still being unpacked: it waits.
            if (at >= ready || next >= ready)
                return;
            float part = (float)(mPlace - at);
            float a = samples[at * channels], b = samples[at * channels + second];
            a += (samples[next * channels] - a) * part;
            b += (samples[next * channels + second] - b) * part;
            output[i * 2] += a * (mLeft + leftStep * i) * LOUDEST;
            output[i * 2 + 1] += b * (mRight + rightStep * i) * LOUDEST;
            mPlace += step;
        }
    }
}
