using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>A skill as somebody's model performs it: what its motion strikes, and when.</summary>
internal sealed class Skill
{
    /// <summary>Half the width of a body.</summary>
    private const float BODY = 0.4f;

    private static readonly float mNear = Tables.Parameters.GetFloat("skillNear");
    private static readonly float mClose = Tables.Parameters.GetFloat("skillClose");

    private readonly ExpreSkillConfig mRow;
    private readonly ActionConfig mMotion;
    private readonly InitiativeSkillLevelConfig? mLevel;

    /// <param name="replaced">In whose place it comes; null for one of its user's own.</param>
    /// <exception cref="InvalidDataException">The tables don't go together.</exception>
    public Skill(int id, int model, Skill? replaced = null)
    {
        Id = id;
        Model = model;
        mRow = Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id) ??
            throw new InvalidDataException($"there is no skill {id}");
        mLevel = replaced is null ? FindLevel(id) : replaced.mLevel;
        mMotion = FindMotion(mRow, model) ?? throw new InvalidDataException($"model {model} has no motion for skill {id}");
        Speed = SkillFactory.CreateSkill(new(), mRow)?.Speed ?? 0;
        Shots = [.. Bullets.SelectMany(shot => FindShots(shot.bulletId))];
        Length = new[] { LastOf(mMotion.checkBox), LastOf(mMotion.hitBox), LastOf(mMotion.bullet) }.Max();
    }

    public int Id { get; }
    public int Model { get; }
    public float Reach => mRow.triggerDistance![1];
    /// <summary>Metres from which those whom the server leads strike.</summary>
    public float Near => Reach * mNear;
    /// <summary>And at which they stop, so that bodies keep apart.</summary>
    public float Close => Reach * mClose;
    /// <summary>Seconds until it can be used again.</summary>
    public float Rest => mRow.skillCD;
    /// <summary>As its type and buffs call it.</summary>
    public int Gesture => mLevel?.id ?? Id;
    public int MostTargets => mRow.targetQuantity > 0 ? mRow.targetQuantity : int.MaxValue;
    public int Type => Tables.Find<InitiativeSkillConfig>(ResourceDefine.InitiativeSkillCfg, Gesture)?.type ?? 0;
    /// <summary>Metres a second at which it leads its user; 0 where it leaves him his own speed.</summary>
    public float Speed { get; }
    /// <summary>Seconds to its last blow.</summary>
    public float Length { get; }
    public BulletStruct[] Bullets => mMotion.bullet ?? [];
    /// <summary>Ways on which its motion takes its user along.</summary>
    public OffsetStruct[] Leaps => mMotion.offset ?? [];
    /// <summary>Those bullets, and what comes in the place of each where it hits somebody or ends.</summary>
    public int[] Shots { get; }

    /// <summary>A model can perform a skill.</summary>
    public static bool HasMotion(int id, int model) =>
        FindMotion(Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id), model) is not null;

    /// <summary>What whoever can do some skills also does by himself.</summary>
    public static IEnumerable<int> FeaturesOf(IEnumerable<int> skills) => skills.SelectMany(id => FindLevel(id)?.addFeature ?? []);

    /// <summary>The moments at which its motion, or one of its bullets, looks for somebody to strike.</summary>
    /// <param name="bullet">0 for the motion.</param>
    public CheckBoxStruct[] BoxesOf(int bullet) =>
        (bullet == 0 ? mMotion.checkBox : FindBullet(bullet)?.checkBox) ?? [];

    /// <summary>Seconds from a box to each blow that follows it, and which part of the damage that one does.</summary>
    /// <param name="step">The number of the box, from 1.</param>
    public IEnumerable<(float Delay, float Part, HitBoxStruct Blow)> BlowsAfter(int step, int bullet)
    {
        CheckBoxStruct[] boxes = BoxesOf(bullet);
        float start = boxes[step - 1].time, end = step < boxes.Length ? boxes[step].time : float.PositiveInfinity;
        HitBoxStruct[] blows =
            [.. ((bullet == 0 ? mMotion.hitBox : FindBullet(bullet)?.hitBox) ?? []).Where(hit => hit.time >= start && hit.time <= end)];
        return blows.Select(hit => (hit.time - start, blows.Length == 1 ? 1 : hit.hurtRate, hit));
    }

    /// <summary>Whom it finds: most skills strike foes, some help friends.</summary>
    public bool IsFor(Fighter user, Fighter other) => other.IsTarget && mRow.selectType switch
    {
        SelectType.ALL => true,
        SelectType.SELF => other == user,
        // Only players have one.
        SelectType.TEATM => user.Data is PlayerData && user.Data.IsSameTeam(other.Data),
        SelectType.SELF_TEAM => user.Data is PlayerData player && player.IsTeamMember(other.Data),
        _ => user.IsFoe(other),
    };

    /// <summary>Whether somebody stands in a box before who strikes, or around whom he aims at.</summary>
    /// <param name="aim">Where that one is.</param>
    public static bool IsIn(CheckBoxStruct box, Being hitter, Vector3 aim, Vector3 place)
    {
        (float aside, float forward) = Measure(hitter.Position, hitter.Forward, place);
        float center = box.targetCheck ? hitter.DistanceTo(aim) : box.hitBoxCenter![2];
        return Math.Abs(aside - box.hitBoxCenter![0]) <= box.hitBoxSize![0] / 2 + BODY &&
            Math.Abs(forward - center) <= box.hitBoxSize[2] / 2 + BODY;
    }

    /// <summary>Whether somebody stands where a bullet flies along while it looks by one of its boxes.</summary>
    /// <param name="step">The number of the box, from 1. Together they look all along the skill's reach.</param>
    /// <param name="start">Where it was shot, and the direction.</param>
    public bool IsInWay(int bullet, int step, Vector3 start, Vector3 ahead, Vector3 place)
    {
        CheckBoxStruct[] boxes = BoxesOf(bullet);
        float stride = Reach / Math.Max(1, boxes.Length - 1);
        (float aside, float forward) = Measure(start, ahead, place);
        return Math.Abs(aside) <= boxes[step - 1].hitBoxSize![0] / 2 + BODY &&
            Math.Abs(forward - (step - 0.5f) * stride) <= stride / 2 + BODY;
    }

    /// <summary>Whether it strikes nobody twice, however many of its boxes find him.</summary>
    /// <param name="bullet">0 for the motion.</param>
    public bool MeetsOnce(int bullet) => bullet == 0 ? mMotion.isCheckOneTime : FindBullet(bullet)?.isCheckOneTime == true;

    /// <summary>Whether a bullet is gone once it has met somebody.</summary>
    public static bool EndsWithBlow(int bullet) => FindBullet(bullet)?.isRemoveOnHitTarget == true;

    /// <summary>Metres to the side and ahead.</summary>
    private static (float Aside, float Forward) Measure(Vector3 start, Vector3 ahead, Vector3 place)
    {
        Vector3 way = place - start;
        return (way.X * ahead.Z - way.Z * ahead.X, way.X * ahead.X + way.Z * ahead.Z);
    }

    private static List<int> FindShots(int first)
    {
        List<int> all = [first];
        for (int i = 0; i < all.Count; i++)
            if (FindBullet(all[i]) is { } row)
                all.AddRange(((int[])[row.hitTargetBulletId, row.durationEndBulletId]).Where(next => next > 0 && !all.Contains(next)));
        return all;
    }

    private static ActionConfig? FindMotion(ExpreSkillConfig? skill, int model) =>
        Tables.Find<ActionListConfig>(ResourceDefine.ActionCfg, model)?.GetActionCfg(skill?.actionName ?? "");

    private static InitiativeSkillLevelConfig? FindLevel(int id) =>
        Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id) is { } skill
            ? Tables.All<InitiativeSkillLevelConfig>(ResourceDefine.InitiativeSkillLvlCfg)
                .FirstOrDefault(row => row.exprId == skill.head && row.level == 1)
            : null;

    private static BulletConfig? FindBullet(int id) => Tables.Find<BulletConfig>(ResourceDefine.BulletCfg, id);

    private static float LastOf(KxFrame[]? frames) => frames is { Length: > 0 } ? frames.Max(frame => frame.time) : 0;
}
