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
        clip.StartDecoding();
        Patience.Until(() => clip.ReadyCount == clip.SampleCount * channels, "all samples");
        int loudest = 0;
        foreach (short sample in clip.Samples)
            loudest = Math.Max(loudest, Math.Abs((int)sample));
        Assert.InRange(loudest, 10_000, 32_767);
    }

    /// <summary>What goes to the loudspeakers: twice as many samples as the clip has, without a gap where it begins again.</summary>
    [Fact]
    public void Voices_are_mixed_at_the_devices_rate()
    {
        var looping = new Voice(mSecond, loop: true, start: 0.5) { Left = 0.5f, Right = 0 };
        var once = new Voice(mSecond, loop: false, start: 0.5) { Left = 0, Right = 0.9f };
        float[] output = Mix(RATE * 2, looping, once);
        Assert.Equal(0.25f, output[0], 2);
        Assert.Equal(0.5f * 0.499f, output[RATE * 2 * 2 - 4], 2);
        Assert.Equal(0.9f, output[RATE * 2 - 3], 2);
        Assert.Equal((0f, true, false), (output[^1], once.HasEnded, looping.HasEnded));

        // It leaves softly, and is gone.
        looping.IsFadingOut = true;
        Assert.InRange(Mix(RATE * 2, looping)[^2], 0, 0.04f);
        Assert.True(looping.HasEnded);
    }

    /// <summary>A wave that is cut off keeps its highest value for several samples; one that is turned down doesn't.</summary>
    [Fact]
    public void Two_dozen_equal_blows_at_once_are_not_cut_off_and_leave_the_music_alone()
    {
        var hit = new Content().Read<AudioClip>("Sound/hit.wav");
        Voice[] blows = [.. Enumerable.Range(0, 24).Select(_ => new Voice(hit, loop: false, start: 0))];
        float[] output = Mix(hit.SampleRate, blows);
        Assert.InRange(output.Max(Math.Abs), 0.9f, 0.99f);
        int longest = 0, run = 0;
        for (int i = 2; i < output.Length; i += 2)
            longest = Math.Max(longest, run = Math.Abs(output[i]) > 0.9f && MathF.Abs(output[i] - output[i - 2]) < 1e-4f ? run + 1 : 0);
        Assert.InRange(longest, 0, 2);

        AudioClip tone = AudioClip.Create("tone", [.. Enumerable.Repeat(0.5f, hit.SampleCount)], 1, hit.SampleRate);
        var music = new Voice(tone, loop: true, start: 0) { IsMusic = true };
        blows = [.. blows.Select(_ => new Voice(hit, loop: false, start: 0)), music];
        float[] both = Mix(hit.SampleRate, blows);
        double mean = both.Take(hit.SampleCount * 2).Average();
        Assert.InRange(mean, 0.3f, 0.5f);
    }

    [Fact]
    public void Sounds_are_softer_from_afar_and_come_from_their_side()
    {
        new SceneObject("ear").AddComponent<AudioListener>();
        AudioListener.Volume = 0.5f;
        (mSource.SpatialBlend, mSource.MinDistance, mSource.MaxDistance) = (1, 10, 50);
        Assert.Equal((0.5f, 0.5f), At(0, 9));
        (float left, float right) = At(20, 0);
        Assert.InRange(left, 0.01f, right / 2);
        Assert.Equal(0.5f * 10 / 20 * 0.75f, right, 3);
        Assert.InRange(At(0, 40).Left, 0.01f, At(0, 20).Left / 2);
        Assert.Equal((0, 0), At(0, 50));
        mSource.IsMusic = true;
        mSource.SpatialBlend = 0;
        Assert.Equal((1, 1), At(0, 50));

        (float Left, float Right) At(float x, float z)
        {
            mSource.Transform.Position = new(x, 0, z);
            return mSource.GetChannelVolumes();
        }
    }

    /// <summary>The device's thread would take the game with it, or play nothing any more.</summary>
    [Fact]
    public void Nothing_that_a_source_is_told_ends_all_sounds()
    {
        foreach (float pitch in (ReadOnlySpan<float>)[-1, float.NaN, 1e9f])
            Assert.Throws<ArgumentOutOfRangeException>(() => mSource.Pitch = pitch);
        foreach ((float volume, float heard) in (ReadOnlySpan<(float, float)>)[(float.NaN, 0), (-1, 0), (float.PositiveInfinity, 100)])
        {
            mSource.Volume = volume;
            Assert.Equal((heard, heard), mSource.GetChannelVolumes());
        }

        mSource.Time = float.NaN;
        Assert.Equal(0, mSource.Time);

        var tick = new Voice(AudioClip.Create("tick", [0.5f, 0.5f], 1, RATE), loop: true, start: 0) { Pitch = 7 };
        Assert.Equal(0.5f, Mix(RATE, tick)[^1], 2);
    }

    /// <summary>Two seconds, from where the first sample comes out.</summary>
    private static float[] Mix(int rate, params Voice[] voices)
    {
        var output = new float[rate * 2 * 2 + Limiter.DELAY * 2];
        new Mixer().Mix(voices, output, rate);
        return output[(Limiter.DELAY * 2)..];
    }
}
