using System.Numerics;
using Engine;

namespace Kestrun.Server;

/// <summary>
/// Judges where a player says that his hero is: he must be able to have come there by now, on his own feet or by a skill that leads
/// him. Messages come unevenly, so he may save up some of his way.
/// </summary>
internal sealed class Steps(Hero hero)
{
    /// <summary>Metres that can be saved up.</summary>
    private const float MOST_SAVED = 6;
    /// <summary>Clocks differ a little.</summary>
    private const float HASTE = 1.15f;
    /// <summary>Metres by which he may stand beside the ground.</summary>
    private const float SLACK = 0.6f;

    private static readonly float mRollTime = Tables.Parameters.GetFloat("rollTime");

    private readonly NavPath mPath = new();
    private readonly Allowance mWay = new(MOST_SAVED);
    private double mRolled = double.NegativeInfinity;
    private double mLanding;

    /// <summary>He was thrown. What his client says meanwhile is from before that.</summary>
    public bool IsFlying => hero.World.Schedule.Now < mLanding;

    private float Pace => Math.Max(hero.Speed, hero.SkillSpeed) * HASTE;

    /// <summary>Brings him there, unless that can't be true.</summary>
    /// <param name="leap">Metres of it that a skill takes him along.</param>
    public bool TryGo(Vector3 place, float leap = 0)
    {
        float most = mWay.At(hero.World.Schedule.Now, Pace) + leap;
        if (hero.Place is not { } where || hero.IsDead || IsFlying || hero.DistanceTo(place) > most)
            return false;
        // The client's ground is the same, so its heights say nothing new.
        place.Y = Math.Clamp(place.Y, hero.Position.Y - most, hero.Position.Y + most);
        Vector3 ground = where.Ground.FindNearest(place);
        float way = MeasureWay(where.Ground, ground);
        if (((ground - place) with { Y = 0 }).Length() > SLACK || way > most)
            return false;
        mWay.Take(Math.Max(0, way - leap));
        hero.Position = ground;
        return true;
    }

    /// <summary>He has been put elsewhere. What his client said before it heard of that isn't to lead him back.</summary>
    public void BeginAnew() => mWay.Take(mWay.At(hero.World.Schedule.Now, Pace));

    public void Fly(float seconds) => mLanding = hero.World.Schedule.Now + seconds;

    /// <summary>One roll after the other, faster than anybody walks, and no faster still.</summary>
    public bool TryRoll()
    {
        double now = hero.World.Schedule.Now;
        if (now < mRolled + mRollTime / HASTE - World.STEP)
            return false;
        mRolled = now;
        return true;
    }

    /// <summary>Mostly nothing is in between.</summary>
    private float MeasureWay(NavMesh ground, Vector3 target)
    {
        if (Vector3.Distance(ground.Walk(hero.Position, target), target) < SLACK)
            return hero.DistanceTo(target);
        ground.FindPath(hero.Position, target, mPath);
        return mPath.Corners.Zip(mPath.Corners.Skip(1), Vector3.Distance).Sum();
    }
}
