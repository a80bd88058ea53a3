namespace Engine;

/// <summary>
/// Plays a video into a texture that other components can show. The video always runs in real time, even if the game
/// runs slower or faster. It skips images if the computer is too slow.
/// </summary>
public sealed class VideoPlayer : Behaviour
{
    private Texture? mTexture;
    private AudioSource? mSound;
    private Color32[] mPixels = [];
    /// <summary>The task that decodes the next image into <see cref="mPixels"/>.</summary>
    private Task<bool>? mNextImage;
    /// <summary>The index of the image that <see cref="mNextImage"/> decodes.</summary>
    private int mNextNumber;
    /// <summary>The index of the current image; -1 if there is none.</summary>
    private int mCurrentNumber = -1;
    private double mTime;

    /// <summary>Setting another clip stops the current one.</summary>
    public VideoClip? Clip
    {
        get => field.OrNull();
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
    /// <summary>The position in the video, in seconds.</summary>
    public float Time => (float)mTime;

    /// <summary>The current image, or the last one after the end of the video; null before the first one.</summary>
    public Texture? Texture => mTexture.OrNull();

    /// <summary>The number of sounds whose volume can be set: 1 if the video has a sound, otherwise 0.</summary>
    public int SoundCount => Clip?.Sound is null ? 0 : 1;

    /// <summary>Plays the video from its beginning.</summary>
    public void Play()
    {
        Stop();
        VideoClip? clip = Clip;
        if (clip is null || !IsActiveAndEnabled)
            return;
        IsPlaying = true;
        if (mTexture == null || (mTexture.Width, mTexture.Height) != (clip.Width, clip.Height))
        {
            Destroy(mTexture);
            mTexture = new Texture(clip.Width, clip.Height) { Name = clip.Name };
            mPixels = new Color32[clip.Width * clip.Height];
        }
        PlaySound(clip);
        ShowImage(clip, number: 0);
    }

    public void Stop()
    {
        IsPlaying = false;
        mTime = 0;
        mCurrentNumber = -1;
        // Wait for the task, because it writes into the pixels that the next clip may use.
        mNextImage?.Wait();
        mNextImage = null;
        if (mSound != null)
            mSound.StopClip();
    }

    /// <param name="sound">The index of the sound, which must be less than <see cref="SoundCount"/>.</param>
    public void SetVolume(int sound, float volume)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)sound, (uint)SoundCount);
        SoundSource.Volume = volume;
    }

    protected internal override void OnEnabled()
    {
        if (PlayOnEnable)
            Play();
    }

    protected internal override void OnDisabled() => Stop();
    protected internal override void OnDestroyed() => Destroy(mTexture);

    /// <summary>
    /// Advances the video and shows its current image. This runs late in the frame, when the sound has already
    /// advanced.
    /// </summary>
    protected internal override void OnLate()
    {
        if (!IsPlaying)
            return;
        VideoClip? clip = Clip;
        if (clip is null)
        {
            Stop();
            return;
        }
        mTime += Engine.Time.RealDelta;
        bool isAtEnd = mTime >= clip.Length;
        if (isAtEnd && Loop)
        {
            mTime %= clip.Length;
            PlaySound(clip);
        }
        else if (isAtEnd)
        {
            IsPlaying = false;
            mTime = clip.Length;
        }
        int number = (int)(mTime * clip.Rate);
        ShowImage(clip, Math.Min(number, clip.ImageCount - 1));
    }

    /// <summary>The component that plays the sound, created by the first access.</summary>
    private AudioSource SoundSource
    {
        get
        {
            if (mSound == null)
                mSound = SceneObject.AddComponent<AudioSource>();
            return mSound;
        }
    }

    private void PlaySound(VideoClip clip)
    {
        if (clip.Sound is null)
            return;
        SoundSource.Clip = clip.Sound;
        SoundSource.Time = Time;
        SoundSource.PlayClip();
    }

    /// <summary>Shows an image, and starts to decode the next one on another thread.</summary>
    private void ShowImage(VideoClip clip, int number)
    {
        if (number == mCurrentNumber)
            return;
        mCurrentNumber = number;
        // Wait for the image that is being decoded. If it isn't the right one, decode the right one now.
        bool isDecoded = mNextImage?.Result is true;
        if (mNextImage is null || mNextNumber != number)
            isDecoded = clip.DecodeImage(number, mPixels);
        if (isDecoded)
            mTexture!.SetPixels(mPixels);

        int nextNumber = (number + 1) % clip.ImageCount;
        mNextNumber = nextNumber;
        mNextImage = Task.Run(() => clip.DecodeImage(nextNumber, mPixels));
    }
}
