using System.Numerics;
using Engine;

namespace Kestrun.Server;

/// <summary>
/// Checks the positions that a client reports for its hero. The hero must have had enough time to get there, on foot or
/// by a skill. Messages arrive at irregular times, so a hero that hasn't moved for a moment may then move some metres
/// at once.
/// </summary>
internal sealed class MovementValidator(Hero hero)
{
    /// <summary>The highest number of metres that a hero may move at once after it has stood still.</summary>
    private const float MAX_SAVED_DISTANCE = 6;
    /// <summary>
    /// The factor by which a hero may be faster than its speed, because the clocks of client and server differ a
    /// little.
    /// </summary>
    private const float SPEED_TOLERANCE = 1.15f;
    /// <summary>The greatest distance in metres between a reported position and the walkable ground.</summary>
    private const float GROUND_TOLERANCE = 0.6f;

    private static readonly float mRollTime = Tables.Parameters.GetFloat("rollTime");

    private readonly NavPath mPath = new();
    private readonly TokenBucket mDistance = new(MAX_SAVED_DISTANCE);
    private double mLastRoll = double.NegativeInfinity;
    private double mLandingTime;

    /// <summary>
    /// True if a hit has thrown the hero and the hero hasn't landed yet. Until then, positions from its client are out
    /// of date.
    /// </summary>
    public bool IsFlying => hero.World.Schedule.Now < mLandingTime;

    private float MaxSpeed => Math.Max(hero.Speed, hero.SkillSpeed) * SPEED_TOLERANCE;

    /// <summary>Moves the hero to a reported position, if the hero can be there.</summary>
    /// <param name="skillDistance">The metres that the motion of a skill moves the hero, in addition to its steps.</param>
    /// <returns>False if the hero can't be there, so it stays where it is.</returns>
    public bool TryMoveTo(Vector3 position, float skillDistance = 0)
    {
        // This also counts the time since the last move, so it must come first.
        float walkDistance = mDistance.GetAvailable(hero.World.Schedule.Now, MaxSpeed);
        float maxDistance = walkDistance + skillDistance;
        if (hero.Place is not { } place || hero.IsDead || IsFlying)
            return false;
        if (hero.GetHorizontalDistance(position) > maxDistance)
            return false;

        // The distance above is horizontal, so limit the height too. Client and server have the same ground, so the
        // reported height only helps to find the right spot on it.
        position.Y = Math.Clamp(position.Y, hero.Position.Y - maxDistance, hero.Position.Y + maxDistance);
        Vector3 spot = place.Ground.FindNearest(position);
        bool isBesideGround = ((spot - position) with { Y = 0 }).Length() > GROUND_TOLERANCE;
        if (isBesideGround)
            return false;

        // Around obstacles, the hero's path can be longer than the direct distance.
        float pathLength = MeasurePath(place.Ground, spot);
        if (pathLength > maxDistance)
            return false;
        // The metres of the skill don't count as walked.
        mDistance.Spend(Math.Max(0, pathLength - skillDistance));
        hero.Position = spot;
        return true;
    }

    /// <summary>
    /// Takes away the metres that the hero may move at once. Must be called when the server has moved the hero, so that
    /// older reports from the client can't move it back.
    /// </summary>
    public void OnMovedByServer() => mDistance.Spend(mDistance.GetAvailable(hero.World.Schedule.Now, MaxSpeed));

    /// <summary>Ignores positions from the client for some seconds, because a hit has thrown the hero.</summary>
    public void OnThrown(float seconds) => mLandingTime = hero.World.Schedule.Now + seconds;

    /// <summary>Starts a roll. Rolling is faster than walking, so one roll must end before the next begins.</summary>
    /// <returns>False if the last roll hasn't ended yet.</returns>
    public bool TryRoll()
    {
        double now = hero.World.Schedule.Now;
        // Allow a little less than the full time, because the clocks differ, and the server's time advances in steps.
        if (now < mLastRoll + mRollTime / SPEED_TOLERANCE - World.STEP_TIME)
            return false;
        mLastRoll = now;
        return true;
    }

    /// <summary>
    /// Returns the length of the hero's path to a position. If nothing is in the way, this is the direct distance.
    /// </summary>
    private float MeasurePath(NavMesh ground, Vector3 target)
    {
        if (Vector3.Distance(ground.SlideTo(hero.Position, target), target) < GROUND_TOLERANCE)
            return hero.GetHorizontalDistance(target);
        ground.FindPath(hero.Position, target, mPath);
        return mPath.Corners.Zip(mPath.Corners.Skip(1), Vector3.Distance).Sum();
    }
}
