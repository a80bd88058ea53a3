using Xunit;

namespace Engine.Tests.Audio;

public sealed class AudioTests : WorldTest
{
    private const float TENTH_SECOND = 0.1f;
    private const int RATE = 1000;

    // The volume of the listener, and the distances, in metres, at which a sound begins to fade and at which it is silent.
    private const float LISTENER_VOLUME = 0.5f;
    private const float MIN_DISTANCE = 10;
    private const float MAX_DISTANCE = 50;

    private readonly AudioSource mSource = new SceneObject("source", typeof(AudioSource)).GetComponent<AudioSource>()!;
    /// <summary>A clip of one second, in which the value of the samples rises evenly from 0 to 1.</summary>
    private readonly AudioClip mRisingClip =
        AudioClip.Create("rising", [.. Enumerable.Range(0, RATE).Select(i => i / (float)RATE)], channels: 1, RATE);

    public AudioTests() => mSource.Clip = mRisingClip;

    private void AssertState(bool isPlaying, float time)
    {
        Assert.Equal(isPlaying, mSource.IsPlaying);
        Assert.Equal(time, mSource.Time, 0.001f);
    }

    [Fact]
    public void A_clip_stops_at_its_end_unless_it_loops()
    {
        // The clip takes one second.
        mSource.PlayClip();
        Step(8, TENTH_SECOND);
        AssertState(isPlaying: true, time: 0.8f);
        Step(3, TENTH_SECOND);
        AssertState(isPlaying: false, time: 0);

        mSource.Loop = true;
        mSource.PlayClip();
        Step(25, TENTH_SECOND);
        AssertState(isPlaying: true, time: 0.5f);
    }

    [Fact]
    public void A_source_counts_as_playing_during_its_delay_but_not_while_it_is_paused()
    {
        mSource.PlayDelayed(seconds: 0.5f);
        Step(4, TENTH_SECOND);
        AssertState(isPlaying: true, time: 0);
        // The delay is over after one more frame.
        Step(4, TENTH_SECOND);
        AssertState(isPlaying: true, time: 0.3f);

        mSource.Pause();
        Step(5, TENTH_SECOND);
        AssertState(isPlaying: false, time: 0.3f);

        mSource.UnPause();
        Step(1, TENTH_SECOND);
        AssertState(isPlaying: true, time: 0.4f);
    }

    [Fact]
    public void A_source_does_not_play_without_a_clip_or_while_it_is_disabled()
    {
        mSource.PlayClip();
        mSource.Enabled = false;
        Assert.False(mSource.IsPlaying);

        // It doesn't begin when it is enabled later.
        mSource.PlayClip();
        mSource.Enabled = true;
        Assert.False(mSource.IsPlaying);

        mSource.Clip = null;
        mSource.PlayClip();
        Assert.False(mSource.IsPlaying);
    }

    [Theory]
    [InlineData("theme.ogg", 49.2f, 0.05f, 2)]
    [InlineData("hit.wav", 0.36f, 0.005f, 1)]
    public void The_sounds_of_the_game_are_decoded(string file, float length, float tolerance, int channels)
    {
        var clip = new Content().Read<AudioClip>($"Sound/{file}");
        Assert.Equal(length, clip.Length, tolerance);
        Assert.Equal(channels, clip.Channels);

        clip.StartDecoding();
        Poll.Until(() => clip.ReadyCount == clip.SampleCount * channels, "all samples");

        int peak = 0;
        foreach (short sample in clip.Samples)
            peak = Math.Max(peak, Math.Abs((int)sample));
        Assert.InRange(peak, 10_000, short.MaxValue);
    }

    [Fact]
    public void Voices_are_converted_to_the_sample_rate_of_the_device()
    {
        // The device plays twice as many samples per second as the clip has. Both voices begin in the middle of the
        // clip, where its value is 0.5, and are mixed for two seconds.
        const int DEVICE_RATE = RATE * 2;
        var looping = new Voice(mRisingClip, loop: true, start: 0.5) { Left = 0.5f, Right = 0 };
        var single = new Voice(mRisingClip, loop: false, start: 0.5) { Left = 0, Right = 0.9f };

        (float[] left, float[] right) = Mix(DEVICE_RATE, looping, single);

        // The looping voice reaches the same position again after each second.
        Assert.Equal(0.5f * looping.Left, left[0], 0.005f);
        Assert.Equal(0.5f * looping.Left, left[^2], 0.005f);
        Assert.False(looping.HasEnded);
        // The other one ends after half a second, at the highest value of the clip.
        Assert.Equal(single.Right, right[DEVICE_RATE / 2 - 1], 0.005f);
        Assert.Equal(0, right[^1]);
        Assert.True(single.HasEnded);
    }

    [Fact]
    public void A_voice_that_fades_out_ends_with_the_next_buffer()
    {
        var voice = new Voice(mRisingClip, loop: true, start: 0.5) { Left = 0.5f, Right = 0 };
        Mix(RATE * 2, voice);

        voice.IsFadingOut = true;
        (float[] left, _) = Mix(RATE * 2, voice);

        // The mixer delays its output, so the last value comes from shortly before the end of the fade.
        const float ALMOST_SILENT = 0.04f;
        Assert.InRange(left[^1], 0, ALMOST_SILENT);
        Assert.True(voice.HasEnded);
    }

