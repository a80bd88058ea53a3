using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A pet. It follows its owner, helps in fights and can't be hurt.</summary>
public sealed class PetEntity(SceneManager scene) : FightEntity(scene)
{
    /// <summary>Frames until the pet checks again where its owner is.</summary>
    private const int FOLLOW_DELAY = 10;
    /// <summary>Frames until a pet of the hero checks again where the hero is.</summary>
    private const int FOLLOW_HERO_DELAY = 5;

    private PetConfig mPetConfig = null!;
    private PetData mPetData = null!;
    /// <summary>Frames left until the next check where the owner is.</summary>
    private int mFollowCount = FOLLOW_DELAY;
    /// <summary>The pet doesn't move if it is nearer to its owner than this, in metres.</summary>
    private float mFollowDistance;
    /// <summary>If the owner is farther away than this, in metres, the pet is placed next to it.</summary>
    private float mMaxOwnerDistance;

    protected override void InitComponent()
    {
        base.InitComponent();
        AddComponents(new PetSM());
    }

    /// <summary>Finds the pet's row. The pet's model comes from the look in its data, not from the row.</summary>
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
        mMaxOwnerDistance = parameters?.GetFloat("petConstraintDis") ?? 0;
        base.Init();
        PropData props = mPetData.coreProp;
        // A pet can't be hurt, so it always has this health.
        props.SetProp(PropDefine.hpMax, 1);
        props.SetProp(PropDefine.hp, 1L);
        props.SetProp(PropDefine.speed, mPetConfig.base_speed);
        SetParamValue(ParamConst.N_HP, 1);
        mPetData.UpdatePropData();
        Watch(props.GetProp(PropDefine.isShowEffect)!, OnShowEffectChange);
        AddFeaturesOfSkills(mPetConfig.skillId, mPetConfig.normalSkill);
        SetCurState(State.STAND);
    }

    public override void Loop()
    {
        base.Loop();
        // The result is null if the pet is hidden. It doesn't follow its owner then.
        FightData? owner = Companion.UpdateVisibilityAndGetOwner(mPetData, scene);
        if (owner is null)
            return;
        // The pet doesn't look for its owner in every frame.
        if (mFollowCount >= 0)
        {
            mFollowCount--;
            return;
        }
        bool isOwnerJumping = owner.propertyData.GetIntProp(PropDefine.jumpId, withVariation: true) > 0;
        if (!mPetData.IsFightState() && !owner.IsSoulState() && !isOwnerJumping)
            FollowMaster(owner);
    }

    /// <summary>Moves the pet to its place behind the owner.</summary>
    private void FollowMaster(FightData owner)
    {
        Vector3 ownerPosition = owner.coreData.position;
        float distance = Vector3.Distance(position, ownerPosition);
        if (distance < mFollowDistance)
        {
            Stay();
            FaceToPoint(ownerPosition);
            return;
        }
        Vector3 target = ownerPosition - mFollowDistance * owner.coreData.forward;
        // The pet is already close enough to its position behind the owner.
        if (Vector3.Distance(position, target) < mFollowDistance)
            return;
        // Only a pet that has to move starts a new delay. Until then it checks in each frame.
        mFollowCount = scene.IsHero(owner.id) ? FOLLOW_HERO_DELAY : FOLLOW_DELAY;
        if (distance >= mMaxOwnerDistance)
        {
            UpdateToPoint(target);
            return;
        }
        // The owner's speed is 0 if the server has stopped it. The pet then uses its own speed.
        float speed = owner.propertyData.GetFloatProp(PropDefine.speed, withVariation: true);
        mPetData.propertyData.SetProp(PropDefine.speed, speed > 0 ? speed : mPetConfig.base_speed);
        MoveToPoint(target, isForce: true, isIngroneObstruct: false);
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

    /// <summary>Triggers the owner's features (passive abilities) for a hit by its pet.</summary>
    protected override void OnAttackTarget(FightData target)
    {
        var owner = scene.GetEntityData(mPetData.belongID) as FightData;
        // PET_HURT means that the pet has hurt a target.
        owner?.featureData.Trigger(FeaTriggerType.PET_HURT, target, targets: null);
    }

    // Pets can't be hurt and don't die.
    protected override void OnGotDamage(long attackerId, int hurt, HitBoxStruct? hitBox) { }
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
