using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>How skills are used, and what comes of it.</summary>
internal static class Blows
{
    /// <summary>The motion of whoever is lifted by a blow, and seconds until he has fallen down and got up from there.</summary>
    private const string LIFTING = "float";
    private const float LIFTED = 2.6f;

    /// <summary>Somebody whom the server leads strikes towards a target. Who steps aside in time isn't hit.</summary>
    public static void Use(Fighter hitter, Skill skill, Fighter target)
    {
        hitter.Face(target.Position);
        hitter.BeginSkill(skill);
        Show(hitter, skill, [target.Id]);
        CheckBoxStruct[] boxes = skill.BoxesOf(0);
        HashSet<Fighter> met = [];
        for (int i = 0; i < boxes.Length; i++)
        {
            (CheckBoxStruct box, int step) = (boxes[i], i + 1);
            if (box.hurtRate > 0)
                Later(box.time, () => Meet(hitter, skill, step, 0, met, place => Skill.IsIn(box, hitter, target.Position, place)));
        }
        foreach (OffsetStruct leap in skill.Leaps)
            Later(leap.time, () => hitter.Leap(leap));
        foreach (BulletStruct bullet in skill.Bullets)
            Later(bullet.time, () => Shoot(hitter, skill, bullet.bulletId));

        // Who dies or can't move any more strikes nobody.
        void Later(float seconds, Action happens) => hitter.World.Schedule.After(seconds, () =>
        {
            if (hitter.CanAct)
                happens();
        });
    }

    /// <summary>Others see how a skill begins.</summary>
    public static void Show(Fighter hitter, Skill skill, IEnumerable<long> targets) =>
        hitter.Place?.TellOthers(hitter, AOIType.EntitySkillNew, record =>
        {
            record.Insert("exprId", skill.Id);
            record.InsertVector("pos", hitter.Position);
            record.InsertVector("forward", hitter.Forward);
            SpObject list = ProtoHelper.GetObj();
            foreach (long target in targets)
                list.Append(target);
            record.Insert("tars", list);
        });

    /// <summary>
    /// A skill has found somebody to strike. Clients hear at once what he will lose, and show it when the blows land; that
    /// is also when he loses it.
    /// </summary>
    /// <param name="step">The number of the box that found them, from 1.</param>
    /// <param name="bullet">0 for a blow by hand.</param>
    /// <param name="found">Those whom it is for.</param>
    public static void Strike(Fighter hitter, Skill skill, int step, int bullet, IEnumerable<Fighter> found)
    {
        Fighter[] met = [.. found.OrderBy(other => hitter.DistanceTo(other.Position)).Take(skill.MostTargets)];
        if (met.Length == 0)
            return;
        // What a blow gives them by itself they get also where it doesn't hurt.
        hitter.Data.featureData.Trigger(FeaTriggerType.CHECK_BOX, hitter.Data, [.. met.Select(other => other.Data)]);
        // Whom nothing hurts has dodged it, for all to see.
        (Fighter Target, HurtData Hurt)[] hurts = [.. met.Where(hitter.IsFoe).Select(other => (other, Owe(hitter, other)))];
        foreach (var (target, hurt) in hurts)
            if (!target.Data.isInvincible)
                Respond(hitter, target, hurt.totalHurt);
        hitter.Place?.Tell(hitter, PushType.EntityDamage, record =>
        {
            record.Insert("eid", hitter.Id);
            record.Insert("exprId", skill.Id);
            record.Insert("step", step);
            record.Insert("bullet", bullet);
            record.Insert("modelId", skill.Model);
            SpObject list = ProtoHelper.GetObj();
            foreach (var (target, hurt) in hurts)
                list.Append(Describe(target, hurt));
            record.Insert("list", list);
        });
        Place? place = hitter.Place;
        foreach (var (delay, part, blow) in skill.BlowsAfter(step, bullet))
            foreach (var (target, hurt) in hurts)
                hitter.World.Schedule.After(delay, () =>
                {
                    int share = hurt.GetDamage(part);
                    // He has suffered all of it before, or has gone elsewhere.
                    if (share < 0 || target.Place != place)
                        return;
                    target.Suffer(hitter, share);
                    // Who has dodged it stands.
                    if (hurt.isDodge)
                        return;
                    if (blow.targetMotion == LIFTING)
                        target.LoseGround(LIFTED);
                    if (blow.flyParams is { } way)
                        target.Throw(way);
                });
    }

