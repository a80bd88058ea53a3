using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>A skill as a certain model performs it: what its motion hits, and when.</summary>
internal sealed class Skill
{
    /// <summary>Half the width of an entity's body, in metres.</summary>
    private const float BODY_RADIUS = 0.4f;

    private static readonly float mAttackDistanceFactor = Tables.Parameters.GetFloat("skillNear");
    private static readonly float mStopDistanceFactor = Tables.Parameters.GetFloat("skillClose");

    private readonly ExpreSkillConfig mRow;
    private readonly ActionConfig mMotion;
    private readonly InitiativeSkillLevelConfig? mLevel;

    /// <param name="replaced">The skill that this one replaces because of a buff; null if it replaces none.</param>
    /// <exception cref="InvalidDataException">The tables lack the skill, or the model has no motion for it.</exception>
    public Skill(int id, int model, Skill? replaced = null)
    {
        Id = id;
        ModelId = model;
        mRow = Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id) ??
            throw new InvalidDataException($"the table \"{ResourceDefine.ExpreCfg}\" has no skill {id}");
        mLevel = replaced is null ? FindLevel(id) : replaced.mLevel;
        mMotion = FindMotion(mRow, model) ?? throw new InvalidDataException($"model {model} has no motion for skill {id}");
        Speed = SkillFactory.CreateSkill(new(), mRow)?.Speed ?? 0;
        BulletIds = [.. Bullets.SelectMany(bullet => FindBulletIds(bullet.bulletId))];
        Duration = new[] { GetLastTime(mMotion.checkBox), GetLastTime(mMotion.hitBox), GetLastTime(mMotion.bullet) }.Max();
    }

    public int Id { get; }
    public int ModelId { get; }
    /// <summary>The greatest distance in metres at which the skill finds a target.</summary>
    public float Reach => mRow.triggerDistance![1];
    /// <summary>
    /// The distance from a target in metres at which entities that the server controls begin to use the skill.
    /// </summary>
    public float AttackDistance => Reach * mAttackDistanceFactor;
    /// <summary>
    /// The distance from a target in metres at which entities that the server controls stop, so that the bodies don't
    /// overlap.
    /// </summary>
    public float StopDistance => Reach * mStopDistanceFactor;
    /// <summary>The cooldown in seconds.</summary>
    public float Cooldown => mRow.skillCD;
    /// <summary>The ID that buffs and the table of skill types use for this skill.</summary>
    public int InitiativeSkillId => mLevel?.id ?? Id;
    public int MaxTargets => mRow.targetQuantity > 0 ? mRow.targetQuantity : int.MaxValue;
    public int Type => Tables.Find<InitiativeSkillConfig>(ResourceDefine.InitiativeSkillCfg, InitiativeSkillId)?.type ?? 0;
    /// <summary>
    /// The speed at which the skill moves its user, in metres per second; 0 if the user keeps its own speed.
    /// </summary>
    public float Speed { get; }
    /// <summary>Seconds from the start of the skill until the last check box, hit or bullet of its motion.</summary>
    public float Duration { get; }
    public BulletStruct[] Bullets => mMotion.bullet ?? [];
    /// <summary>Movements of the user that are part of the motion.</summary>
    public OffsetStruct[] Movements => mMotion.offset ?? [];
    /// <summary>
    /// The IDs of the skill's bullets, and of further bullets that follow when one of them hits something or ends.
    /// </summary>
    public int[] BulletIds { get; }

    /// <summary>Returns whether a model has a motion for a skill.</summary>
    public static bool HasMotion(int id, int model) =>
        FindMotion(Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id), model) is not null;

    /// <summary>
    /// Returns the features that an entity has because of its skills. A feature is an effect that starts by itself.
    /// </summary>
    public static IEnumerable<int> GetFeatures(IEnumerable<int> skills) => skills.SelectMany(id => FindLevel(id)?.addFeature ?? []);

    /// <summary>
    /// Returns the check boxes of the motion or of a bullet. Each box looks for targets at a certain moment.
    /// </summary>
    /// <param name="bullet">0 for the motion.</param>
    public CheckBoxStruct[] GetCheckBoxes(int bullet) =>
        (bullet == 0 ? mMotion.checkBox : FindBullet(bullet)?.checkBox) ?? [];

    /// <summary>
    /// Returns the hits that follow a check box, each with the seconds since the box and its part of the damage.
    /// </summary>
    /// <param name="step">The number of the box, from 1.</param>
    public IEnumerable<(float Delay, float Part, HitBoxStruct Hit)> GetHitsAfter(int step, int bullet)
    {
        CheckBoxStruct[] boxes = GetCheckBoxes(bullet);
        float start = boxes[step - 1].time;
        float end = step < boxes.Length ? boxes[step].time : float.PositiveInfinity;
        HitBoxStruct[] allHits = (bullet == 0 ? mMotion.hitBox : FindBullet(bullet)?.hitBox) ?? [];
        // The hits until the next box hurt the targets that this box has found.
        HitBoxStruct[] hits = [.. allHits.Where(hit => hit.time >= start && hit.time <= end)];
        // A single hit does all of the damage.
        return hits.Select(hit => (hit.time - start, hits.Length == 1 ? 1 : hit.hurtRate, hit));
    }

    /// <summary>Returns whether an entity is a possible target. Most skills are for enemies, some for friends.</summary>
    public bool CanTarget(Fighter user, Fighter other) => other.CanBeHit && mRow.selectType switch
    {
        SelectType.ALL => true,
        SelectType.SELF => other == user,
        // Only players have a team. IsTeamMember is also true for the player itself.
        SelectType.TEATM => user.Data is PlayerData && user.Data.IsSameTeam(other.Data),
        SelectType.SELF_TEAM => user.Data is PlayerData player && player.IsTeamMember(other.Data),
        _ => user.IsEnemy(other),
    };

    /// <summary>
    /// Returns whether a position is in a check box. The box is in front of the attacker or around the target.
    /// </summary>
    /// <param name="targetPosition">The position of the target.</param>
    public static bool IsInBox(CheckBoxStruct box, WorldEntity attacker, Vector3 targetPosition, Vector3 position)
    {
        // The box's size and centre have three values each: to the side, up (which doesn't matter here), and ahead.
        (float aside, float forward) = GetOffset(attacker.Position, attacker.Forward, position);
        float center = box.targetCheck ? attacker.GetHorizontalDistance(targetPosition) : box.hitBoxCenter![2];
        return Math.Abs(aside - box.hitBoxCenter![0]) <= box.hitBoxSize![0] / 2 + BODY_RADIUS &&
            Math.Abs(forward - center) <= box.hitBoxSize[2] / 2 + BODY_RADIUS;
    }

    /// <summary>Returns whether a position is in the part of a bullet's path that one of its check boxes covers.</summary>
    /// <param name="step">
    /// The number of the box, from 1. Together, the boxes cover the path up to the reach of the skill.
    /// </param>
    /// <param name="start">Where the bullet was fired.</param>
    /// <param name="direction">The direction of the bullet.</param>
    public bool IsInBulletPath(int bullet, int step, Vector3 start, Vector3 direction, Vector3 position)
    {
        CheckBoxStruct[] boxes = GetCheckBoxes(bullet);
        // The length of the path that each box covers.
        float stride = Reach / Math.Max(1, boxes.Length - 1);
        (float aside, float forward) = GetOffset(start, direction, position);
        return Math.Abs(aside) <= boxes[step - 1].hitBoxSize![0] / 2 + BODY_RADIUS &&
            Math.Abs(forward - (step - 0.5f) * stride) <= stride / 2 + BODY_RADIUS;
    }

    /// <summary>Returns whether each target is hit only once, even if several check boxes find it.</summary>
    /// <param name="bullet">0 for the motion.</param>
    public bool HitsTargetsOnce(int bullet) => bullet == 0 ? mMotion.isCheckOneTime : FindBullet(bullet)?.isCheckOneTime == true;

    /// <summary>Returns whether a bullet disappears as soon as it has hit something.</summary>
    public static bool EndsWithHit(int bullet) => FindBullet(bullet)?.isRemoveOnHitTarget == true;

    /// <summary>Returns how far a position is to the side and ahead of a start position, in metres.</summary>
    private static (float Aside, float Forward) GetOffset(Vector3 start, Vector3 direction, Vector3 position)
    {
        Vector3 offset = position - start;
        return (offset.X * direction.Z - offset.Z * direction.X, offset.X * direction.X + offset.Z * direction.Z);
    }

    /// <summary>Returns the ID of a bullet, and those of all bullets that can follow it.</summary>
    private static List<int> FindBulletIds(int first)
    {
        List<int> all = [first];
        for (int i = 0; i < all.Count; i++)
        {
            BulletConfig? row = FindBullet(all[i]);
            if (row is null)
                continue;
            int[] nextIds = [row.hitTargetBulletId, row.durationEndBulletId];
            all.AddRange(nextIds.Where(next => next > 0 && !all.Contains(next)));
        }
        return all;
    }

    private static ActionConfig? FindMotion(ExpreSkillConfig? skill, int model) =>
        Tables.Find<ActionListConfig>(ResourceDefine.ActionCfg, model)?.GetActionCfg(skill?.actionName ?? "");

    /// <summary>
    /// Returns the row for the first level of a skill. If the skill is part of a chain, the row is that of the first
    /// skill in the chain.
    /// </summary>
    private static InitiativeSkillLevelConfig? FindLevel(int id)
    {
        ExpreSkillConfig? skill = Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id);
        if (skill is null)
            return null;
        return Tables.GetAll<InitiativeSkillLevelConfig>(ResourceDefine.InitiativeSkillLvlCfg)
            .FirstOrDefault(row => row.exprId == skill.head && row.level == 1);
    }

    private static BulletConfig? FindBullet(int id) => Tables.Find<BulletConfig>(ResourceDefine.BulletCfg, id);

    private static float GetLastTime(KxFrame[]? frames) => frames is { Length: > 0 } ? frames.Max(frame => frame.time) : 0;
}
