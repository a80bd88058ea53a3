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
    private int mNextNumber, mShownNumber = -1;
    private double mTime;

    /// <summary>Setting another clip stops the current one.</summary>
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
    /// <summary>The position in the video, in seconds.</summary>
    public float Time => (float)mTime;

    /// <summary>The current image, or the last one after the end of the video; null before the first one.</summary>
    public Texture? Texture => mTexture == null ? null : mTexture;

    /// <summary>The number of sounds whose volume can be set: 1 if the video has a sound, otherwise 0.</summary>
    public int SoundCount => Clip?.Sound is null ? 0 : 1;

    /// <summary>Plays the video from its beginning.</summary>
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
        ShowImage(clip, 0);
    }

    public void Stop()
    {
        IsPlaying = false;
        mTime = 0;
        mShownNumber = -1;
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
        ShowImage(clip, Math.Min((int)(mTime * clip.Rate), clip.ImageCount - 1));
    }

    private AudioSource SoundSource => mSound == null ? mSound = SceneObject.AddComponent<AudioSource>() : mSound;

    private void PlaySound(VideoClip clip)
    {
        if (clip.Sound is null)
            return;
        SoundSource.Clip = clip.Sound;
        SoundSource.Time = Time;
        SoundSource.PlayClip();
    }

    private void ShowImage(VideoClip clip, int number)
    {
        if (number == mShownNumber)
            return;
        mShownNumber = number;
        bool isReady = mNextImage?.Result is true;
        if (mNextImage is null || mNextNumber != number)
            isReady = clip.DecodeImage(number, mPixels);
        if (isReady)
            mTexture!.SetPixels(mPixels);
        int nextNumber = mNextNumber = (number + 1) % clip.ImageCount;
        mNextImage = Task.Run(() => clip.DecodeImage(nextNumber, mPixels));
    }
}
