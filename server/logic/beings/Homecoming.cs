using System.Numerics;
using Engine;

namespace Kestrun.Server;

/// <summary>
/// Where a beast comes from that takes a fallen one's place: it walks in from some way off, behind the backs of those who
/// are there, and doesn't stand beside them all of a sudden.
/// </summary>
internal static class Homecoming
{
    /// <summary>Seconds before it sets out. Clients make it meanwhile, and would miss the beginning of its way.</summary>
    public const float MOMENT = 1;
    /// <summary>In how many directions it looks for a way.</summary>
    private const int WAYS = 12;

    public static Vector3 Begin(Place place, Vector3 home)
    {
        Hero[] heroes = [.. place.Beings.OfType<Hero>()];
        var path = new NavPath();
        return Enumerable.Range(0, WAYS).Select(way => FindEnd(way * MathF.Tau / WAYS))
            .MaxBy(start => heroes.Select(hero => Hide(hero, start)).DefaultIfEmpty().Min());

        // As far that way as there is ground.
        Vector3 FindEnd(float angle)
        {
            place.Ground.FindPath(home, home + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * Manners.Returns, path);
            return path.Corners[^1];
        }
    }

    /// <summary>How well a place is hidden from somebody: what he looks at has to be twice as far away.</summary>
    private static float Hide(Hero hero, Vector3 place) =>
        hero.DistanceTo(place) * (Vector3.Dot(hero.Forward, place - hero.Position) > 0 ? 0.5f : 1);
}
