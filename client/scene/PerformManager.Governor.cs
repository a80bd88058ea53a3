using Engine;

namespace Kestrun.Game;

/// <content>
/// Measures the frames. A slow one holds the low state for a while, in which no other counts; after so many the picture
/// becomes simpler by a step: first its quality, then other players, their effects and pets, at last the names. With the
/// lowest quality the world also loses some of its pixels where a processor draws it. Within a scene nothing comes back by
/// itself. While the window lies in the task bar few frames are wanted, and none counts.
/// </content>
public sealed partial class PerformManager
{
    public const int STAND_FPS = 30;

    private const int PATIENCE = 5;
    private const int PLAYER_STEP = 5;
    /// <summary>So many stay however slow it is, or one would stand alone beside one's friends without knowing it.</summary>
    private const int NEAREST_PLAYERS = 5;
    /// <summary>Who sees so few others has no use for their effects and pets.</summary>
    private const int FEW_PLAYERS = 10;
    private const int PLAYERS_WITHOUT_TITLES = 8;
    /// <summary>What is left of each side of the picture then.</summary>
    private const float COARSE = 0.7f;
    /// <summary>By which the scripts tell the player.</summary>
    private const int SIMPLER_CODE = -99;

    // The game's limits, taken from the parameters with the first scene.

    public static int LOW_FPS = 20;
    public static float LOW_INTERVAL = 1;
    public static int MAX_EFFECT;

    private int curFps;
    private bool mLowState;
    /// <summary>Seconds that are left of the low state.</summary>
    private float holdLowTime;
    private int lowFpsCount;
    private int mMaxLowFpsCount = PATIENCE;

    public int GetFPS() => curFps;
    public bool IsLowFps() => mLowState;

    public override void Loop()
    {
        base.Loop();
        curFps = Time.Delta > 0 ? (int)Math.Min(Time.Scale / Time.Delta, STAND_FPS) : 0;
        if (!Screen.IsMinimised)
            Judge();
        if (mIsShowFps)
            UpdateOverlay();
    }

    private void TakeLimits()
    {
        KeyValueConfig? parameters = ConfigHelper.GetParamConfig();
        GlobalConstant.MAX_PLAYER = parameters?.GetInt("maxPlayer", -1) ?? -1;
        lowFpsCount = 0;
        mMaxLowFpsCount = PATIENCE;
        if (MAX_EFFECT != 0 || parameters is null)
            return;
        MAX_EFFECT = parameters.GetInt("maxShowEffect", -1);
        LOW_FPS = parameters.GetInt("lowFps", -1);
        LOW_INTERVAL = parameters.GetFloat("lowFpsInterval");
    }

    private void Judge()
    {
        if (mLowState)
        {
            if (holdLowTime > 0)
            {
                holdLowTime -= Time.Delta;
                return;
            }
            holdLowTime = LOW_INTERVAL;
            mLowState = false;
            return;
        }
        if (curFps >= LOW_FPS)
        {
            lowFpsCount = Math.Max(lowFpsCount - 1, 0);
            return;
        }
        mLowState = true;
        if (++lowFpsCount <= mMaxLowFpsCount)
            return;
        mMaxLowFpsCount++;
        if (Simplify())
            GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, SIMPLER_CODE);
    }

    /// <returns>False when nothing is left to be left out.</returns>
    private bool Simplify()
    {
        bool isLast = mQuality <= LOW && mMaxPlayer <= NEAREST_PLAYERS && (mMaxPlayer <= 0 || !mIsShowEffect && !mIsShowPet);
        if (isLast && !mIsShowTittle)
            return false;
        lowFpsCount = 0;
        if (isLast)
        {
            mIsShowTittle = false;
            if (GetSetting(Setting.PLAYER_COUNTS, PLAYERS_WITHOUT_TITLES) > PLAYERS_WITHOUT_TITLES)
                SetSetting(Setting.PLAYER_COUNTS, PLAYERS_WITHOUT_TITLES);
            GlobalContext.eventDispatcher.Execute(KxEventType.OnTitleHideStateChange, 0L);
            return true;
        }
        SetQuality(mQuality - 1);
        if (mQuality <= LOW)
            Graphics.Fineness = COARSE;
        if (mMaxPlayer > 0)
            ShowLessOfPlayers();
        return true;
    }

    private void ShowLessOfPlayers()
    {
        if (mMaxPlayer > NEAREST_PLAYERS)
        {
            mMaxPlayer = Math.Max(mMaxPlayer - PLAYER_STEP, NEAREST_PLAYERS);
            Scene?.SendEvent(MgrEvent.OnMaxPlayerChange, mMaxPlayer);
        }
        if (mMaxPlayer > FEW_PLAYERS)
            return;
        if (mIsShowEffect)
            UpdateSetting((int)SettingType.IsShowEffect, 0);
        if (mIsShowPet)
            UpdateSetting((int)SettingType.IsShowPet, 0);
    }
}
