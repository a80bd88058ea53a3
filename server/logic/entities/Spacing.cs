using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// Finds free positions, so that entities don't stand inside each other. A position is free if no entity stands there
/// or is walking there.
/// </summary>
internal static class Spacing
{
    /// <summary>The smallest distance between the centres of two entities, in metres.</summary>
    public static readonly float MIN_DISTANCE = Tables.Parameters.GetFloat("bodyWidth");
    /// <summary>Seconds for which an entity can stand inside another one before it moves away.</summary>
    public static readonly float MAX_OVERLAP_TIME = Tables.Parameters.GetFloat("bodyPatience");
    /// <summary>
    /// The number of positions next to each other that are tried when an entity walks to another one.
    /// </summary>
    private const int TRIES = 7;
    /// <summary>
    /// A free position is searched on this many circles around a taken one, and at this many positions on each circle.
    /// </summary>
    private const int CIRCLES = 3, PER_CIRCLE = 8;
    /// <summary>The distance between two circles, compared with the smallest distance between two entities.</summary>
    private const float CIRCLE_GAP_FACTOR = 1.05f;
    /// <summary>Positions that are less than this apart count as the same, in metres.</summary>
    private const float TOLERANCE = 0.2f;

    /// <summary>Returns whether an entity can stand at a position without touching another one.</summary>
    public static bool IsFree(WorldEntity entity, Place place, Vector3 spot)
    {
        foreach (WorldEntity other in place.Entities)
        {
            bool needsSpace = other != entity && other is Hero or Monster { IsDead: false } or Npc;
            if (needsSpace &&
                Vector2.DistanceSquared(RemoveHeight(other.StopPosition), RemoveHeight(spot)) < MIN_DISTANCE * MIN_DISTANCE)
                return false;
        }
        return true;
    }

    /// <summary>
    /// Returns the position at which an entity stops when it walks up to another one. If the position on the direct
    /// path is taken, the method returns the nearest free one at the same distance.
    /// </summary>
    /// <param name="distance">The distance to keep from the other entity, in metres.</param>
    public static Vector3 FindStopPosition(WorldEntity entity, WorldEntity other, float distance)
    {
        Vector3 offset = entity.Position - other.Position;
        float angle = MathF.Atan2(offset.X, offset.Z);
        for (int i = 1; i <= TRIES; i++)
        {
            // Try the direct path first, then positions on both sides in turn: one step away, two steps away, and so on.
            int side = i % 2 * 2 - 1;
            float spotAngle = angle + side * (i / 2) * MIN_DISTANCE / distance;
            Vector3 spot = other.Position + new Vector3(MathF.Sin(spotAngle), 0, MathF.Cos(spotAngle)) * distance;
            if (IsFree(entity, entity.Place!, spot))
                return spot;
        }
        return entity.GetStopPosition(other, distance);
    }

    /// <summary>
    /// Returns the position at which a hero arrives in a place: the given one, or the nearest free one. The positions
    /// of heroes that are still loading the place count as taken.
    /// </summary>
    public static Vector3 FindFreePosition(Hero hero, Place place, Vector3 spot)
    {
        // The current content may lack the ground where the hero was last. Without ground, the hero couldn't walk away.
        Vector3 ground = place.Ground.FindNearest(spot);
        if (Vector2.Distance(RemoveHeight(ground), RemoveHeight(spot)) > TOLERANCE)
            spot = ground;
        Vector3[] takenPositions = [.. place.World.PlayerHeroes
            .Where(other => other != hero && other.IsLoadingPlace && other.Destination == place).Select(other => other.Position)];

        // Position 0 is the given one. The next ones are on the first circle around it, then on the second, and so on.
        for (int i = 0; i <= CIRCLES * PER_CIRCLE; i++)
        {
            int circle = (i + PER_CIRCLE - 1) / PER_CIRCLE;
            float radius = circle * MIN_DISTANCE * CIRCLE_GAP_FACTOR;
            float angle = i * MathF.Tau / PER_CIRCLE;
            Vector3 next = spot + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * radius;
            Vector3 end = i == 0 ? spot : place.Ground.SlideTo(spot, next);
            // If a wall is in the way, the hero can't get to the position.
            bool isReachable = Vector2.Distance(RemoveHeight(end), RemoveHeight(next)) < TOLERANCE;
            if (isReachable && IsFree(hero, place, end) && !IsTaken(end))
                return end;
        }
        return spot;

        bool IsTaken(Vector3 position) =>
            Array.Exists(takenPositions, other => Vector2.Distance(RemoveHeight(other), RemoveHeight(position)) < MIN_DISTANCE);
    }

    private static Vector2 RemoveHeight(Vector3 position) => new(position.X, position.Z);
}
