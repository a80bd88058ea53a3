using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>The entity of a player. It can wear items, ride, and do other things that only players do.</summary>
public partial class PlayerEntity(SceneManager scene) : FightEntity(scene)
{
    /// <summary>
    /// A new player stays hidden for at most this many seconds while the clothes are loading. Some may never load.
    /// </summary>
    private const float MAX_DRESSING_TIME = 3;

    protected PlayerData mPlayerData = null!;
    protected PlayerConfig? mPlayerConfig;
    protected IPlayerModel mPlayerModel = null!;
    private Wardrobe mWardrobe = null!;
    /// <summary>Seconds since the player was created, or since it was shown or hidden.</summary>
    private float mDressingTime;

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
            SetOfflineProperties(props);
        props.SetProp(PropDefine.speed, mPlayerConfig?.base_speed ?? 0);
        props.SetProp(PropDefine.isSoul, 0);
        WatchProp(PropDefine.isSoul, OnSoulChange);
        WatchProp(PropDefine.rideId, OnRideChange);
        WatchProp(PropDefine.collectState, OnCollectChange);
        WatchProp(PropDefine.impart, OnImpartChange);
        WatchProp(PropDefine.emoji, OnEmojiChange);
        WatchProp(PropDefine.jumpId, OnJumpIDChange);
        WatchProp(PropDefine.isShowEffect, OnShowEffectChange);
        WatchProp(PropDefine.rideMagicId, OnRideMagicIdChange);
        WatchProp(PropDefine.driverId, OnRideMagicIdChange);
        WatchProp(PropDefine.passengerProfs, OnRideMagicIdChange);
        WatchProp(PropDefine.danceId, OnDancIDChange);

        // A player who comes into view may already be sitting or collecting something.
        OnCollectChange(props.GetProp(PropDefine.collectState)!);
        OnImpartChange(props.GetProp(PropDefine.impart)!);
        OnEmojiChange(props.GetProp(PropDefine.emoji)!);
        OnDancIDChange(props.GetProp(PropDefine.danceId)!);
        mPlayerData.UpdatePropData();
        SetParamValue(ParamConst.N_HP, mPlayerData.propertyData.GetLongProp(PropDefine.hp));

        // In a scene for a single player, this client simulates the hero even if it isn't in single mode yet. IsSingleYH
        // returns true for one special level, which always counts as such a scene.
        bool isSimulated = mPlayerData.IsSingleMode() || scene.GetSceneData().singleScene || scene.IsSingleYH();
        if (isSimulated && mPlayerConfig is { keyboardSkillIds: { } skills } row)
            AddFeaturesOfSkills([row.normalSkillId, .. skills]);

        void WatchProp(string name, OnDataNotify handler) => Watch(props.GetProp(name)!, handler);
    }

    /// <summary>
    /// Sets the properties for the hero's level in offline play, where no server sends them, and makes the hero ride.
    /// </summary>
    private static void SetOfflineProperties(PropData props)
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
        props.SetProp(PropDefine.rideId, RIDING);
    }

    public override void Loop()
    {
        EndActivityIfInterrupted();
        UpdatePassengerClothes();
        HideIfShownOnMount();
        RideIfPending();
        mDressingTime += Time.RealDelta;
        base.Loop();
        SynchronizeDance();
        TweenLoop(mJumpCurveTween);
        TweenLoop(mJumpStraightTween);
        UpdatePositionAfterTweens();
    }

    public override void Uninit()
    {
        mAnimation.ClearAnimation();
        base.Uninit();
        mWardrobe.Reset();
        mPlayerData = null!;
        mDressingTime = 0;
        StopJumpTweens();
        mJumpCfg = null;
        mJumpPart = 0;
        mRideModelConfig = null;
        mIsRidePending = mIsPassengerOnFoot = false;
        mPassengerClothes.Clear();
    }

    // The player's look.

    /// <summary>
    /// True if the player can be shown. A new player must be dressed first, which takes at least one update after its
    /// model has loaded. A player who is already visible stays visible while changing clothes.
    /// </summary>
    protected override bool IsReady
    {
        get
        {
            if (!base.IsReady)
                return false;
            float minDressingTime = mPlayerModel.isDressed ? 0 : MAX_DRESSING_TIME;
            return isActive || mDressingTime > minDressingTime;
        }
    }

    /// <summary>
    /// Updates the model, the clothes and the mount. Hidden players aren't dressed. After a transformation or a change
    /// of the model, all clothes are put on again.
    /// </summary>
    protected override void UpdateOutLook(OutLookData outlook)
    {
        int previousModel = mModelID;
        base.UpdateOutLook(outlook);
        if (IsTransformed || mModelID != previousModel)
            mWardrobe.Reset();
        if (IsTransformed || mPlayerData.isFilteredOut)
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

    /// <summary>Called when the model has a new mesh.</summary>
    protected virtual void OnRenderChanged(long value)
    {
        mPlayerData.modelData.modelId = mPlayerData.outlook.curModel;
        mPlayerData.modelData.DirtyData();
        HidePassengersOnFoot();
        ReapplyAppearance();
    }

    protected override void OnInHideChange(KxData data)
    {
        mDressingTime = 0;
        UpdateOutLook(mPlayerData.outlook);
        base.OnInHideChange(data);
    }

    protected override void OnEquipEffectChange()
    {
        if (isStory || (!IsPassenger && !mPlayerData.isFilteredOut))
            base.OnEquipEffectChange();
    }

    /// <summary>
    /// Returns the effects of the worn items. If the player's effects are turned off, only those of the wings remain.
    /// </summary>
    protected override List<int> GetWornEffects()
    {
        List<int> all = base.GetWornEffects();
        if (isStory || mPlayerData.isShowEffect)
            return all;
        int wingsId = mPlayerData.outlook.GetMaigicByPart(MagicType.WING);
        MagicalConfig? wings = wingsId > 0 ? ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, wingsId) : null;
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
        UpdateAppearance();
    }

    protected override void OnMotionLoadCompelte(long value)
    {
        bool isNewModel = !mMotionReady;
        base.OnMotionLoadCompelte(value);
        // Each model has its own file for gestures, or none. Play the gesture again, from the file of the new model.
        if (IsStateOn(State.EMOJI) && (isNewModel || !mAnimation.IsHaveMotion(mAnimation.motionName)))
            OnStateChange(State.EMOJI);
    }

    /// <summary>
    /// Returns the transform of the weakest team member among the skill's targets: the one with the least health in
    /// relation to its maximum. This can be the player. Null if the skill has no targets.
    /// </summary>
    protected override Transform? GetWeekBuddyTransform()
    {
        if (mPlayerData.aoiSkillData.targetList is not { Count: > 0 } targets)
            return null;
        long weakest = id;
        float minHealth = GetRelativeHealth(mPlayerData);
        foreach (long target in targets)
        {
            if (scene.GetEntityData(target) is not { } data || !mPlayerData.IsTeamMember(data))
                continue;
            float health = GetRelativeHealth(data);
            if (health < minHealth)
            {
                weakest = target;
                minHealth = health;
            }
        }
        return scene.GetObjectById<BaseEntity>(weakest)?.transform;
    }

    /// <summary>Returns the health as a fraction of the maximum.</summary>
    private static float GetRelativeHealth(EntityData data)
    {
        PropData props = data.propertyData;
        float maxHealth = props.GetFloatProp(PropDefine.hpMax, withVariation: true);
        return props.GetFloatProp(PropDefine.hp, withVariation: true) / maxHealth;
    }
}
