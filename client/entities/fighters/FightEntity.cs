using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>An entity that fights: it uses skills, hits targets and reacts to hits.</summary>
public abstract partial class FightEntity(SceneManager scene) : BaseEntity(scene)
{
    protected const long NO_TARGET = -1;

    protected IAttack mAttack = null!;
    /// <summary>The component that handles hits on this fighter. Null for bullets, because they can't be hit.</summary>
    protected IBehit? mBehit;

    /// <summary>The entity's data, or null if it isn't the data of a fighter.</summary>
    protected FightData? mFightData;
    /// <summary>The skill in use, or null.</summary>
    protected ExpreSkillConfig? mSkillConfig;
    /// <summary>The ID of the skill's target, or -1.</summary>
    protected long mNeerTargetID = NO_TARGET;
    /// <summary>The ID of the visible model.</summary>
    protected int mModelID;
    /// <summary>True if the next skill of the chain follows without another request.</summary>
    protected bool mAutoNextSkill;

    /// <summary>True while the buffs are added that the fighter had when it was created.</summary>
    private bool mIsAddingInitialBuffs;
    /// <summary>The fighter's normal health.</summary>
    private PropBaseData mHp = null!;
    /// <summary>The health of a transformation that has its own properties.</summary>
    private PropBaseData mTransformationHp = null!;

    /// <summary>The duration of a roll in seconds.</summary>
    protected static float ROLL_TIME => ConfigHelper.GetParamConfig()?.GetFloat("rollTime") ?? 0;

    protected override void InitComponent()
    {
        AddComponents(new KxBehit(), new KxAttack());
        base.InitComponent();
    }

    protected override void AddComponent(IComponent component)
    {
        base.AddComponent(component);
        if (component is IAttack attack)
            mAttack = attack;
        else if (component is IBehit behit)
            mBehit = behit;
    }

    public override void InitData(EntityData data)
    {
        base.InitData(data);
        mFightData = data as FightData;
    }

    public override void Init()
    {
        // The base class may already raise the first event, if the entity's model is available immediately.
        events.Listen(ComEvent.BEHIT_BOX_UPDATE_EVENT, OnUpdateBehitBox);
        events.Listen(ComEvent.ATTACK_READY_EVENT, OnAttackReady);
        events.Listen(ComEvent.ATTACK_OVER_EVENT, OnAttackOver);
        events.Listen(ComEvent.ATTACK_HIT_BACK_EVENT, OnAttackHitBack);
        events.Listen(ComEvent.ATTACK_USE_NEXT_EVENT, OnUseNextPart);
        events.Listen(ComEvent.ATTACK_CD_EVENT, new TwoDelegate<long, int>(OnCDChange));
        if (mFightData is { } fighter)
            WatchFightData(fighter);
        base.Init();
        SetParamValue(ParamConst.FUNC_DIE_CHECK, OnDeadCheck);
        SetParamValue(ParamConst.FUNC_STUN_CHECK, OnStunCheck);
        SetParamValue(ParamConst.FUNC_FROZEN_CHECK, OnFrozenCheck);
    }

    private void WatchFightData(FightData fighter)
    {
        mHp = fighter.coreProp.GetProp(PropDefine.hp)!;
        mTransformationHp = fighter.changeProp.GetProp(PropDefine.hp)!;
        Watch(fighter.skillHandler, OnReleaseSkill);
        Watch(fighter.rollHandler, OnRoll);
        Watch(fighter.buffData.notify, OnBuffHandler);
        Watch(fighter.skillCDData, OnSkillCDChange);
        Watch(fighter.coreProp.GetProp(PropDefine.speed)!, OnSpeedChange);
        Watch(fighter.changeProp.GetProp(PropDefine.speed)!, OnSpeedChange);
    }

    public override void Loop()
    {
        // This must come first. Otherwise a fighter that was killed by a hit would stagger before it dies.
        if (mFightData is { } fighter)
            UpdateHealth(fighter);
        base.Loop();
    }

    private void UpdateHealth(FightData fighter)
    {
        bool isTransformed = fighter.mCurProp == fighter.changeProp;
        long hp = (isTransformed ? mTransformationHp : mHp).GetLongValue();
        // Some transformations end when their own health is gone. The fighter isn't defeated then: it gets its normal
        // health back when its data is updated next.
        bool isOnlyTransformationOver = hp <= 0 && !fighter.IsOutOfHealth();
        if (isOnlyTransformationOver)
            return;
        // A soul can stand up, so the state machine needs a health above 0.
        SetParamValue(ParamConst.N_HP, fighter.IsSoulState() ? Math.Max(hp, 1) : hp);
        if (fighter.IsSingleMode())
            fighter.isDead |= hp <= 0;
        else if (hp > 0 && !fighter.IsSoulState())
            ReviveIfDead(fighter);
    }

    /// <summary>
    /// Revives a fighter that has received health from the server. If the fighter has already faded out, it becomes
    /// visible again.
    /// </summary>
    private void ReviveIfDead(FightData fighter)
    {
        if (fighter.isDead)
        {
            fighter.isDead = false;
            fighter.dieHandler.ClearKiller();
        }
        if (IsStateOn(State.DISAPPEAR))
            SetCurState(State.STAND);
    }

    public override void Uninit()
    {
        base.Uninit();
        mFightData = null;
        mSkillConfig = null;
        mNeerTargetID = NO_TARGET;
        mModelID = 0;
        mAutoNextSkill = false;
    }
}
