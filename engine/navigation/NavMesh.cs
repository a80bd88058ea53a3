namespace Engine;

public record struct NavHit(Vector3 Position, Vector3 Normal, float Distance, int Area, bool Hit);

public enum NavPathStatus { Complete, Partial, Invalid }

public sealed class NavPath
{
    public NavPathStatus Status { get; internal set; } = NavPathStatus.Invalid;
    public List<Vector3> Corners { get; } = [];
}

/// <summary>The walkable surface of the scene, as polygons that the packer baked. Queries go to the active one.</summary>
public sealed class NavMesh : EngineObject
{
    public const int ALL_AREAS = -1;

    public static NavMesh? Active { get; set; }

    /// <summary>The nearest point of the surface within a distance.</summary>
    public static bool Sample(Vector3 point, float distance, int areas, out NavHit hit)
    {
        hit = default;
        return Active == null ? false : throw new NotImplementedException();
    }
    /// <summary>False only when no path can be said at all; a partial one ends at the nearest reachable point.</summary>
    public static bool CalculatePath(Vector3 from, Vector3 to, int areas, NavPath path) => throw new NotImplementedException();
    public static bool ClosestEdge(Vector3 point, int areas, out NavHit hit) => throw new NotImplementedException();
    /// <summary>True when a wall lies between the points; the hit tells where.</summary>
    public static bool Raycast(Vector3 from, Vector3 to, int areas, out NavHit hit) => throw new NotImplementedException();
}
