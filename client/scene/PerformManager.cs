using Engine;

namespace Kestrun.Game;

/// <summary>Applies the display settings, and reduces the graphics when the frame rate is too low.</summary>
public sealed partial class PerformManager : FrameSingleton<PerformManager>
{
    public const int LOW = 0;
    public const int MID = 1;
    public const int HIGH = 2;

    private const int ON = 1, OFF = 0;
    /// <summary>The highest level of detail that shaders may use, for each quality.</summary>
    private static readonly int[] mShaderLods = [100, 300, 500];

    private SceneObject? highScene;
    private SceneObject? midScene;
    private int mQuality = -1;
    private int mMaxPlayer = -1;
    private bool mIsShowEffect = true;
    private bool mIsShowPet = true;
    private bool mIsShowTittle = true;
    /// <summary>
    /// True if the player wants the next session to use a server, false for single-player mode, null to keep the current
    /// mode.
    /// </summary>
    private bool? mIsNextOnline;

    /// <summary>The settings that scripts can change. Scripts use the numbers.</summary>
    public enum SettingType
    {
        IsNetwork = 1,
        IsShowFps = 2,
        IsOpenVoice = 3,
        IsOpenSound = 4,
        Quality = 5,
        PlayerCount = 6,
        IsDebugFight = 7,
        IsShowLog = 8,
        IsOpenVAsyn = 9,
        IsShowEffect = 10,
        IsSkillLosck = 11,
        IsLogLoadingAB = 12,
        IsShowPet = 13,
        IsShowTittle = 14,
    }

    private static SceneManager? Scene => GlobalContext.sceneManager.OrNull();

    /// <summary>Applies the stored display settings.</summary>
    public void DoLoad()
    {
        SetQuality(GetSetting(Setting.QUALITY_TYPE, MID));
        SetSyncCount(GetSetting(Setting.IS_OPEN_VASYN, OFF));
        mIsShowEffect = IsOn(Setting.IS_SHOW_EFFECT, defaultValue: ON);
        mIsShowPet = IsOn(Setting.IS_SHOW_PET, defaultValue: ON);
        mIsShowTittle = IsOn(Setting.IS_SHOW_TITTLE, defaultValue: ON);
        // Only mobile devices turn off anti-aliasing. Desktop systems use as much of it as they support.
        if (GlobalContext.isMobilePlatform)
            SetMsaa();
        mIsShowFps = IsDebugOptionOn(Setting.IS_SHOW_FPS);
        GlobalConstant.IS_DEBUG_FIGHT = IsDebugOptionOn(Setting.IS_DEBUG_FIGHT);
        // The first state of a low frame rate lasts this long.
        holdLowTime = LOW_INTERVAL;
    }

    /// <summary>
    /// Resets the graphics to the player's settings for the new scene. A low frame rate may reduce them again later.
    /// </summary>
    public override void DoChangeAfter()
    {
        // The graphics may have been reduced in the last scene. In the new one, the player's own settings apply again.
        LoadLimits();
        mQuality = GetSetting(Setting.QUALITY_TYPE, MID);
        UpdateShaderLOD(mQuality);
        Graphics.Fineness = FULL_RESOLUTION;
        mMaxPlayer = Math.Min(
            GlobalConstant.MAX_PLAYER, GetSetting(Setting.PLAYER_COUNTS, GlobalConstant.INIT_PLAYER));
        mIsShowTittle = IsOn(Setting.IS_SHOW_TITTLE, defaultValue: ON);
        highScene = SceneObject.Find("map/high");
        midScene = SceneObject.Find("map/mid");
        UpdateScene();
    }

