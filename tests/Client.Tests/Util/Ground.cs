using System.Numerics;
using Engine;

namespace Kestrun.Tests.Util;

/// <summary>
/// Creates flat ground as the active navigation mesh. Entities can walk up to its edges. It is 40 metres wide along z.
/// </summary>
internal static class Ground
{
    private const float HALF_WIDTH = 20;

    /// <summary>Creates ground that reaches as far as this in both directions along x.</summary>
    public static void Create(float halfLength) => CreateStrips((-halfLength, halfLength));

    /// <summary>
    /// Creates strips of ground, each from one x to another. Entities can't cross the gaps between the strips.
    /// </summary>
    public static void CreateStrips(params (float From, float To)[] strips)
    {
        List<Vector3> triangles = [];
        foreach ((float from, float to) in strips)
        {
            Vector3 a = new(from, 0, -HALF_WIDTH);
            Vector3 b = new(from, 0, HALF_WIDTH);
            Vector3 c = new(to, 0, HALF_WIDTH);
            Vector3 d = new(to, 0, -HALF_WIDTH);
            triangles.AddRange([a, b, c, a, c, d]);
        }
        NavMesh.Active = NavBaker.Bake([.. triangles], new() { Radius = 0 });
    }
}
