using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>His skills: whom they aim at, and what the server is told of them.</content>
public sealed partial class HeroEntity
{
    /// <summary>Whom he may choose. Whoever comes first is preferred, however far away.</summary>
    private static readonly int[] mChosen = [EntityType.Player, EntityType.Deputy, EntityType.Pet, EntityType.Monster];

    public override bool CanAttack() =>
        mHeroData is not { isLocked: true } && !mPlayerData.IsSoulState() && base.CanAttack();

    protected override void OnUseSkill()
    {
        if (mSkillConfig is { } skill && mHeroData is { } hero)
        {
            // Whoever leads him may turn him to somebody now.
            TellSkill(skill.id);
            if (hero.skillHandler.skillData is { } running)
                running.canMove = 0;
            if (mNeerTargetID < 0)
                Aim(hero, skill);
            // The skill goes where he looks now.
            hero.coreData.forward = hero.aoiSkillData.forward = mModel.forward;
        }
        base.OnUseSkill();
        if (mSkillConfig is { } begun && mMotionConfig is { checkBox: null or [] })
            TellWithoutBox(begun);
    }

    /// <summary>One that only shoots has no box by which the server would hear of it.</summary>
    private void TellWithoutBox(ExpreSkillConfig skill)
    {
        AoiSkillData record = mPlayerData.aoiSkillData;
        record.targetList?.Clear();
        record.reqList?.Clear();
        Note(record, skill);
        TellServer(record, step: 1);
    }

    private void Aim(HeroData hero, ExpreSkillConfig skill)
    {
        PosData? target = FindTarget(skill);
        if (target is not null && hero.isSkillLock)
            FaceToPoint(target.GetPos(), false, TURN_SPEED);
        else if (hero.stickData.IsHaveDir())
            FaceToDirection(hero.stickDirection, false, TURN_SPEED);
        if (target is not null)
            mNeerTargetID = target.id;
    }

    protected override void OnMotionKey(long type, int index)
    {
        if (mMotionConfig is not { } action || mHeroData is null || IsIdleBlow(type, action))
            return;
        switch ((KeyFrameType)type)
        {
            case KeyFrameType.CHECK_BOX:
                if (GetEntry(action.checkBox, index) is { } box)
                {
                    ActiveCheckBox(box, index, action.isCheckOneTime);
                    OnCheckBox(box, index);
                }
                break;
            case KeyFrameType.AUDIO:
                if (GetEntry(action.audios, index) is { } sound)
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
        AoiSkillData record = mPlayerData.aoiSkillData;
        GenTargetList(record, box);
        record.forward = forward;
        mPlayerData.skillHandler.skillData = record;
        TellServer(record, step + 1);
        if (!mIsNetwork || scene.oldAsynMode)
            base.OnCheckBox(box, step);
    }

    /// <summary>It hears of the first box of a skill in any case, of later ones only when they find somebody.</summary>
    /// <param name="step">The number of the box, from 1.</param>
    private void TellServer(AoiSkillData record, int step)
    {
        if (!mIsNetwork)
            return;
        record.step = step;
        record.bullet = 0;
        if (record.targetList is { Count: > 0 } || step == 1)
            record.DirtyData();
    }

    /// <summary>Whoever holds the stick runs on; otherwise the next skill of the chain begins.</summary>
    protected override void OnAttackOver(long value)
    {
        mPlayerData.ClearSpecialSkill();
        mPlayerData.aoiSkillData.canMove = 0;
        SetParamValue(ParamConst.B_ATTACK, false);
        if (mSkillConfig is not { } skill)
            return;
        int next = skill.nextPartSkill;
        if (next == 0 && mAttack.IsHaveTarget())
            next = skill.hitNextPartSkill;
        if (mHeroData is { } hero && hero.stickData.IsHaveDir())
            OnTriggerAction(0);
        else if (next > 0 && IsStillStriking)
            UseSkill(next, false);
    }

    /// <summary>The scripts hear which skill he can't leave now; 0 once he can.</summary>
    private void TellSkill(int skillId)
    {
        KxListValue values = KxKeyValuePool.GetListValue();
        values.UpdateID(id);
        values.AddValue("skill", skillId);
        scene.TellScripts(KxDataType.Hero, values.GetList());
        values.Destory();
    }

    // Whom he aims at.

    /// <summary>Who keeps his target gets one wherever it stands; others only in front.</summary>
    protected override PosData? GetNeerTarget(float searchRadius, float searchAngle, bool isCheckHide) =>
        mHeroData is { isSkillLock: true }
            ? GetNeerByUnLock(searchRadius, searchAngle, isCheckHide)
            : GetNeerByLockSkill(searchRadius, searchAngle, isCheckHide);

    private PosData? GetNeerByLockSkill(float searchRadius, float searchAngle, bool isCheckHide)
    {
        var best = new Choice();
        foreach (PosData candidate in mEntityData.GetAttackList(searchRadius, isCheckHide))
            if (IsInFront(candidate, searchAngle))
                best.Offer(candidate, GetRank(candidate), GetDistance(candidate));
        return best.Target;
    }

    private PosData? GetNeerByUnLock(float searchRadius, float searchAngle, bool isCheckHide)
    {
        Choice anywhere = new(), inFront = new();
        foreach (PosData candidate in mEntityData.GetAttackList(searchRadius, isCheckHide))
        {
            int rank = GetRank(candidate);
            float distance = GetDistance(candidate);
            anywhere.Offer(candidate, rank, distance);
            if (IsInFront(candidate, searchAngle))
                inFront.Offer(candidate, rank, distance);
        }
        return inFront.Target is not null && inFront.Rank <= anywhere.Rank ? inFront.Target : anywhere.Target;
    }

    private static int GetRank(PosData candidate) =>
        candidate.parent is BaseCoreData core ? Array.IndexOf(mChosen, core.etype) : -1;

    private float GetDistance(PosData candidate) => ((candidate.GetPos() - position) with { Y = 0 }).Length();

    private bool IsInFront(PosData candidate, float searchAngle) =>
        Angles.Between(forward, candidate.GetPos() - position) < searchAngle / 2;

    /// <summary>The chosen one comes first, or nobody if he chose none.</summary>
    protected override void GenTargetList(AoiSkillData record, CheckBoxStruct box)
    {
        base.GenTargetList(record, box);
        if (record.targetList is not { Count: > 0 } targets)
            return;
        if (mNeerTargetID < 0)
            targets.Insert(0, 0);
        else if (targets.Remove(mNeerTargetID))
            targets.Insert(0, mNeerTargetID);
    }

    protected override Transform? GetTargetTransform()
    {
        long target = mNeerTargetID;
        if (target <= 0 || scene.GetEntityData(target) is not FightData chosen || chosen.IsHideState())
            target = !mIsNetwork && mSkillConfig is { } skill ? FindTarget(skill)?.id ?? 0 : 0;
        return target > 0 ? scene.GetObjectById<BaseEntity>(target)?.transform : null;
    }

    /// <summary>The nearest of the best rank so far. The first of two who are equally near stays.</summary>
    private struct Choice()
    {
        private float mDistance = float.MaxValue;

        public PosData? Target { get; private set; }
        public int Rank { get; private set; } = int.MaxValue;

        public void Offer(PosData candidate, int rank, float distance)
        {
            if (rank < 0 || rank > Rank || rank == Rank && distance >= mDistance)
                return;
            (Target, Rank, mDistance) = (candidate, rank, distance);
        }
    }
}
