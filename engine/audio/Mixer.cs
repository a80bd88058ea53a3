namespace Engine;

/// <summary>
/// Puts all voices together so that nothing is cut off, however many there are. Where they are too loud, the music is
/// hardly softer for it.
/// </summary>
internal sealed class Mixer
{
    private readonly Limiter mSounds = new(), mAll = new();

    /// <param name="output">Both channels, interleaved.</param>
    public void Mix(ReadOnlySpan<Voice> voices, Span<float> output, int rate)
    {
        output.Clear();
        Add(voices, isMusic: false, output, rate);
        mSounds.Apply(output);
        Add(voices, isMusic: true, output, rate);
        mAll.Apply(output);
    }

    private static void Add(ReadOnlySpan<Voice> voices, bool isMusic, Span<float> output, int rate)
    {
        foreach (Voice voice in voices)
            if (voice.IsMusic == isMusic && !voice.HasEnded)
                voice.AddTo(output, rate);
    }
}
