namespace Kestrun.Config;

/// <summary>
/// The parameters that the code reads as numbers or switches. The packer uses this class to check the parameter table:
/// it rejects parameters that have the wrong type or refer to a missing row. Scripts may use parameters that aren't
/// listed here.
/// </summary>
public sealed class ParameterConfig : KxConfig
{
    [RowOf(ResourceDefine.WorldCfg)]
    public int newBiewMapId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int clickGroundEffect;
    [RowOf(ResourceDefine.SoundCfg)]
    public int runAudio, runQuickAudio;

    /// <summary>The IDs of the default models for each kind of entity, joined by "-".</summary>
    [RowOf(ResourceDefine.ModelCfg)]
    public string? defaultModelIDs;
    [RowOf(ResourceDefine.ModelCfg)]
    public int defaultBossID, defaultMountID, defaultMagicID;

    // Parameters for the loading of bundles and assets, and for downloads.
    public int maxABLoadingCount, maxAssetLoadingCount, maxLoadingEntityGameObject, newLoadEntityGOFlag;
    public int threadSleepMilSec, downThreadCount, maxDownFileCount, maxRetryDownloadCount, downloadTimeOut, overSpeedTimes,
        downloadABListTimeOut, downloadSceneTimeOut, maxThreadDownloadCount, hotUpdateTimeOut, connectionLimitCount,
        startDownloadWaitFrameCount;
    public bool isCleanLuaCache, isNewDownLoad;
    public int skipUpdate;

    // Parameters that limit what is drawn, and parameters for the frame rate and for debugging.
    public int maxPlayer, maxShowEffect, lowFps;
    public float lowFpsInterval;
    public int isShowFps, isDebugFight, isDebugMode;

    // Parameters for heroes and their companions.
    public int level, pkOpenLevel, evilValueThreshold, multipleMountMaGuest, rollDis;
    public float rollTime, quickAddSpped, mountAddSpped, followDis, guardFollow, petFollowMinDis, childrenFollowMinDis, petConstraintDis;
    public int voiceFildCount;

    // Parameters for fights.
    public float behitColorTime, behitRimPower, behitRimIntensity, behitFadeTimeFactor, resistanceAtten, maxDodgePro, maxCritPro,
        reversionDuration, monsterQuickRunSpeed;
    public bool isOldAsynFight;

    // Parameters for the rules of the sample game. They apply offline and online.
    [RowOf(ResourceDefine.BuffCfg)]
    public int[]? blessings;
    [RowOf(ResourceDefine.BuffCfg)]
    public int beastAnger;
    [RowOf(ResourceDefine.JumpPathCfg)]
    public int[]? kiteWays;
    public float beastRoam, beastPause, beastStroll, beastPasses, beastHesitates, beastStrikes, beastTurn, beastLeash, beastAnswers,
        beastCalm, beastFadeTime, beastAbsence, beastReturns, guardianLeaves, guardianMatch, skillNear, skillClose, bodyWidth, bodyPatience;
    public int kestrelLooks;
    public float kestrelFlight, kestrelDive, kestrelLeash;
    public int thiefTakes, thiefPeriod, thiefPrefers;
    public float thingReturns, dropLasts, dropBlinks, plantAbsence, graspTime, bendTime, goodsRefresh;
    public float heroCalm, heroRecovers, shadeWait, shrineWait, helpedLife, helpedPeace;
}
