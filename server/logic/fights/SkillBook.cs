using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// The skills of a player's hero, or of a companion that fights for it. The client reports when a skill hits, and which
/// targets. This class checks whether that can be true.
/// </summary>
internal sealed class SkillBook(IEnumerable<int> ids, int model)
{
    /// <summary>Messages can follow each other faster than the actions that they report, by this many seconds.</summary>
    private const double TIME_TOLERANCE = 0.25;
    /// <summary>Seconds after the last hit of a skill until all of its bullets are gone too.</summary>
    private const double MAX_BULLET_TIME = 4;
    /// <summary>Metres that a target can be beyond the reach of a skill, because both entities are moving.</summary>
    private const float DISTANCE_TOLERANCE = 2;
    /// <summary>The highest number of targets that a skill can find at once.</summary>
    public const int MAX_TARGETS = 30;

    private readonly Dictionary<int, Skill> mSkills =
        ids.SelectMany(FindChain).Distinct().ToDictionary(id => id, id => new Skill(id, model));
    /// <summary>The skills that replace others because of buffs, by their IDs.</summary>
    private readonly Dictionary<int, Skill> mReplacements = [];
    private readonly Dictionary<Skill, double> mReadyTimes = [];
    /// <summary>The motions and bullets that can hit something at the moment, the oldest first.</summary>
    private readonly List<HitSource> mHitSources = [];
    /// <summary>The time at which the skill in use ends.</summary>
    private double mEndTime;

    public IEnumerable<Skill> All => mSkills.Values;

    /// <summary>
    /// Returns the speed at which the skill in use moves the hero, in metres per second; 0 if no skill moves it.
    /// </summary>
    public float GetMovementSpeed(double now) => FindHitSourceOfMotion(now)?.Skill.Speed ?? 0;

    /// <summary>Returns the next movement that is part of the skill in use; null if there are no more.</summary>
    public OffsetStruct? TakeMovement(double now) => FindHitSourceOfMotion(now)?.TakeMovement();

    private HitSource? FindHitSourceOfMotion(double now) => mHitSources.Find(source => source.Bullet == 0 && !source.IsOver(now));

    /// <summary>
    /// Starts to use a skill, and its cooldown. Returns null if that isn't possible now, because the skill has a cooldown
    /// or another one is still in use.
    /// </summary>
    /// <param name="buffs">The buffs that affect the skill. For the skills of a companion, these are the hero's.</param>
    public Skill? BeginIfReady(int id, double now, BuffBook buffs)
    {
        Skill? skill = FindUsableSkill(id, buffs, out Skill? replaced);
        bool isBusy = now < mEndTime - TIME_TOLERANCE;
        if (skill is null || isBusy)
            return null;

        // A skill and the one that replaces it share their cooldown. Buffs can shorten cooldowns. Then the cooldowns have a
        // clock of their own, which is ahead of the world's time.
        Skill[] skills = replaced is null ? [skill] : [skill, replaced];
        double cooldownTime = now + buffs.CooldownLead;
        bool hasCooldown = Array.Exists(
            skills, one => cooldownTime < mReadyTimes.GetValueOrDefault(one) - TIME_TOLERANCE);
        if (hasCooldown)
            return null;

        // If this request came a little early, the next one has to come later, so that the tolerance doesn't add up.
        mEndTime = Math.Max(now, mEndTime) + skill.Duration;
        foreach (Skill one in skills)
            mReadyTimes[one] = Math.Max(cooldownTime, mReadyTimes.GetValueOrDefault(one)) + one.Cooldown;

        // A new skill ends the motion of the previous one, but not the bullets that are already flying.
        mHitSources.RemoveAll(source => source.Bullet == 0 || source.IsOver(now));
        mHitSources.Add(new HitSource(skill, Bullet: 0, now));
        foreach (int bullet in skill.BulletIds)
            mHitSources.Add(new HitSource(skill, bullet, now));
        return skill;
    }

    /// <summary>
    /// Returns one of the hero's own skills, or a skill that replaces one of them because of a buff. Returns null if the
    /// hero can't use this skill at all.
    /// </summary>
    /// <param name="replaced">The hero's own skill that is replaced; null if there is none.</param>
    private Skill? FindUsableSkill(int id, BuffBook buffs, out Skill? replaced)
    {
        replaced = null;
        // If this is one of the hero's own skills, use it as such, even if it also replaces another one at the
        // moment. The request doesn't show which of the two the player wanted.
        if (mSkills.TryGetValue(id, out Skill? skill) || id <= 0)
            return skill;
        replaced = mSkills.Values.FirstOrDefault(own => buffs.FindReplacement(own) == id);
        if (replaced is null)
            return null;
        if (!mReplacements.TryGetValue(id, out skill))
        {
            skill = new Skill(id, model, replaced);
            mReplacements.Add(id, skill);
        }
        return skill;
    }

