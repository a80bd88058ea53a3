using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Skills, from the request to their end and the next skill of a chain. The attack component decides whether a skill
/// may start, and reports when it is over. In between, the state machine changes to the state for skills, in which the
/// motion plays.
/// </content>
public abstract partial class FightEntity
{
    /// <summary>Seconds in which a fighter is moved to the position from which it attacks on the server.</summary>
    private const float POSITION_CORRECTION_TIME = 0.1f;
    /// <summary>
    /// Stands for the time of a key frame that doesn't happen. Other times are fractions of the motion's length.
    /// </summary>
    private const float NO_KEY_FRAME = -1;

    /// <summary>The time at which the motion of the current skill has started.</summary>
    private double mSkillStartTime;

    /// <summary>Uses a skill, or the one that currently replaces it.</summary>
    /// <param name="targetId">-1 for none.</param>
    /// <param name="isAutoNext">True if the next skill of the chain follows without another request.</param>
    /// <returns>False if the skill can't start now.</returns>
    public bool UseSkill(int skillId, int level, long targetId, bool isAutoNext)
    {
        if (mFightData is not { } fighter || !CanAttack())
            return false;
        // This is the skill's table row for this level.
        if (EntityUtil.GetGestSkill(skillId, level) is not { } levelRow)
        {
            LogHelper.Error($"FightEntity::UseSkill() {skillId} can't find skill ! lvl = {level}");
            return false;
        }
        // A buff can replace the skill by another one. The two skills share their cooldown.
        int replacement = fighter.gestData.GetSkill(levelRow.id);
        if (replacement > 0)
        {
            if (mAttack.IsSkillAtCD(skillId) || mAttack.IsSkillAtCD(replacement))
                return false;
            // OnUseSkill needs this entry, to start the cooldowns of both skills.
            fighter.gestData.AddCDSkill(replacement, skillId);
            skillId = replacement;
        }

        mNeerTargetID = targetId;
        mAutoNextSkill = isAutoNext;
        bool hasStarted = UseSkill(skillId, isRefresh: false);
        if (!hasStarted)
        {
            // GetCDSkill also removes the entry that AddCDSkill has added for a replaced skill.
            fighter.gestData.GetCDSkill(skillId);
            return false;
        }
        ClearGoal();
        AoiSkillData record = fighter.aoiSkillData;
        record.skillID = skillId;
        record.skillLvl = level;
        record.skillType = GetSkillType(levelRow);
        return true;
    }

    /// <summary>Uses exactly this skill. Stops the fighter if the skill starts.</summary>
    /// <param name="isRefresh">True to start the skill even if another one or a cooldown forbids it.</param>
    public virtual bool UseSkill(int skillId, bool isRefresh)
    {
        if (GetSkillConfig(skillId) is null)
        {
            LogHelper.Error($"FightEntity:: can't find skill in config !!! skillID = {skillId}");
            return false;
        }
        bool isRefused = mAttack.TurnToSkill(skillId, isRefresh) < 0;
        if (isRefused)
            return false;
        StopMove();
        return true;
    }

    /// <summary>Ends the chain of skills after the current skill.</summary>
    public virtual void StopSkill()
    {
        mAutoNextSkill = false;
        mAttack.CancelNextSkill();
    }

    public void StopAttack()
    {
        SetParamValue(ParamConst.B_LOCK_MOVE, false);
        CancelAttack();
    }

    /// <summary>Cancels the current skill and everything that would follow it.</summary>
    private void CancelAttack()
    {
        mSkillConfig = null;
        mAutoNextSkill = false;
        if (mFightData is { } fighter)
        {
            fighter.ClearSpecialSkill();
            // The skill doesn't move the fighter any more.
            fighter.aoiSkillData.canMove = 0;
        }
        SetParamValue(ParamConst.B_ATTACK, false);
        mAttack.StopAttack();
    }

    public virtual bool CanAttack() => mFightData is { isDead: false, isStunnedOrFrozen: false } && !IsStateOn(State.JUMP);

    /// <summary>Returns the data of the attacker. For a bullet this is the data of its owner.</summary>
    public virtual FightData? GetFightData() => mFightData;

