using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A player: he wears things, rides, and does all that only people do.</summary>
public partial class PlayerEntity(SceneManager scene) : FightEntity(scene)
{
    /// <summary>So many seconds does he wait for what he wears before he is seen. It may never come.</summary>
    private const float DRESSING = 3;

    protected PlayerData mPlayerData = null!;
    protected PlayerConfig? mPlayerConfig;
    protected IPlayerModel mPlayerModel = null!;
    private Wardrobe mWardrobe = null!;
    private float mDressing;

    protected override void InitComponent()
    {
        var model = new PlayerModel();
        mPlayerModel = model;
        mWardrobe = new(model);
        AddComponents(new KxMaterial(), new KxName(), new KxHud(), new KxAttack(), new KxListener(), new KxAudio(),
            new KxAnimation(), new KxMove(), new KxBehit(), new KxTrack(), new PlayerSM(), model, new KxEffect());
    }

    protected override void GenEntityConfig()
    {
        mPlayerData = (PlayerData)mEntityData;
        mPlayerConfig = ConfigHelper.GetConfig<PlayerConfig>(ResourceDefine.PlayerCfg, mPlayerData.coreData.prof);
        mConfigData = mPlayerConfig;
    }

    public override void Init()
    {
        base.Init();
        events.Listen(ComEvent.MODEL_RENDER_EVENT, OnRenderChanged);
        events.Listen(ComEvent.LOAD_RIDE_COMPLETE, OnRideLoadComplete);
        SetCurState(State.STAND);
        PropData props = mPlayerData.coreProp;
        if (!mIsNetwork)
            TakeOwnLevel(props);
        props.SetProp(PropDefine.speed, mPlayerConfig?.base_speed ?? 0);
        props.SetProp(PropDefine.isSoul, 0);
        foreach ((string prop, OnDataNotify handler) in (ReadOnlySpan<(string, OnDataNotify)>)
            [
                (PropDefine.isSoul, OnSoulChange),
                (PropDefine.rideId, OnRideChange),
                (PropDefine.collectState, OnCollectChange),
                (PropDefine.impart, OnImpartChange),
                (PropDefine.emoji, OnEmojiChange),
                (PropDefine.jumpId, OnJumpIDChange),
                (PropDefine.isShowEffect, OnShowEffectChange),
                (PropDefine.rideMagicId, OnRideMagicIdChange),
                (PropDefine.driverId, OnRideMagicIdChange),
                (PropDefine.passengerProfs, OnRideMagicIdChange),
                (PropDefine.danceId, OnDancIDChange),
            ])
            Watch(props.GetProp(prop)!, handler);
        // Who comes into view may have sat there for a while, or bent down.
        OnCollectChange(props.GetProp(PropDefine.collectState)!);
        OnImpartChange(props.GetProp(PropDefine.impart)!);
        OnEmojiChange(props.GetProp(PropDefine.emoji)!);
        OnDancIDChange(props.GetProp(PropDefine.danceId)!);
        mPlayerData.UpdatePropData();
        SetParamValue(ParamConst.N_HP, mPlayerData.propertyData.GetLongProp(PropDefine.hp));
        // In a place of his own the client simulates him from when he stands there.
        bool isSimulated = mPlayerData.IsSingleMode() || scene.GetSceneData().singleScene || scene.IsSingleYH();
        if (isSimulated && mPlayerConfig is { keyboardSkillIds: { } skills } row)
            CreatGestSkills([row.normalSkillId, .. skills]);
    }

    /// <summary>Nobody else knows how strong he is, and he comes on his mount.</summary>
    private static void TakeOwnLevel(PropData props)
    {
        int level = GlobalContext.loginManager.playerInfo.level;
        if (ConfigHelper.GetConfig<PlayerLvConfig>(ResourceDefine.PlayerLvCfg, level) is { } row)
        {
            props.SetProp(PropDefine.level, row.level);
            props.SetProp(PropDefine.hpMax, row.base_hpMax);
            props.SetProp(PropDefine.hp, (long)row.base_hpMax);
            props.SetProp(PropDefine.atk, row.base_atk);
            props.SetProp(PropDefine.def, row.base_def);
            props.SetProp(PropDefine.sunder, row.base_sunder);
        }
        props.SetProp(PropDefine.rideId, 1);
    }

    public override void Loop()
    {
        FeelWhatComes();
        DressGuests();
        GetOn();
        RideAtLast();
        mDressing += Time.RealDelta;
        base.Loop();
        KeepTime();
        TweenLoop(mJumpCurveTween);
        TweenLoop(mJumpStraightTween);
        CatchUp();
    }