    /// <summary>What somebody is to suffer in all.</summary>
    private static HurtData Owe(Fighter hitter, Fighter target) => new(
        target.Data.isInvincible ? 0 : (int)(DamageHelper.CalcDamage(hitter.Data, target.Data) * hitter.Strength),
        isCrit: false, isRout: false, isBlock: false, pvpAttr: 0);

    /// <summary>Somebody suffers from what was done to him before.</summary>
    public static void Wound(Fighter hitter, Fighter target, int damage)
    {
        ShowChange(hitter, target, -damage);
        target.Suffer(hitter, damage);
    }

    /// <summary>Clients show at once how much life somebody has lost, or got.</summary>
    public static void ShowChange(Fighter hitter, Fighter target, int change) =>
        target.Place?.Tell(target, PushType.EntityDamage, record =>
        {
            record.Insert("eid", hitter.Id);
            SpObject wound = ProtoHelper.GetObj(), list = ProtoHelper.GetObj();
            wound.Insert("eid", target.Id);
            wound.Insert("revenge", change);
            list.Append(wound);
            record.Insert("list", list);
        });

    /// <summary>Both do by themselves what they do on such an occasion.</summary>
    private static void Respond(Fighter hitter, Fighter target, int damage)
    {
        (FightData attacker, FightData victim) = (hitter.Data, target.Data);
        victim.buffData.SetHurtState();
        victim.buffData.SetEnemy(hitter.Id);
        attacker.RespondToKill(victim, damage);
        if (hitter.Leader != hitter)
            hitter.Leader.Data.featureData.Trigger(FeaTriggerType.PET_HURT, victim, null);
    }

    /// <summary>An arrow or a gust flies straight ahead, and meets whoever stands in its way when it comes there.</summary>
    private static void Shoot(Fighter hitter, Skill skill, int bullet)
    {
        (Vector3 start, Vector3 ahead) = (hitter.Position, hitter.Forward);
        CheckBoxStruct[] boxes = skill.BoxesOf(bullet);
        HashSet<Fighter> met = [];
        for (int i = 0; i < boxes.Length; i++)
        {
            int step = i + 1;
            hitter.World.Schedule.After(boxes[i].time, () =>
            {
                if (met.Count == 0 || !Skill.EndsWithBlow(bullet))
                    Meet(hitter, skill, step, bullet, met, place => skill.IsInWay(bullet, step, start, ahead, place));
            });
        }
    }

    /// <summary>One of a skill's boxes looks for those whom it strikes.</summary>
    /// <param name="met">Whom the others have found.</param>
    private static void Meet(Fighter hitter, Skill skill, int step, int bullet, HashSet<Fighter> met, Func<Vector3, bool> isThere)
    {
        Fighter[] found = [.. (hitter.Place?.Beings ?? []).OfType<Fighter>().Where(other => skill.IsFor(hitter, other) &&
            isThere(other.Position) && !(skill.MeetsOnce(bullet) && met.Contains(other)))];
        met.UnionWith(found);
        Strike(hitter, skill, step, bullet, found);
    }

    private static SpObject Describe(Fighter target, HurtData hurt)
    {
        SpObject blow = ProtoHelper.GetObj();
        blow.Insert("eid", target.Id);
        blow.Insert("damage", hurt.totalHurt);
        blow.Insert("isDodge", hurt.isDodge);
        return blow;
    }
}
