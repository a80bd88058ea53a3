using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>The hero's skills: how they find targets, and what is sent to the server.</content>
public sealed partial class HeroEntity
{
    /// <summary>
    /// The types of entities that can be a target. Earlier types are preferred, whatever their distance.
    /// </summary>
    private static readonly int[] mTargetTypes = [EntityType.Player, EntityType.Deputy, EntityType.Pet, EntityType.Monster];

    public override bool CanAttack() =>
        mHeroData is not { isLocked: true } && !mPlayerData.IsSoulState() && base.CanAttack();

    protected override void OnUseSkill()
    {
        if (mSkillConfig is { } skill && mHeroData is { } hero)
        {
            // Notify the scripts first. Scripts that control the hero can then turn it to a target.
            NotifyActiveSkill(skill.id);
            // The previous skill doesn't move the hero any more.
            if (hero.skillHandler.skillData is { } previous)
                previous.canMove = 0;
            bool hasTarget = mNeerTargetID >= 0;
            if (!hasTarget)
                ChooseTarget(hero, skill);
            // The skill goes in the direction that the hero is facing now.
            hero.coreData.forward = hero.aoiSkillData.forward = mModel.forward;
        }
        base.OnUseSkill();
        // Skills are reported when they reach a check box, which is a key frame that finds targets. A skill without any,
        // for example one that only creates bullets, is reported now.
        if (mSkillConfig is { } started && mMotionConfig is { checkBox: null or [] })
            ReportSkillWithoutTargets(started);
    }

    private void ReportSkillWithoutTargets(ExpreSkillConfig skill)
    {
        AoiSkillData record = mPlayerData.aoiSkillData;
        record.targetList?.Clear();
        record.reqList?.Clear();
        RecordSkill(record, skill);
        ReportTargets(record, step: 1);
    }

    private void ChooseTarget(HeroData hero, ExpreSkillConfig skill)
    {
        PosData? target = FindTarget(skill);
        if (target is not null && hero.isSkillLock)
            FaceToPoint(target.GetPos());
        else if (hero.stickData.IsHaveDir())
            FaceToDirection(hero.stickDirection);
        if (target is not null)
            mNeerTargetID = target.id;
    }

    protected override void OnMotionKey(long type, int index)
    {
        if (mMotionConfig is not { } action || mHeroData is null || IsKeyFrameOfOtherSkill(type, action))
            return;
        switch ((KeyFrameType)type)
        {
            // At this key frame, the skill finds its targets: the fighters inside a box. ActiveCheckBox places the box, and
            // OnCheckBox finds the targets in it.
            case KeyFrameType.CHECK_BOX:
                if (GetKeyFrameEntry(action.checkBox, index) is { } box)
                {
                    ActiveCheckBox(box, index, action.isCheckOneTime);
                    OnCheckBox(box, index);
                }
                break;
            case KeyFrameType.AUDIO:
                if (GetKeyFrameEntry(action.audios, index) is { } sound)
                    PlayAudio(sound.audioId);
                break;
            default:
                base.OnMotionKey(type, index);
                break;
        }
    }

    protected override void OnCheckBox(CheckBoxStruct box, int step)
    {
        if (mPlayerData.isDead || mPlayerData.IsSoulState())
            return;
        // The client always finds the targets of the hero's skills, because the server expects them in the report.
        AoiSkillData record = mPlayerData.aoiSkillData;
        GenTargetList(record, box);
        record.forward = forward;
        mPlayerData.skillHandler.skillData = record;
        ReportTargets(record, step + 1);
        // In these two cases the client computes the damage, otherwise the server.
        if (!mIsNetwork || scene.oldAsynMode)
            base.OnCheckBox(box, step);
    }

    /// <summary>
    /// Reports the targets that a skill has found at a check box to the server. The first check box of a skill is always
    /// reported, later ones only if they have found targets.
    /// </summary>
    /// <param name="step">The number of the check box, from 1.</param>
    private void ReportTargets(AoiSkillData record, int step)
    {
        if (!mIsNetwork)
            return;
        record.step = step;
        record.bullet = 0;
        if (record.targetList is { Count: > 0 } || step == 1)
            record.DirtyData();
    }

    /// <summary>
    /// Called when the skill is over. If the player holds the joystick, the hero runs on. Otherwise the next skill of
    /// the chain starts.
    /// </summary>
    protected override void OnAttackOver(long value)
    {
        mPlayerData.ClearSpecialSkill();
        // The skill doesn't move the hero any more.
        mPlayerData.aoiSkillData.canMove = 0;
        SetParamValue(ParamConst.B_ATTACK, false);
        if (mSkillConfig is not { } skill)
            return;
        int next = skill.nextPartSkill;
        if (next == 0 && mAttack.IsHaveTarget())
            next = skill.hitNextPartSkill;
        // If the player holds the joystick, the hero doesn't continue the chain. OnTriggerAction makes it walk on.
        if (mHeroData is { } hero && hero.stickData.IsHaveDir())
            OnTriggerAction(0);
        else if (next > 0 && IsInSkillState)
            UseSkill(next, isRefresh: false);
    }

