using Engine;
using Kestrun.Config;

namespace Kestrun.Game;

/// <summary>
/// Plays the music of the place, and the sounds that come from nowhere in it: one at a time of each type, which whoever
/// plays them chooses. Sounds of entities are their own, and only ask here whether the player wants any.
/// </summary>
public sealed class AudioMgr(SceneManager scene) : BaseMgr(scene, nameof(AudioMgr))
{
    private const int ON = 1;
    private const float PERCENT = 0.01f;

    private readonly SceneManager mScene = scene;
    private readonly Dictionary<int, AudioSource> mSources = [];
    /// <summary>The last sound of each type whose clip has still to come.</summary>
    private readonly Dictionary<int, int> mAwaited = [];
    private AudioSource? mMusic;
    /// <summary>The music that was asked for last, also while the player wants none.</summary>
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
        mAwaited.Clear();
        mMusicId = 0;
        StopMusic();
    }

    public override void OnAfter() => PlayMusic();

    /// <summary>Music begins a frame after it was chosen, and again when somebody has stopped it.</summary>
    public override void OnLoop()
    {
        if (mMusic != null && !mIsPaused && mIsMusicOpen && mMusic.IsActiveAndEnabled && !mMusic.IsPlaying)
            mMusic.PlayClip();
    }

    /// <summary>The player wants to hear what happens.</summary>
    public bool GetAudioOpenState() => mIsAudioOpen;

    /// <summary>That of the place.</summary>
    public void PlayMusic() => PlayMusic(mScene.GetSceneData().soundId);

    public void StopMusic() => Stop(mMusic);

    public void OnPlayLoginBgm(long soundId) => PlayMusic((int)soundId, isMissed: true);

    /// <summary>Somebody speaks. What he says ends also while there is no music.</summary>
    public void OnMusicPause(long enable)
    {
        bool isPaused = enable == ON;
        if (mMusic == null || isPaused == mIsPaused || isPaused && !mIsMusicOpen)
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

    /// <summary>What plays already goes on to its end.</summary>
    public void OnAudioChange(long enable) => mIsAudioOpen = enable == ON;

    /// <param name="volume">In percent.</param>
    public void OnSetBgSourceVolume(long volume)
    {
        if (mMusic != null && mIsMusicOpen)
            mMusic.Volume = volume * PERCENT;
    }

    /// <param name="volume">In percent.</param>
    public void OnSetSourceVolume(int type, int volume)
    {
        if (mSources.TryGetValue(type, out AudioSource? source))
            source.Volume = volume * PERCENT;
    }

    public void OnPlaySourceSync(int type, int soundId) => OnPlaySource(type, soundId, true);
    public void OnPlaySourceAsync(int type, int soundId) => OnPlaySource(type, soundId, false);

    /// <summary>In place of what the type plays. What it plays already isn't begun anew.</summary>
    /// <param name="isSync">At once, if its file is open.</param>
    public void OnPlaySource(int type, int soundId, bool isSync)
    {
        if (soundId == 0 || !mIsAudioOpen || GetSound(soundId) is not { } sound)
            return;
        var clip = ResourceHelper.LoadResource<AudioClip>(sound.soundPath ?? "", true, type, isSync);
        if (clip == null)
        {
            mAwaited[type] = soundId;
            return;
        }
        AudioSource source = GetSource(type);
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
        mAwaited.Remove((int)type);
        Stop(mSources.GetValueOrDefault((int)type));
    }

    /// <summary>Numbers of others can be the same as that of a type, so the file counts too.</summary>
    private void OnResourceLoaded(long notifyData, string path)
    {
        int type = (int)notifyData;
        if (!mAwaited.TryGetValue(type, out int soundId) || GetSound(soundId)?.soundPath is not { } awaited ||
            CommonHelper.StandardizePath(awaited) != path)
            return;
        mAwaited.Remove(type);
        if (!mSources.TryGetValue(type, out AudioSource? source) || !source.IsPlaying)
            OnPlaySource(type, soundId, true);
    }

    /// <param name="isMissed">Say so when there is no such music.</param>
    private void PlayMusic(int soundId, bool isMissed = false)
    {
        if (GetSound(soundId) is not { } sound)
            return;
        mMusicId = soundId;
        if (!mIsMusicOpen || mMusic == null)
            return;
        var clip = ResourceHelper.LoadResource<AudioClip>(sound.soundPath ?? "");
        if (clip == null)
        {
            if (isMissed)
                LogHelper.Warning($"can't find audio {sound.soundPath}");
            return;
        }
        mMusic.Clip = clip;
        mMusic.Loop = true;
        mMusic.Enabled = true;
        mMusic.StopClip();
    }

    private AudioSource GetSource(int type)
    {
        if (mSources.TryGetValue(type, out AudioSource? source) && source != null)
            return source;
        var home = new SceneObject($"Audio_{type}");
        home.Transform.SetParent(GlobalContext.audioBgm.OrNull()?.Transform);
        return mSources[type] = home.AddComponent<AudioSource>();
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
