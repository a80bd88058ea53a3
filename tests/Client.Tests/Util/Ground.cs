using System.Numerics;
using Engine;

namespace Kestrun.Tests.Util;

/// <summary>Flat ground to walk on, without any room left along its edges.</summary>
internal static class Ground
{
    /// <summary>A square around the origin that reaches so far.</summary>
    public static void Lay(float reach) => Lay((-reach, reach));

    /// <summary>Strips from one x to another, 40 wide. Where they don't meet, nobody gets across.</summary>
    public static void Lay(params (float From, float To)[] strips)
    {
        List<Vector3> triangles = [];
        foreach ((float from, float to) in strips)
        {
            Vector3 a = new(from, 0, -20), b = new(from, 0, 20), c = new(to, 0, 20), d = new(to, 0, -20);
            triangles.AddRange([a, b, c, a, c, d]);
        }
        NavMesh.Active = NavBaker.Bake([.. triangles], new() { Radius = 0 });
    }
}