    /// <summary>
    /// Starts the skill in <see cref="mSkillConfig"/>. The fighter is already in the state for skills.
    /// </summary>
    protected virtual void OnUseSkill()
    {
        if (mFightData is not { } fighter || mSkillConfig is not { } skill)
        {
            StopAttack();
            return;
        }
        SetParamValue(ParamConst.B_LOCK_MOVE, true);
        FaceToDirection(fighter.aoiSkillData.forward);
        if (skill.id > 0)
            fighter.CreateSpecialSkill(skill.id);
        mAttack.SetSkillStart(skill.id);
        // If this skill replaces another one, the cooldowns of both start now. GetCDSkill returns the replaced skill.
        // 0 seconds stand for the cooldown in the skill's table row.
        int replacedSkill = fighter.gestData.GetCDSkill(skill.id);
        if (replacedSkill > 0)
            mAttack.SetSkillCD(replacedSkill, seconds: 0);
        if (fighter.IsSingleMode())
        {
            // Remove the targets of the last skill.
            fighter.aoiSkillData.targetList?.Clear();
            fighter.featureData.Trigger(FeaTriggerType.BEFORE_USE_SKILL, fighter, targets: null);
            fighter.featureData.Trigger(FeaTriggerType.USE_SKILL, fighter, targets: null);
        }
        // A feature (passive ability) may have cancelled the attack or started another one.
        if (mSkillConfig is { } current)
            PlaySkill(current);
    }

    /// <summary>
    /// Plays the motion of a skill and adds its key frames. If the model doesn't have this motion, the attack is
    /// cancelled.
    /// </summary>
    private void PlaySkill(ExpreSkillConfig skill)
    {
        PlayMotion(skill.actionName, isFix: true);
        if (mAnimation.motionName != skill.actionName)
        {
            StopAttack();
            return;
        }
        mSkillStartTime = Time.ExactNow;
        mCreatedBullets.Clear();
        AddSkillKeyFrame(KeyFrameType.RECORD_NEXT, skill.recordPoint);
        AddSkillKeyFrame(KeyFrameType.HITBACK, skill.hitBackPoint);
        AddSkillKeyFrame(KeyFrameType.TRIGGER_ACTION, skill.canRunPoint);
        AddSkillKeyFrame(KeyFrameType.NEXT_PART, skill.nextPartPoint);
    }

    private void AddSkillKeyFrame(KeyFrameType type, float fraction)
    {
        if (fraction != NO_KEY_FRAME)
            AddKeyFrame(type, fraction * mAnimation.length);
    }

    /// <summary>
    /// Called when a skill may start. If another skill is active, the new one starts here. Otherwise it starts as soon
    /// as the state machine has changed to the state for skills.
    /// </summary>
    protected virtual void OnAttackReady(long skillId)
    {
        SetParamValue(ParamConst.B_ATTACK, true);
        mSkillConfig = GetSkillConfig((int)skillId);
        if (!IsStateOn(State.SKILL))
            return;
        OnUseSkill();
        // The state stays the same, but the scripts must be notified of each skill.
        mEntityData.stateData.DirtyData();
    }

    /// <summary>Called when the skill is over. Some skills lead to another one if they have hit a target.</summary>
    protected virtual void OnAttackOver(long value)
    {
        mNeerTargetID = NO_TARGET;
        if (mFightData is { } fighter)
        {
            fighter.checkBoxStep = 0;
            fighter.ClearSpecialSkill();
            fighter.aoiSkillData.skillType = 0;
        }
        SetParamValue(ParamConst.B_ATTACK, false);
        int next = mSkillConfig?.hitNextPartSkill ?? 0;
        mSkillConfig = null;
        if (next > 0 && mAttack.IsHaveTarget() && IsInSkillState)
            UseSkill(next, isRefresh: false);
    }

    /// <summary>
    /// True if the fighter is still in the state for skills. Otherwise it is doing something else, and the chain ends.
    /// </summary>
    protected bool IsInSkillState => mState is null || IsStateOn(State.SKILL);

    /// <summary>Called when the next skill of a chain was requested in time.</summary>
    protected virtual void OnAttackHitBack(long skillId) => UseSkill((int)skillId, isRefresh: true);

    /// <summary>Called when a part of a skill is over and the next part follows, which is a skill of its own.</summary>
    protected virtual void OnUseNextPart(long skillId)
    {
        if (mFightData is not { } fighter || fighter.propertyData.GetLongProp(PropDefine.hp) <= 0)
        {
            StopAttack();
            return;
        }
        if (!IsInSkillState)
        {
            CancelAttack();
            return;
        }
        mSkillConfig = GetSkillConfig((int)skillId);
        if (mSkillConfig is null)
            return;
        // If the current skill already allows other actions, TurnToSkill starts the next one. Otherwise start it here,
        // so that it starts exactly once.
        bool hasStarted = mAttack.TurnToSkill(mSkillConfig.id, isRefresh: false) > 0;
        if (!hasStarted)
            OnUseSkill();
    }

