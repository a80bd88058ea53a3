using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// Somebody's enemy. Out of a fight it gets its life back; some endure every blow, and some are thrown away by the last.
/// </summary>
public sealed class MonsterEntity(SceneManager scene) : FightEntity(scene)
{
    /// <summary>How far, and how fast, the last blow throws it.</summary>
    private const float DEATH_FLIGHT = 3;
    private const float DEATH_FLIGHT_TIME = 0.3f;

    private MonsterData mMonsterData = null!;
    private MonsterConfig mMonsterConfig = null!;
    /// <summary>From then on it counts when it gets some life back. Who never fought needn't wait.</summary>
    private double mRecoverTime = double.NegativeInfinity;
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
        mMonsterData.TakeCamp(mMonsterConfig);
    }

    public override void Init()
    {
        base.Init();
        mMonsterData.UpdatePropData();
        SetParamValue(ParamConst.N_HP, mMonsterData.coreProp.GetLongProp(PropDefine.hp));
        CreatGestSkills(mMonsterConfig.skillIds);
        foreach (int feature in mMonsterConfig.featureId ?? [])
            mMonsterData.featureData.AddFeature(feature, false);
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
            (mRecoverTime, mRecoverStart) = (Time.ExactNow, true);
        if (mMonsterConfig is { awayRecover: > 0, awayRecoverInterval: > 0 and var interval } &&
            Time.ExactNow - mRecoverTime >= interval)
            Recover(mMonsterData.propertyData);
    }

    private void Recover(PropData props)
    {
        mRecoverTime = Time.ExactNow;
        long life = props.GetLongProp(PropDefine.hp), all = props.GetLongTotal(PropDefine.hpMax);
        if (life > 0 && life < all)
            props.AddVar(PropDefine.hp, mMonsterConfig.awayRecover * 0.01f * all);
    }

    // Blows.

    protected override void OnBehitStateHandler(BeHitBoxData hit)
    {
        int reaction = EntityUtil.GetState(hit.targetMotion);
        if (mMonsterConfig.isEndure && reaction is State.FLOAT or State.FLY or State.STUN or State.FROZEN)
            return;
        if (reaction is State.RIGIDITY or State.FLOAT && IsStateOn(State.FLOAT))
            OnStateChange(State.FLOAT);
        else
            base.OnBehitStateHandler(hit);
    }

    protected override void OnGotDamage(long hitId, int hurt, HitBoxStruct? hitBox)
    {
        base.OnGotDamage(hitId, mMonsterConfig.fixDamage > 0 ? mMonsterConfig.fixDamage : hurt, hitBox);
        OnDeathFlyCheck();
        if (!mMonsterData.isNeedDeathFly)
            return;
        mMonsterData.isNeedDeathFly = false;
        BaseCoreData core = mMonsterData.coreData;
        Vector3 direction = scene.GetEntityData(hitId) is { } hitter
            ? Vectors.Unit(hitter.coreData.position - core.position)
            : core.forward;
        mMonsterData.flyHandler.pos = core.position - direction * DEATH_FLIGHT;
        mMonsterData.flyHandler.duration = DEATH_FLIGHT_TIME;
        mMonsterData.flyHandler.DirtyData();
    }

    /// <summary>Once in its life it is decided whether death throws it away.</summary>
    private void OnDeathFlyCheck()
    {
        float rate = mMonsterConfig.dieFlyRate;
        if (mMonsterData.isDeathFlyCheck || rate <= 0 || !mMonsterData.isDead && !mMonsterData.IsDying())
            return;
        mMonsterData.isDeathFlyCheck = true;
        mMonsterData.isNeedDeathFly = (rate >= 1 || rate >= RandomHelper.RandomFloat()) &&
            GetCurState() is not (State.FLOAT or State.FLY or State.FLOORDOWN or State.DIE or State.DISAPPEAR);
    }

    protected override void OnFly(KxData data)
    {
        if (!mMonsterConfig.isEndure)
            base.OnFly(data);
    }

    // Its ways.

    public override void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct)
    {
        ClickData way = NoteWay(targetPos);
        base.MoveToPoint(targetPos, isForce, isIngroneObstruct);
        way.DirtyData();
    }

    protected override void OnMoveHandler()
    {
        PlayRunMotion();
        base.OnMoveHandler();
    }

    // Its looks.

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        PlayEffect(mMonsterConfig.appearEffectID, BindType.Origin, null, true, 0);
    }

    protected override bool CanShowSkillEffect() =>
        mMonsterConfig.monsterType == MonsterType.BOSS || base.CanShowSkillEffect();

    public override bool LoadError(string path) => mMonsterConfig.monsterType is MonsterType.BOSS or MonsterType.SPECIAL
        ? ReplaceModel(path, EntityUtil.GetDefaultBossID())
        : base.LoadError(path);

    public override void Uninit()
    {
        base.Uninit();
        mMonsterData = null!;
        mMonsterConfig = null!;
        mRecoverTime = double.NegativeInfinity;
        mRecoverStart = true;
    }
}
