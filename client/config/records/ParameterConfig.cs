namespace Kestrun.Config;

/// <summary>
/// The game's parameters that code reads as numbers or switches, for the packer: it refuses those of another kind, and those that
/// name rows that there aren't. Scripts may have others besides.
/// </summary>
public sealed class ParameterConfig : KxConfig
{
    [RowOf(ResourceDefine.WorldCfg)]
    public int newBiewMapId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int clickGroundEffect;
    [RowOf(ResourceDefine.SoundCfg)]
    public int runAudio, runQuickAudio;

    /// <summary>One for each kind of entity, joined by "-".</summary>
    [RowOf(ResourceDefine.ModelCfg)]
    public string? defaultModelIDs;
    [RowOf(ResourceDefine.ModelCfg)]
    public int defaultBossID, defaultMountID, defaultMagicID;

    // Bundles and downloads.
    public int maxABLoadingCount, maxAssetLoadingCount, maxLoadingEntityGameObject, newLoadEntityGOFlag;
    public int threadSleepMilSec, downThreadCount, maxDownFileCount, maxRetryDownloadCount, downloadTimeOut, overSpeedTimes,
        downloadABListTimeOut, downloadSceneTimeOut, maxThreadDownloadCount, hotUpdateTimeOut, connectionLimitCount,
        startDownloadWaitFrameCount;
    public bool isCleanLuaCache, isNewDownLoad;
    public int skipUpdate;

    // What the picture can bear.
    public int maxPlayer, maxShowEffect, lowFps;
    public float lowFpsInterval;
    public int isShowFps, isDebugFight, isDebugMode;

    // Heroes and who goes with them.
    public int level, pkOpenLevel, evilValueThreshold, multipleMountMaGuest, rollDis;
    public float rollTime, quickAddSpped, mountAddSpped, followDis, guardFollow, petFollowMinDis, childrenFollowMinDis, petConstraintDis;
    public int voiceFildCount;

    // Blows.
    public float behitColorTime, behitRimPower, behitRimIntensity, behitFadeTimeFactor, resistanceAtten, maxDodgePro, maxCritPro,
        reversionDuration, monsterQuickRunSpeed;
    public bool isOldAsynFight;

    // The valley, alone and online.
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
