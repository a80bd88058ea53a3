using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>Computes attacks with skills: which entities an attack hits, and what happens to them.</summary>
internal static class Attacks
{
    /// <summary>The motion of an entity that a hit lifts into the air.</summary>
    private const string LIFT_MOTION = "float";
    /// <summary>Seconds until a lifted entity has fallen and stood up again.</summary>
    private const float LIFT_TIME = 2.6f;

    /// <summary>
    /// Lets an entity that the server controls attack a target with a skill. The target isn't hit if it moves away in time.
    /// </summary>
    public static void UseSkill(Fighter attacker, Skill skill, Fighter target)
    {
        attacker.TurnTo(target.Position);
        attacker.TriggerSkillFeatures(skill);
        SendSkillStart(attacker, skill, [target.Id]);
        CheckBoxStruct[] boxes = skill.GetCheckBoxes(bullet: 0);
        HashSet<Fighter> hitTargets = [];
        for (int i = 0; i < boxes.Length; i++)
        {
            CheckBoxStruct box = boxes[i];
            int step = i + 1;
            if (box.hurtRate > 0)
            {
                RunLater(box.time, () => HitTargetsInBox(
                    attacker, skill, step, bullet: 0, hitTargets,
                    position => Skill.IsInBox(box, attacker, target.Position, position)));
            }
        }
        foreach (OffsetStruct movement in skill.Movements)
            RunLater(movement.time, () => attacker.MoveWithSkill(movement));
        foreach (BulletStruct bullet in skill.Bullets)
            RunLater(bullet.time, () => FireBullet(attacker, skill, bullet.bulletId));

        // If the attacker dies or can't act any more, the rest of the skill doesn't take place.
        void RunLater(float seconds, Action action) => attacker.World.Schedule.RunAfter(seconds, () =>
        {
            if (attacker.CanAct)
                action();
        });
    }

    /// <summary>Shows other players that an entity begins to use a skill.</summary>
    public static void SendSkillStart(Fighter attacker, Skill skill, IEnumerable<long> targets) =>
        attacker.Place?.SendToOtherViewers(attacker, AOIType.EntitySkillNew, record =>
        {
            record.Insert("exprId", skill.Id);
            record.InsertVector("pos", attacker.Position);
            record.InsertVector("forward", attacker.Forward);
            SpObject list = ProtoHelper.GetObj();
            foreach (long target in targets)
                list.Append(target);
            record.Insert("tars", list);
        });

    /// <summary>
    /// Hurts the entities that a skill has found in one of its check boxes, which are the areas where it looks for
    /// targets. Clients receive the damage at once, but show it only when the motion of the skill reaches its hits. The
    /// server takes the targets' health at the same moments.
    /// </summary>
    /// <param name="step">The number of the check box that has found the targets, from 1.</param>
    /// <param name="bullet">The bullet that has found the targets; 0 if it was the motion of the skill.</param>
    /// <param name="found">Entities that the skill is meant for.</param>
    public static void HitTargets(Fighter attacker, Skill skill, int step, int bullet, IEnumerable<Fighter> found)
    {
        Fighter[] hitTargets = [.. found.OrderBy(other => attacker.GetHorizontalDistance(other.Position)).Take(skill.MaxTargets)];
        if (hitTargets.Length == 0)
            return;

        // Pass on all targets, because features that react to a hit also affect targets that the skill doesn't hurt,
        // such as friends.
        attacker.Data.featureData.Trigger(FeaTriggerType.CHECK_BOX, attacker.Data, [.. hitTargets.Select(other => other.Data)]);
        // Targets that can't be hurt at the moment stay in the list. Clients show that they have dodged.
        (Fighter Target, HurtData Hurt)[] hurts =
            [.. hitTargets.Where(attacker.IsEnemy).Select(other => (other, CalcHurt(attacker, other)))];
        foreach (var (target, hurt) in hurts)
        {
            if (!target.Data.isInvincible)
                TriggerHitEffects(attacker, target, hurt.totalHurt);
        }

        attacker.Place?.SendToViewers(attacker, PushType.EntityDamage, record =>
        {
            record.Insert("eid", attacker.Id);
            record.Insert("exprId", skill.Id);
            record.Insert("step", step);
            record.Insert("bullet", bullet);
            record.Insert("modelId", skill.ModelId);
            SpObject list = ProtoHelper.GetObj();
            foreach (var (target, hurt) in hurts)
                list.Append(Describe(target, hurt));
            record.Insert("list", list);
        });

        Place? place = attacker.Place;
        foreach (var (delay, part, hit) in skill.GetHitsAfter(step, bullet))
        {
            foreach (var (target, hurt) in hurts)
                attacker.World.Schedule.RunAfter(delay, () => LandHit(attacker, target, place, hit, hurt, part));
        }
    }