    /// <summary>
    /// Sets the quality of the graphics for this scene, and leaves the player's stored setting unchanged. An unknown
    /// value counts as the lowest quality.
    /// </summary>
    public void SetQuality(int quality)
    {
        if (quality is < LOW or > HIGH)
            quality = LOW;
        if (quality == mQuality)
            return;
        UpdateShaderLOD(quality);
        Graphics.Fineness = FULL_RESOLUTION;
        mQuality = quality;
        UpdateScene();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnQualityyChange, (long)quality);
    }

    public void UpdateShaderLOD(int quality) =>
        Graphics.DetailLevel = mShaderLods[Math.Clamp(quality, LOW, HIGH)];

    /// <summary>Shows the parts of the scene that the current quality allows.</summary>
    public void UpdateScene()
    {
        if (mQuality is < LOW or > HIGH)
            return;
        Show(midScene, mQuality >= MID);
        Show(highScene, mQuality == HIGH);
    }

    /// <summary>Applies a new value of a setting. Doesn't store the value, because scripts do that.</summary>
    /// <param name="type">The setting to change: one of <see cref="SettingType"/>.</param>
    public void UpdateSetting(int type, int value)
    {
        bool isOn = value == ON;
        switch ((SettingType)type)
        {
            case SettingType.IsNetwork:
                // A running session can't switch between server and single-player mode, so the change is applied at the
                // next login.
                mIsNextOnline = isOn;
                if (GlobalContext.networkManager == null)
                    ApplyNetworkSetting();
                break;
            case SettingType.IsShowFps:
                SetShowFpsInfo(isOn);
                break;
            case SettingType.IsOpenVoice:
                Scene?.SendEvent(MgrEvent.OnMusicChange, value);
                break;
            case SettingType.IsOpenSound:
                Scene?.SendEvent(MgrEvent.OnAudioChange, value);
                break;
            case SettingType.Quality:
                SetQuality(value);
                break;
            case SettingType.PlayerCount:
                mMaxPlayer = Math.Min(value, GlobalConstant.MAX_PLAYER);
                Scene?.SendEvent(MgrEvent.OnMaxPlayerChange, value);
                break;
            case SettingType.IsDebugFight:
                GlobalConstant.IS_DEBUG_FIGHT = isOn;
                GlobalConstant.IS_CHECK_FIGHT &= isOn;
                break;
            case SettingType.IsShowLog:
                GlobalConstant.IS_SHOW_LOG = isOn;
                break;
            case SettingType.IsOpenVAsyn:
                SetSyncCount(value);
                break;
            case SettingType.IsShowEffect:
                mIsShowEffect = isOn;
                Scene?.SendEvent(MgrEvent.OnEffectChange, value);
                break;
            case SettingType.IsSkillLosck:
                Scene?.SendEvent(MgrEvent.OnSkillLock, value);
                break;
            case SettingType.IsShowPet:
                mIsShowPet = isOn;
                Scene?.SendEvent(MgrEvent.OnShowPetChange, value);
                break;
            case SettingType.IsShowTittle:
                mIsShowTittle = isOn;
                break;
        }
    }

    /// <summary>Called when a login begins: applies the mode (server or single-player) that the player has chosen.</summary>
    public void ApplyNetworkSetting()
    {
        GlobalConstant.IS_NETWORK = mIsNextOnline ?? GlobalConstant.IS_NETWORK;
        mIsNextOnline = null;
    }

    /// <param name="count">1 to turn on vertical synchronisation, anything else to turn it off.</param>
    public void SetSyncCount(int count) => Screen.VerticalSync = count == ON;

    /// <summary>Turns off anti-aliasing.</summary>
    public void SetMsaa() => Graphics.Samples = 0;

    public int GetQuality() => mQuality;

    /// <summary>The number of effects that are visible now.</summary>
    public int effectCount { get; private set; }

    /// <summary>Counts an effect that has appeared or disappeared.</summary>
    public void EffectChange(bool isActive) => effectCount += isActive ? 1 : -1;

    /// <summary>True if the player has chosen to see other players' effects.</summary>
    public bool CanShowPlayerEffect() => mIsShowEffect;

    /// <summary>True if the player has chosen to see pets.</summary>
    public bool CanShowPet() => mIsShowPet;

    /// <summary>True if entities have their names above them. The settings call these names titles.</summary>
    public bool CanShowTittle() => mIsShowTittle;

    /// <summary>Returns the maximum number of other players that are shown.</summary>
    public int GetMaxPlayer() => mMaxPlayer;

    /// <summary>True if the number of visible effects doesn't exceed the limit.</summary>
    public bool CanShowEffect() => effectCount <= MAX_EFFECT;

    /// <summary>True if the quality is high enough for reflections on water.</summary>
    public bool CanShowReflections() => mQuality != LOW;

    // The following methods read and write the player's stored settings.

    public int GetSetting(string key, int nDefault) => Prefs.GetInt(key, nDefault);
    public string GetSetting(string key, string sDefault) => Prefs.GetText(key, sDefault);
    public void SetSetting(string key, int nValue) => Prefs.Set(key, nValue);
    public void SetSetting(string key, string sValue) => Prefs.Set(key, sValue);

    private bool IsOn(string key, int defaultValue) => GetSetting(key, defaultValue) == ON;

    /// <summary>True if the parameter table or the player's settings turn on a debug option.</summary>
    private bool IsDebugOptionOn(string key) =>
        ConfigHelper.GetParamConfig()?.GetInt(key, OFF) == ON || IsOn(key, defaultValue: OFF);

    private static void Show(SceneObject? part, bool isShown)
    {
        if (part != null && part.ActiveSelf != isShown)
            part.SetActive(isShown);
    }
}
