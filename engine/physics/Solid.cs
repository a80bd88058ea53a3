using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// A convex body in world space. It is described by up to three half axes and a radius. This is enough for boxes,
/// skewed boxes, capsules and spheres.
/// </summary>
/// <param name="Center">The center in world space. The collision library receives all other points relative to
/// it.</param>
internal readonly record struct Solid(Vector3 Center, Vector3 X, Vector3 Y, Vector3 Z, float Radius) : ISupportMappable
{
    public Bounds Bounds => new(Center, Vector3.Abs(X) + Vector3.Abs(Y) + Vector3.Abs(Z) + new Vector3(Radius));

    public static Solid Capsule(Vector3 start, Vector3 end, float radius) =>
        new((start + end) / 2, (end - start) / 2, Y: default, Z: default, radius);

    /// <summary>
    /// Returns the point of the body that is farthest in a direction. The collision library calls this.
    /// </summary>
    public void SupportMap(in JVector direction, out JVector result)
    {
        // Go to the farthest corner between the half axes, and from there outwards by the radius.
        Vector3 towards = direction;
        Vector3 point = GetFartherEnd(X, towards) + GetFartherEnd(Y, towards) + GetFartherEnd(Z, towards);
        if (Radius > 0)
            point += towards * (Radius / towards.Length());
        result = point;
    }

    public void GetCenter(out JVector point) => point = default;

    /// <summary>
    /// Casts a ray against the body. Only hits from outside count. The resulting time is the distance to the hit,
    /// divided by the length of the direction.
    /// </summary>
    public bool CastRay(Vector3 origin, Vector3 direction, out float time, out Vector3 normal)
    {
        bool isHit = NarrowPhase.RayCast(this, JQuaternion.Identity, Center, origin, direction, out time, out JVector found);
        normal = found;
        return isHit && time > 0;
    }

    /// <summary>
    /// Moves this body and finds the first point at which it hits another one. The resulting time is the part of the
    /// movement until the hit, or 0 if they overlap already.
    /// </summary>
    public bool Sweep<T>(Vector3 movement, in T other, Vector3 center, out float time, out Vector3 point, out Vector3 normal)
        where T : ISupportMappable
    {
        bool isHit = NarrowPhase.Sweep(this, other, JQuaternion.Identity, JQuaternion.Identity, Center, center, movement,
            JVector.Zero, out _, out JVector at, out JVector found, out time);
        point = at;
        normal = -(Vector3)found;
        return isHit;
    }

    public bool Overlaps<T>(in T other, Vector3 center) where T : ISupportMappable =>
        NarrowPhase.Overlap(this, other, JQuaternion.Identity, JQuaternion.Identity, Center, center);

    /// <summary>Returns the end of a half axis that is farther in a direction.</summary>
    private static Vector3 GetFartherEnd(Vector3 axis, Vector3 direction) => Vector3.Dot(axis, direction) < 0 ? -axis : axis;
}
