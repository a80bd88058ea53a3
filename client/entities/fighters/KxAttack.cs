using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// Runs a fighter's skills, one at a time. The fighter asks whether a skill may begin; all else this tells him by events,
/// for it follows from his motions.
/// </summary>
public sealed partial class KxAttack() : BodyComponent(COM_ATTACK), IAttack
{
    private const int REFUSED = -1;
    private const int NONE = 0;

    private readonly HashSet<long> mHitTargets = [];
    private BoxCollider? mHitCollider;
    private ExpreSkillConfig? mSkillData;
    /// <summary>The next skill of a chain, which waits for the hit-back point.</summary>
    private int mRecordID;
    private bool mIsSkillEnd = true;
    private bool mIsAtRecordPoint;
    private bool mIsAtHitBackPoint;
    private bool mAllowAll = true;

    public bool enabled => mHitCollider != null && mHitCollider.Enabled;
    public Bounds bound => enabled ? mHitCollider!.Bounds : default;
    public int curSkill => mSkillData?.id ?? NONE;

    public void StopAttack()
    {
        mSkillData = null;
        Rest();
    }

    public void StopChain() => mRecordID = NONE;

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
        if (!isCheckOneTime)
            mHitTargets.Clear();
    }

    public int TurnToSkill(int skillId, bool isRefresh)
    {
        if (!isRefresh)
        {
            skillId = FollowChain(skillId);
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
        SetSkillCD(skillId, 0);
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
        ForgetCooldowns();
    }

    /// <summary>The box is off until the first blow.</summary>
    protected override void OnUpdateComponent()
    {
        mHitCollider = mOriginObject!.GetOrAdd<BoxCollider>();
        mHitCollider.IsTrigger = true;
        mHitCollider.Enabled = false;
    }

    protected override void OnLeaveBody()
    {
        if (mHitCollider != null)
            mHitCollider.Enabled = false;
        mHitCollider = null;
    }

    /// <summary>
    /// Who asks for the first skill of a chain again means the next one. Asked for too early, that is lost; a little later
    /// it waits for the hit-back point; and after this it begins at once.
    /// </summary>
    private int FollowChain(int skillId)
    {
        if (skillId == NONE || mIsSkillEnd || mSkillData is not { } skill || skill.headInputSkill != skillId)
            return skillId;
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
            case KeyFrameType.RECORD_NEXT:
                mIsAtRecordPoint = true;
                break;
            case KeyFrameType.HITBACK:
                mIsAtHitBackPoint = true;
                if (mRecordID == NONE)
                    break;
                int next = mRecordID;
                mRecordID = NONE;
                SendEvent(ComEvent.ATTACK_HIT_BACK_EVENT, next);
                break;
            case KeyFrameType.TRIGGER_ACTION:
                mAllowAll = true;
                SendEvent(ComEvent.ATTACK_TRIGGER_ACTION, 0);
                break;
            case KeyFrameType.NEXT_PART when mSkillData?.actionName is { } motion:
                OnMotionPlayOver(motion);
                break;
        }
    }

    /// <summary>
    /// A motion out of a file of its own takes the place of the skill's without a word. With its end, that one is over too.
    /// </summary>
    private bool OnMotionEnd(string motion) => OnMotionPlayOver(mIsSkillEnd ? motion : mSkillData?.actionName ?? motion);

    /// <summary>Or broken off, which comes to the same.</summary>
    private bool OnMotionPlayOver(string motion)
    {
        if (mSkillData is not { } skill || skill.actionName != motion)
            return false;
        if (skill.nextPartSkill != NONE)
            SendEvent(ComEvent.ATTACK_USE_NEXT_EVENT, skill.nextPartSkill);
        else if (!mIsSkillEnd)
        {
            Rest();
            SendEvent(ComEvent.ATTACK_OVER_EVENT, 0);
        }
        return true;
    }

    private void Rest()
    {
        mAllowAll = mIsSkillEnd = true;
        mIsAtRecordPoint = mIsAtHitBackPoint = false;
    }
}
