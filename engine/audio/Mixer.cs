namespace Engine;

/// <summary>
/// Mixes all voices without clipping, however many there are. All sounds except music are mixed and limited first, and
/// then the music is added. So even many loud sounds hardly make the music softer.
/// </summary>
internal sealed class Mixer
{
    private readonly Limiter mSoundLimiter = new(), mTotalLimiter = new();

    /// <param name="output">Receives the mix of both channels, interleaved.</param>
    public void Mix(ReadOnlySpan<Voice> voices, Span<float> output, int rate)
    {
        output.Clear();
        AddVoices(voices, isMusic: false, output, rate);
        mSoundLimiter.Apply(output);
        AddVoices(voices, isMusic: true, output, rate);
        mTotalLimiter.Apply(output);
    }

    private static void AddVoices(ReadOnlySpan<Voice> voices, bool isMusic, Span<float> output, int rate)
    {
        foreach (Voice voice in voices)
            if (voice.IsMusic == isMusic && !voice.HasEnded)
                voice.MixInto(output, rate);
    }
}
