/*
 * Measures the distance from a point to a sphere, capsule or box by formula, and finds the hit of
 * a ray by repeating that measurement along it. Cast calls DistanceTo for each step, which
 * converts the point to the collider's space, where DistanceInside does the calculation.
 */
namespace Engine.Tests;

/// <summary>
/// Meets colliders the slow and simple way: step by step, each as long as the way to the nearest surface. Knows only
/// evenly scaled objects.
/// </summary>
internal static class MarchedRays
{
    private const float HAIR = 1e-4f;

    public static float? Cast(Collider collider, Ray ray, float distance)
    {
        // A ray that starts inside a collider or on its surface doesn't hit it.
        if (DistanceTo(collider, ray.Origin) <= 0)
            return null;
        for (float at = 0; at <= distance;)
        {
            float step = DistanceTo(collider, ray.GetPoint(at));
            // Steps shrink near the surface without having to reach zero, so a small remaining
            // distance counts as a hit.
            if (step < HAIR)
                return at;
            at += step;
        }
        return null;
    }

    public static float DistanceTo(Collider collider, Vector3 point)
    {
        float scale = collider.Transform.LossyScale.X;
        return DistanceInside(collider, collider.Transform.InverseTransformPoint(point)) * scale;
    }

    private static float DistanceInside(Collider collider, Vector3 point)
    {
        switch (collider)
        {
            case SphereCollider sphere:
                return Vector3.Distance(point, sphere.Center) - sphere.Radius;
            case CapsuleCollider capsule:
                Vector3 from = point - capsule.Center;
                // For a height of 2 and a radius of 0.5, the inner segment reaches 0.5 to each
                // side. The height must be at least the diameter, since Math.Clamp throws if its
                // minimum exceeds its maximum.
                float half = capsule.Height / 2 - capsule.Radius;
                from[capsule.Axis] -= Math.Clamp(from[capsule.Axis], -half, half);
                return from.Length() - capsule.Radius;
            case BoxCollider box:
                Vector3 beyond = Vector3.Abs(point - box.Center) - box.Size / 2;
                // Outside the box this is 0. Inside it is the negative distance to the nearest
                // side.
                float inside = Math.Min(0, Math.Max(beyond.X, Math.Max(beyond.Y, beyond.Z)));
                return Vector3.Max(beyond, default).Length() + inside;
            default:
                throw new NotSupportedException();
        }
    }
}
