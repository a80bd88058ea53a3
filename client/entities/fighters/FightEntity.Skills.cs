using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Skills, from the request to their end and the one that follows. The attack component decides whether a skill may begin
/// and tells when it is over; the state machine then goes to the state in which it plays.
/// </content>
public abstract partial class FightEntity
{
    /// <summary>Seconds in which somebody is brought to where the server saw him strike.</summary>
    private const float ADJUST_TIME = 0.1f;
    /// <summary>No matter for a turn that happens at once.</summary>
    protected const float TURN_SPEED = 5;
    /// <summary>In place of a fraction of the motion: that never happens.</summary>
    private const float NEVER = -1;

    /// <summary>When the motion of the skill in use began.</summary>
    private double mSkillStart;

    /// <param name="targetId">-1 for none.</param>
    /// <param name="isAutoNext">The next one of its chain follows by itself.</param>
    public bool UseSkill(int skillId, int level, long targetId, bool isAutoNext)
    {
        if (mFightData is not { } fighter || !CanAttack())
            return false;
        if (EntityUtil.GetGestSkill(skillId, level) is not { } gesture)
        {
            LogHelper.Error($"FightEntity::UseSkill() {skillId} can't find skill ! lvl = {level}");
            return false;
        }
        int replacement = fighter.gestData.GetSkill(gesture.id);
        if (replacement > 0)
        {
            if (mAttack.IsSkillAtCD(skillId) || mAttack.IsSkillAtCD(replacement))
                return false;
            fighter.gestData.AddCDSkill(replacement, skillId);
            skillId = replacement;
        }

        mNeerTargetID = targetId;
        mAutoNextSkill = isAutoNext;
        if (!UseSkill(skillId, false))
        {
            fighter.gestData.GetCDSkill(skillId);
            return false;
        }
        ForgetGoal();
        AoiSkillData record = fighter.aoiSkillData;
        record.skillID = skillId;
        record.skillLvl = level;
        record.skillType = GetSkillType(gesture);
        return true;
    }

    /// <param name="isRefresh">It begins whatever he is about.</param>
    public virtual bool UseSkill(int skillId, bool isRefresh)
    {
        if (GetSkillConfig(skillId) is null)
        {
            LogHelper.Error($"FightEntity:: can't find skill in config !!! skillID = {skillId}");
            return false;
        }
        if (mAttack.TurnToSkill(skillId, isRefresh) < 0)
            return false;
        StopMove();
        return true;
    }

    /// <summary>The chain ends with the skill that runs.</summary>
    public virtual void StopSkill()
    {
        mAutoNextSkill = false;
        mAttack.StopChain();
    }

    public void StopAttack()
    {
        SetParamValue(ParamConst.B_LOCK_MOVE, false);
        ForgetAttack();
    }

    /// <summary>Nothing of it is left for later.</summary>
    private void ForgetAttack()
    {
        mSkillConfig = null;
        mAutoNextSkill = false;
        if (mFightData is { } fighter)
        {
            fighter.ClearSpecialSkill();
            fighter.aoiSkillData.canMove = 0;
        }
        SetParamValue(ParamConst.B_ATTACK, false);
        mAttack.StopAttack();
    }

    public virtual bool CanAttack() => mFightData is { isDead: false, isHeld: false } && !IsStateOn(State.JUMP);

    /// <summary>That of whoever strikes; bullets strike for their owner.</summary>
    public virtual FightData? GetFightData() => mFightData;

