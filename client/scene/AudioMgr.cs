using Engine;
using Kestrun.Config;

namespace Kestrun.Game;

/// <summary>
/// Plays the background music of the scene, and sounds that have no position in the world. Each of these sounds has a
/// type, a number that the caller chooses. Only one sound of each type plays at a time. Entities play their own sounds
/// and only ask this manager whether the player has turned sounds on.
/// </summary>
public sealed class AudioMgr(SceneManager scene) : BaseMgr(scene, nameof(AudioMgr))
{
    private const int ON = 1;
    private const float PERCENT = 0.01f;

    private readonly SceneManager mScene = scene;
    private readonly Dictionary<int, AudioSource> mSources = [];
    /// <summary>The last requested sound of each type whose clip is still loading.</summary>
    private readonly Dictionary<int, int> mLoadingSounds = [];
    private AudioSource? mMusic;
    /// <summary>The ID of the last requested music, even if the player has turned music off.</summary>
    private int mMusicId;
    private bool mIsPaused;
    private bool mIsMusicOpen;
    private bool mIsAudioOpen;

    public override void OnInit()
    {
        if (GlobalContext.audioBgm != null)
        {
            mMusic = GlobalContext.audioBgm.GetOrAdd<AudioSource>();
            mMusic.IsMusic = true;
        }
        // The stored setting for music is called "voice".
        mIsMusicOpen = IsOn(Setting.IS_OPEN_VOICE);
        mIsAudioOpen = IsOn(Setting.IS_OPEN_SOUND);

        sceneEvents.Listen(MgrEvent.OnMusicPause, OnMusicPause);
        sceneEvents.Listen(MgrEvent.OnMusicChange, OnMusicChange);
        sceneEvents.Listen(MgrEvent.OnAudioChange, OnAudioChange);
        sceneEvents.Listen(MgrEvent.OnPlaySource, OnPlaySourceSync);
        sceneEvents.Listen(MgrEvent.OnPlaySourceAsync, OnPlaySourceAsync);
        sceneEvents.Listen(MgrEvent.OnStopSource, OnStopSource);
        sceneEvents.Listen(MgrEvent.OnPlayLoginBgm, OnPlayLoginBgm);
        sceneEvents.Listen(MgrEvent.OnSetBgSourceVolume, OnSetBgSourceVolume);
        sceneEvents.Listen(MgrEvent.OnSetSourceVolume, OnSetSourceVolume);
        events.Listen(KxEventType.OnResourceLoaded, OnResourceLoaded);
    }

    public override void OnUninit()
    {
        OnBefore();
        mMusic = null;
    }

    public override void OnBefore()
    {
        foreach (AudioSource source in mSources.Values)
            EngineObject.Destroy(source.OrNull()?.SceneObject);
        mSources.Clear();
        mLoadingSounds.Clear();
        mMusicId = 0;
        StopMusic();
    }

    public override void OnAfter() => PlayMusic();

    /// <summary>Starts the current music if it isn't playing. New music therefore starts in the next frame.</summary>
    public override void OnLoop()
    {
        bool isMusicWanted = mIsMusicOpen && !mIsPaused;
        if (isMusicWanted && mMusic != null && mMusic.IsActiveAndEnabled && !mMusic.IsPlaying)
            mMusic.PlayClip();
    }

    /// <summary>True if the player has turned sounds on.</summary>
    public bool GetAudioOpenState() => mIsAudioOpen;

    /// <summary>Plays the music of the current scene.</summary>
    public void PlayMusic() => PlayMusic(mScene.GetSceneData().soundId);

    public void StopMusic() => Stop(mMusic);

    public void OnPlayLoginBgm(long soundId) => PlayMusic((int)soundId, warnIfMissing: true);

    /// <summary>Pauses or resumes the music. It is paused while a voice message plays.</summary>
    /// <param name="pause">1 to pause the music, anything else to resume it.</param>
    public void OnMusicPause(long pause)
    {
        bool isPaused = pause == ON;
        if (mMusic == null || isPaused == mIsPaused)
            return;
        // While the music is turned off, there is nothing to pause. An earlier pause must still end.
        if (isPaused && !mIsMusicOpen)
            return;
        mIsPaused = isPaused;
        if (isPaused)
            mMusic.Pause();
        else
            mMusic.UnPause();
    }

    public void OnMusicChange(long enable)
    {
        bool isOpen = enable == ON;
        if (isOpen == mIsMusicOpen)
            return;
        mIsMusicOpen = isOpen;
        if (isOpen)
            PlayMusic(mMusicId);
        else
            StopMusic();
    }

