using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// Runs the skills of a fighter, one at a time. The fighter requests a skill here. The key frames of the skill's motion
/// then decide when other skills can start, and events report this to the fighter.
/// </summary>
public sealed partial class KxAttack() : ModelObjectComponent(COM_ATTACK), IAttack
{
    private const int REFUSED = -1;
    private const int NONE = 0;

    private readonly HashSet<long> mHitTargets = [];
    private BoxCollider? mHitCollider;
    private ExpreSkillConfig? mSkillData;
    /// <summary>
    /// The ID of the chain's next skill, if it was requested but can't start yet. It starts at the hit-back point,
    /// which is a key frame of the current skill's motion. 0 if no skill is waiting.
    /// </summary>
    private int mRecordID;
    private bool mIsSkillEnd = true;
    /// <summary>True if the next skill of the chain can be requested.</summary>
    private bool mIsAtRecordPoint;
    /// <summary>True if the next skill of the chain can start.</summary>
    private bool mIsAtHitBackPoint;
    /// <summary>True if any skill can start, because there is none or the current one allows it.</summary>
    private bool mAllowAll = true;

    public bool enabled => mHitCollider != null && mHitCollider.Enabled;
    public Bounds bound => enabled ? mHitCollider!.Bounds : default;
    public int curSkill => mSkillData?.id ?? NONE;

    public void StopAttack()
    {
        mSkillData = null;
        ResetProgress();
    }

    public void CancelNextSkill() => mRecordID = NONE;

    public void ActiveBox(CheckBoxStruct box, bool isCheckOneTime)
    {
        if (mHitCollider == null)
            return;
        mHitCollider.Enabled = true;
        if (box.hitBoxCenter is not null)
        {
            mHitCollider.Center = MathHelper.ToVector3(box.hitBoxCenter);
            mHitCollider.Size = MathHelper.ToVector3(box.hitBoxSize);
        }
        // If the skill can hit each target only once, the targets of its earlier check boxes are kept.
        if (!isCheckOneTime)
            mHitTargets.Clear();
    }

    public int TurnToSkill(int skillId, bool isRefresh)
    {
        // With isRefresh, the skill starts in any case, even during another skill or its own cooldown.
        if (!isRefresh)
        {
            skillId = ProcessSkillRequest(skillId);
            // The current skill may not allow others yet.
            if (!mAllowAll || IsSkillAtCD(skillId))
                return REFUSED;
        }
        if (skillId > NONE)
            SendEvent(ComEvent.ATTACK_READY_EVENT, skillId);
        return skillId;
    }

    public bool IsHaveTarget() => mHitTargets.Count > 0;
    public bool IsWork(long targetId) => !mHitTargets.Add(targetId);
    public bool IsAllowAllAction() => mAllowAll;

    public void SetSkillStart(int skillId)
    {
        mSkillData = ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, skillId);
        mAllowAll = mIsSkillEnd = mIsAtRecordPoint = mIsAtHitBackPoint = false;
        mRecordID = NONE;
        SetSkillCD(skillId, seconds: 0);
    }

    protected override void Init()
    {
        AddEvent(ComEvent.MOTION_KEY_EVENT, OnMotionKey);
        AddEvent(ComEvent.MOTION_PLAY_END_EVENT, OnMotionEnd);
        AddEvent(ComEvent.MOTION_BREAK_EVENT, OnMotionPlayOver);
    }

    protected override void UnInit()
    {
        RemoveEvent(ComEvent.MOTION_KEY_EVENT, OnMotionKey);
        RemoveEvent(ComEvent.MOTION_PLAY_END_EVENT, OnMotionEnd);
        RemoveEvent(ComEvent.MOTION_BREAK_EVENT, OnMotionPlayOver);
        StopAttack();
        mRecordID = NONE;
        mHitTargets.Clear();
        ClearCooldowns();
    }

    /// <summary>Adds the box in which targets are found. The box is inactive until a key frame activates it.</summary>
    protected override void OnUpdateComponent()
    {
        mHitCollider = mOriginObject!.GetOrAdd<BoxCollider>();
        mHitCollider.IsTrigger = true;
        mHitCollider.Enabled = false;
    }

    protected override void DetachFromModel()
    {
        if (mHitCollider != null)
            mHitCollider.Enabled = false;
        mHitCollider = null;
    }

    /// <summary>
    /// Returns the skill that a request starts. If the first skill of a chain is requested again, this is the next skill
    /// of the chain. The caller only starts it if the current motion has also reached the skill's canRunPoint (see
    /// <see cref="mAllowAll"/>).
    /// </summary>
    /// <returns><see cref="REFUSED"/> if it is too early for the next skill.</returns>
    private int ProcessSkillRequest(int requestedSkill)
    {
        if (requestedSkill == NONE || mIsSkillEnd)
            return requestedSkill;
        // Only a new request for the first skill of the current chain continues the chain.
        if (mSkillData is not { } skill || skill.headInputSkill != requestedSkill)
            return requestedSkill;
        // Two key frames of the current motion decide when the next skill of the chain can follow. From the hit-back
        // point on, it can start. Between the record point and the hit-back point, it is stored and starts later, at the
        // hit-back point. Before that, the request is ignored.
        if (mIsAtHitBackPoint)
            return skill.nextInputSkill;
        if (mIsAtRecordPoint)
            mRecordID = skill.nextInputSkill;
        return REFUSED;
    }

    private void OnMotionKey(long type, int index)
    {
        switch ((KeyFrameType)type)
        {
            // From here on, the player can request the next skill of the chain. It is stored in mRecordID.
            case KeyFrameType.RECORD_NEXT:
                mIsAtRecordPoint = true;
                break;
            // At the hit-back point, the stored skill starts.
            case KeyFrameType.HITBACK:
                mIsAtHitBackPoint = true;
                if (mRecordID == NONE)
                    break;
                int next = mRecordID;
                mRecordID = NONE;
                SendEvent(ComEvent.ATTACK_HIT_BACK_EVENT, next);
                break;
            // From here on, any other skill can start, and the hero can walk again.
            case KeyFrameType.TRIGGER_ACTION:
                mAllowAll = true;
                SendEvent(ComEvent.ATTACK_TRIGGER_ACTION, 0);
                break;
            // The next part of the skill starts here, and not only when the motion has ended.
            case KeyFrameType.NEXT_PART when mSkillData?.actionName is { } motion:
                OnMotionPlayOver(motion);
                break;
        }
    }

    /// <summary>
    /// Called at the end of a motion. During a skill, this ends the skill, even if the motion isn't the skill's own: a
    /// motion from an extra file can replace it without an event.
    /// </summary>
    private bool OnMotionEnd(string motion)
    {
        string? skillMotion = mIsSkillEnd ? null : mSkillData?.actionName;
        return OnMotionPlayOver(skillMotion ?? motion);
    }

    /// <summary>
    /// Called when a motion has ended or was interrupted. In both cases, the skill to which the motion belongs ends.
    /// </summary>
    private bool OnMotionPlayOver(string motion)
    {
        if (mSkillData is not { } skill || skill.actionName != motion)
            return false;
        if (skill.nextPartSkill != NONE)
            SendEvent(ComEvent.ATTACK_USE_NEXT_EVENT, skill.nextPartSkill);
        else if (!mIsSkillEnd)
        {
            ResetProgress();
            SendEvent(ComEvent.ATTACK_OVER_EVENT, 0);
        }
        return true;
    }

    private void ResetProgress()
    {
        mAllowAll = mIsSkillEnd = true;
        mIsAtRecordPoint = mIsAtHitBackPoint = false;
    }
}
