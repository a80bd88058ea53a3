using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// A player's skills. His client says when a blow falls and whom it meets; here stands which of that can be true.
/// </summary>
internal sealed class SkillBook(IEnumerable<int> ids, int model)
{
    /// <summary>Messages may come nearer together than what they tell of, by so many seconds.</summary>
    private const double HASTE = 0.25;
    /// <summary>So many seconds after its last blow nothing is left of a skill, not even an arrow.</summary>
    private const double LONGEST = 4;
    /// <summary>Metres by which a target may be farther away than a skill reaches: both move.</summary>
    private const float SLACK = 2;
    /// <summary>No skill finds more at once.</summary>
    public const int MOST_FOUND = 30;

    private readonly Dictionary<int, Skill> mSkills =
        ids.SelectMany(FindChain).Distinct().ToDictionary(id => id, id => new Skill(id, model));
    /// <summary>What buffs have put in the place of some.</summary>
    private readonly Dictionary<int, Skill> mStandIns = [];
    private readonly Dictionary<Skill, double> mRested = [];
    /// <summary>What can strike at this moment, the oldest first.</summary>
    private readonly List<Striker> mStrikers = [];
    /// <summary>When the skill in use has struck for the last time.</summary>
    private double mDone;

    public IEnumerable<Skill> All => mSkills.Values;

    /// <summary>Metres a second at which the skill in use leads him; 0 where he goes by himself.</summary>
    public float SpeedAt(double now) => mStrikers.Find(striker => striker.Bullet == 0 && !striker.IsOver(now))?.Skill.Speed ?? 0;

    /// <returns>The way on which the motion of the skill in use takes him along next; null if there is none. Each comes once.</returns>
    public OffsetStruct? TakeLeap(double now) => mStrikers.Find(striker => striker.Bullet == 0 && !striker.IsOver(now))?.TakeLeap();

    /// <param name="buffs">Those of whoever uses it.</param>
    /// <returns>Null if he can't use the skill now.</returns>
    public Skill? Begin(int id, double now, BuffBook buffs)
    {
        // One of his own may stand in for another of them, too. Whether he has asked for that one, nobody can tell.
        Skill? skill = mSkills.GetValueOrDefault(id);
        Skill? replaced = skill is null && id > 0 ? mSkills.Values.FirstOrDefault(own => buffs.FindStandIn(own) == id) : null;
        if (replaced is not null && !mStandIns.TryGetValue(id, out skill))
            mStandIns.Add(id, skill = new Skill(id, model, replaced));
        if (skill is null || now < mDone - HASTE)
            return null;
        // Whom another one stands in for rests with it.
        Skill[] tired = replaced is null ? [skill] : [skill, replaced];
        double passed = now + buffs.Gained;
        if (Array.Exists(tired, one => passed < mRested.GetValueOrDefault(one) - HASTE))
            return null;
        // Who is early now has to wait for longer the next time.
        mDone = Math.Max(now, mDone) + skill.Length;
        foreach (Skill one in tired)
            mRested[one] = Math.Max(passed, mRested.GetValueOrDefault(one)) + one.Rest;
        // Whatever he has done before ends with this, but not what flies already.
        mStrikers.RemoveAll(striker => striker.Bullet == 0 || striker.IsOver(now));
        foreach (int bullet in (int[])[0, .. skill.Shots])
            mStrikers.Add(new(skill, bullet, now));
        return skill;
    }

    /// <summary>A skill has rested.</summary>
    public void Refresh(int id)
    {
        if (Find(id) is { } skill)
            mRested.Remove(skill);
    }

    /// <summary>Those whom a skill that he has used can have met.</summary>
    /// <param name="step">The number of the box that found them, from 1.</param>
    /// <param name="bullet">0 for the motion.</param>
    /// <returns>Null if there is no such blow now.</returns>
    public (Skill Skill, Fighter[] Met)? Judge(Hero hero, int id, int step, int bullet, IEnumerable<long> found)
    {
        if (Find(id) is not { } skill ||
            skill.BoxesOf(bullet).ElementAtOrDefault(step - 1) is not { hurtRate: > 0 })
            return null;
        Fighter[] there = [.. found.Take(MOST_FOUND)
            .Select(target => hero.Place?.Find(target))
            .OfType<Fighter>()
            .Where(target => skill.IsFor(hero, target) && IsInReach(hero, skill, target.Position))];
        return mStrikers
            .Where(striker => striker.Skill == skill && striker.Bullet == bullet && !striker.IsOver(hero.World.Schedule.Now))
            .Select(striker => striker.Meet(step, there))
            .FirstOrDefault(met => met.Length > 0) is { } met ? (skill, met) : null;
    }

    /// <summary>What flies down a cliff flies as many metres farther as it falls, as "ways.overCliff" has it.</summary>
    private static bool IsInReach(Hero hero, Skill skill, Vector3 place) =>
        hero.DistanceTo(place) <= skill.Reach + SLACK + Math.Max(0, hero.Position.Y - place.Y);

    private Skill? Find(int id) => mSkills.GetValueOrDefault(id) ?? mStandIns.GetValueOrDefault(id);

    /// <summary>A skill, and those that follow it: when it is asked for again, or by themselves.</summary>
    private static List<int> FindChain(int id)
    {
        List<int> chain = [id];
        for (int i = 0; i < chain.Count; i++)
        {
            if (Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, chain[i]) is { } row)
                chain.AddRange(new[] { row.nextInputSkill, row.nextPartSkill, row.hitNextPartSkill }.Where(next => next > 0).Except(chain));
        }
        return chain;
    }

    /// <summary>The motion of a skill, or one of its bullets, since the hero has begun.</summary>
    /// <param name="Bullet">0 for the motion.</param>
    private sealed record Striker(Skill Skill, int Bullet, double Began)
    {
        /// <summary>By which box.</summary>
        private readonly HashSet<(int Step, Fighter Target)> mStruck = [];
        private int mLeaps;

        public bool IsOver(double now) => now > Began + Skill.Length + LONGEST || mStruck.Count > 0 && Skill.EndsWithBlow(Bullet);

        public OffsetStruct? TakeLeap() => Skill.Leaps.ElementAtOrDefault(mLeaps++);

        /// <summary>Strikes those whom it hasn't struck yet.</summary>
        public Fighter[] Meet(int step, IEnumerable<Fighter> found) =>
            [.. found.Where(target => mStruck.Add((Skill.MeetsOnce(Bullet) ? 0 : step, target)))];
    }
}
