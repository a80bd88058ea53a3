using System.Numerics;
using Engine;

namespace Kestrun.Server;

/// <summary>
/// Finds the position at which a new monster appears after a defeat. The position is some distance away from the
/// monster's home, and hidden from the heroes there, so that they see the monster walk in.
/// </summary>
internal static class MonsterRespawn
{
    /// <summary>
    /// Seconds until the new monster starts to walk. Clients need this time to create the monster, and would miss its
    /// first steps otherwise.
    /// </summary>
    public const float WAIT_TIME = 1;
    /// <summary>The number of directions around the monster's home in which a position is tried.</summary>
    private const int DIRECTIONS = 12;

    public static Vector3 FindPosition(Place place, Vector3 home)
    {
        Hero[] heroes = [.. place.Entities.OfType<Hero>()];
        var path = new NavPath();
        return Enumerable.Range(0, DIRECTIONS).Select(i => FindEnd(i * MathF.Tau / DIRECTIONS)).MaxBy(GetLowestScore);

        // Returns the score for the hero that sees a position best.
        float GetLowestScore(Vector3 position) => heroes.Select(hero => GetHidingScore(hero, position)).DefaultIfEmpty().Min();

        // Returns the end of the path that leads from the monster's home in a direction. The end is nearer than usual
        // if there is no more ground.
        Vector3 FindEnd(float angle)
        {
            Vector3 direction = new(MathF.Sin(angle), 0, MathF.Cos(angle));
            place.Ground.FindPath(home, home + direction * MonsterParameters.RespawnDistance, path);
            return path.Corners[^1];
        }
    }

    /// <summary>
    /// Returns a score for how well a position is hidden from a hero. A position in front of the hero must be twice as
    /// far away for the same score.
    /// </summary>
    private static float GetHidingScore(Hero hero, Vector3 position)
    {
        bool isInFront = Vector3.Dot(hero.Forward, position - hero.Position) > 0;
        return hero.GetHorizontalDistance(position) * (isInFront ? 0.5f : 1);
    }
}
