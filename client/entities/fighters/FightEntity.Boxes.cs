using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Whom a skill aims at, whom it finds, and what each of them gets. At some moments of its motion a box looks for those who
/// stand in it, and each of them owes the whole damage; at others a blow lands, and everybody gets a share.
/// </content>
public abstract partial class FightEntity
{
    /// <summary>One box finds no more than these.</summary>
    public const int MAX_ATTACK_NUM = 29;

    /// <summary>The bullets that the skill in use has sent, by their places in its action.</summary>
    private readonly HashSet<int> mSent = [];

    protected override void OnMotionKey(long type, int index)
    {
        if (mMotionConfig is not { } action || mFightData is not { } fighter || IsIdleBlow(type, action))
            return;
        switch ((KeyFrameType)type)
        {
            case KeyFrameType.CHECK_BOX:
                if (fighter.IsSingleMode() && GetEntry(action.checkBox, index) is { } box)
                {
                    ActiveCheckBox(box, index, action.isCheckOneTime);
                    GenTargetList(fighter.aoiSkillData, box);
                    fighter.skillHandler.skillData = fighter.aoiSkillData;
                    OnCheckBox(box, index);
                }
                break;
            case KeyFrameType.HIT_BOX:
                if (!fighter.isLed && GetEntry(action.hitBox, index) is { } hitBox)
                    ActiveAttackBox(hitBox);
                break;
            case KeyFrameType.BULLET:
                mSent.Add(index);
                if (GetEntry(action.bullet, index) is { } bullet)
                    Shoot(bullet, fighter);
                break;
            case KeyFrameType.RECORD_NEXT:
                if (mAutoNextSkill)
                    UseNextSkill(fighter);
                break;
            default:
                base.OnMotionKey(type, index);
                break;
        }
    }

    /// <summary>
    /// Motions of no skill, such as "hit", strike nobody, whatever their rows say. The last skill would do so again.
    /// </summary>
    protected bool IsIdleBlow(long type, ActionConfig action) =>
        (KeyFrameType)type is KeyFrameType.CHECK_BOX or KeyFrameType.HIT_BOX or KeyFrameType.BULLET &&
        mSkillConfig?.actionName != action.name;

    /// <summary>Puts the box where its row says, or as far away as the target is.</summary>
    protected void ActiveCheckBox(CheckBoxStruct? box, int step, bool isCheckOneTime)
    {
        if (box is null)
            return;
        if (box.targetCheck)
        {
            if (mNeerTargetID < 0 && mSkillConfig is { } skill && FindTarget(skill) is { } found)
                mNeerTargetID = found.id;
            if (mNeerTargetID > 0)
            {
                Transform? target = GetTargetTransform();
                if (target == null)
                    return;
                Vector3 center = MathHelper.ToVector3(box.hitBoxCenter);
                float distance = Vector3.Distance(target.Position, position);
                box = new() { hitBoxCenter = [center.X, center.Y, distance], hitBoxSize = box.hitBoxSize };
            }
        }
        mAttack.ActiveBox(box, step > 0 && isCheckOneTime);
    }

    /// <summary>The way since the last frame, all along which its boxes find somebody.</summary>
    protected virtual Vector3 mPassed => default;

    /// <summary>Notes in the record of the skill whom its box finds.</summary>
    protected virtual void GenTargetList(AoiSkillData record, CheckBoxStruct box)
    {
        List<long> targets = record.targetList ??= [], unknown = record.reqList ??= [];
        targets.Clear();
        unknown.Clear();
        if (mSkillConfig is not { } skill || GetFightData() is not { } attacker ||
            GetCandidates(skill, attacker) is not { } candidates)
            return;
        BaseBoxData attackBox = mEntityData.coreData.attackBox;
        attackBox.SetBound(mAttack.bound, mPassed);
        Note(record, skill);
        for (int i = 0; i < candidates.Count && targets.Count < MAX_ATTACK_NUM; i++)
        {
            if (candidates[i].parent is not BaseCoreData { parent: EntityData { isForbid: false } target } core ||
                !attackBox.IsCollide(core.behitBox.GetBound()) || mAttack.IsWork(target.id) ||
                scene.IsPreventWorldBossSceneAttack(target as FightData))
                continue;
            targets.Add(target.id);
            if (target is not FightData { propertyData: var props } || !props.IsNeedReq() || !props.CanReq())
                continue;
            unknown.Add(target.id);
            props.SetReqTime();
        }
        if (skill.targetQuantity > 0 && targets.Count > skill.targetQuantity)
            KeepNearest(targets, skill.targetQuantity);
    }

