namespace Engine;

/// <summary>
/// Finds colliders. Each is found once, where it is first met. Triggers are found like all others; inactive and
/// disabled ones are not. Layers are a mask.
/// </summary>
public static class Physics
{
    /// <summary>As far as a sweep without an end goes.</summary>
    private const float FARTHEST = 10_000;

    private static readonly List<Collider> mNear = [];
    private static readonly List<RayHit> mHits = [];
    private static readonly Comparison<RayHit> mByDistance = (a, b) =>
        a.Distance != b.Distance
            ? a.Distance.CompareTo(b.Distance)
            : a.Collider.InstanceId.CompareTo(b.Collider.InstanceId);

    public static bool Raycast(Ray ray, out RayHit hit, float distance = float.PositiveInfinity, int layers = -1)
    {
        hit = default;
        Find(ray, distance, layers);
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
    /// How far it is to what the ray meets first, infinitely far where that is nothing. For scripts that ask in each frame: a
    /// hit would leave them garbage.
    /// </summary>
    public static float Reach(Ray ray, float distance = float.PositiveInfinity, int layers = -1) =>
        Raycast(ray, out RayHit hit, distance, layers) ? hit.Distance : float.PositiveInfinity;

    /// <summary>Nearest first. Colliders in which the ray begins are left out.</summary>
    public static RayHit[] RaycastAll(Ray ray, float distance = float.PositiveInfinity, int layers = -1)
    {
        RaycastAll(ray, mHits, distance, layers);
        RayHit[] hits = [.. mHits];
        mHits.Clear();
        return hits;
    }

    /// <summary>The same into a list, which is cleared first; gives the number of hits.</summary>
    public static int RaycastAll(
        Ray ray, List<RayHit> into, float distance = float.PositiveInfinity, int layers = -1)
    {
        into.Clear();
        Find(ray, distance, layers);
        foreach (Collider collider in mNear)
            if (collider.Raycast(ray, distance, out RayHit hit))
                into.Add(hit);
        mNear.Clear();
        into.Sort(mByDistance);
        return into.Count;
    }

    /// <summary>
    /// Nearest first; of those at one distance, the oldest. A collider that overlaps the capsule at its start reports
    /// the point (0, 0, 0) and the distance 0.
    /// </summary>
    public static RayHit[] CapsuleSweepAll(Vector3 start, Vector3 end, float radius, Vector3 direction,
        float distance = float.PositiveInfinity, int layers = -1)
    {
        CapsuleSweepAll(start, end, radius, direction, mHits, distance, layers);
        RayHit[] hits = [.. mHits];
        mHits.Clear();
        return hits;
    }

    /// <summary>The same into a list, which is cleared first; gives the number of hits.</summary>
    public static int CapsuleSweepAll(Vector3 start, Vector3 end, float radius, Vector3 direction, List<RayHit> into,
        float distance = float.PositiveInfinity, int layers = -1)
    {
        into.Clear();
        Solid body = Solid.Capsule(start, end, radius);
        distance = Math.Min(distance, FARTHEST);
        Vector3 way = direction == default ? default : Vector3.Normalize(direction) * distance;
        Bounds box = body.Bounds;
        ColliderTree.Find(box.Union(box with { Center = box.Center + way }), layers, mNear);
        foreach (Collider collider in mNear)
        {
            if (collider.Overlaps(body))
                into.Add(new(default, default, 0, collider));
            else if (way != default && collider.Sweep(body, way, out float time, out Vector3 point, out Vector3 normal)
                && time <= 1)
                into.Add(new(point, normal, time * distance, collider));
        }
        mNear.Clear();
        into.Sort(mByDistance);
        return into.Count;
    }

    private static void Find(Ray ray, float distance, int layers)
    {
        if (distance >= FARTHEST)
            ColliderTree.Find(ray, layers, mNear);
        else
        {
            Vector3 start = ray.Origin, end = ray.At(distance);
            ColliderTree.Find(Bounds.FromMinMax(Vector3.Min(start, end), Vector3.Max(start, end)), layers, mNear);
        }
    }
}