    /// <summary>
    /// Sends the scripts the ID of the skill that the hero can't interrupt now, or 0 if the hero can act again.
    /// </summary>
    private void NotifyActiveSkill(int skillId)
    {
        KxListValue values = KxKeyValuePool.GetListValue();
        values.UpdateID(id);
        values.AddValue("skill", skillId);
        scene.SendToScripts(KxDataType.Hero, values.GetList());
        values.Destory();
    }

    // Targets.

    /// <summary>
    /// Returns the best target in front of the hero. If the player has turned on the target lock, the target may also
    /// be behind the hero.
    /// </summary>
    protected override PosData? GetNeerTarget(float searchRadius, float searchAngle, bool isCheckHide)
    {
        bool hasTargetLock = mHeroData is { isSkillLock: true };
        // In spite of their names, GetNeerByUnLock searches with the target lock, and GetNeerByLockSkill without it.
        return hasTargetLock
            ? GetNeerByUnLock(searchRadius, searchAngle, isCheckHide)
            : GetNeerByLockSkill(searchRadius, searchAngle, isCheckHide);
    }

    /// <summary>Finds the best target in front of the hero. Used without the target lock.</summary>
    private PosData? GetNeerByLockSkill(float searchRadius, float searchAngle, bool isCheckHide)
    {
        var best = new BestTarget();
        foreach (PosData candidate in mEntityData.GetAttackList(searchRadius, isCheckHide))
            if (IsInFront(candidate, searchAngle))
                best.Consider(candidate, GetRank(candidate), GetDistance(candidate));
        return best.Target;
    }

    /// <summary>Finds the best target, also behind the hero. Used with the target lock.</summary>
    private PosData? GetNeerByUnLock(float searchRadius, float searchAngle, bool isCheckHide)
    {
        BestTarget anywhere = new(), inFront = new();
        foreach (PosData candidate in mEntityData.GetAttackList(searchRadius, isCheckHide))
        {
            int rank = GetRank(candidate);
            float distance = GetDistance(candidate);
            anywhere.Consider(candidate, rank, distance);
            if (IsInFront(candidate, searchAngle))
                inFront.Consider(candidate, rank, distance);
        }
        // A target behind the hero is only better if it has a preferred type.
        bool isBestInFront = inFront.Target is not null && inFront.Rank <= anywhere.Rank;
        return isBestInFront ? inFront.Target : anywhere.Target;
    }

    /// <summary>Returns the index of the candidate's type in <see cref="mTargetTypes"/>, or -1 if it can't be a target.</summary>
    private static int GetRank(PosData candidate) =>
        candidate.parent is BaseCoreData core ? Array.IndexOf(mTargetTypes, core.etype) : -1;

    private float GetDistance(PosData candidate) => ((candidate.GetPos() - position) with { Y = 0 }).Length();

    private bool IsInFront(PosData candidate, float searchAngle) =>
        Angles.GetAngle(forward, candidate.GetPos() - position) < searchAngle / 2;

    /// <summary>
    /// Finds the targets inside the box. If the skill's chosen target is among them, it comes first. If no target was
    /// chosen, the list begins with 0.
    /// </summary>
    protected override void GenTargetList(AoiSkillData record, CheckBoxStruct box)
    {
        base.GenTargetList(record, box);
        if (record.targetList is not { Count: > 0 } targets)
            return;
        // No target was chosen for the skill. The server expects 0 as the first entry then.
        if (mNeerTargetID < 0)
        {
            targets.Insert(index: 0, item: 0);
            return;
        }
        // The chosen target comes first. If the skill has missed it, the list stays as it is.
        bool wasHit = targets.Remove(mNeerTargetID);
        if (wasHit)
            targets.Insert(0, mNeerTargetID);
    }

    protected override Transform? GetTargetTransform()
    {
        long target = 0;
        if (IsTargetVisible)
            target = mNeerTargetID;
        else if (!mIsNetwork && mSkillConfig is { } skill)
            target = FindTarget(skill)?.id ?? 0;
        return target > 0 ? scene.GetObjectById<BaseEntity>(target)?.transform : null;
    }

    /// <summary>
    /// The best target so far. Types with a lower rank are preferred, and then the nearest target. If two targets are
    /// equally near, the first one stays.
    /// </summary>
    private struct BestTarget()
    {
        private float mDistance = float.MaxValue;

        public PosData? Target { get; private set; }
        public int Rank { get; private set; } = int.MaxValue;

        public void Consider(PosData candidate, int rank, float distance)
        {
            bool isWorse = rank > Rank || (rank == Rank && distance >= mDistance);
            if (rank < 0 || isWorse)
                return;
            Target = candidate;
            Rank = rank;
            mDistance = distance;
        }
    }
}