    /// <summary>Turns sounds on or off. Sounds that are already playing continue to their end.</summary>
    public void OnAudioChange(long enable) => mIsAudioOpen = enable == ON;

    /// <param name="volume">The volume in percent.</param>
    public void OnSetBgSourceVolume(long volume)
    {
        if (mMusic != null && mIsMusicOpen)
            mMusic.Volume = volume * PERCENT;
    }

    /// <param name="volume">The volume in percent.</param>
    public void OnSetSourceVolume(int type, int volume)
    {
        if (mSources.TryGetValue(type, out AudioSource? source))
            source.Volume = volume * PERCENT;
    }

    public void OnPlaySourceSync(int type, int soundId) => OnPlaySource(type, soundId, isSync: true);
    public void OnPlaySourceAsync(int type, int soundId) => OnPlaySource(type, soundId, isSync: false);

    /// <summary>
    /// Plays a sound and stops the current sound of the same type. If the same sound is already playing, it continues.
    /// </summary>
    /// <param name="isSync">
    /// True to load the clip immediately if its asset bundle (the file that contains it) is already open.
    /// </param>
    public void OnPlaySource(int type, int soundId, bool isSync)
    {
        if (soundId == 0 || !mIsAudioOpen)
            return;
        SoundConfig? sound = GetSound(soundId);
        if (sound is null)
            return;

        var clip = ResourceHelper.LoadResource<AudioClip>(
            sound.soundPath ?? "", bNeedCache: true, notifyData: type, isSync);
        if (clip == null)
        {
            // OnResourceLoaded plays the sound later.
            mLoadingSounds[type] = soundId;
            return;
        }

        AudioSource source = GetOrCreateSource(type);
        if (source.IsPlaying && source.Clip == clip)
            return;
        source.Clip = clip;
        source.Loop = sound.isLoop;
        source.Time = 0;
        source.Enabled = true;
        source.PlayDelayed(sound.delayTime);
    }

    public void OnStopSource(long type)
    {
        mLoadingSounds.Remove((int)type);
        Stop(mSources.GetValueOrDefault((int)type));
    }

    /// <summary>
    /// Plays a requested sound when its clip has been loaded. The ID in the event can also belong to an entity, so the
    /// path is compared too.
    /// </summary>
    private void OnResourceLoaded(long notifyData, string path)
    {
        // OnPlaySource has requested the file with the type of the sound as its notifyData.
        int type = (int)notifyData;
        if (!mLoadingSounds.TryGetValue(type, out int soundId))
            return;
        string? expectedPath = GetSound(soundId)?.soundPath;
        if (expectedPath is null || CommonHelper.StandardizePath(expectedPath) != path)
            return;

        mLoadingSounds.Remove(type);
        bool isPlaying = mSources.TryGetValue(type, out AudioSource? source) && source.IsPlaying;
        if (!isPlaying)
            OnPlaySource(type, soundId, isSync: true);
    }

    /// <param name="warnIfMissing">True to log a warning if the music can't be loaded.</param>
    private void PlayMusic(int soundId, bool warnIfMissing = false)
    {
        SoundConfig? sound = GetSound(soundId);
        if (sound is null)
            return;
        // If the music is turned off, this piece plays when the player turns it on.
        mMusicId = soundId;
        if (!mIsMusicOpen || mMusic == null)
            return;
        var clip = ResourceHelper.LoadResource<AudioClip>(sound.soundPath ?? "");
        if (clip == null)
        {
            if (warnIfMissing)
                LogHelper.Warning($"can't find audio {sound.soundPath}");
            return;
        }
        mMusic.Clip = clip;
        mMusic.Loop = true;
        mMusic.Enabled = true;
        // Only end the old music here. OnLoop starts the new clip.
        mMusic.StopClip();
    }

    private AudioSource GetOrCreateSource(int type)
    {
        if (mSources.TryGetValue(type, out AudioSource? source) && source != null)
            return source;
        var sourceObject = new SceneObject($"Audio_{type}");
        sourceObject.Transform.SetParent(GlobalContext.audioBgm.OrNull()?.Transform);
        source = sourceObject.AddComponent<AudioSource>();
        mSources[type] = source;
        return source;
    }

    private static void Stop(AudioSource? source)
    {
        if (source == null)
            return;
        source.Enabled = false;
        source.Clip = null;
        source.StopClip();
    }

    private static SoundConfig? GetSound(int soundId) =>
        ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, soundId);

    private static bool IsOn(string key) => GlobalContext.performManager.GetSetting(key, ON) == ON;
}