    /// <summary>Begins what <see cref="mSkillConfig"/> says, in the state for it.</summary>
    protected virtual void OnUseSkill()
    {
        if (mFightData is not { } fighter || mSkillConfig is not { } skill)
        {
            StopAttack();
            return;
        }
        SetParamValue(ParamConst.B_LOCK_MOVE, true);
        FaceToDirection(fighter.aoiSkillData.forward, false, TURN_SPEED);
        if (skill.id > 0)
            fighter.CreateSpecialSkill(skill.id);
        mAttack.SetSkillStart(skill.id);
        int resting = fighter.gestData.GetCDSkill(skill.id);
        if (resting > 0)
            mAttack.SetSkillCD(resting, 0);
        if (fighter.IsSingleMode())
        {
            // Whom the last one found.
            fighter.aoiSkillData.targetList?.Clear();
            fighter.featureData.Trigger(FeaTriggerType.BEFORE_USE_SKILL, fighter, null);
            fighter.featureData.Trigger(FeaTriggerType.USE_SKILL, fighter, null);
        }
        // A feature may have stopped the attack, or begun another one.
        if (mSkillConfig is { } current)
            PlaySkill(current);
    }

    /// <summary>What the model has no motion for can't be done.</summary>
    private void PlaySkill(ExpreSkillConfig skill)
    {
        PlayMotion(skill.actionName, true);
        if (mAnimation.motionName != skill.actionName)
        {
            StopAttack();
            return;
        }
        mSkillStart = Time.ExactNow;
        mSent.Clear();
        AddPoint(KeyFrameType.RECORD_NEXT, skill.recordPoint);
        AddPoint(KeyFrameType.HITBACK, skill.hitBackPoint);
        AddPoint(KeyFrameType.TRIGGER_ACTION, skill.canRunPoint);
        AddPoint(KeyFrameType.NEXT_PART, skill.nextPartPoint);
    }

    private void AddPoint(KeyFrameType type, float fraction)
    {
        if (fraction != NEVER)
            AddKeyFrame(type, fraction * mAnimation.length);
    }

    /// <summary>A skill may begin. Who is busy with another one begins at once.</summary>
    protected virtual void OnAttackReady(long skillId)
    {
        SetParamValue(ParamConst.B_ATTACK, true);
        mSkillConfig = GetSkillConfig((int)skillId);
        if (!IsStateOn(State.SKILL))
            return;
        OnUseSkill();
        // The scripts hear of each, as if he had stood in between.
        mEntityData.stateData.DirtyData();
    }

    /// <summary>The skill is over. Some lead to another one when they have hit somebody.</summary>
    protected virtual void OnAttackOver(long value)
    {
        mNeerTargetID = NOBODY;
        if (mFightData is { } fighter)
        {
            fighter.checkBoxStep = 0;
            fighter.ClearSpecialSkill();
            fighter.aoiSkillData.skillType = 0;
        }
        SetParamValue(ParamConst.B_ATTACK, false);
        int next = mSkillConfig?.hitNextPartSkill ?? 0;
        mSkillConfig = null;
        if (next > 0 && mAttack.IsHaveTarget() && IsStillStriking)
            UseSkill(next, false);
    }

    /// <summary>Who has left a skill for something else doesn't come back to what follows it.</summary>
    protected bool IsStillStriking => mState is null || IsStateOn(State.SKILL);

    /// <summary>The next skill of a chain was asked for in time.</summary>
    protected virtual void OnAttackHitBack(long skillId) => UseSkill((int)skillId, true);

    protected virtual void OnUseNextPart(long skillId)
    {
        if (mFightData is not { } fighter || fighter.propertyData.GetLongProp(PropDefine.hp) <= 0)
        {
            StopAttack();
            return;
        }
        if (!IsStillStriking)
        {
            ForgetAttack();
            return;
        }
        mSkillConfig = GetSkillConfig((int)skillId);
        // Where all is allowed again, it begins like any other skill. It mustn't begin twice.
        if (mSkillConfig is not null && mAttack.TurnToSkill(mSkillConfig.id, false) <= 0)
            OnUseSkill();
    }

