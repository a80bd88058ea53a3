namespace Engine;

/// <summary>
/// The walkable surface of a scene, as polygons that the packer has calculated in advance. The static methods use the
/// active mesh. Their parameter "areas" is a bit mask. All ground belongs to the first area, so a search without its
/// bit finds nothing.
/// </summary>
public sealed class NavMesh : EngineObject
{
    public const int ALL_AREAS = -1;

    private const int FIRST_AREA = 1;
    /// <summary>
    /// A path is complete if it ends nearer to its target than this, in metres. Differences in height don't count.
    /// </summary>
    private const float TARGET_TOLERANCE = 0.1f;

    /// <summary>Each thread has its own search, because servers use their meshes on several threads.</summary>
    [ThreadStatic]
    private static NavSearch? mSearch;

    /// <param name="radius">The distance that the mesh keeps from walls, and will keep from obstacles.</param>
    internal NavMesh(NavSurface surface, float radius)
    {
        Surface = surface;
        Radius = radius;
    }

    public static NavMesh? Active { get; set; }

    public bool IsEmpty => Surface.BakedPolygons.Count == 0;

    internal static void Reset() => Active = null;

    internal NavSurface Surface { get; }
    internal float Radius { get; }

    /// <summary>
    /// Finds the nearest point of the surface within a distance. Ground straight below or above the point counts as
    /// only half as far away.
    /// </summary>
    public static bool Sample(Vector3 point, float distance, int areas, out NavHit hit)
    {
        hit = default;
        NavSurface? surface = UpdateAndGetSurface(areas);
        if (surface is null)
            return false;
        NavPolygon? polygon = surface.FindNearest(point, distance, NavSurface.ALL_ISLANDS, out Vector3 nearest);
        if (polygon is null)
            return false;
        hit = new(nearest, Vector3.UnitY, Vector3.Distance(point, nearest), Area: 0, Hit: true);
        return true;
    }

    /// <summary>
    /// Finds the shortest path. If the target can't be reached, the path ends at the nearest reachable point. Returns
    /// false only if there is no path at all, for example without a mesh.
    /// </summary>
    public static bool CalculatePath(Vector3 from, Vector3 to, int areas, NavPath path)
    {
        path.Clear();
        NavSurface? surface = UpdateAndGetSurface(areas);
        if (surface is null || CreateWalker(surface, from) is not { } start)
            return false;
        return FindPath(surface, start, to, path);
    }

    /// <summary>Finds the nearest point of a wall or of the surface's border. Returns false if there is none.</summary>
    public static bool FindClosestEdge(Vector3 point, int areas, out NavHit hit)
    {
        hit = default;
        NavSurface? surface = UpdateAndGetSurface(areas);
        if (surface is null)
            return false;
        if (!surface.FindNearestWall(point, out Vector3 nearest, out Vector2 wall))
            return false;
        hit = new(nearest, GetWallNormal(wall), Vector3.Distance(point, nearest), Area: 0, Hit: true);
        return true;
    }

    /// <summary>
    /// Returns true if a wall lies on the straight line between two points. The hit is at this wall, or at the end of
    /// the line if there is no wall.
    /// </summary>
    public static bool Raycast(Vector3 from, Vector3 to, int areas, out NavHit hit)
    {
        hit = default;
        NavSurface? surface = UpdateAndGetSurface(areas);
        if (surface is null || CreateWalker(surface, from) is not { } walker)
            return false;
        Vector3 start = walker.Position;
        bool isBlocked = !walker.WalkStraight(NavGeometry.ToMap(to), out Vector2 wall);
        Vector3 normal = isBlocked ? GetWallNormal(wall) : Vector3.UnitY;
        hit = new(walker.Position, normal, Vector3.Distance(start, walker.Position), Area: 0, Hit: isBlocked);
        return isBlocked;
    }

