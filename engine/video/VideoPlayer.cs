namespace Engine;

/// <summary>
/// Plays a film, whose pictures are a texture for others to show. It keeps real time, however fast the game runs, and
/// leaves pictures out where a machine is too slow.
/// </summary>
public sealed class VideoPlayer : Behaviour
{
    private Texture? mTexture;
    private AudioSource? mSound;
    private Color32[] mPixels = [];
    /// <summary>The next picture, which is being unpacked into the pixels.</summary>
    private Task<bool>? mNext;
    private int mNextNumber, mShown = -1;
    private double mTime;

    /// <summary>Another one ends what plays.</summary>
    public VideoClip? Clip
    {
        get => field == null ? null : field;
        set
        {
            if (ReferenceEquals(field, value))
                return;
            Stop();
            field = value;
        }
    }

    public bool Loop { get; set; }
    public bool PlayOnEnable { get; set; } = true;
    public bool IsPlaying { get; private set; }
    /// <summary>Where in the film it is, in seconds.</summary>
    public float Time => (float)mTime;

    /// <summary>The picture of this moment, and after the end the last one; null before the first.</summary>
    public Texture? Texture => mTexture == null ? null : mTexture;

    /// <summary>How many sounds the film has whose volume can be set.</summary>
    public int SoundCount => Clip?.Sound is null ? 0 : 1;

    /// <summary>From the beginning.</summary>
    public void Play()
    {
        Stop();
        if (Clip is not { } clip || !IsActiveAndEnabled)
            return;
        IsPlaying = true;
        if (mTexture == null || (mTexture.Width, mTexture.Height) != (clip.Width, clip.Height))
        {
            Destroy(mTexture);
            mTexture = new Texture(clip.Width, clip.Height) { Name = clip.Name };
            mPixels = new Color32[clip.Width * clip.Height];
        }
        PlaySound(clip);
        Show(clip, 0);
    }

    public void Stop()
    {
        IsPlaying = false;
        mTime = 0;
        mShown = -1;
        mNext?.Wait();
        mNext = null;
        if (mSound != null)
            mSound.StopClip();
    }

    /// <param name="sound">From 0, below <see cref="SoundCount"/>.</param>
    public void SetVolume(int sound, float volume)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)sound, (uint)SoundCount);
        Speaker.Volume = volume;
    }

    protected internal override void OnEnabled()
    {
        if (PlayOnEnable)
            Play();
    }

    protected internal override void OnDisabled() => Stop();
    protected internal override void OnDestroyed() => Destroy(mTexture);

    /// <summary>By now its sound has gone on, too.</summary>
    protected internal override void OnLate()
    {
        if (!IsPlaying)
            return;
        if (Clip is not { } clip)
        {
            Stop();
            return;
        }
        mTime += Engine.Time.RealDelta;
        if (mTime >= clip.Length)
        {
            IsPlaying = Loop;
            mTime = Loop ? mTime % clip.Length : clip.Length;
            if (Loop)
                PlaySound(clip);
        }
        Show(clip, Math.Min((int)(mTime * clip.Rate), clip.PictureCount - 1));
    }

    private AudioSource Speaker => mSound == null ? mSound = SceneObject.AddComponent<AudioSource>() : mSound;

    private void PlaySound(VideoClip clip)
    {
        if (clip.Sound is null)
            return;
        Speaker.Clip = clip.Sound;
        Speaker.Time = Time;
        Speaker.PlayClip();
    }

    private void Show(VideoClip clip, int number)
    {
        if (number == mShown)
            return;
        mShown = number;
        bool isReady = mNext?.Result is true;
        if (mNext is null || mNextNumber != number)
            isReady = clip.Unpack(number, mPixels);
        if (isReady)
            mTexture!.SetPixels(mPixels);
        int next = mNextNumber = (number + 1) % clip.PictureCount;
        mNext = Task.Run(() => clip.Unpack(next, mPixels));
    }
}
