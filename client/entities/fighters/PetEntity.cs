using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Follows its master and helps him. Nothing can hurt it.</summary>
public sealed class PetEntity(SceneManager scene) : FightEntity(scene)
{
    /// <summary>Frames that it goes on its way before it looks where its master is now.</summary>
    private const int FOLLOW_DELAY = 10;
    private const int FOLLOW_HERO_DELAY = 5;

    private PetConfig mPetConfig = null!;
    private PetData mPetData = null!;
    private int mFollowCount = FOLLOW_DELAY;
    private float mFollowDistance;
    /// <summary>Who has fallen so far behind is put beside his master.</summary>
    private float mAwayRadius;

    protected override void InitComponent()
    {
        base.InitComponent();
        AddComponents(new PetSM());
    }

    /// <summary>Its model is the one that it wears.</summary>
    protected override void GenEntityConfig()
    {
        mPetData = (PetData)mEntityData;
        mPetConfig = GetRow<PetConfig>(ResourceDefine.PetAttrCfg) ??
            throw new InvalidOperationException("A pet needs its row.");
        mPetConfig.configId = mPetConfig.id;
        mPetConfig.modelId = 0;
        mConfigData = mPetConfig;
    }

    public override void Init()
    {
        KeyValueConfig? parameters = ConfigHelper.GetParamConfig();
        mFollowDistance = parameters?.GetFloat(mPetConfig.isChild ? "childrenFollowMinDis" : "petFollowMinDis") ?? 0;
        mAwayRadius = parameters?.GetFloat("petConstraintDis") ?? 0;
        base.Init();
        PropData props = mPetData.coreProp;
        props.SetProp(PropDefine.hpMax, 1);
        props.SetProp(PropDefine.hp, 1L);
        props.SetProp(PropDefine.speed, mPetConfig.base_speed);
        SetParamValue(ParamConst.N_HP, 1);
        mPetData.UpdatePropData();
        Watch(props.GetProp(PropDefine.isShowEffect)!, OnShowEffectChange);
        CreatGestSkills(mPetConfig.skillId, mPetConfig.normalSkill);
        SetCurState(State.STAND);
    }

    public override void Loop()
    {
        base.Loop();
        if (Companion.AppearWithMaster(mPetData, scene) is not { } master)
            return;
        if (mFollowCount >= 0)
            mFollowCount--;
        else if (!mPetData.IsFightState() && !master.IsSoulState() &&
            master.propertyData.GetIntProp(PropDefine.jumpId, true) <= 0)
            FollowMaster(master);
    }

    /// <summary>Its place is behind him.</summary>
    private void FollowMaster(FightData master)
    {
        Vector3 target = master.coreData.position;
        float distance = Vector3.Distance(position, target);
        if (distance < mFollowDistance)
        {
            Stay();
            FaceToPoint(target, false, TURN_SPEED);
            return;
        }
        Vector3 place = target - mFollowDistance * master.coreData.forward;
        if (Vector3.Distance(position, place) < mFollowDistance)
            return;
        mFollowCount = scene.IsHero(master.id) ? FOLLOW_HERO_DELAY : FOLLOW_DELAY;
        if (distance >= mAwayRadius)
        {
            UpdateToPoint(place);
            return;
        }
        // Masters whom the server has stopped have no speed.
        float speed = master.propertyData.GetFloatProp(PropDefine.speed, true);
        mPetData.propertyData.SetProp(PropDefine.speed, speed > 0 ? speed : mPetConfig.base_speed);
        MoveToPoint(place, true, false);
    }

    private void OnShowEffectChange(KxData data)
    {
        if (data is not PropBaseData isShown)
            return;
        if (!isShown.GetBoolValue())
            mPetData.buffData.DelAllBuffEffect();
        else if (!mPetData.isInHide)
            mPetData.buffData.UpdateAllBuffEffect();
    }

    protected override void OnAttackTarget(FightData target) =>
        (scene.GetEntityData(mPetData.belongID) as FightData)?.featureData.Trigger(FeaTriggerType.PET_HURT, target, null);

    protected override void OnGotDamage(long hitId, int hurt, HitBoxStruct? hitBox) { }
    protected override bool OnDeadCheck() => false;
    protected override void UpdateShadow() =>
        mModel.SetShadow(isStory ? ShadowType.None : ShadowType.Light | ShadowType.Image | ShadowType.Flying);

    public override void Uninit()
    {
        base.Uninit();
        mPetConfig = null!;
        mPetData = null!;
        mFollowCount = FOLLOW_DELAY;
    }
}
