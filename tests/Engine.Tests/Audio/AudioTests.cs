using Xunit;

namespace Engine.Tests.Audio;

public sealed class AudioTests : WorldTest
{
    private const float FRAME = 0.1f;
    private const int RATE = 1000;

    private readonly AudioSource mSource = new SceneObject("source", typeof(AudioSource)).GetComponent<AudioSource>()!;
    private readonly AudioClip mSecond = AudioClip.Create("second", [.. Enumerable.Range(0, RATE).Select(i => i / (float)RATE)], 1, RATE);

    public AudioTests() => mSource.Clip = mSecond;

    [Fact]
    public void A_sound_ends_by_the_clock_and_one_in_a_loop_begins_again()
    {
        mSource.PlayClip();
        Step(8, FRAME);
        Assert.Equal((true, 0.8f), (mSource.IsPlaying, MathF.Round(mSource.Time, 3)));
        Step(3, FRAME);
        Assert.Equal((false, 0f), (mSource.IsPlaying, mSource.Time));
        mSource.Loop = true;
        mSource.PlayClip();
        Step(25, FRAME);
        Assert.Equal((true, 0.5f), (mSource.IsPlaying, MathF.Round(mSource.Time, 3)));
    }

    [Fact]
    public void A_delayed_sound_counts_as_playing_and_a_paused_one_doesnt()
    {
        mSource.PlayDelayed(0.5f);
        Step(4, FRAME);
        Assert.Equal((true, 0f), (mSource.IsPlaying, mSource.Time));
        Step(4, FRAME);
        Assert.Equal(0.3f, mSource.Time, 3);
        mSource.Pause();
        Step(5, FRAME);
        Assert.Equal((false, 0.3f), (mSource.IsPlaying, MathF.Round(mSource.Time, 3)));
        mSource.UnPause();
        Step(1, FRAME);
        Assert.Equal((true, 0.4f), (mSource.IsPlaying, MathF.Round(mSource.Time, 3)));
    }

    [Fact]
    public void Without_a_clip_or_switched_off_nothing_plays()
    {
        mSource.PlayClip();
        mSource.Enabled = false;
        Assert.False(mSource.IsPlaying);
        mSource.PlayClip();
        mSource.Enabled = true;
        Assert.False(mSource.IsPlaying);
        mSource.Clip = null;
        mSource.PlayClip();
        Assert.False(mSource.IsPlaying);
    }

    [Theory]
    [InlineData("theme.ogg", 49.2f, 2)]
    [InlineData("hit.wav", 0.36f, 1)]
    public void The_games_sounds_are_read(string file, float length, int channels)
    {
        var clip = new Content().Read<AudioClip>($"Sound/{file}");
        Assert.Equal((length, channels), (MathF.Round(clip.Length, file == "hit.wav" ? 2 : 1), clip.Channels));
        clip.Unpack();
        Patience.Until(() => clip.Ready == clip.SampleCount * channels, "all samples");
        int loudest = 0;
        foreach (short sample in clip.Samples)
            loudest = Math.Max(loudest, Math.Abs((int)sample));
        Assert.InRange(loudest, 10_000, 32_767);
    }

    /// <summary>What goes to the loudspeakers: twice as many samples as the clip has, without a gap where it begins again.</summary>
    [Fact]
    public void Voices_are_mixed_at_the_devices_rate()
    {
        var output = new float[RATE * 2 * 2 * 2];
        var looping = new Voice(mSecond, loop: true, start: 0.5) { Left = 0.5f, Right = 0 };
        var once = new Voice(mSecond, loop: false, start: 0.5) { Left = 0, Right = 1 };
        SoundDevice.Mix([looping, once], output, RATE * 2);
        Assert.Equal(0.25f, output[0], 2);
        Assert.Equal(0.5f * 0.499f, output[RATE * 2 * 2 - 4], 2);
        Assert.Equal(0.999f, output[RATE * 2 - 3], 2);
        Assert.Equal((0f, true, false), (output[^1], once.HasEnded, looping.HasEnded));

        // It leaves softly, and is gone.
        looping.IsLeaving = true;
        SoundDevice.Mix([looping], output, RATE * 2);
        Assert.Equal((0, true), (MathF.Round(output[^2], 2), looping.HasEnded));
    }
}