    public override void Uninit()
    {
        mAnimation.ClearAnimation();
        base.Uninit();
        mWardrobe.Forget();
        mPlayerData = null!;
        mDressing = 0;
        StopJumpTweens();
        mJumpCfg = null;
        mJumpPart = 0;
        mRideModelConfig = null;
        mMountsLater = mIsGettingOn = false;
        mGuests.Clear();
    }

    // What he looks like.

    /// <summary>
    /// He doesn't come in other things than his own, not even for a moment. His model hears of them after his body has come. Who puts
    /// on a hat is seen meanwhile.
    /// </summary>
    protected override bool IsReady => base.IsReady && (isActive || mDressing > (mPlayerModel.isDressed ? 0 : DRESSING));

    /// <summary>Nobody sees it of who hides. Who looks like somebody else puts on everything anew afterwards.</summary>
    protected override void UpdateOutLook(OutLookData outlook)
    {
        int before = mModelID;
        base.UpdateOutLook(outlook);
        if (IsTransformed || before != mModelID)
            mWardrobe.Forget();
        if (IsTransformed || mPlayerData.isLeftOut)
            return;
        PropData props = mPlayerData.coreProp;
        props.SetProp(PropDefine.rideMagicId, outlook.GetMaigicByPart(MagicType.RIDE));
        mWardrobe.Update(outlook);
        mPlayerData.modelData.modelId = outlook.curModel;
        UpdateRide();
        OnEquipEffectChange();
    }

    private bool IsTransformed => mPlayerData.buffData.IsHaveEffect(BuffEffectType.CosPlay) ||
        mPlayerData.buffData.IsHaveEffect(BuffEffectType.CosPlayProp);

    /// <summary>The avatar has another mesh.</summary>
    protected virtual void OnRenderChanged(long value)
    {
        mPlayerData.modelData.modelId = mPlayerData.outlook.curModel;
        mPlayerData.modelData.DirtyData();
        TakeOn();
        AppearAnew();
    }

    protected override void OnInHideChange(KxData data)
    {
        mDressing = 0;
        UpdateOutLook(mPlayerData.outlook);
        base.OnInHideChange(data);
    }

    protected override void OnEquipEffectChange()
    {
        if (isStory || !IsPassenger && !mPlayerData.isLeftOut)
            base.OnEquipEffectChange();
    }

    /// <summary>Where the picture has no room for what only adorns others, they keep what they have on their backs.</summary>
    protected override List<int> FindWornEffects()
    {
        List<int> all = base.FindWornEffects();
        if (isStory || mPlayerData.isShowEffect)
            return all;
        int item = mPlayerData.outlook.GetMaigicByPart(MagicType.WING);
        MagicalConfig? wings = item > 0 ? ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, item) : null;
        return all.FindAll(effect => effect == wings?.effectId1 || effect == wings?.effectId2);
    }

    private void OnShowEffectChange(KxData data)
    {
        if (data is not PropBaseData isShown)
            return;
        if (!isShown.GetBoolValue())
        {
            OnEquipEffectChange();
            mPlayerData.buffData.DelAllBuffEffect();
        }
        else if (!mPlayerData.isInHide)
        {
            OnEquipEffectChange();
            mPlayerData.buffData.UpdateAllBuffEffect();
        }
    }

    private void OnSoulChange(KxData data)
    {
        if (mPlayerData.IsSoulState())
        {
            StopAttack();
            UpdateRide();
        }
        Appear();
    }

    protected override void OnMotionLoadCompelte(long value)
    {
        bool isNewBody = !mMotionReady;
        base.OnMotionLoadCompelte(value);
        // Each body has its gestures in a file of its own, or none.
        if (IsStateOn(State.EMOJI) && (isNewBody || !mAnimation.IsHaveMotion(mAnimation.motionName)))
            OnStateChange(State.EMOJI);
    }

    /// <summary>Himself, if nobody is worse off.</summary>
    protected override Transform? GetWeekBuddyTransform()
    {
        if (mPlayerData.aoiSkillData.targetList is not { Count: > 0 } targets)
            return null;
        long weakest = id;
        float least = GetLifeLeft(mPlayerData);
        foreach (long target in targets)
            if (scene.GetEntityData(target) is { } data && mPlayerData.IsTeamMember(data) && GetLifeLeft(data) < least)
                (weakest, least) = (target, GetLifeLeft(data));
        return scene.GetObjectById<BaseEntity>(weakest)?.transform;
    }

    private static float GetLifeLeft(EntityData data) =>
        data.propertyData.GetFloatProp(PropDefine.hp, true) / data.propertyData.GetFloatProp(PropDefine.hpMax, true);
}
