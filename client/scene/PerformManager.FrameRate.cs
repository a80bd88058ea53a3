using Engine;

namespace Kestrun.Game;

/// <content>
/// Measures the frame rate and reduces the graphics when it is too low. A slow frame starts the low state, which lasts a
/// while; slow frames during this time don't count. After several low states with hardly any fast frames between them, the
/// graphics are reduced by one step: first the quality, then the number of other players, their effects and pets, and
/// finally the names. At the lowest quality, the world is also drawn with fewer pixels if the CPU draws it. Within a scene
/// nothing is restored automatically. Frames don't count while the window is minimised.
/// </content>
public sealed partial class PerformManager
{
    public const int STAND_FPS = 30;

    private const int INITIAL_MAX_LOW_COUNT = 5;
    private const int PLAYERS_PER_STEP = 5;
    /// <summary>
    /// The minimum number of other players that stay visible, however low the frame rate is. Without them, players
    /// wouldn't see the friends next to them.
    /// </summary>
    private const int MIN_SHOWN_PLAYERS = 5;
    /// <summary>
    /// If the limit of visible players is at most this number, the effects and pets of other players are hidden too.
    /// </summary>
    private const int PLAYERS_WITHOUT_EFFECTS = 10;
    /// <summary>When the names are hidden, the player's stored limit of visible players is reduced to this number.</summary>
    private const int PLAYERS_WITHOUT_TITLES = 8;
    private const float FULL_RESOLUTION = 1;
    /// <summary>The resolution of the world at the lowest quality, relative to the full width and height.</summary>
    private const float REDUCED_RESOLUTION = 0.7f;
    /// <summary>The code of the message that tells the player that the graphics have been reduced.</summary>
    private const int GRAPHICS_REDUCED_CODE = -99;

    // The following limits are read from the parameter table when the first scene opens.

    public static int LOW_FPS = 20;
    public static float LOW_INTERVAL = 1;
    public static int MAX_EFFECT;

    private int curFps;
    private bool mLowState;
    /// <summary>Seconds until the low state ends.</summary>
    private float holdLowTime;
    /// <summary>Grows by one with each low state, and falls by one with each fast frame.</summary>
    private int lowFpsCount;
    private int mMaxLowFpsCount = INITIAL_MAX_LOW_COUNT;

    public int GetFPS() => curFps;
    public bool IsLowFps() => mLowState;

    public override void Loop()
    {
        base.Loop();
        // Slow motion shortens Time.Delta, so the quotient includes the scale.
        curFps = Time.Delta > 0 ? (int)Math.Min(Time.Scale / Time.Delta, STAND_FPS) : 0;
        if (!Screen.IsMinimised)
            CheckFrameRate();
        if (mIsShowFps)
            UpdateOverlay();
    }

    private void LoadLimits()
    {
        KeyValueConfig? parameters = ConfigHelper.GetParamConfig();
        GlobalConstant.MAX_PLAYER = parameters?.GetInt("maxPlayer", -1) ?? -1;
        lowFpsCount = 0;
        mMaxLowFpsCount = INITIAL_MAX_LOW_COUNT;
        // The other limits are read only once. MAX_EFFECT is 0 until then.
        bool isAlreadyLoaded = MAX_EFFECT != 0;
        if (isAlreadyLoaded || parameters is null)
            return;
        MAX_EFFECT = parameters.GetInt("maxShowEffect", -1);
        LOW_FPS = parameters.GetInt("lowFps", -1);
        LOW_INTERVAL = parameters.GetFloat("lowFpsInterval");
    }

    private void CheckFrameRate()
    {
        // One slow frame starts the low state, which lasts a while. Further slow frames during this time don't count.
        if (mLowState)
        {
            EndLowFpsStateIfOver();
            return;
        }
        if (curFps >= LOW_FPS)
        {
            lowFpsCount = Math.Max(lowFpsCount - 1, 0);
            return;
        }

        // If there are too many low states and hardly any fast frames between them, reduce the graphics.
        mLowState = true;
        lowFpsCount++;
        if (lowFpsCount <= mMaxLowFpsCount)
            return;
        // The next reduction needs one more low state than this one.
        mMaxLowFpsCount++;
        bool isReduced = TryReduceGraphics();
        if (isReduced)
            GlobalContext.eventDispatcher.Execute(KxEventType.OnErrorCode, GRAPHICS_REDUCED_CODE);
    }

    /// <summary>Ends the state of a low frame rate when its time is over, and sets the time of the next one.</summary>
    private void EndLowFpsStateIfOver()
    {
        if (holdLowTime > 0)
        {
            holdLowTime -= Time.Delta;
            return;
        }
        mLowState = false;
        // The next low state lasts this long.
        holdLowTime = LOW_INTERVAL;
    }

    /// <summary>Reduces the quality and the number of other players by one step, or hides the names if nothing else is left.</summary>
    /// <returns>False if the graphics can't be reduced any further.</returns>
    private bool TryReduceGraphics()
    {
        // If no other players are shown, their effects and pets are hidden too.
        bool areEffectsAndPetsHidden = mMaxPlayer <= 0 || (!mIsShowEffect && !mIsShowPet);
        // The names above entities, which the settings call titles, are hidden only if nothing else can be reduced.
        bool canOnlyHideNames = mQuality <= LOW && mMaxPlayer <= MIN_SHOWN_PLAYERS && areEffectsAndPetsHidden;
        bool areNamesHidden = !mIsShowTittle;
        if (canOnlyHideNames && areNamesHidden)
            return false;

        lowFpsCount = 0;
        if (canOnlyHideNames)
        {
            mIsShowTittle = false;
            // Also show fewer players in the next scenes.
            if (GetSetting(Setting.PLAYER_COUNTS, PLAYERS_WITHOUT_TITLES) > PLAYERS_WITHOUT_TITLES)
                SetSetting(Setting.PLAYER_COUNTS, PLAYERS_WITHOUT_TITLES);
            GlobalContext.eventDispatcher.Execute(KxEventType.OnTitleHideStateChange, 0L);
            return true;
        }

        // If the quality is already the lowest, this changes nothing.
        SetQuality(mQuality - 1);
        if (mQuality <= LOW)
            Graphics.Fineness = REDUCED_RESOLUTION;
        if (mMaxPlayer > 0)
            ReducePlayers();
        return true;
    }

    private void ReducePlayers()
    {
        if (mMaxPlayer > MIN_SHOWN_PLAYERS)
        {
            mMaxPlayer = Math.Max(mMaxPlayer - PLAYERS_PER_STEP, MIN_SHOWN_PLAYERS);
            Scene?.SendEvent(MgrEvent.OnMaxPlayerChange, mMaxPlayer);
        }
        if (mMaxPlayer > PLAYERS_WITHOUT_EFFECTS)
            return;
        if (mIsShowEffect)
            UpdateSetting((int)SettingType.IsShowEffect, OFF);
        if (mIsShowPet)
            UpdateSetting((int)SettingType.IsShowPet, OFF);
    }
}