    /// <summary>Takes a target's health when a hit lands, and lifts or throws the target if the hit does that.</summary>
    /// <param name="place">The place where the attack began.</param>
    /// <param name="hurt">The damage of all hits together.</param>
    /// <param name="part">The part of that damage that belongs to this hit.</param>
    private static void LandHit(Fighter attacker, Fighter target, Place? place, HitBoxStruct hit, HurtData hurt, float part)
    {
        int damage = hurt.GetDamage(part);
        // The result is negative if earlier hits have already done all of the damage.
        bool isNothingLeft = damage < 0;
        bool hasLeftPlace = target.Place != place;
        if (isNothingLeft || hasLeftPlace)
            return;
        target.TakeDamage(attacker, damage);
        // A target that has dodged is neither lifted nor thrown.
        if (hurt.isDodge)
            return;
        if (hit.targetMotion == LIFT_MOTION)
            target.KnockDownUnlessPlayer(LIFT_TIME);
        if (hit.flyParams is { } flight)
            target.FlyFromHit(flight);
    }

    /// <summary>Returns the damage that an attack does to a target in total.</summary>
    private static HurtData CalcHurt(Fighter attacker, Fighter target)
    {
        int damage = target.Data.isInvincible
            ? 0
            : (int)(DamageHelper.CalcDamage(attacker.Data, target.Data) * attacker.DamageFactor);
        return new HurtData(damage, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0);
    }

    /// <summary>Hurts an entity because of an effect that an earlier attack has left on it, such as a buff.</summary>
    public static void HurtByEffect(Fighter attacker, Fighter target, int damage)
    {
        SendHealthChange(attacker, target, -damage);
        target.TakeDamage(attacker, damage);
    }

    /// <summary>Makes clients show at once how much health an entity has lost or gained.</summary>
    public static void SendHealthChange(Fighter attacker, Fighter target, int change) =>
        target.Place?.SendToViewers(target, PushType.EntityDamage, record =>
        {
            record.Insert("eid", attacker.Id);
            SpObject entry = ProtoHelper.GetObj(), list = ProtoHelper.GetObj();
            entry.Insert("eid", target.Id);
            // Clients show the field "damage" only at the hits of a skill's motion, but the field "revenge" at once.
            entry.Insert("revenge", change);
            list.Append(entry);
            record.Insert("list", list);
        });

    /// <summary>Triggers the features and buffs of the attacker and the target that react to a hit.</summary>
    private static void TriggerHitEffects(Fighter attacker, Fighter target, int damage)
    {
        target.Data.buffData.SetHurtState();
        target.Data.buffData.SetEnemy(attacker.Id);
        attacker.Data.TriggerKillFeatures(target.Data, damage);
        if (attacker.Owner != attacker)
            attacker.Owner.Data.featureData.Trigger(FeaTriggerType.PET_HURT, target.Data, targets: null);
    }

    /// <summary>
    /// Fires a bullet. It flies straight ahead, and hits entities that are in its path at the moment when it gets there.
    /// </summary>
    private static void FireBullet(Fighter attacker, Skill skill, int bullet)
    {
        Vector3 start = attacker.Position;
        Vector3 direction = attacker.Forward;
        CheckBoxStruct[] boxes = skill.GetCheckBoxes(bullet);
        HashSet<Fighter> hitTargets = [];
        for (int i = 0; i < boxes.Length; i++)
        {
            int step = i + 1;
            attacker.World.Schedule.RunAfter(boxes[i].time, () =>
            {
                bool isGone = hitTargets.Count > 0 && Skill.EndsWithHit(bullet);
                if (isGone)
                    return;
                HitTargetsInBox(attacker, skill, step, bullet, hitTargets,
                    position => skill.IsInBulletPath(bullet, step, start, direction, position));
            });
        }
    }

    /// <summary>Looks for targets in one check box of a skill, and hits them.</summary>
    /// <param name="hitTargets">The targets that earlier boxes have found. New ones are added.</param>
    /// <param name="isInBox">Returns whether a position is in the box.</param>
    private static void HitTargetsInBox(
        Fighter attacker, Skill skill, int step, int bullet, HashSet<Fighter> hitTargets, Func<Vector3, bool> isInBox)
    {
        IEnumerable<WorldEntity> entities = attacker.Place?.Entities ?? [];
        Fighter[] found = [.. entities.OfType<Fighter>()
            .Where(other => skill.CanTarget(attacker, other) && isInBox(other.Position) && !WasHitBefore(other))];
        hitTargets.UnionWith(found);
        HitTargets(attacker, skill, step, bullet, found);

        bool WasHitBefore(Fighter other) => skill.HitsTargetsOnce(bullet) && hitTargets.Contains(other);
    }

    private static SpObject Describe(Fighter target, HurtData hurt)
    {
        SpObject hit = ProtoHelper.GetObj();
        hit.Insert("eid", target.Id);
        hit.Insert("damage", hurt.totalHurt);
        hit.Insert("isDodge", hurt.isDodge);
        return hit;
    }
}
