namespace Engine;

/// <summary>
/// Plays a clip. The position in the clip depends on the engine's clock, so it also advances without a sound device.
/// </summary>
public sealed class AudioSource : Behaviour
{
    private const float MAX_PITCH = 100, MAX_VOLUME = 100;
    /// <summary>
    /// The part of its volume that a sound loses on the loudspeaker that is farther away, if it comes from the side.
    /// </summary>
    private const float SIDE_LOSS = 0.7f;

    private static readonly List<AudioSource> mActive = [];

    /// <summary>The clip on the sound device; null while nothing is played there.</summary>
    private Voice? mVoice;
    /// <summary>The position in the clip and the remaining delay, in seconds.</summary>
    private double mTime, mDelay;
    /// <summary>True from the start of the playback to its end, even while it is paused.</summary>
    private bool mIsPlaying;
    private bool mIsPaused;

    /// <summary>The clip to play. Another clip stops the current playback.</summary>
    public AudioClip? Clip
    {
        get => field.OrNull();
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
    /// <summary>True if this is music. The listener's volume doesn't apply to music.</summary>
    public bool IsMusic { get; set; }
    /// <summary>The speed of the playback. At 1 it is the recorded speed, at 0 the playback stands still.</summary>
    public float Pitch
    {
        get;
        set
        {
            bool isValid = value is >= 0 and <= MAX_PITCH;
            if (!isValid)
                throw new ArgumentOutOfRangeException(nameof(value), value, $"The pitch must be between 0 and {MAX_PITCH}.");
            field = value;
        }
    } = 1;
    /// <summary>
    /// 0 for the same volume everywhere, 1 for a volume that decreases with the distance from the listener.
    /// </summary>
    public float SpatialBlend { get; set; }
    /// <summary>The distance, in metres, up to which the sound has its full volume.</summary>
    public float MinDistance { get; set; } = 1;
    /// <summary>The distance, in metres, from which on the sound can't be heard.</summary>
    public float MaxDistance { get; set; } = 500;

    /// <summary>The current position in the clip, in seconds.</summary>
    [NotCopied]
    public float Time
    {
        get => (float)mTime;
        set
        {
            float length = Clip?.Length ?? 0;
            mTime = value > 0 ? Math.Min(value, length) : 0; // NaN becomes 0.
            StopVoice();
        }
    }

    /// <summary>True while the clip plays, and while its delay runs.</summary>
    public bool IsPlaying => mIsPlaying && !mIsPaused && IsActiveAndEnabled;

    /// <summary>Plays the clip from <see cref="Time"/> on.</summary>
    public void PlayClip() => PlayDelayed(0);

    public void PlayDelayed(float seconds)
    {
        StopVoice();
        mIsPlaying = Clip is not null && IsActiveAndEnabled;
        mIsPaused = false;
        mDelay = Math.Max(seconds, 0);
        if (mIsPlaying && mDelay == 0)
            StartVoice();
    }

    public void Pause() => mIsPaused = true;
    public void UnPause() => mIsPaused = false;

    /// <summary>Stops the playback and returns to the beginning of the clip.</summary>
    public void StopClip()
    {
        mIsPlaying = mIsPaused = false;
        mTime = 0;
        StopVoice();
    }

    /// <summary>
    /// Copies the samples of a channel from the current position on. This is for displays that show how loud the sound
    /// is.
    /// </summary>
    public void GetOutput(Span<float> samples, int channel)
    {
        samples.Clear();
        AudioClip? clip = Clip;
        if (!IsPlaying || mDelay > 0 || clip is null || channel >= clip.Channels)
            return;
        clip.StartDecoding();
        int first = (int)(mTime * clip.SampleRate);
        for (int i = 0; i < samples.Length; i++)
        {
            int index = (first + i) * clip.Channels + channel;
            if (index >= clip.ReadyCount)
                return;
            samples[i] = clip.Samples[index] / (float)short.MaxValue * Volume;
        }
    }

    protected internal override void OnEnabled()
    {
        if (PlayOnEnable)
            PlayClip();
    }

    protected internal override void OnDisabled() => StopClip();

    internal override void OnActivated() => mActive.Add(this);
    internal override void OnDeactivated() => mActive.Remove(this);

    // Use the real time, because sounds keep their speed when the game runs slower or faster.
    internal static void AdvanceAll() => Guard.RunEach(mActive, static source => source.Advance(Engine.Time.RealDelta));

    private void Advance(float seconds)
    {
        if (!mIsPlaying)
            return;
        if (Clip is null)
        {
            StopClip();
            return;
        }
        bool isPaused = mIsPaused || AudioListener.Paused;
        if (!isPaused)
            AdvanceClip(seconds);
        if (mVoice is null)
            return;
        (mVoice.Left, mVoice.Right) = GetChannelVolumes();
        mVoice.Pitch = Pitch;
        mVoice.IsPaused = isPaused;
    }

    /// <summary>Advances the position in the clip. At its end, stops the playback or begins again.</summary>
    private void AdvanceClip(double seconds)
    {
        if (mDelay > 0)
        {
            mDelay -= seconds;
            if (mDelay > 0)
                return;
            // The delay ended within this frame. Only the rest of the frame counts for the clip.
            seconds = -mDelay;
            mDelay = 0;
        }
        if (mVoice is null)
            StartVoice();
        AudioClip clip = Clip!;
        mTime += seconds * Pitch;
        if (mTime < clip.Length)
            return;
        if (Loop && clip.Length > 0)
            mTime %= clip.Length;
        else
        {
            // Don't stop the voice: the device may still have the last moment of the clip to play.
            mVoice = null;
            StopClip();
        }
    }

    /// <summary>Starts a voice on the sound device, at the current position in the clip.</summary>
    private void StartVoice()
    {
        mVoice = new Voice(Clip!, Loop, mTime) { Pitch = Pitch, IsMusic = IsMusic };
        (mVoice.Left, mVoice.Right) = GetChannelVolumes();
        SoundDevice.Play(mVoice);
    }

    private void StopVoice()
    {
        if (mVoice is not null)
            mVoice.IsFadingOut = true;
        mVoice = null;
    }

    /// <summary>
    /// Returns the volumes of the left and the right loudspeaker, from the listener's position and direction.
    /// </summary>
    internal (float Left, float Right) GetChannelVolumes()
    {
        float volume = IsMusic ? Volume : Volume * AudioListener.Volume;
        if (Mute)
            volume = 0;
        if (SpatialBlend <= 0 || volume <= 0 || AudioListener.ActiveTransform is not { } listener)
            return (ClampVolume(volume), ClampVolume(volume));

        Vector3 offset = Transform.Position - listener.Position;
        float distance = offset.Length();
        float minDistance = Math.Max(MinDistance, 1e-3f);
        float distanceBeyondMin = Math.Max(distance - minDistance, 0);
        float distanceFactor = 1;
        if (distanceBeyondMin != 0)
        {
            float fade = 1 - distanceBeyondMin / Math.Max(MaxDistance - minDistance, 0);
            distanceFactor = minDistance / distance * Math.Max(fade, 0);
        }
        volume *= 1 + (distanceFactor - 1) * SpatialBlend;

        // The direction of the sound: -1 is on the left, 1 on the right, and 0 straight ahead or behind.
        float side = distance < 1e-3f ? 0 : Vector3.Dot(offset / distance, listener.Right) * SpatialBlend;
        float left = volume * Math.Min(1, 1 - side * SIDE_LOSS);
        float right = volume * Math.Min(1, 1 + side * SIDE_LOSS);
        return (ClampVolume(left), ClampVolume(right));
    }

    /// <summary>Limits a volume. NaN becomes 0, because otherwise it would silence the whole mix for ever.</summary>
    private static float ClampVolume(float volume) => volume > 0 ? Math.Min(volume, MAX_VOLUME) : 0;
}
