namespace Engine;

/// <summary>Walks on the navigation mesh and never leaves it. It comes to stand exactly on its reachable end.</summary>
public sealed class NavAgent : Behaviour
{
    /// <summary>Reads back as the reachable end, height included.</summary>
    public Vector3 Destination { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public bool SetDestination(Vector3 target) => throw new NotImplementedException();
    public float Speed { get; set; } = 3.5f;
    public float Acceleration { get; set; } = 8;
    public float AngularSpeed { get; set; } = 120;
    public float StoppingDistance { get; set; }
    public float Radius { get; set; } = 0.5f;
    public float Height { get; set; } = 2;
    public float BaseOffset { get; set; }
    public int Areas { get; set; } = NavMesh.ALL_AREAS;
    /// <summary>Held to the surface the moment it is set, walls included.</summary>
    public Vector3 NextPosition { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector3 Velocity { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public bool UpdatePosition { get; set; } = true;
    public bool UpdateRotation { get; set; } = true;
    public bool PathPending => throw new NotImplementedException();
    public bool HasPath => throw new NotImplementedException();
    public NavPathStatus PathStatus => throw new NotImplementedException();
    public NavPath Path => throw new NotImplementedException();
    public float RemainingDistance => throw new NotImplementedException();
    public bool IsOnMesh => throw new NotImplementedException();
    public bool IsStopped { get; set; }
    public void ResetPath() => throw new NotImplementedException();
    public bool Warp(Vector3 position) => throw new NotImplementedException();
    /// <summary>A walk along the surface by an offset, stopped by walls.</summary>
    public void Move(Vector3 offset) => throw new NotImplementedException();
}

/// <summary>Blocks the polygons that it covers.</summary>
public sealed class NavObstacle : Behaviour
{
    public Vector3 Center { get; set; }
    public Vector3 Size { get; set; } = Vector3.One;
}