    /// <summary>Notes in the record which skill it is, and from where he strikes.</summary>
    protected void Note(AoiSkillData record, ExpreSkillConfig skill)
    {
        record.skillID = skill.id;
        record.seed = DamageHelper.randomseed;
        record.pos = position;
        record.forward = forward;
    }

    private List<PosData>? GetCandidates(ExpreSkillConfig skill, FightData attacker) => skill.selectType switch
    {
        SelectType.NONE or SelectType.ENEMY => mEntityData.GetAttackList(0, false),
        SelectType.ALL => mEntityData.GetAllAround(0),
        SelectType.TEATM => (attacker as PlayerData)?.GetAroundTeam(),
        SelectType.SELF_TEAM => attacker is PlayerData player ? [.. player.GetAroundTeam(), player.GetPosData()] : null,
        SelectType.SELF => [attacker.GetPosData()],
        _ => null,
    };

    /// <summary>The chosen target is always among them.</summary>
    private void KeepNearest(List<long> targets, int count)
    {
        targets.Sort(CompareDis);
        targets.RemoveRange(count, targets.Count - count);
        if (mNeerTargetID != NOBODY && !targets.Contains(mNeerTargetID))
            targets[^1] = mNeerTargetID;
    }

    /// <summary>By their distance to the hero, whoever strikes.</summary>
    protected int CompareDis(long first, long second) =>
        scene.GetEntityData(first) is { } one && scene.GetEntityData(second) is { } other &&
            scene.GetHeroData()?.GetPosData() is { } hero
            ? one.GetPosData().GetDistance(hero).CompareTo(other.GetPosData().GetDistance(hero))
            : 0;

    /// <summary>Works out what everybody whom the box has found is to suffer.</summary>
    protected virtual void OnCheckBox(CheckBoxStruct box, int step)
    {
        if (mFightData is not { } fighter)
            return;
        fighter.checkBoxStep = step + 1;
        AoiSkillData record = fighter.aoiSkillData;
        if (fighter.skillHandler.skillData is not { } skill || mSkillConfig is null || record.skillID <= 0 ||
            GetFightData() is not { } attacker)
            return;
        fighter.coreData.attackBox.ClearDamage();
        if (skill.targetList is not { Count: > 0 } targets || box.hurtRate == 0)
            return;
        if (EntityUtil.GetGestSkill(record.skillID, record.skillLvl) is null)
        {
            LogHelper.Error($"FightEntity::OnCheckBox() {record.skillID} can't find skill ! lvl = {record.skillLvl}");
            StopAttack();
            return;
        }
        if (fighter.IsSingleMode())
        {
            List<FightData> found = [.. targets.Select(scene.GetEntityData).OfType<FightData>()];
            attacker.featureData.Trigger(FeaTriggerType.CHECK_BOX, attacker, found);
        }
        // By index: what somebody does in his defence may change the list.
        for (int i = 0; i < targets.Count; i++)
            if (scene.GetEntityData(targets[i]) is FightData target)
                Strike(attacker, target, fighter);
    }

    private void Strike(FightData attacker, FightData target, FightData fighter)
    {
        if (target.isInvincible)
        {
            target.damage.Trigger(DamageType.DEFENSE, id, -1, false);
            return;
        }
        if (!attacker.IsEnemy(target))
            return;
        target.buffData.SetHurtState();
        target.buffData.SetEnemy(attacker.id);
        int damage = DamageHelper.CalcDamage(attacker, target);
        if (damage >= 0)
        {
            HitBoxData attackBox = fighter.coreData.attackBox;
            attackBox.belongType = entityType;
            attackBox.AddDamage(target.id, damage, isCrit: false, isRout: false, isBlock: false, 0);
        }
        if (!fighter.IsSingleMode())
            return;
        attacker.RespondToKill(target, damage);
        OnAttackTarget(target);
    }

