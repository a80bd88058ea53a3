namespace Engine;

/// <summary>A sound. Its length is known at once, but its samples may not be decoded yet.</summary>
public sealed class AudioClip : EngineObject
{
    private readonly short[] mSamples;
    /// <summary>Decodes the samples. Null as soon as this has begun.</summary>
    private Action<AudioClip>? mDecode;
    private int mReadyCount;

    /// <param name="sampleCount">The number of samples in each channel.</param>
    /// <param name="decode">Decodes the samples in the background and passes them to <see cref="Append"/>.</param>
    internal AudioClip(int sampleCount, int channels, int sampleRate, Action<AudioClip> decode)
    {
        SampleCount = sampleCount;
        Channels = channels;
        SampleRate = sampleRate;
        mDecode = decode;
        mSamples = new short[sampleCount * channels];
    }

    /// <summary>The length in seconds.</summary>
    public float Length => (float)SampleCount / SampleRate;
    public int Channels { get; }
    public int SampleRate { get; }
    /// <summary>The number of samples in each channel.</summary>
    public int SampleCount { get; }

    /// <summary>Creates a clip from samples between -1 and 1. The channels are interleaved.</summary>
    public static AudioClip Create(string name, float[] samples, int channels, int sampleRate)
    {
        var clip = new AudioClip(samples.Length / channels, channels, sampleRate, static _ => { }) { Name = name };
        clip.Append(samples.AsSpan(0, clip.mSamples.Length));
        return clip;
    }

    /// <summary>
    /// The samples of all channels, interleaved. Only the first <see cref="ReadyCount"/> ones are decoded so far.
    /// </summary>
    internal ReadOnlySpan<short> Samples => mSamples;
    /// <summary>The number of samples that are decoded so far, in all channels together.</summary>
    internal int ReadyCount => Volatile.Read(ref mReadyCount);

    /// <summary>Begins to decode the samples in the background, unless this has been done already.</summary>
    internal void StartDecoding()
    {
        Action<AudioClip>? decode = Interlocked.Exchange(ref mDecode, null);
        if (decode is null || ReadyCount == mSamples.Length)
            return;
        Task.Run(() => Guard.Run(() => decode(this)));
    }

    /// <summary>Adds decoded samples, between -1 and 1. Ignores those beyond the length of the clip.</summary>
    internal void Append(ReadOnlySpan<float> samples)
    {
        int start = mReadyCount;
        int count = Math.Min(samples.Length, mSamples.Length - start);
        for (int i = 0; i < count; i++)
            mSamples[start + i] = (short)(Math.Clamp(samples[i], -1, 1) * short.MaxValue);
        Volatile.Write(ref mReadyCount, start + count);
    }
}
