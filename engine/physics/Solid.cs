using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// A convex body in the world: up to three half axes span it, and a radius rounds it. That makes boxes, also skewed
/// ones, capsules and spheres.
/// </summary>
/// <param name="Center">All else, also for the narrow phase, is measured from here.</param>
internal readonly record struct Solid(Vector3 Center, Vector3 X, Vector3 Y, Vector3 Z, float Radius) : ISupportMappable
{
    public Bounds Bounds => new(Center, Vector3.Abs(X) + Vector3.Abs(Y) + Vector3.Abs(Z) + new Vector3(Radius));

    public static Solid Capsule(Vector3 start, Vector3 end, float radius) =>
        new((start + end) / 2, (end - start) / 2, default, default, radius);

    public void SupportMap(in JVector direction, out JVector result)
    {
        Vector3 way = direction;
        Vector3 point = Toward(X, way) + Toward(Y, way) + Toward(Z, way);
        if (Radius > 0)
            point += way * (Radius / way.Length());
        result = point;
    }

    public void GetCenter(out JVector point) => point = default;

    /// <summary>Whether a line meets the body's outside, and after how many times the way.</summary>
    public bool Cast(Vector3 origin, Vector3 way, out float time, out Vector3 normal)
    {
        bool isHit = NarrowPhase.RayCast(this, JQuaternion.Identity, Center, origin, way, out time, out JVector found);
        normal = found;
        return isHit && time > 0;
    }

    /// <summary>
    /// Whether a moving body runs into another one, and after how many times the way; 0 where they overlap.
    /// </summary>
    public bool Sweep<T>(Vector3 way, in T other, Vector3 center, out float time, out Vector3 point, out Vector3 normal)
        where T : ISupportMappable
    {
        bool isHit = NarrowPhase.Sweep(this, other, JQuaternion.Identity, JQuaternion.Identity, Center, center, way,
            JVector.Zero, out _, out JVector at, out JVector found, out time);
        point = at;
        normal = -(Vector3)found;
        return isHit;
    }

    public bool Overlaps<T>(in T other, Vector3 center) where T : ISupportMappable =>
        NarrowPhase.Overlap(this, other, JQuaternion.Identity, JQuaternion.Identity, Center, center);

    private static Vector3 Toward(Vector3 axis, Vector3 way) => Vector3.Dot(axis, way) < 0 ? -axis : axis;
}
