using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// A monster. Outside of fights it regains health. Some monsters don't react to hits, and some are thrown away by the
/// hit that kills them.
/// </summary>
public sealed class MonsterEntity(SceneManager scene) : FightEntity(scene)
{
    /// <summary>How far a monster is thrown when it dies, in metres.</summary>
    private const float DEATH_THROW_DISTANCE = 3;
    /// <summary>Seconds for which a dying monster is thrown.</summary>
    private const float DEATH_THROW_TIME = 0.3f;

    private MonsterData mMonsterData = null!;
    private MonsterConfig mMonsterConfig = null!;
    /// <summary>
    /// The time at which the current interval for regaining health has started. A monster that has never fought doesn't
    /// have to wait for the end of an interval.
    /// </summary>
    private double mRecoverTime = double.NegativeInfinity;
    /// <summary>True if the interval for regaining health has started, which it does when a fight ends.</summary>
    private bool mRecoverStart = true;

    protected override void InitComponent()
    {
        base.InitComponent();
        AddComponents(new MonsterSM());
        Color.TryParse(ConfigHelper.GetParamConfig()?.GetValue("behitColorMonster") ?? "", out Color color);
        mBehit!.SetBehitColor(color);
    }

    protected override void GenEntityConfig()
    {
        mMonsterData = (MonsterData)mEntityData;
        mMonsterConfig = GetRow<MonsterConfig>(ResourceDefine.MonsterCfg) ??
            throw new InvalidOperationException("A monster needs its row.");
        mConfigData = mMonsterConfig;
        mMonsterData.SetCampFrom(mMonsterConfig);
    }

    public override void Init()
    {
        base.Init();
        mMonsterData.UpdatePropData();
        SetParamValue(ParamConst.N_HP, mMonsterData.coreProp.GetLongProp(PropDefine.hp));
        AddFeaturesOfSkills(mMonsterConfig.skillIds);
        foreach (int feature in mMonsterConfig.featureId ?? [])
            mMonsterData.featureData.AddFeature(feature, isCosPlay: false);
        SetCurState(mMonsterConfig.isUseAppearMotion ? mMonsterData.initState : State.STAND);
    }

    public override void Loop()
    {
        base.Loop();
        if (mMonsterData.IsFightState())
        {
            mRecoverStart = false;
            return;
        }
        if (!mRecoverStart)
        {
            mRecoverStart = true;
            mRecoverTime = Time.ExactNow;
        }
        bool canRecover = mMonsterConfig is { awayRecover: > 0, awayRecoverInterval: > 0 };
        if (!canRecover || Time.ExactNow - mRecoverTime < mMonsterConfig.awayRecoverInterval)
            return;
        // The next interval starts now.
        mRecoverTime = Time.ExactNow;
        Recover(mMonsterData.propertyData);
    }

    private void Recover(PropData props)
    {
        long health = props.GetLongProp(PropDefine.hp);
        long maxHealth = props.GetLongWithVariation(PropDefine.hpMax);
        if (health > 0 && health < maxHealth)
            // "awayRecover" is a percentage of the maximum health.
            props.AddVar(PropDefine.hp, mMonsterConfig.awayRecover * 0.01f * maxHealth);
    }

    // Hits.

    protected override void OnBehitStateHandler(BeHitBoxData hit)
    {
        int reaction = EntityUtil.GetState(hit.targetMotion);
        bool losesControl = reaction is State.FLOAT or State.FLY or State.STUN or State.FROZEN;
        if (mMonsterConfig.isEndure && losesControl)
            return;
        // In the air, even a hit that would otherwise only make the monster stagger throws it up again.
        bool canBeThrownUpAgain = reaction is State.RIGIDITY or State.FLOAT;
        if (canBeThrownUpAgain && IsStateOn(State.FLOAT))
            OnStateChange(State.FLOAT);
        else
            base.OnBehitStateHandler(hit);
    }

    protected override void OnGotDamage(long attackerId, int hurt, HitBoxStruct? hitBox)
    {
        int damage = mMonsterConfig.fixDamage > 0 ? mMonsterConfig.fixDamage : hurt;
        base.OnGotDamage(attackerId, damage, hitBox);
        // If the hit has killed the monster, this call decides whether the monster is also thrown.
        OnDeathFlyCheck();
        if (!mMonsterData.isNeedDeathFly)
            return;
        mMonsterData.isNeedDeathFly = false;
        // The monster is thrown away from its attacker.
        BaseCoreData core = mMonsterData.coreData;
        Vector3 toAttacker = scene.GetEntityData(attackerId) is { } attacker
            ? Vectors.NormalizeOrZero(attacker.coreData.position - core.position)
            : core.forward;
        mMonsterData.flyHandler.pos = core.position - toAttacker * DEATH_THROW_DISTANCE;
        mMonsterData.flyHandler.duration = DEATH_THROW_TIME;
        mMonsterData.flyHandler.DirtyData();
    }

    /// <summary>Decides whether the monster is thrown away when it dies. This happens once in its life.</summary>
    private void OnDeathFlyCheck()
    {
        float probability = mMonsterConfig.dieFlyRate;
        if (mMonsterData.isDeathFlyCheck || probability <= 0)
            return;
        bool isAlive = !mMonsterData.isDead && !mMonsterData.IsOutOfHealth();
        if (isAlive)
            return;
        mMonsterData.isDeathFlyCheck = true;
        bool isChosen = probability >= 1 || probability >= RandomHelper.RandomFloat();
        bool isOnFeet = GetCurState() is not (State.FLOAT or State.FLY or State.FLOORDOWN or State.DIE or State.DISAPPEAR);
        mMonsterData.isNeedDeathFly = isChosen && isOnFeet;
    }

    protected override void OnFly(KxData data)
    {
        if (!mMonsterConfig.isEndure)
            base.OnFly(data);
    }

    // Movement.

    public override void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ClickData walk = RecordWalk(targetPos);
        base.MoveToPoint(targetPos, isForce, isIngroneObstruct);
        walk.DirtyData();
    }

    protected override void OnMoveHandler()
    {
        PlayRunMotion();
        base.OnMoveHandler();
    }

    // Model and effects.

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        PlayEffect(mMonsterConfig.appearEffectID, BindType.Origin, parent: null, isLoadWait: true, relatedEntityId: 0);
    }

    protected override bool CanShowSkillEffect() =>
        mMonsterConfig.monsterType == MonsterType.BOSS || base.CanShowSkillEffect();

    public override bool LoadError(string path) => mMonsterConfig.monsterType is MonsterType.BOSS or MonsterType.SPECIAL
        ? TryReplaceMissingModel(path, EntityUtil.GetDefaultBossID())
        : base.LoadError(path);

    public override void Uninit()
    {
        base.Uninit();
        mMonsterData = null!;
        mMonsterConfig = null!;
        // The next monster that uses this object has never fought, so it doesn't have to wait before it regains health.
        mRecoverTime = double.NegativeInfinity;
        mRecoverStart = true;
    }
}