    /// <summary>A blow lands: everybody who was found gets his share of the damage.</summary>
    protected void ActiveAttackBox(HitBoxStruct hitBox)
    {
        if (mFightData is not { coreData.attackBox: var attackBox } || attackBox.damageList.Count == 0 ||
            GetFightData() is not { } attacker)
            return;
        // Whoever is hit may strike back at once, and so change the list.
        for (int i = 0; i < attackBox.damageList.Count; i++)
            if (scene.GetEntityData(attackBox.damageList[i]) is FightData target && attacker.IsEnemy(target))
                Land(hitBox, attacker, target, attackBox.GetDamage(target.id));
        OnAttack(hitBox);
    }

    private void Land(HitBoxStruct hitBox, FightData attacker, FightData target, HurtData? hurt)
    {
        BeHitBoxData body = target.coreData.behitBox;
        body.hurt = hurt?.GetDamage(hitBox.hurtRate) ?? -1;
        if (hurt is null || body.hurt < 0)
            return;
        // Who has dodged it stands, as where the server decides.
        if (hurt.isDodge)
        {
            target.damage.Trigger(DamageType.DODGE, attacker.id, 0, false);
            return;
        }
        SoundBlow(target, GetSound(hitBox));
        if (hitBox.flyParams is { } fly && mFightData!.IsSingleMode() && !target.isFirm &&
            EntityUtil.IsEffectBehit(entityType, target.coreData.etype))
        {
            target.flyHandler.duration = fly.duration;
            target.flyHandler.pos = target.coreData.position + target.coreData.forward * fly.dis;
            target.flyHandler.DirtyData();
        }
        body.Damage(attacker.id, body.hurt, hurt.isCrit, hurt.isRout, hurt.isBlock, hurt.pvpAttr, true, hitBox,
            attacker.coreData.etype, attacker.isInHide, attacker.isShowEffect);
    }

    protected virtual void SoundBlow(FightData target, int soundId) => PlayAudio(soundId);