    [Fact]
    public void Many_loud_sounds_at_once_are_not_clipped()
    {
        var hit = new Content().Read<AudioClip>("Sound/hit.wav");

        (float[] left, float[] right) = Mix(hit.SampleRate, CreateHits(hit));

        Assert.InRange(Math.Max(left.Max(Math.Abs), right.Max(Math.Abs)), 0.9f, 0.99f);
        // In a wave that is clipped, several samples in a row have the highest value.
        int longestPlateau = 0, plateau = 0;
        for (int i = 1; i < left.Length; i++)
        {
            bool isPlateau = Math.Abs(left[i]) > 0.9f && Math.Abs(left[i] - left[i - 1]) < 1e-4f;
            plateau = isPlateau ? plateau + 1 : 0;
            longestPlateau = Math.Max(longestPlateau, plateau);
        }
        Assert.InRange(longestPlateau, 0, 2);
    }

    [Fact]
    public void Many_loud_sounds_at_once_hardly_make_the_music_softer()
    {
        const float MUSIC_LEVEL = 0.5f;
        var hit = new Content().Read<AudioClip>("Sound/hit.wav");
        AudioClip tone = AudioClip.Create(
            "tone", [.. Enumerable.Repeat(MUSIC_LEVEL, hit.SampleCount)], channels: 1, hit.SampleRate);
        var music = new Voice(tone, loop: true, start: 0) { IsMusic = true };

        (float[] left, float[] right) = Mix(hit.SampleRate, [.. CreateHits(hit), music]);

        // The waves of the hits are as often above 0 as below, so they don't change the mean level. It is that of the music.
        float mean = (left.Take(hit.SampleCount).Average() + right.Take(hit.SampleCount).Average()) / 2;
        Assert.InRange(mean, MUSIC_LEVEL * 0.6f, MUSIC_LEVEL);
    }

    private static Voice[] CreateHits(AudioClip hit) =>
        [.. Enumerable.Range(0, 24).Select(_ => new Voice(hit, loop: false, start: 0))];

    [Fact]
    public void A_sound_becomes_softer_with_its_distance()
    {
        AddListener();

        // Up to the minimum distance, the sound has its full volume.
        Assert.Equal((LISTENER_VOLUME, LISTENER_VOLUME), GetVolumesAt(0, MIN_DISTANCE - 1));
        Assert.InRange(GetVolumesAt(0, 40).Left, 0.01f, GetVolumesAt(0, 20).Left / 2);
        Assert.Equal((0, 0), GetVolumesAt(0, MAX_DISTANCE));
    }

    [Fact]
    public void A_sound_on_the_right_is_softer_on_the_left()
    {
        AddListener();

        (float left, float right) = GetVolumesAt(20, 0);

        Assert.InRange(left, 0.01f, right / 2);
        // At twice the minimum distance, half of the volume is left. A quarter of the way to the maximum distance is over, which
        // takes away a quarter of that.
        Assert.Equal(LISTENER_VOLUME * MIN_DISTANCE / 20 * 0.75f, right, 3);
    }

    [Fact]
    public void Neither_the_distance_nor_the_volume_of_the_listener_applies_to_music_without_a_position()
    {
        AddListener();
        mSource.IsMusic = true;
        mSource.SpatialBlend = 0;

        Assert.Equal((1, 1), GetVolumesAt(0, MAX_DISTANCE));
    }

    /// <summary>Adds a listener at the origin, and gives the source a position in the world.</summary>
    private void AddListener()
    {
        new SceneObject("listener").AddComponent<AudioListener>();
        AudioListener.Volume = LISTENER_VOLUME;
        mSource.SpatialBlend = 1;
        mSource.MinDistance = MIN_DISTANCE;
        mSource.MaxDistance = MAX_DISTANCE;
    }

    private (float Left, float Right) GetVolumesAt(float x, float z)
    {
        mSource.Transform.Position = new(x, 0, z);
        return mSource.GetChannelVolumes();
    }

    /// <summary>With such a pitch, the thread of the sound device would fail or play nothing any more.</summary>
    [Theory]
    [InlineData(-1)]
    [InlineData(float.NaN)]
    [InlineData(1e9f)]
    public void An_invalid_pitch_is_rejected(float pitch) =>
        Assert.Throws<ArgumentOutOfRangeException>(() => mSource.Pitch = pitch);

    [Theory]
    [InlineData(float.NaN, 0)]
    [InlineData(-1, 0)]
    [InlineData(float.PositiveInfinity, 100)]
    public void An_invalid_volume_is_limited(float volume, float expected)
    {
        mSource.Volume = volume;
        Assert.Equal((expected, expected), mSource.GetChannelVolumes());
    }

    [Fact]
    public void An_invalid_time_becomes_the_start_of_the_clip()
    {
        mSource.Time = float.NaN;
        Assert.Equal(0, mSource.Time);
    }

    [Fact]
    public void A_clip_that_is_shorter_than_a_single_step_can_loop()
    {
        // At this pitch, each step moves by seven samples, but the clip has only two.
        AudioClip shortClip = AudioClip.Create("short", [0.5f, 0.5f], channels: 1, RATE);
        var voice = new Voice(shortClip, loop: true, start: 0) { Pitch = 7 };

        (_, float[] right) = Mix(RATE, voice);

        Assert.Equal(0.5f, right[^1], 2);
    }

    /// <summary>Mixes two seconds. Leaves out the silence at the start, by which the mixer delays its output.</summary>
    private static (float[] Left, float[] Right) Mix(int rate, params Voice[] voices)
    {
        // The mixer applies two limiters. The delay of each is in samples of both channels together.
        const int DELAY = Limiter.DELAY * 2;
        var output = new float[rate * 2 * 2 + DELAY];
        new Mixer().Mix(voices, output, rate);
        float[] left = [.. output.Skip(DELAY).Where((_, i) => i % 2 == 0)];
        float[] right = [.. output.Skip(DELAY).Where((_, i) => i % 2 == 1)];
        return (left, right);
    }
}
