using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// Loot: an object that is thrown to the ground, lies there for a while and then flies to the player who gets it.
/// Either the object itself flies or only an effect.
/// </summary>
public sealed class LootEntity(SceneManager scene) : GoodsEntity(scene)
{
    /// <summary>Seconds until the loot has fallen to the ground.</summary>
    private const float dropTweenTime = 1;
    private const float FADE_TIME = 0.5f;
    /// <summary>The size of flying loot, as a fraction of its normal size.</summary>
    private const float FLYING_SIZE = 0.6f;

    private LootData mLootData = null!;
    private LootConfig mLootConfig = null!;
    private LootCoreData mCore = null!;
    private Stage mStage;
    /// <summary>Seconds since the loot was thrown.</summary>
    private float mTimeProgress;
    private bool mQualityEffectTriggered;
    private long mQualityEffectId;
    private bool isShowName;

    private enum Stage
    {
        /// <summary>The model hasn't been loaded yet.</summary>
        Loading,
        Lying,
        Fading,
        Flying,
    }

    protected override void InitComponent() => AddComponents(
        new KxName(), new KxMaterial(), new KxModel(), new KxListener(), new KxAudio(), new KxAnimation(), new KxTrack(),
        new KxEffect());

    protected override void GenEntityConfig()
    {
        mLootData = (LootData)mEntityData;
        mCore = (LootCoreData)mEntityData.coreData;
        mLootConfig = GetRow<LootConfig>(ResourceDefine.LootCfg) ??
            throw new InvalidOperationException("Loot needs its row.");
        mConfigData = mLootConfig;
    }

    public override void Init()
    {
        isShowName = true;
        base.Init();
    }

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        float throwHeight = RandomHelper.RandomFloat(max: 5, min: 4);
        OnTweenPos(mCore.targetPos, dropTweenTime, EaseType.OutQuad, throwHeight);
        if (mStage == Stage.Loading)
            mStage = Stage.Lying;
    }

    public override void Loop()
    {
        base.Loop();
        if (mStage == Stage.Lying)
            TriggerTick();
        if (mStage == Stage.Flying && mCore.traceEid != 0 && scene.GetEntityData(mCore.traceEid) is { } target)
            SetTargetPos(target.coreData.position);
    }

    /// <summary>
    /// Plays the effect of lying loot, and starts the flight to the player when the loot has lain here long enough.
    /// </summary>
    private void TriggerTick()
    {
        mTimeProgress += Time.Delta;
        if (mTimeProgress > dropTweenTime && !mQualityEffectTriggered)
        {
            mQualityEffectTriggered = true;
            BaseEffect? effect = PlayEffect(
                mLootConfig.effectModelid, BindType.Origin, parent: null, isLoadWait: true, relatedEntityId: 0);
            mQualityEffectId = effect?.id ?? 0;
        }
        if (mTimeProgress < mLootConfig.duration)
            return;
        isShowName = false;
        if (mLootConfig.isFlyModel)
        {
            OnRemoveEffectToEntity(mQualityEffectId);
            float normalSize = mModelConfig is { modelScale: > 0 and var scale } ? scale : 1;
            mModel.SetScale(FLYING_SIZE * normalSize);
            CreatePath();
        }
        else
            FadeOut();
    }

    private void FadeOut()
    {
        mStage = Stage.Fading;
        mLootData.fadeHandler.faded = false;
        mMaterial!.SetMaterialEffect(KxMaterial.EffectType.DeathFade, FADE_TIME);
    }

    /// <summary>Hides the model when it has faded out. Its effect flies on.</summary>
    protected override void OnFaded(long value)
    {
        SetChildModelActive(false);
        mModel.CloseShadow(isClosed: true);
        CreatePath();
        PlayEffect(mLootConfig.effectId, BindType.Origin, parent: null, isLoadWait: true, relatedEntityId: 0);
    }

    /// <summary>Starts the flight. If there is no path, the loot stays here until it is removed.</summary>
    private void CreatePath()
    {
        mStage = Stage.Flying;
        // Without a path, the loot stays here until it is removed.
        if (string.IsNullOrEmpty(mCore.param))
        {
            LogHelper.Warning("LootEntity:no path param");
            return;
        }
        try
        {
            GoTrack(mCore.param, _ => OnTraceFinish());
        }
        catch (Exception)
        {
            // Scripts write these paths. If one is wrong, the loot counts as taken.
            LogHelper.Info($"error param: {mCore.param}");
            OnTraceFinish();
        }
    }

    private void OnTraceFinish() => mLootData.lootState.State = LootState.Overdue;

    protected override void UpdateName()
    {
        base.UpdateName();
        mName!.SetVisible(isShowName && transform != null);
    }

    public override void Uninit()
    {
        base.Uninit();
        mLootData = null!;
        mLootConfig = null!;
        mCore = null!;
        mStage = Stage.Loading;
        mTimeProgress = 0;
        mQualityEffectTriggered = false;
        mQualityEffectId = 0;
    }
}
