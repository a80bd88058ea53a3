using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// How skills find their targets and hit them. The motion of a skill has two kinds of key frames for this. At a "check
/// box", the fighters inside a box become the targets, and the total damage for each target is computed. At a "hit
/// box", a hit lands, and each target takes a part of its total damage.
/// </content>
public abstract partial class FightEntity
{
    /// <summary>The maximum number of targets that are found at one check box.</summary>
    public const int MAX_ATTACK_NUM = 29;

    /// <summary>Stands for the damage of a hit that has none.</summary>
    protected const int NO_DAMAGE = -1;

    /// <summary>
    /// The bullets that the current skill has already created. The numbers are indexes in the motion's list of bullets.
    /// </summary>
    private readonly HashSet<int> mCreatedBullets = [];

    protected override void OnMotionKey(long type, int index)
    {
        if (mMotionConfig is not { } action || mFightData is not { } fighter || IsKeyFrameOfOtherSkill(type, action))
            return;
        switch ((KeyFrameType)type)
        {
            // At a check box, the skill finds its targets. If the server controls the fighter, the server sends them.
            case KeyFrameType.CHECK_BOX:
                if (fighter.IsSingleMode() && GetKeyFrameEntry(action.checkBox, index) is { } box)
                {
                    ActiveCheckBox(box, index, action.isCheckOneTime);
                    GenTargetList(fighter.aoiSkillData, box);
                    fighter.skillHandler.skillData = fighter.aoiSkillData;
                    OnCheckBox(box, index);
                }
                break;
            // At a hit box, the targets take their damage. If the server computes the damage, it also sends the hits.
            case KeyFrameType.HIT_BOX:
                if (!fighter.isComputedByServer && GetKeyFrameEntry(action.hitBox, index) is { } hitBox)
                    ActiveAttackBox(hitBox);
                break;
            case KeyFrameType.BULLET:
                mCreatedBullets.Add(index);
                if (GetKeyFrameEntry(action.bullet, index) is { } bullet)
                    CreateBullet(bullet, fighter);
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
    /// Returns whether this key frame must be ignored because its motion doesn't belong to the current skill. Without
    /// this check, motions such as "hit" would repeat the last skill's attack.
    /// </summary>
    protected bool IsKeyFrameOfOtherSkill(long type, ActionConfig action)
    {
        bool isAttack = (KeyFrameType)type is KeyFrameType.CHECK_BOX or KeyFrameType.HIT_BOX or KeyFrameType.BULLET;
        return isAttack && mSkillConfig?.actionName != action.name;
    }

    /// <summary>
    /// Activates the box in which targets are found. The box is at the position in its row. If the row has targetCheck
    /// set and there is a target, the box is as far ahead as the target.
    /// </summary>
    /// <param name="step">The index of the check box in the skill's motion.</param>
    /// <param name="isCheckOneTime">True if the skill can hit each target only once.</param>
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
                box = CreateBoxAtDistance(box, Vector3.Distance(target.Position, position));
            }
        }
        // Hits by the previous skill don't count, so the first check box can hit every target.
        bool isFirstBox = step <= 0;
        mAttack.ActiveBox(box, isCheckOneTime: isCheckOneTime && !isFirstBox);
    }

    /// <summary>Returns a copy of a box that is this many metres ahead of the fighter.</summary>
    private static CheckBoxStruct CreateBoxAtDistance(CheckBoxStruct box, float distance)
    {
        Vector3 center = MathHelper.ToVector3(box.hitBoxCenter);
        return new() { hitBoxCenter = [center.X, center.Y, distance], hitBoxSize = box.hitBoxSize };
    }

    /// <summary>
    /// The movement since the last frame. Targets are found along this whole movement. It is zero except for bullets.
    /// </summary>
    protected virtual Vector3 mFrameMovement => default;

    /// <summary>Writes the fighters inside the box to the skill's record, as its targets.</summary>
    protected virtual void GenTargetList(AoiSkillData record, CheckBoxStruct box)
    {
        List<long> targets = record.targetList ??= [];
        // Targets whose properties the client has to request from the server.
        List<long> outdatedTargets = record.reqList ??= [];
        targets.Clear();
        outdatedTargets.Clear();
        if (mSkillConfig is not { } skill || GetFightData() is not { } attacker)
            return;
        List<PosData>? candidates = GetPossibleTargets(skill, attacker);
        if (candidates is null)
            return;

        mEntityData.coreData.attackBox.SetBound(mAttack.bound, mFrameMovement);
        RecordSkill(record, skill);
        for (int i = 0; i < candidates.Count && targets.Count < MAX_ATTACK_NUM; i++)
        {
            EntityData? target = GetEntityIfInBox(candidates[i]);
            if (target is null)
                continue;
            // This also marks the target as hit.
            bool wasAlreadyHit = mAttack.IsWork(target.id);
            if (wasAlreadyHit || scene.IsPreventWorldBossSceneAttack(target as FightData))
                continue;
            targets.Add(target.id);
            AddIfPropertiesOutdated(outdatedTargets, target);
        }
        if (skill.targetQuantity > 0 && targets.Count > skill.targetQuantity)
            KeepNearestAndChosen(targets, skill.targetQuantity);
    }

    /// <summary>Returns the entity to which a position belongs, or null if it is outside the box or can't be hit now.</summary>
    private EntityData? GetEntityIfInBox(PosData candidate)
    {
        // The position is a part of the core data, which is a part of the entity's data.
        if (candidate.parent is not BaseCoreData core || core.parent is not EntityData { isForbid: false } target)
            return null;
        bool isInBox = mEntityData.coreData.attackBox.IsCollide(core.behitBox.GetBound());
        return isInBox ? target : null;
    }

    /// <summary>Adds a target to the list if its properties on this client are outdated. The server then sends new ones.</summary>
    private static void AddIfPropertiesOutdated(List<long> outdatedTargets, EntityData target)
    {
        if (target is not FightData { propertyData: var props } || !props.IsNeedReq() || !props.CanReq())
            return;
        outdatedTargets.Add(target.id);
        props.SetReqTime();
    }

    /// <summary>Writes to the record which skill is used, and from which position.</summary>
    protected void RecordSkill(AoiSkillData record, ExpreSkillConfig skill)
    {
        record.skillID = skill.id;
        record.seed = DamageHelper.randomseed;
        record.pos = position;
        record.forward = forward;
    }

    private List<PosData>? GetPossibleTargets(ExpreSkillConfig skill, FightData attacker) => skill.selectType switch
    {
        // A radius of 0 stands for the default radius.
        SelectType.NONE or SelectType.ENEMY => mEntityData.GetAttackList(radius: 0, checkHide: false),
        SelectType.ALL => mEntityData.GetAllAround(radius: 0),
        SelectType.TEATM => (attacker as PlayerData)?.GetAroundTeam(),
        SelectType.SELF_TEAM => attacker is PlayerData player ? [.. player.GetAroundTeam(), player.GetPosData()] : null,
        SelectType.SELF => [attacker.GetPosData()],
        _ => null,
    };

    /// <summary>
    /// Keeps only the nearest targets. If the skill's chosen target isn't among them, it replaces the last one, even if it
    /// wasn't inside the box.
    /// </summary>
    private void KeepNearestAndChosen(List<long> targets, int count)
    {
        targets.Sort(CompareDis);
        targets.RemoveRange(count, targets.Count - count);
        if (mNeerTargetID != NO_TARGET && !targets.Contains(mNeerTargetID))
            targets[^1] = mNeerTargetID;
    }

    /// <summary>
    /// Compares two targets by their distance to the player's own hero, even if another fighter attacks.
    /// </summary>
    protected int CompareDis(long firstId, long secondId)
    {
        PosData? first = scene.GetEntityData(firstId)?.GetPosData();
        PosData? second = scene.GetEntityData(secondId)?.GetPosData();
        PosData? hero = scene.GetHeroData()?.GetPosData();
        if (first is null || second is null || hero is null)
            return 0;
        return first.GetDistance(hero).CompareTo(second.GetDistance(hero));
    }

    /// <summary>Computes the damage for each target that was found at a check box. The hits follow later, at the hit boxes.</summary>
    /// <param name="step">The index of the check box in the skill's motion.</param>
    protected virtual void OnCheckBox(CheckBoxStruct box, int step)
    {
        if (mFightData is not { } ownData)
            return;
        ownData.checkBoxStep = step + 1;
        AoiSkillData record = ownData.aoiSkillData;
        bool isUsingSkill = mSkillConfig is not null && record.skillID > 0;
        if (!isUsingSkill || ownData.skillHandler.skillData is not { } order)
            return;
        // If this entity is a bullet, the attacker is its owner. Otherwise it is the entity itself.
        if (GetFightData() is not { } attacker)
            return;

        ownData.coreData.attackBox.ClearDamage();
        // A check box with the rate 0 finds targets but does no damage.
        if (order.targetList is not { Count: > 0 } targets || box.hurtRate == 0)
            return;
        // This is the skill's table row for this level.
        if (EntityUtil.GetGestSkill(record.skillID, record.skillLvl) is null)
        {
            LogHelper.Error($"FightEntity::OnCheckBox() {record.skillID} can't find skill ! lvl = {record.skillLvl}");
            StopAttack();
            return;
        }
        if (ownData.IsSingleMode())
            TriggerFeaturesForFoundTargets(attacker, targets);
        // The loop uses an index because the features (passive abilities) of a target may change the list.
        for (int i = 0; i < targets.Count; i++)
            if (scene.GetEntityData(targets[i]) is FightData target)
                ComputeDamage(attacker, target, ownData);
    }

    /// <summary>Triggers the attacker's features (passive abilities) for the moment when a skill has found its targets.</summary>
    private void TriggerFeaturesForFoundTargets(FightData attacker, List<long> targets)
    {
        List<FightData> found = [.. targets.Select(scene.GetEntityData).OfType<FightData>()];
        attacker.featureData.Trigger(FeaTriggerType.CHECK_BOX, attacker, found);
    }

    /// <summary>Computes the total damage of the skill for one target, and stores it until the hits land.</summary>
    /// <param name="attacker">The fighter who uses the skill.</param>
    /// <param name="ownData">The data of this entity: the attacker itself, or its bullet.</param>
    private void ComputeDamage(FightData attacker, FightData target, FightData ownData)
    {
        if (target.isInvincible)
        {
            target.damage.Trigger(DamageType.DEFENSE, id, NO_DAMAGE, isShake: false);
            return;
        }
        if (!attacker.IsEnemy(target))
            return;
        target.buffData.SetHurtState();
        target.buffData.SetEnemy(attacker.id);
        int damage = DamageHelper.CalcDamage(attacker, target);
        if (damage >= 0)
        {
            // Each bullet stores the damage of its own hits, although its owner is the attacker.
            HitBoxData attackBox = ownData.coreData.attackBox;
            attackBox.belongType = entityType;
            attackBox.AddDamage(target.id, damage, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0);
        }
        if (!ownData.IsSingleMode())
            return;
        attacker.TriggerKillFeatures(target, damage);
        OnAttackTarget(target);
    }

    /// <summary>Lands a hit: each target takes its part of the damage that was computed for it.</summary>
    protected void ActiveAttackBox(HitBoxStruct hitBox)
    {
        if (mFightData is not { coreData.attackBox: var attackBox } || attackBox.damageList.Count == 0 ||
            GetFightData() is not { } attacker)
            return;
        // The loop uses an index because the reaction of a target may change the list.
        for (int i = 0; i < attackBox.damageList.Count; i++)
            if (scene.GetEntityData(attackBox.damageList[i]) is FightData target && attacker.IsEnemy(target))
                ApplyHit(hitBox, attacker, target, attackBox.GetDamage(target.id));
        OnAttack(hitBox);
    }

    /// <summary>Gives the target the part of its damage that belongs to this hit. Each target reacts by itself.</summary>
    /// <param name="hurt">The total damage for the target, or null if there is none.</param>
    private void ApplyHit(HitBoxStruct hitBox, FightData attacker, FightData target, HurtData? hurt)
    {
        BeHitBoxData behitBox = target.coreData.behitBox;
        if (hurt is null)
        {
            behitBox.hurt = NO_DAMAGE;
            return;
        }
        // The result is negative if the previous hits have already used up the total damage.
        behitBox.hurt = hurt.GetDamage(hitBox.hurtRate);
        if (behitBox.hurt < 0)
            return;

        // A target that dodges shows no reaction, just as when the server computes the hits.
        if (hurt.isDodge)
        {
            target.damage.Trigger(DamageType.DODGE, attacker.id, value: 0, isShake: false);
            return;
        }
        PlayHitSound(target, GetHitSound(hitBox));
        bool canThrowTarget = mFightData!.IsSingleMode() && !target.isImmovable &&
            EntityUtil.IsEffectBehit(entityType, target.coreData.etype);
        if (canThrowTarget && hitBox.flyParams is { } fly)
        {
            target.flyHandler.duration = fly.duration;
            target.flyHandler.pos = target.coreData.position + target.coreData.forward * fly.dis;
            target.flyHandler.DirtyData();
        }
        behitBox.Damage(attacker.id, behitBox.hurt, hurt.isCrit, hurt.isRout, hurt.isBlock, hurt.pvpAttr, isShake: true, hitBox,
            attacker.coreData.etype, attacker.isInHide, attacker.isShowEffect);
    }

    /// <param name="soundId">0 for no sound.</param>
    protected virtual void PlayHitSound(FightData target, int soundId) => PlayAudio(soundId);

    /// <returns>The ID of the hit's sound, or 0.</returns>
    private static int GetHitSound(HitBoxStruct? hitBox)
    {
        if (hitBox is null)
            return 0;
        return ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, hitBox.hitEffectId)?.soundId ?? 0;
    }

    /// <summary>Called once for each hit, after all targets have taken their damage.</summary>
    protected virtual void OnAttack(HitBoxStruct hitBox) { }

    /// <summary>Called for each target when the client has computed the damage.</summary>
    protected virtual void OnAttackTarget(FightData target) { }

    /// <summary>Creates the bullets that the current skill hasn't created yet.</summary>
    private void CreateRemainingBullets(FightData fighter)
    {
        BulletStruct[] bullets = mMotionConfig?.bullet ?? [];
        for (int i = 0; i < bullets.Length; i++)
        {
            bool isMissing = mCreatedBullets.Add(i);
            if (isMissing)
                CreateBullet(bullets[i], fighter);
        }
    }

    /// <summary>
    /// Creates a bullet of the current skill. The hero's bullets are always created. If the server controls another
    /// fighter, its bullets are only shown, and aren't created if the player has turned off such effects or if there
    /// are too many.
    /// </summary>
    private void CreateBullet(BulletStruct bullet, FightData fighter)
    {
        if (mSkillConfig is not { } skill)
            return;
        bool isHero = entityType == EntityType.Hero;
        // The server computes the hits of these bullets, so the client may leave them out.
        bool isOnlyShown = !isHero && !fighter.IsSingleMode();
        if (isOnlyShown && !(scene.CanShowEffect() && GlobalContext.performManager.CanShowPlayerEffect()))
            return;

        Transform? anchor = GetBulletAnchor(bullet, out Vector3 offset);
        if (anchor == null)
            return;
        Quaternion rotation = anchor.Rotation;
        if (anchor == transform && IsBornFacingTarget(bullet.bulletId))
            rotation *= GetPitchToTarget();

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
        // The mode must be set after AddCreateData, which marks every new entity as simulated by the client.
        core.mode = mode;
    }

    /// <summary>Returns the object at which a bullet starts: for some bullets a target, for all others this fighter.</summary>
    /// <param name="offset">Where the bullet starts, in the object's space.</param>
    private Transform? GetBulletAnchor(BulletStruct bullet, out Vector3 offset)
    {
        Transform? target = bullet switch
        {
            // The "week buddy" is the team member with the least health.
            { findWeekBuddy: true } => GetWeekBuddyTransform(),
            { targetCheck: true } => GetTargetTransform(),
            _ => null,
        };
        bool startsAtTarget = target != null;
        offset = startsAtTarget ? default : MathHelper.ToVector3(bullet.relativePos);
        return startsAtTarget ? target : transform;
    }

    private static bool IsBornFacingTarget(int bulletId) =>
        ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bulletId) is { isBornFaceToTarget: true };

    /// <summary>Returns the rotation up or down to a target that is higher or lower than the fighter.</summary>
    private Quaternion GetPitchToTarget()
    {
        Transform? target = GetTargetTransform();
        if (target == null)
            return Quaternion.Identity;
        Vector3 offset = target.Position - position;
        float distance = (offset with { Y = 0 }).Length();
        return Quaternion.CreateFromAxisAngle(Vector3.UnitX, -MathF.Atan2(offset.Y, distance));
    }

    /// <summary>Continues the chain of skills if the target is still alive.</summary>
    private void UseNextSkill(FightData fighter)
    {
        mAutoNextSkill = false;
        if (GetSkillConfig(mAttack.curSkill) is not { nextInputSkill: > 0 } skill ||
            scene.GetEntityData(mNeerTargetID) is not FightData target ||
            target.propertyData.GetLongProp(PropDefine.hp) <= 0)
            return;
        FaceToPoint(target.coreData.position);
        fighter.aoiSkillData.forward = forward;
        // Players continue a chain by requesting its first skill again. The same request continues it here.
        UseSkill(skill.headInputSkill, fighter.aoiSkillData.skillLvl, mNeerTargetID, isAutoNext: true);
    }

    /// <summary>
    /// Returns the nearest target in front of the fighter, or the nearest of all if there is none in front.
    /// </summary>
    /// <param name="searchAngle">The whole angle in front of the fighter, in degrees.</param>
    /// <param name="isCheckHide">True to leave out hidden fighters.</param>
    protected virtual PosData? GetNeerTarget(float searchRadius, float searchAngle, bool isCheckHide)
    {
        PosData? nearest = null, nearestInFront = null;
        float distance = float.MaxValue, distanceInFront = float.MaxValue;
        // A radius of 0 stands for the default radius.
        foreach (PosData candidate in mEntityData.GetAttackList(radius: 0, isCheckHide))
        {
            Vector3 offset = candidate.GetPos() - position;
            float candidateDistance = (offset with { Y = 0 }).Length();
            if (candidateDistance > searchRadius)
                continue;
            if (candidateDistance < distance)
                (nearest, distance) = (candidate, candidateDistance);
            if (candidateDistance < distanceInFront && Angles.GetAngle(forward, offset) < searchAngle / 2)
                (nearestInFront, distanceInFront) = (candidate, candidateDistance);
        }
        return nearestInFront ?? nearest;
    }

    /// <summary>
    /// Finds a target within the distance and angle of the skill. A skill without a distance finds none.
    /// </summary>
    protected PosData? FindTarget(ExpreSkillConfig skill)
    {
        // The second number is the distance. The third one is the angle, which may be missing.
        if (skill.triggerDistance is not { Length: >= 2 } numbers)
            return null;
        float angle = numbers.Length > 2 ? numbers[2] : 0;
        return GetNeerTarget(searchRadius: numbers[1], searchAngle: angle, isCheckHide: true);
    }

    protected override Transform? GetTargetTransform()
    {
        long target = IsTargetVisible ? mNeerTargetID : FindReplacementTarget();
        return target > 0 ? scene.GetObjectById<BaseEntity>(target)?.transform : null;
    }

    /// <summary>True if a target was chosen that exists and isn't hidden.</summary>
    protected bool IsTargetVisible =>
        mNeerTargetID > 0 && scene.GetEntityData(mNeerTargetID) is FightData target && !target.IsHideState();

    /// <summary>
    /// Returns a target for the current skill if the chosen one can't be used. If the server controls the fighter, this
    /// is the first target that the server has sent.
    /// </summary>
    /// <returns>The ID of the target, or 0.</returns>
    private long FindReplacementTarget()
    {
        if (mFightData is not { } fighter)
            return 0;
        if (mSkillConfig is { } skill && fighter.IsSingleMode() && FindTarget(skill) is { } found)
            return found.id;
        AoiSkillData record = fighter.skillHandler.skillData ?? fighter.aoiSkillData;
        return record.targetList is [var first, ..] ? first : 0;
    }

    /// <summary>
    /// Returns the transform of the team member who has the least health left, in relation to its maximum. Null for
    /// fighters without a team.
    /// </summary>
    protected virtual Transform? GetWeekBuddyTransform() => null;

    /// <summary>
    /// Called when the collider for hits has changed. Stores its new bounds in the data, where attackers read them.
    /// </summary>
    private void OnUpdateBehitBox(long value)
    {
        if (mBehit is { enabled: true } && mEntityData is { } data)
            data.coreData.behitBox.SetBound(mBehit.bound);
    }
}
