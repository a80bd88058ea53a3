namespace Engine;

/// <summary>Plays a clip. Progress is counted by the engine's clock, with or without a sound device.</summary>
public sealed class AudioSource : Behaviour
{
    private const float FASTEST = 100, LOUDEST = 100;

    private static readonly List<AudioSource> mActive = [];

    private Voice? mVoice;
    private double mTime, mDelay;
    private bool mIsPlaying, mIsPaused;

    /// <summary>Another one ends what plays.</summary>
    public AudioClip? Clip
    {
        get => field == null ? null : field;
        set
        {
            if (ReferenceEquals(field, value))
                return;
            StopClip();
            field = value;
        }
    }

    public bool Loop { get; set; }
    public bool PlayOnEnable { get; set; }
    public bool Mute { get; set; }
    public float Volume { get; set; } = 1;
    /// <summary>Music is as loud as it says itself: the listener's volume is that of all other sounds.</summary>
    public bool IsMusic { get; set; }
    /// <summary>How fast it plays: 1 as recorded. Never backwards.</summary>
    public float Pitch
    {
        get;
        set => field = value is >= 0 and <= FASTEST
            ? value
            : throw new ArgumentOutOfRangeException(nameof(value), value, $"Sounds play 0 to {FASTEST} times as fast as recorded.");
    } = 1;
    /// <summary>0 for the same volume everywhere, 1 for one that falls with the distance from the listener.</summary>
    public float Spatial { get; set; }
    /// <summary>Up to here it is as loud as it can be, and from there on nobody hears it.</summary>
    public float MinDistance { get; set; } = 1;
    public float MaxDistance { get; set; } = 500;

    /// <summary>Where in the clip it is, in seconds.</summary>
    [NotCopied]
    public float Time
    {
        get => (float)mTime;
        set
        {
            mTime = Clip is { } clip && value > 0 ? Math.Min(value, clip.Length) : 0;
            Silence();
        }
    }

    /// <summary>Also while a delay runs.</summary>
    public bool IsPlaying => mIsPlaying && !mIsPaused && IsActiveAndEnabled;

    /// <summary>From <see cref="Time"/> on.</summary>
    public void PlayClip() => PlayDelayed(0);

    public void PlayDelayed(float seconds)
    {
        Silence();
        mIsPlaying = Clip is not null && IsActiveAndEnabled;
        mIsPaused = false;
        mDelay = Math.Max(seconds, 0);
        if (mIsPlaying && mDelay == 0)
            Sound();
    }

    public void Pause() => mIsPaused = true;
    public void UnPause() => mIsPaused = false;

    /// <summary>And back to the beginning.</summary>
    public void StopClip()
    {
        mIsPlaying = mIsPaused = false;
        mTime = 0;
        Silence();
    }

    /// <summary>What a channel sounds like just now, for displays of loudness.</summary>
    public void GetOutput(Span<float> samples, int channel)
    {
        samples.Clear();
        if (!IsPlaying || mDelay > 0 || Clip is not { } clip || channel >= clip.Channels)
            return;
        clip.Unpack();
        int first = (int)(mTime * clip.SampleRate);
        for (int i = 0; i < samples.Length && (first + i) * clip.Channels + channel < clip.Ready; i++)
            samples[i] = clip.Samples[(first + i) * clip.Channels + channel] / (float)short.MaxValue * Volume;
    }

    protected internal override void OnEnabled()
    {
        if (PlayOnEnable)
            PlayClip();
    }

    protected internal override void OnDisabled() => StopClip();

    internal override void Activated() => mActive.Add(this);
    internal override void Deactivated() => mActive.Remove(this);

    // Sounds go on at their own speed, however fast the game runs.
    internal static void AdvanceAll() => Guard.Each(mActive, static source => source.Advance(Engine.Time.RealDelta));

    private void Advance(float seconds)
    {
        if (!mIsPlaying)
            return;
        if (Clip is null)
        {
            StopClip();
            return;
        }
        bool isHeld = mIsPaused || AudioListener.Paused;
        if (!isHeld)
            Progress(seconds);
        if (mVoice is null)
            return;
        (mVoice.Left, mVoice.Right) = Loudness();
        (mVoice.Pitch, mVoice.IsPaused) = (Pitch, isHeld);
    }

    private void Progress(double seconds)
    {
        if (mDelay > 0)
        {
            mDelay -= seconds;
            if (mDelay > 0)
                return;
            seconds = -mDelay;
            mDelay = 0;
        }
        if (mVoice is null)
            Sound();
        AudioClip clip = Clip!;
        mTime += seconds * Pitch;
        if (mTime < clip.Length)
            return;
        if (Loop && clip.Length > 0)
            mTime %= clip.Length;
        else
        {
            // The device may have a moment of it left.
            mVoice = null;
            StopClip();
        }
    }

    /// <summary>Lets the device begin where the source is.</summary>
    private void Sound()
    {
        mVoice = new Voice(Clip!, Loop, mTime) { Pitch = Pitch, IsMusic = IsMusic };
        (mVoice.Left, mVoice.Right) = Loudness();
        SoundDevice.Start(mVoice);
    }

    private void Silence()
    {
        if (mVoice is not null)
            mVoice.IsLeaving = true;
        mVoice = null;
    }

    /// <summary>How loud it is to the left and to the right of who listens.</summary>
    internal (float Left, float Right) Loudness()
    {
        float volume = Mute ? 0 : IsMusic ? Volume : Volume * AudioListener.Volume;
        if (Spatial <= 0 || volume <= 0 || AudioListener.Ear is not { } ear)
            return (Playable(volume), Playable(volume));
        Vector3 way = Transform.Position - ear.Position;
        float distance = way.Length();
        float near = Math.Max(MinDistance, 1e-3f), beyond = Math.Max(distance - near, 0);
        float heard = beyond == 0 ? 1 : near / distance * Math.Max(1 - beyond / Math.Max(MaxDistance - near, 0), 0);
        float side = distance < 1e-3f ? 0 : Vector3.Dot(way / distance, ear.Right) * Spatial;
        volume *= 1 + (heard - 1) * Spatial;
        return (Playable(volume * Math.Min(1, 1 - side * 0.7f)), Playable(volume * Math.Min(1, 1 + side * 0.7f)));
    }

    /// <summary>After one sample that is no number, nothing would be heard any more.</summary>
    private static float Playable(float volume) => volume > 0 ? Math.Min(volume, LOUDEST) : 0;
}
