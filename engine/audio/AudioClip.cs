namespace Engine;

/// <summary>A sound: its length is known at once, its samples may still be on their way.</summary>
public sealed class AudioClip : EngineObject
{
    private readonly short[] mSamples;
    private Action<AudioClip>? mUnpack;
    private int mReady;

    /// <param name="sampleCount">Of each channel.</param>
    /// <param name="unpack">Hands over the samples with <see cref="Append"/>, in the background.</param>
    internal AudioClip(int sampleCount, int channels, int sampleRate, Action<AudioClip> unpack)
    {
        (SampleCount, Channels, SampleRate, mUnpack) = (sampleCount, channels, sampleRate, unpack);
        mSamples = new short[sampleCount * channels];
    }

    /// <summary>Seconds.</summary>
    public float Length => (float)SampleCount / SampleRate;
    public int Channels { get; }
    public int SampleRate { get; }
    /// <summary>Of each channel.</summary>
    public int SampleCount { get; }

    /// <summary>From samples between -1 and 1, channels interleaved.</summary>
    public static AudioClip Create(string name, float[] samples, int channels, int sampleRate)
    {
        var clip = new AudioClip(samples.Length / channels, channels, sampleRate, static _ => { }) { Name = name };
        clip.Append(samples.AsSpan(0, clip.mSamples.Length));
        return clip;
    }

    /// <summary>All samples, channels interleaved; only the first <see cref="Ready"/> are there yet.</summary>
    internal ReadOnlySpan<short> Samples => mSamples;
    internal int Ready => Volatile.Read(ref mReady);

    /// <summary>Begins to unpack the samples, unless that was done.</summary>
    internal void Unpack()
    {
        if (Interlocked.Exchange(ref mUnpack, null) is not { } unpack || Ready == mSamples.Length)
            return;
        Task.Run(() => Guard.Run(() => unpack(this)));
    }

    internal void Append(ReadOnlySpan<float> samples)
    {
        int at = mReady, count = Math.Min(samples.Length, mSamples.Length - at);
        for (int i = 0; i < count; i++)
            mSamples[at + i] = (short)(Math.Clamp(samples[i], -1, 1) * short.MaxValue);
        Volatile.Write(ref mReady, at + count);
    }
}
