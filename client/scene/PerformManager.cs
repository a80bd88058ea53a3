using Engine;

namespace Kestrun.Game;

/// <summary>
/// Keeps the game smooth: applies the display settings, and lowers them when frames take too long.
/// </summary>
public sealed partial class PerformManager : FrameSingleton<PerformManager>
{
    public const int LOW = 0;
    public const int MID = 1;
    public const int HIGH = 2;

    private const int ON = 1;
    /// <summary>What shaders may cost, by quality.</summary>
    private static readonly int[] mShaderDetails = [100, 300, 500];

    private SceneObject? highScene;
    private SceneObject? midScene;
    private int mQuality = -1;
    private int mMaxPlayer = -1;
    private bool mIsShowEffect = true;
    private bool mIsShowPet = true;
    private bool mIsShowTittle = true;
    /// <summary>What the player wants the next session to be; null for the same.</summary>
    private bool? mIsNextOnline;

    /// <summary>What the scripts change, by their numbers.</summary>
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
        SetSyncCount(GetSetting(Setting.IS_OPEN_VASYN, 0));
        mIsShowEffect = IsOn(Setting.IS_SHOW_EFFECT, ON);
        mIsShowPet = IsOn(Setting.IS_SHOW_PET, ON);
        mIsShowTittle = IsOn(Setting.IS_SHOW_TITTLE, ON);
        // Desktops smooth edges as far as they can bear it.
        if (GlobalContext.isMobilePlatform)
            SetMsaa();
        mIsShowFps = IsOnFor(Setting.IS_SHOW_FPS);
        GlobalConstant.IS_DEBUG_FIGHT = IsOnFor(Setting.IS_DEBUG_FIGHT);
        holdLowTime = LOW_INTERVAL;
    }

    /// <summary>Each scene begins with what the player has chosen, and may become simpler from there.</summary>
    public override void DoChangeAfter()
    {
        TakeLimits();
        mQuality = GetSetting(Setting.QUALITY_TYPE, MID);
        UpdateShaderLOD(mQuality);
        Graphics.Fineness = 1;
        mMaxPlayer = Math.Min(
            GlobalConstant.MAX_PLAYER, GetSetting(Setting.PLAYER_COUNTS, GlobalConstant.INIT_PLAYER));
        mIsShowTittle = IsOn(Setting.IS_SHOW_TITTLE, ON);
        highScene = SceneObject.Find("map/high");
        midScene = SceneObject.Find("map/mid");
        UpdateScene();
    }

    /// <summary>What isn't a quality counts as the lowest. The player's choice for the next scene stays as it is.</summary>
    public void SetQuality(int quality)
    {
        if (quality is < LOW or > HIGH)
            quality = LOW;
        if (quality == mQuality)
            return;
        UpdateShaderLOD(quality);
        Graphics.Fineness = 1;
        mQuality = quality;
        UpdateScene();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnQualityyChange, (long)quality);
    }

    public void UpdateShaderLOD(int quality) =>
        Graphics.DetailLevel = mShaderDetails[Math.Clamp(quality, LOW, HIGH)];

    /// <summary>Shows as much of the scene as the quality allows.</summary>
    public void UpdateScene()
    {
        if (mQuality is < LOW or > HIGH)
            return;
        Show(midScene, mQuality >= MID);
        Show(highScene, mQuality == HIGH);
    }

    /// <param name="type">One of <see cref="SettingType"/>.</param>
    public void UpdateSetting(int type, int value)
    {
        bool isOn = value == ON;
        switch ((SettingType)type)
        {
            case SettingType.IsNetwork:
                // What has begun with a server can't go on without, nor the other way round.
                mIsNextOnline = isOn;
                if (GlobalContext.networkManager == null)
                    BeginSession();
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

    /// <summary>Another login begins.</summary>
    public void BeginSession()
    {
        GlobalConstant.IS_NETWORK = mIsNextOnline ?? GlobalConstant.IS_NETWORK;
        mIsNextOnline = null;
    }

    /// <param name="count">1 waits for the screen.</param>
    public void SetSyncCount(int count) => Screen.VerticalSync = count == ON;

    /// <summary>Leaves edges as they are.</summary>
    public void SetMsaa() => Graphics.Samples = 0;

    public int GetQuality() => mQuality;

    /// <summary>Effects that are seen now.</summary>
    public int effectCount { get; private set; }

    /// <summary>An effect appeared, or went.</summary>
    public void EffectChange(bool isActive) => effectCount += isActive ? 1 : -1;

    /// <summary>The player wants to see other players' effects.</summary>
    public bool CanShowPlayerEffect() => mIsShowEffect;

    /// <summary>The player wants to see pets.</summary>
    public bool CanShowPet() => mIsShowPet;

    /// <summary>Names hang above those who have one.</summary>
    public bool CanShowTittle() => mIsShowTittle;

    /// <summary>Other players who are shown, at most.</summary>
    public int GetMaxPlayer() => mMaxPlayer;

    /// <summary>The picture can bear another effect.</summary>
    public bool CanShowEffect() => effectCount <= MAX_EFFECT;

    /// <summary>The picture can bear water that mirrors.</summary>
    public bool CanShowMirror() => mQuality != LOW;

    // The player's preferences.

    public int GetSetting(string key, int nDefault) => Prefs.GetInt(key, nDefault);
    public string GetSetting(string key, string sDefault) => Prefs.GetText(key, sDefault);
    public void SetSetting(string key, int nValue) => Prefs.Set(key, nValue);
    public void SetSetting(string key, string sValue) => Prefs.Set(key, sValue);

    private bool IsOn(string key, int otherwise) => GetSetting(key, otherwise) == ON;

    /// <summary>The parameter table goes before the player.</summary>
    private bool IsOnFor(string key) =>
        ConfigHelper.GetParamConfig()?.GetInt(key, 0) == ON || IsOn(key, 0);

    private static void Show(SceneObject? part, bool isShown)
    {
        if (part != null && part.ActiveSelf != isShown)
            part.SetActive(isShown);
    }
}
