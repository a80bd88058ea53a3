using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Somebody who fights: he uses skills, his blows find their targets, and he feels those of others.</summary>
public abstract partial class FightEntity(SceneManager scene) : BaseEntity(scene)
{
    protected const long NOBODY = -1;

    protected IAttack mAttack = null!;
    /// <summary>Bullets can't be hit.</summary>
    protected IBehit? mBehit;

    /// <summary>The data as that of a fighter.</summary>
    protected FightData? mFightData;
    /// <summary>The skill in use.</summary>
    protected ExpreSkillConfig? mSkillConfig;
    /// <summary>The target of that skill; -1 without one.</summary>
    protected long mNeerTargetID = NOBODY;
    /// <summary>The model that is shown.</summary>
    protected int mModelID;
    /// <summary>The next skill of the chain follows by itself.</summary>
    protected bool mAutoNextSkill;

    /// <summary>He takes over the buffs that he came with.</summary>
    private bool mIsTakingBuffs;
    private PropBaseData mHp = null!;
    /// <summary>That of a transformation with properties of its own.</summary>
    private PropBaseData mChangedHp = null!;

    /// <summary>Seconds that a roll takes.</summary>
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
        events.Listen(ComEvent.BEHIT_BOX_UPDATE_EVENT, OnUpdateBehitBox);
        events.Listen(ComEvent.ATTACK_READY_EVENT, OnAttackReady);
        events.Listen(ComEvent.ATTACK_OVER_EVENT, OnAttackOver);
        events.Listen(ComEvent.ATTACK_HIT_BACK_EVENT, OnAttackHitBack);
        events.Listen(ComEvent.ATTACK_USE_NEXT_EVENT, OnUseNextPart);
        events.Listen(ComEvent.ATTACK_CD_EVENT, new TwoDelegate<long, int>(OnCDChange));
        if (mFightData is { } fighter)
            WatchFights(fighter);
        base.Init();
        SetParamValue(ParamConst.FUNC_DIE_CHECK, OnDeadCheck);
        SetParamValue(ParamConst.FUNC_STUN_CHECK, OnStunCheck);
        SetParamValue(ParamConst.FUNC_FROZEN_CHECK, OnFrozenCheck);
    }

    private void WatchFights(FightData fighter)
    {
        mHp = fighter.coreProp.GetProp(PropDefine.hp)!;
        mChangedHp = fighter.changeProp.GetProp(PropDefine.hp)!;
        Watch(fighter.skillHandler, OnReleaseSkill);
        Watch(fighter.rollHandler, OnRoll);
        Watch(fighter.buffData.notify, OnBuffHandler);
        Watch(fighter.skillCDData, OnSkillCDChange);
        Watch(fighter.coreProp.GetProp(PropDefine.speed)!, OnSpeedChange);
        Watch(fighter.changeProp.GetProp(PropDefine.speed)!, OnSpeedChange);
    }

    public override void Loop()
    {
        // First of all, or whom a blow has killed would stagger before he falls.
        if (mFightData is { } fighter)
            NoteLife(fighter);
        base.Loop();
    }

    private void NoteLife(FightData fighter)
    {
        long hp = (fighter.mCurProp == fighter.changeProp ? mChangedHp : mHp).GetLongValue();
        // Who loses only a shape has his own life back in the data's next step.
        if (hp <= 0 && !fighter.IsDying())
            return;
        // A soul gets up again.
        SetParamValue(ParamConst.N_HP, fighter.IsSoulState() ? Math.Max(hp, 1) : hp);
        if (fighter.IsSingleMode())
            fighter.isDead |= hp <= 0;
        else if (hp > 0 && !fighter.IsSoulState())
            Live(fighter);
    }

    /// <summary>Whoever is told to have life lives, by whatever word. Who has faded away by then is seen again.</summary>
    private void Live(FightData fighter)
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
        mNeerTargetID = NOBODY;
        mModelID = 0;
        mAutoNextSkill = false;
    }
}