    /// <summary>Carries out an order to use a skill or to stop. Such orders usually come from the server.</summary>
    protected virtual void OnReleaseSkill(KxData data)
    {
        if (data is not SkillHandler handler || mFightData is not { } fighter)
            return;
        if (handler.stopAttack)
        {
            StopAttack();
            return;
        }
        if (IgnoresOrders)
            return;

        AoiSkillData record = fighter.aoiSkillData;
        // On the server, all bullets of the last skill exist by now. This client may be a little behind, so create the
        // missing ones.
        if (handler.skillData is { step: <= 1 } && IsStateOn(State.SKILL) && IsSkillHalfOver)
            CreateRemainingBullets(fighter);
        if (handler.skillData != record)
            handler.skillData?.Copy(record);
        OnTweenPos(record.pos, POSITION_CORRECTION_TIME, EaseType.Linear, dropTweenHeight: 0);

        if (GetSkillConfig(record.skillID) is not { } skill)
        {
            LogHelper.Warning($"FightEntity:: can't find skill {record.skillID} in config !");
            return;
        }
        bool isLocal = !fighter.isComputedByServer;
        if (isLocal && !TrySetSkillType(record))
            return;

        // An order for the skill that the fighter is already using doesn't start it again, unless it is half over.
        bool isNewUse = mSkillConfig?.id != skill.id || (record.step <= 1 && IsSkillHalfOver);
        if (isNewUse)
            mNeerTargetID = NO_TARGET;
        if (mNeerTargetID == NO_TARGET && record.targetList is [var first, ..])
            mNeerTargetID = first;
        if (mActionListConfig is { } actions)
            mMotionConfig = actions.GetActionCfg(skill.actionName ?? "");
        if (isLocal)
            ComputeDamageOfOrder(skill, record.step);

        if (!isNewUse || fighter.isDead || OnStunCheck())
            return;
        ClearGoal();
        UseSkill(skill.id, isRefresh: true);
    }

    /// <summary>Sets the type of the skill, which depends on its level.</summary>
    /// <returns>False if the skill doesn't exist at this level.</returns>
    private static bool TrySetSkillType(AoiSkillData record)
    {
        if (EntityUtil.GetGestSkill(record.skillID, record.skillLvl) is not { } levelRow)
        {
            LogHelper.Warning($"FightEntity::OnReleaseSkill() {record.skillID} can't find skill ! lvl = {record.skillLvl}");
            return false;
        }
        record.skillType = GetSkillType(levelRow);
        return true;
    }

    /// <summary>
    /// True if the skill is more than half over. If the server sends the same skill again at that time, the fighter
    /// uses it once more. The time isn't exact, because the motion on this client may be a little behind.
    /// </summary>
    private bool IsSkillHalfOver => Time.ExactNow - mSkillStartTime > mAnimation.length / 2;

    /// <summary>
    /// Computes the damage for a check box. Called by <see cref="OnReleaseSkill"/>, whose order to use the skill
    /// contains the targets.
    /// </summary>
    /// <param name="step">The number of the check box, from 1. 0 for none.</param>
    private void ComputeDamageOfOrder(ExpreSkillConfig skill, int step)
    {
        // Check boxes are the moments of the motion at which the skill finds its targets.
        if (mMotionConfig?.checkBox is not { Length: > 0 } boxes)
            LogHelper.Warning($"FightEntity:: OnReleaseSkill() can't find skill = {skill.id} 's checkBox ! step = {step}");
        else if (step > 0 && step <= boxes.Length)
        {
            mSkillConfig = skill;
            OnCheckBox(boxes[step - 1], step - 1);
        }
    }

    /// <summary>
    /// Activates the features (passive abilities) of these skills at level 1. IDs that are 0 are ignored.
    /// </summary>
    protected void AddFeaturesOfSkills(params int[]? skills)
    {
        foreach (int skill in skills ?? [])
            // In spite of its name, CreatGestSkill only activates the features of an existing skill.
            if (skill > 0)
                CreatGestSkill(EntityUtil.GetGestSkill(skill, level: 1));
    }

    /// <summary>Activates the features (passive abilities) that belong to a skill.</summary>
    protected void CreatGestSkill(InitiativeSkillLevelConfig? skill)
    {
        foreach (int feature in skill?.addFeature ?? [])
            mFightData?.featureData.AddFeature(feature, isCosPlay: false);
    }

    // Cooldowns. The fighter's data is notified when a cooldown starts or ends, and can request changes.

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
            // Here the field "speed" contains the length of the cooldown in seconds.
            case CDHandleType.SET_CD:
                mAttack.SetSkillCD(cooldown.skillId, cooldown.speed);
                break;
        }
    }

    protected static ExpreSkillConfig? GetSkillConfig(int skillId) =>
        ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skillId);

    private static int GetSkillType(InitiativeSkillLevelConfig levelRow) =>
        ConfigHelper.GetConfig<InitiativeSkillConfig>(ResourceDefine.InitiativeSkillCfg, levelRow.id)?.type ?? 0;
}