    /// <summary>Ends the cooldown of a skill.</summary>
    public void ResetCooldown(int id)
    {
        if (Find(id) is { } skill)
            mReadyTimes.Remove(skill);
    }

    /// <summary>
    /// Checks the targets that the client reports for a skill, and marks the possible ones as hit, so that a repeated
    /// report has no effect.
    /// </summary>
    /// <param name="step">The number of the check box that has found them, from 1.</param>
    /// <param name="bullet">The bullet that has found them; 0 if it was the motion of the skill.</param>
    /// <returns>
    /// The skill, and those targets that it can really have hit. Null if there are no such targets.
    /// </returns>
    public (Skill Skill, Fighter[] Targets)? RegisterHits(Hero hero, int id, int step, int bullet, IEnumerable<long> found)
    {
        Skill? skill = Find(id);
        CheckBoxStruct? box = skill?.GetCheckBoxes(bullet).ElementAtOrDefault(step - 1);
        if (skill is null || box is not { hurtRate: > 0 })
            return null;
        Fighter[] possibleTargets = [.. found.Take(MAX_TARGETS)
            .Select(target => hero.Place?.Find(target))
            .OfType<Fighter>()
            .Where(target => skill.CanTarget(hero, target) && IsInReach(hero, skill, target.Position))];
        foreach (HitSource source in mHitSources)
        {
            bool canHit = source.Skill == skill && source.Bullet == bullet && !source.IsOver(hero.World.Schedule.Now);
            if (!canHit)
                continue;
            Fighter[] newTargets = source.AddHits(step, possibleTargets);
            if (newTargets.Length > 0)
                return (skill, newTargets);
        }
        return null;
    }

    /// <summary>
    /// Returns whether a position is in reach of a skill. A position that is lower than the hero can be further away,
    /// by as many metres as it is lower. The function "paths.findAttackPointAtCliff" of the scripts has the same rule.
    /// </summary>
    private static bool IsInReach(Hero hero, Skill skill, Vector3 position)
    {
        // From the top of a cliff, a hero can't get any closer to a target below it. So the height adds to the reach.
        float heightAboveTarget = Math.Max(0, hero.Position.Y - position.Y);
        return hero.GetHorizontalDistance(position) <= skill.Reach + DISTANCE_TOLERANCE + heightAboveTarget;
    }

    private Skill? Find(int id) => mSkills.GetValueOrDefault(id) ?? mReplacements.GetValueOrDefault(id);

    /// <summary>Returns a skill and those that can follow it, by another key press or automatically.</summary>
    private static List<int> FindChain(int id)
    {
        List<int> chain = [id];
        for (int i = 0; i < chain.Count; i++)
        {
            ExpreSkillConfig? row = Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, chain[i]);
            if (row is null)
                continue;
            int[] nextSkills = [row.nextInputSkill, row.nextPartSkill, row.hitNextPartSkill];
            chain.AddRange(nextSkills.Where(next => next > 0).Except(chain));
        }
        return chain;
    }

    /// <summary>The motion of a skill that the hero has begun, or one of its bullets.</summary>
    /// <param name="Bullet">0 for the motion.</param>
    private sealed record HitSource(Skill Skill, int Bullet, double StartTime)
    {
        /// <summary>
        /// The targets that were hit so far, each with the number of the check box that has found it. A check box is an
        /// area in which the skill looks for targets.
        /// </summary>
        private readonly HashSet<(int Step, Fighter Target)> mHits = [];
        private int mMovementsTaken;

        public bool IsOver(double now)
        {
            bool hasEndedWithHit = mHits.Count > 0 && Skill.EndsWithHit(Bullet);
            return now > StartTime + Skill.Duration + MAX_BULLET_TIME || hasEndedWithHit;
        }

        public OffsetStruct? TakeMovement()
        {
            OffsetStruct? movement = Skill.Movements.ElementAtOrDefault(mMovementsTaken);
            mMovementsTaken++;
            return movement;
        }

        /// <summary>Returns the targets that haven't been hit yet, and marks them as hit.</summary>
        public Fighter[] AddHits(int step, IEnumerable<Fighter> found)
        {
            // If each target is hit only once, it doesn't matter which check box has found it.
            int countedStep = Skill.HitsTargetsOnce(Bullet) ? 0 : step;
            List<Fighter> newTargets = [];
            foreach (Fighter target in found)
            {
                bool isNew = mHits.Add((countedStep, target));
                if (isNew)
                    newTargets.Add(target);
            }
            return [.. newTargets];
        }
    }
}
