namespace Engine;

/// <summary>
/// Searches for colliders. The result contains each collider once, with the point that is hit first. Triggers are
/// included; disabled colliders and those of inactive objects are not. The parameter "layers" is a bit mask.
/// </summary>
public static class Physics
{
    /// <summary>The distance, in metres, at which a sweep without a limit ends.</summary>
    private const float MAX_DISTANCE = 10_000;

    private static readonly List<Collider> mNear = [];
    private static readonly List<RayHit> mHits = [];
    private static readonly Comparison<RayHit> mByDistance = (a, b) =>
        a.Distance != b.Distance
            ? a.Distance.CompareTo(b.Distance)
            : a.Collider.InstanceId.CompareTo(b.Collider.InstanceId);

    public static bool Raycast(Ray ray, out RayHit hit, float distance = float.PositiveInfinity, int layers = -1)
    {
        hit = default;
        FindNear(ray, distance, layers);
        foreach (Collider collider in mNear)
        {
            if (!collider.Raycast(ray, distance, out RayHit found))
                continue;
            if (hit.Collider is not null && mByDistance(found, hit) > 0)
                continue;
            hit = found;
            distance = found.Distance;
        }
        mNear.Clear();
        return hit.Collider is not null;
    }

    /// <summary>
    /// Returns the distance to the first collider that a ray hits; infinity if it hits none. Scripts should use this
    /// method if they need only the distance in each frame, because passing them a <see cref="RayHit"/> allocates
    /// memory.
    /// </summary>
    public static float Reach(Ray ray, float distance = float.PositiveInfinity, int layers = -1) =>
        Raycast(ray, out RayHit hit, distance, layers) ? hit.Distance : float.PositiveInfinity;

    /// <summary>Returns all hits, nearest first. Colliders that contain the start of the ray are left out.</summary>
    public static RayHit[] RaycastAll(Ray ray, float distance = float.PositiveInfinity, int layers = -1)
    {
        RaycastAll(ray, mHits, distance, layers);
        RayHit[] hits = [.. mHits];
        mHits.Clear();
        return hits;
    }

    /// <summary>
    /// Writes all hits into a list, nearest first, and returns their number. The list is cleared first.
    /// </summary>
    public static int RaycastAll(
        Ray ray, List<RayHit> into, float distance = float.PositiveInfinity, int layers = -1)
    {
        into.Clear();
        FindNear(ray, distance, layers);
        foreach (Collider collider in mNear)
            if (collider.Raycast(ray, distance, out RayHit hit))
                into.Add(hit);
        mNear.Clear();
        into.Sort(mByDistance);
        return into.Count;
    }

    /// <summary>
    /// Returns all colliders that a moving capsule hits, nearest first. If several have the same distance, the oldest
    /// comes first. For a collider that overlaps the capsule at the start, the hit has the point (0, 0, 0) and the
    /// distance 0.
    /// </summary>
    public static RayHit[] CapsuleSweepAll(Vector3 start, Vector3 end, float radius, Vector3 direction,
        float distance = float.PositiveInfinity, int layers = -1)
    {
        CapsuleSweepAll(start, end, radius, direction, mHits, distance, layers);
        RayHit[] hits = [.. mHits];
        mHits.Clear();
        return hits;
    }

    /// <summary>
    /// Writes all hits into a list, nearest first, and returns their number. The list is cleared first.
    /// </summary>
    public static int CapsuleSweepAll(Vector3 start, Vector3 end, float radius, Vector3 direction, List<RayHit> into,
        float distance = float.PositiveInfinity, int layers = -1)
    {
        into.Clear();
        Solid body = Solid.Capsule(start, end, radius);
        distance = Math.Min(distance, MAX_DISTANCE);
        Vector3 movement = direction == default ? default : Vector3.Normalize(direction) * distance;
        Bounds box = body.Bounds;
        ColliderTree.Find(box.Union(box with { Center = box.Center + movement }), layers, mNear);
        foreach (Collider collider in mNear)
        {
            if (collider.Overlaps(body))
            {
                into.Add(new(Point: default, Normal: default, Distance: 0, collider));
                continue;
            }
            if (movement == default)
                continue;
            bool isHit = collider.Sweep(body, movement, out float time, out Vector3 point, out Vector3 normal);
            if (isHit && time <= 1)
                into.Add(new(point, normal, time * distance, collider));
        }
        mNear.Clear();
        into.Sort(mByDistance);
        return into.Count;
    }

    /// <summary>Adds the colliders that a ray may hit to <see cref="mNear"/>.</summary>
    private static void FindNear(Ray ray, float distance, int layers)
    {
        // The box around a short ray contains few colliders. That of a very long ray would contain the whole scene.
        if (distance >= MAX_DISTANCE)
        {
            ColliderTree.Find(ray, layers, mNear);
            return;
        }
        Vector3 start = ray.Origin, end = ray.GetPoint(distance);
        Bounds box = Bounds.FromMinMax(Vector3.Min(start, end), Vector3.Max(start, end));
        ColliderTree.Find(box, layers, mNear);
    }
}
