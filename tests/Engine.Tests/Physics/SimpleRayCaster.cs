namespace Engine.Tests;

/// <summary>
/// A slow but simple way to cast rays, to check the fast one. It moves along the ray in steps that are as long as the
/// distance to the collider. It only works for objects with the same scale on all axes.
/// </summary>
internal static class SimpleRayCaster
{
    /// <summary>The ray has reached the collider if their distance, in metres, is less than this.</summary>
    private const float TOLERANCE = 1e-4f;

    /// <summary>Returns the distance at which a ray hits a collider; null if it doesn't, or if it begins inside.</summary>
    public static float? Cast(Collider collider, Ray ray, float maxDistance)
    {
        if (GetDistance(collider, ray.Origin) <= 0)
            return null;
        float position = 0;
        while (position <= maxDistance)
        {
            float distance = GetDistance(collider, ray.GetPoint(position));
            if (distance < TOLERANCE)
                return position;
            position += distance;
        }
        return null;
    }

    /// <summary>Returns the distance between a point and a collider's surface. It is negative for a point inside.</summary>
    public static float GetDistance(Collider collider, Vector3 point)
    {
        float scale = collider.Transform.LossyScale.X;
        return GetLocalDistance(collider, collider.Transform.InverseTransformPoint(point)) * scale;
    }

    private static float GetLocalDistance(Collider collider, Vector3 point)
    {
        switch (collider)
        {
            case SphereCollider sphere:
                return Vector3.Distance(point, sphere.Center) - sphere.Radius;
            case CapsuleCollider capsule:
                // The distance from the line in the middle of the capsule.
                Vector3 offset = point - capsule.Center;
                float halfLength = capsule.Height / 2 - capsule.Radius;
                offset[capsule.Axis] -= Math.Clamp(offset[capsule.Axis], -halfLength, halfLength);
                return offset.Length() - capsule.Radius;
            case BoxCollider box:
                Vector3 outside = Vector3.Abs(point - box.Center) - box.Size / 2;
                float inside = Math.Min(0, Math.Max(outside.X, Math.Max(outside.Y, outside.Z)));
                return Vector3.Max(outside, default).Length() + inside;
            default:
                throw new NotSupportedException();
        }
    }
}