    /// <summary>The data, which is to say the server, has this fighter use a skill, or stop.</summary>
    protected virtual void OnReleaseSkill(KxData data)
    {
        if (data is not SkillHandler handler || mFightData is not { } fighter)
            return;
        if (handler.stopAttack)
        {
            StopAttack();
            return;
        }
        if (IsBeyondOrders)
            return;
        AoiSkillData record = fighter.aoiSkillData;
        // Whoever uses the next one has sent all arrows of the last one before, however late others hear of both.
        if (handler.skillData is { step: <= 1 } && IsStateOn(State.SKILL) && IsHalfOver)
            ShootRest(fighter);
        if (handler.skillData != record)
            handler.skillData?.Copy(record);
        OnTweenPos(record.pos, ADJUST_TIME, EaseType.Linear, 0);
        if (GetSkillConfig(record.skillID) is not { } skill)
        {
            LogHelper.Warning($"FightEntity:: can't find skill {record.skillID} in config !");
            return;
        }
        bool isLocal = !fighter.isLed;
        if (isLocal)
        {
            if (EntityUtil.GetGestSkill(record.skillID, record.skillLvl) is not { } gesture)
            {
                LogHelper.Warning(
                    $"FightEntity::OnReleaseSkill() {record.skillID} can't find skill ! lvl = {record.skillLvl}");
                return;
            }
            record.skillType = GetSkillType(gesture);
        }

        bool isAnother = mSkillConfig?.id != skill.id || record.step <= 1 && IsHalfOver;
        if (isAnother)
            mNeerTargetID = NOBODY;
        if (mNeerTargetID == NOBODY && record.targetList is [var first, ..])
            mNeerTargetID = first;
        if (mActionListConfig is { } actions)
            mMotionConfig = actions.GetActionCfg(skill.actionName ?? "");
        if (isLocal)
            CheckStep(skill, record.step);
        if (!isAnother || fighter.isDead || OnStunCheck())
            return;
        ForgetGoal();
        UseSkill(skill.id, true);
    }

    /// <summary>The same skill again is another use of it then: whoever is only shown may be a little behind.</summary>
    private bool IsHalfOver => Time.ExactNow - mSkillStart > mAnimation.length / 2;

    /// <summary>Whom the skill hit is part of what came.</summary>
    /// <param name="step">From 1; 0 for none.</param>
    private void CheckStep(ExpreSkillConfig skill, int step)
    {
        if (mMotionConfig?.checkBox is not { Length: > 0 } boxes)
            LogHelper.Warning($"FightEntity:: OnReleaseSkill() can't find skill = {skill.id} 's checkBox ! step = {step}");
        else if (step > 0 && step <= boxes.Length)
        {
            mSkillConfig = skill;
            OnCheckBox(boxes[step - 1], step - 1);
        }
    }

    /// <summary>Skills of the first level; 0 is none.</summary>
    protected void CreatGestSkills(params int[]? skills)
    {
        foreach (int skill in skills ?? [])
            if (skill > 0)
                CreatGestSkill(EntityUtil.GetGestSkill(skill, 1));
    }

    /// <summary>What a skill brings along works from now on.</summary>
    protected void CreatGestSkill(InitiativeSkillLevelConfig? skill)
    {
        foreach (int feature in skill?.addFeature ?? [])
            mFightData?.featureData.AddFeature(feature, false);
    }

    // Cooldowns, which the data and its listeners hear of, and can change.

    private void OnCDChange(long skillId, int isStart) =>
        mFightData?.skillCDData.Change((int)skillId, isStart == 1 ? CDHandleType.START : CDHandleType.END);

    private void OnSkillCDChange(KxData data)
    {
        if (data is not SkillCDData cooldown)
            return;
        switch (cooldown.cdType)
        {
            case CDHandleType.SPEED:
                mAttack.SetCDSpeed(cooldown.speed);
                break;
            case CDHandleType.CLEAR:
                mAttack.ClearCD(cooldown.skillId);
                break;
            case CDHandleType.SET_CD:
                mAttack.SetSkillCD(cooldown.skillId, cooldown.speed);
                break;
        }
    }

    protected static ExpreSkillConfig? GetSkillConfig(int skillId) =>
        ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skillId);

    private static int GetSkillType(InitiativeSkillLevelConfig gesture) =>
        ConfigHelper.GetConfig<InitiativeSkillConfig>(ResourceDefine.InitiativeSkillCfg, gesture.id)?.type ?? 0;
}