    /// <returns>0 for none.</returns>
    private static int GetSound(HitBoxStruct? hitBox) => hitBox is null ? 0 :
        ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, hitBox.hitEffectId)?.soundId ?? 0;

    /// <summary>A blow has landed, for all whom it hit.</summary>
    protected virtual void OnAttack(HitBoxStruct hitBox) { }

    /// <summary>The client decided what this one suffers.</summary>
    protected virtual void OnAttackTarget(FightData target) { }

    /// <summary>What was still to come from the skill in use.</summary>
    private void ShootRest(FightData fighter)
    {
        BulletStruct[] bullets = mMotionConfig?.bullet ?? [];
        for (int i = 0; i < bullets.Length; i++)
            if (mSent.Add(i))
                Shoot(bullets[i], fighter);
    }

    /// <summary>
    /// Sends a bullet on its way. Those of the hero, and of whom the client simulates, are always there; others' are only
    /// something to look at.
    /// </summary>
    private void Shoot(BulletStruct bullet, FightData fighter)
    {
        bool isHero = entityType == EntityType.Hero;
        if (mSkillConfig is not { } skill ||
            !isHero && !fighter.IsSingleMode() && !(scene.CanShowEffect() && GlobalContext.performManager.CanShowPlayerEffect()))
            return;
        Transform? anchor = bullet switch
        {
            { findWeekBuddy: true } => GetWeekBuddyTransform(),
            { targetCheck: true } => GetTargetTransform(),
            _ => null,
        };
        Vector3 offset = default;
        if (anchor == null)
        {
            anchor = transform;
            offset = MathHelper.ToVector3(bullet.relativePos);
        }
        if (anchor == null)
            return;
        Quaternion rotation = anchor.Rotation;
        if (anchor == transform &&
            ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bullet.bulletId) is { isBornFaceToTarget: true })
            rotation *= Incline();

        var record = new AoiSkillData();
        fighter.aoiSkillData.Copy(record);
        var core = new BulletCoreData
        {
            etype = isHero ? EntityType.HeroBullet : EntityType.Bullet,
            configID = bullet.bulletId,
            belongID = id,
            skillID = skill.id,
            skillLvl = fighter.aoiSkillData.skillLvl,
            skillData = record,
            position = anchor.TransformPoint(offset),
            rotation = rotation * Angles.ToRotation(MathHelper.ToVector3(bullet.relativeRot)),
        };
        fighter.createHandler.AddCreateData(core);
        // Whoever is new counts as the client's at first.
        core.mode = mode;
    }

    /// <summary>From looking straight ahead up or down to the target, who may stand on a hill or below it.</summary>
    private Quaternion Incline()
    {
        Transform? target = GetTargetTransform();
        if (target == null)
            return Quaternion.Identity;
        Vector3 way = target.Position - position;
        return Quaternion.CreateFromAxisAngle(Vector3.UnitX, -MathF.Atan2(way.Y, (way with { Y = 0 }).Length()));
    }

    /// <summary>Asks for the chain's first skill again, as a player does, if there is still somebody to strike.</summary>
    private void UseNextSkill(FightData fighter)
    {
        mAutoNextSkill = false;
        if (GetSkillConfig(mAttack.curSkill) is not { nextInputSkill: > 0 } skill ||
            scene.GetEntityData(mNeerTargetID) is not FightData target ||
            target.propertyData.GetLongProp(PropDefine.hp) <= 0)
            return;
        FaceToPoint(target.coreData.position, false, TURN_SPEED);
        fighter.aoiSkillData.forward = forward;
        UseSkill(skill.headInputSkill, fighter.aoiSkillData.skillLvl, mNeerTargetID, true);
    }

    /// <summary>The nearest one in front, or else the nearest of all.</summary>
    /// <param name="searchAngle">Degrees, the whole of it.</param>
    /// <param name="isCheckHide">Leave out who hides.</param>
    protected virtual PosData? GetNeerTarget(float searchRadius, float searchAngle, bool isCheckHide)
    {
        PosData? nearest = null, nearestInFront = null;
        float distance = float.MaxValue, distanceInFront = float.MaxValue;
        foreach (PosData candidate in mEntityData.GetAttackList(0, isCheckHide))
        {
            Vector3 way = candidate.GetPos() - position;
            float away = (way with { Y = 0 }).Length();
            if (away > searchRadius)
                continue;
            if (away < distance)
                (nearest, distance) = (candidate, away);
            if (away < distanceInFront && Angles.Between(forward, way) < searchAngle / 2)
                (nearestInFront, distanceInFront) = (candidate, away);
        }
        return nearestInFront ?? nearest;
    }

    /// <summary>As far and wide as the skill aims. One that doesn't say how far finds nobody.</summary>
    protected PosData? FindTarget(ExpreSkillConfig skill) => skill.triggerDistance is [_, var radius, .. var rest]
        ? GetNeerTarget(radius, rest is [var angle, ..] ? angle : 0, true)
        : null;

    protected override Transform? GetTargetTransform()
    {
        long target = mNeerTargetID;
        if (target <= 0 || scene.GetEntityData(target) is not FightData chosen || chosen.IsHideState())
        {
            target = mSkillConfig is { } skill && mFightData is { } me && me.IsSingleMode()
                ? FindTarget(skill)?.id ?? 0
                : 0;
            if (target == 0 && (mFightData?.skillHandler.skillData ?? mFightData?.aoiSkillData)?.targetList is [var first, ..])
                target = first;
        }
        return target > 0 ? scene.GetObjectById<BaseEntity>(target)?.transform : null;
    }

    /// <summary>The member of his team who needs help most.</summary>
    protected virtual Transform? GetWeekBuddyTransform() => null;

    /// <summary>There is another collider: from now on blows find this one.</summary>
    private void OnUpdateBehitBox(long value)
    {
        if (mBehit is { enabled: true } && mEntityData is { } data)
            data.coreData.behitBox.SetBound(mBehit.bound);
    }
}
