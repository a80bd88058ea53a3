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
    /// <summary>After so many seconds nothing is left of a skill, not even an arrow.</summary>
    private const double LONGEST = 4;
    /// <summary>Metres by which a target may be farther away than a skill reaches: both move.</summary>
    private const float SLACK = 2;
    /// <summary>No skill finds more at once.</summary>
    private const int MOST_FOUND = 30;

    private readonly Dictionary<int, Skill> mSkills =
        ids.SelectMany(FindChain).Distinct().ToDictionary(id => id, id => new Skill(id, model));
    private readonly Dictionary<Skill, double> mRested = [];
    /// <summary>Who was struck by the skill in use, by which box of what.</summary>
    private readonly HashSet<(int Bullet, int Step, Being Target)> mStruck = [];
    private Skill? mUsed;
    private double mBegan = double.NegativeInfinity;
    /// <summary>When the skill in use has struck for the last time.</summary>
    private double mDone;

    public IEnumerable<Skill> All => mSkills.Values;

    /// <param name="gained">Seconds by which cooldowns have run faster so far.</param>
    /// <returns>Null if he can't use the skill now.</returns>
    public Skill? Begin(int id, double now, double gained)
    {
        if (!mSkills.TryGetValue(id, out Skill? skill) || now < mDone - HASTE ||
            now + gained < mRested.GetValueOrDefault(skill) - HASTE)
            return null;
        // Who is early now has to wait for longer the next time.
        mDone = Math.Max(now, mDone) + skill.Length;
        mRested[skill] = Math.Max(now + gained, mRested.GetValueOrDefault(skill)) + skill.Rest;
        mStruck.Clear();
        mUsed = skill;
        mBegan = now;
        return skill;
    }

    /// <summary>Those whom the skill in use can have met.</summary>
    /// <param name="step">The number of the box that found them, from 1.</param>
    /// <param name="bullet">0 for the motion.</param>
    /// <returns>Null if there is no such blow now.</returns>
    public (Skill Skill, Fighter[] Met)? Judge(Hero hero, int id, int step, int bullet, IEnumerable<long> found)
    {
        if (mUsed is not { } skill || skill.Id != id || hero.World.Schedule.Now > mBegan + LONGEST ||
            bullet != 0 && !skill.Bullets.Any(shot => shot.bulletId == bullet) ||
            skill.BoxesOf(bullet).ElementAtOrDefault(step - 1) is not { hurtRate: > 0 })
            return null;
        return (skill, [.. found.Take(MOST_FOUND)
            .Select(target => hero.Place?.Find(target))
            .OfType<Fighter>()
            .Where(target => IsInReach(hero, skill, target.Position) && mStruck.Add((bullet, step, target)))]);
    }

    /// <summary>What flies down a cliff flies as many metres farther as it falls, as "ways.overCliff" has it.</summary>
    private static bool IsInReach(Hero hero, Skill skill, Vector3 place) =>
        hero.DistanceTo(place) <= skill.Reach + SLACK + Math.Max(0, hero.Position.Y - place.Y);

    /// <summary>A skill, and those that come in its place when it is asked for again.</summary>
    private static List<int> FindChain(int id)
    {
        List<int> chain = [];
        for (int next = id; next > 0 && !chain.Contains(next);)
        {
            chain.Add(next);
            next = Tables.Find<ExpreSkillConfig>(ResourceDefine.ExpreCfg, next)?.nextInputSkill ?? 0;
        }
        return chain;
    }
}
