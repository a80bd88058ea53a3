using System.Numerics;

namespace Kestrun.Server;

/// <summary>Bodies keep apart: who stops somewhere leaves room for those who stand there, or soon will.</summary>
internal static class Room
{
    /// <summary>Metres from one's middle to another's.</summary>
    public static readonly float WIDTH = Tables.Parameters.GetFloat("bodyWidth");
    /// <summary>Seconds for which one bears to stand in somebody.</summary>
    public static readonly float PATIENCE = Tables.Parameters.GetFloat("bodyPatience");
    /// <summary>Places beside one another that are tried.</summary>
    private const int TRIES = 7;
    /// <summary>Circles of them around a spot where somebody comes, and how far beside one he may be.</summary>
    private const int CIRCLES = 3, AROUND = 8;
    private const float SAME = 0.2f;

    /// <summary>Whether somebody could stop at a place.</summary>
    public static bool IsFree(Being being, Place place, Vector3 spot)
    {
        foreach (Being other in place.Beings)
            if (other != being && other is Hero or Beast { IsDead: false } or Person &&
                Vector2.DistanceSquared(Flat(other.Stop), Flat(spot)) < WIDTH * WIDTH)
                return false;
        return true;
    }

    /// <summary>Where somebody stops so far before another: on his way, or else as near to it as there is room.</summary>
    public static Vector3 Before(Being being, Being other, float distance)
    {
        Vector3 way = being.Position - other.Position;
        float angle = MathF.Atan2(way.X, way.Z);
        for (int i = 1; i <= TRIES; i++)
        {
            float turned = angle + (i % 2 * 2 - 1) * (i / 2) * WIDTH / distance;
            Vector3 spot = other.Position + new Vector3(MathF.Sin(turned), 0, MathF.Cos(turned)) * distance;
            if (IsFree(being, being.Place!, spot))
                return spot;
        }
        return being.Before(other, distance);
    }

    /// <summary>
    /// Where a player's hero comes to: a spot, or as near to it as there is ground and room. Others may be on their way there, too.
    /// </summary>
    public static Vector3 Near(Hero hero, Place place, Vector3 spot)
    {
        // With other content the ground on which he was may be gone, and nobody gets away from where there is none.
        Vector3 ground = place.Ground.FindNearest(spot);
        if (Vector2.Distance(Flat(ground), Flat(spot)) > SAME)
            spot = ground;
        Vector3[] taken = [.. place.World.Players
            .Where(other => other != hero && other.IsUnderway && other.Destination == place).Select(other => other.Position)];
        for (int i = 0; i <= CIRCLES * AROUND; i++)
        {
            float away = (i + AROUND - 1) / AROUND * WIDTH * 1.05f, angle = i * MathF.Tau / AROUND;
            Vector3 next = spot + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * away;
            Vector3 end = i == 0 ? spot : place.Ground.Walk(spot, next);
            if (Vector2.Distance(Flat(end), Flat(next)) < SAME && IsFree(hero, place, end) &&
                !Array.Exists(taken, other => Vector2.Distance(Flat(other), Flat(end)) < WIDTH))
                return end;
        }
        return spot;
    }

    private static Vector2 Flat(Vector3 place) => new(place.X, place.Z);
}
