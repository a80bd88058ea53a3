namespace Engine;

/// <summary>
/// The walkable surface of the scene, as polygons that the packer baked. Queries go to the active one. The whole
/// surface is one area, the first: a mask without it finds nothing.
/// </summary>
public sealed class NavMesh : EngineObject
{
    public const int ALL_AREAS = -1;

    private const int FIRST_AREA = 1;
    /// <summary>A path that ends so near to its target, heights aside, has reached it.</summary>
    private const float SAME_PLACE = 0.1f;

    /// <summary>Meshes that aren't the scene's may be asked on other threads.</summary>
    [ThreadStatic]
    private static NavSearch? mSearch;

    /// <param name="radius">The room that was left along walls, and will be left around obstacles.</param>
    internal NavMesh(NavSurface surface, float radius)
    {
        Surface = surface;
        Radius = radius;
    }

    public static NavMesh? Active { get; set; }

    public bool IsEmpty => Surface.Whole.Count == 0;

    internal static void Reset() => Active = null;

    internal NavSurface Surface { get; }
    internal float Radius { get; }

    /// <summary>
    /// The nearest point of the surface within a distance. Ground straight below or above counts before nearer ground
    /// to the side.
    /// </summary>
    public static bool Sample(Vector3 point, float distance, int areas, out NavHit hit)
    {
        hit = default;
        if (SurfaceOf(areas)?.FindNearest(point, distance, -1, out Vector3 nearest) is null)
            return false;
        hit = new(nearest, Vector3.UnitY, Vector3.Distance(point, nearest), 0, true);
        return true;
    }

    /// <summary>
    /// False only when no path can be said at all; a partial one ends at the nearest reachable point.
    /// </summary>
    public static bool CalculatePath(Vector3 from, Vector3 to, int areas, NavPath path)
    {
        path.Clear();
        NavSurface? surface = SurfaceOf(areas);
        return surface is not null && Find(surface, from) is { } start && FindPath(surface, start, to, path);
    }

    /// <summary>The nearest point of a wall or of the surface's end.</summary>
    public static bool ClosestEdge(Vector3 point, int areas, out NavHit hit)
    {
        hit = default;
        if (SurfaceOf(areas) is not { } surface)
            return false;
        if (!surface.FindNearestWall(point, out Vector3 nearest, out Vector2 wall))
            return false;
        hit = new(nearest, AwayFrom(wall), Vector3.Distance(point, nearest), 0, true);
        return true;
    }

    /// <summary>True when a wall lies between the points; the hit tells where, or else the end.</summary>
    public static bool Raycast(Vector3 from, Vector3 to, int areas, out NavHit hit)
    {
        hit = default;
        if (SurfaceOf(areas) is not { } surface || Find(surface, from) is not { } walker)
            return false;
        Vector3 start = walker.Position;
        bool isBlocked = !walker.Walk(NavMap.Flat(to), out Vector2 wall);
        Vector3 normal = isBlocked ? AwayFrom(wall) : Vector3.UnitY;
        hit = new(walker.Position, normal, Vector3.Distance(start, walker.Position), 0, isBlocked);
        return isBlocked;
    }

    /// <summary>How far somebody comes who goes straight to a point, and along the walls that are in his way.</summary>
    public static Vector3 Slide(Vector3 from, Vector3 to, int areas)
    {
        if (SurfaceOf(areas) is not { } surface || Find(surface, from) is not { } walker)
            return from;
        walker.Slide(NavMap.Flat(to));
        return walker.Position;
    }

    // The same for a mesh that belongs to no scene, as servers have it. One thread at a time may ask it.

    /// <summary>The nearest point of this surface.</summary>
    public Vector3 FindNearest(Vector3 point)
    {
        Surface.FindNearest(point, float.PositiveInfinity, -1, out Vector3 nearest);
        return nearest;
    }

    /// <summary>How far somebody comes who goes straight to a point, and along the walls that are in his way.</summary>
    public Vector3 Walk(Vector3 from, Vector3 to)
    {
        NavWalker walker = Find(Surface, from)!.Value;
        walker.Slide(NavMap.Flat(to));
        return walker.Position;
    }

    /// <summary>How far somebody comes who goes straight to a point and stops at the first wall.</summary>
    public Vector3 Reach(Vector3 from, Vector3 to)
    {
        NavWalker walker = Find(Surface, from)!.Value;
        walker.Walk(NavMap.Flat(to), out _);
        return walker.Position;
    }

    /// <summary>False only when no path can be said at all; a partial one ends at the nearest reachable point.</summary>
    public bool FindPath(Vector3 from, Vector3 to, NavPath path) => FindPath(Surface, Find(Surface, from)!.Value, to, path);

    /// <summary>As files hold it.</summary>
    public byte[] Save() => NavMeshReader.Write(this);

    internal static NavSurface? SurfaceOf(int areas)
    {
        NavMesh? mesh = Active == null ? null : Active;
        NavObstacle.CutAll(mesh);
        return (areas & FIRST_AREA) != 0 ? mesh?.Surface : null;
    }

    internal static NavWalker? Find(NavSurface surface, Vector3 point, float distance = float.PositiveInfinity) =>
        surface.FindNearest(point, distance, -1, out Vector3 nearest) is { } polygon
            ? new(polygon, NavMap.Flat(nearest))
            : null;

    internal static bool FindPath(NavSurface surface, NavWalker from, Vector3 target, NavPath path)
    {
        NavPolygon end = surface.FindNearest(target, float.PositiveInfinity, -1, out Vector3 nearest)!;
        if (end.Island != from.Polygon.Island)
            end = surface.FindNearest(target, float.PositiveInfinity, from.Polygon.Island, out nearest)!;
        if (!(mSearch ??= new()).Find(surface, from, new(end, NavMap.Flat(nearest)), path))
            return false;
        float missed = Vector2.Distance(NavMap.Flat(nearest), NavMap.Flat(target));
        path.Status = missed <= SAME_PLACE ? NavPathStatus.Complete : NavPathStatus.Partial;
        return true;
    }

    /// <summary>Walls run with the surface on their left.</summary>
    private static Vector3 AwayFrom(Vector2 wall) => new(-wall.Y, 0, wall.X);
}