    /// <summary>
    /// Returns the point that an entity reaches if it goes towards a target and slides along the walls in its way.
    /// </summary>
    public static Vector3 Slide(Vector3 from, Vector3 to, int areas)
    {
        NavSurface? surface = UpdateAndGetSurface(areas);
        if (surface is null || CreateWalker(surface, from) is not { } walker)
            return from;
        walker.Slide(NavGeometry.ToMap(to));
        return walker.Position;
    }

    // The following methods are for a mesh that belongs to no scene, as on servers. Only one thread at a time may use
    // such a mesh.

    /// <summary>Returns the nearest point of this surface.</summary>
    public Vector3 FindNearest(Vector3 point)
    {
        Surface.FindNearest(point, float.PositiveInfinity, NavSurface.ALL_ISLANDS, out Vector3 nearest);
        return nearest;
    }

    /// <summary>
    /// Returns the point that an entity reaches if it goes towards a target and slides along the walls in its way.
    /// </summary>
    public Vector3 SlideTo(Vector3 from, Vector3 to)
    {
        NavWalker walker = CreateWalker(Surface, from)!.Value;
        walker.Slide(NavGeometry.ToMap(to));
        return walker.Position;
    }

    /// <summary>
    /// Returns the point that an entity reaches if it goes towards a target and stops at the first wall.
    /// </summary>
    public Vector3 WalkStraight(Vector3 from, Vector3 to)
    {
        NavWalker walker = CreateWalker(Surface, from)!.Value;
        walker.WalkStraight(NavGeometry.ToMap(to), out _);
        return walker.Position;
    }

    /// <summary>
    /// Finds the shortest path. If the target can't be reached, the path ends at the nearest reachable point. Returns
    /// false only if there is no path at all.
    /// </summary>
    public bool FindPath(Vector3 from, Vector3 to, NavPath path) => FindPath(Surface, CreateWalker(Surface, from)!.Value, to, path);

    /// <summary>Returns the content of a .navmesh file.</summary>
    public byte[] ToBytes() => NavMeshReader.Write(this);

    /// <summary>
    /// Returns the surface of the active mesh, after cutting out the ground under the current obstacles. Returns null if
    /// there is no mesh, or if the areas don't include its ground.
    /// </summary>
    internal static NavSurface? UpdateAndGetSurface(int areas)
    {
        NavMesh? mesh = Active.OrNull();
        NavObstacle.UpdateAll(mesh);
        return (areas & FIRST_AREA) != 0 ? mesh?.Surface : null;
    }

    /// <summary>Creates a walker at the nearest point of the surface; null if no point is within the distance.</summary>
    internal static NavWalker? CreateWalker(NavSurface surface, Vector3 point, float distance = float.PositiveInfinity)
    {
        NavPolygon? polygon = surface.FindNearest(point, distance, NavSurface.ALL_ISLANDS, out Vector3 nearest);
        if (polygon is null)
            return null;
        return new NavWalker(polygon, NavGeometry.ToMap(nearest));
    }

    internal static bool FindPath(NavSurface surface, NavWalker from, Vector3 target, NavPath path)
    {
        NavPolygon end = surface.FindNearest(target, float.PositiveInfinity, NavSurface.ALL_ISLANDS, out Vector3 nearest)!;
        // If the target can't be reached, go to the nearest point of the island on which the path begins.
        if (end.Island != from.Polygon.Island)
            end = surface.FindNearest(target, float.PositiveInfinity, from.Polygon.Island, out nearest)!;

        mSearch ??= new();
        bool isFound = mSearch.Find(surface, from, new(end, NavGeometry.ToMap(nearest)), path);
        if (!isFound)
            return false;
        float distanceFromTarget = Vector2.Distance(NavGeometry.ToMap(nearest), NavGeometry.ToMap(target));
        path.Status = distanceFromTarget <= TARGET_TOLERANCE ? NavPathStatus.Complete : NavPathStatus.Partial;
        return true;
    }

    /// <summary>Returns the direction from a wall into the surface, which is always on the wall's left.</summary>
    private static Vector3 GetWallNormal(Vector2 wall) => new(-wall.Y, 0, wall.X);
}
