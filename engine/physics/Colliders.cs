namespace Engine;

/// <summary>A shape that physics queries find. There is no simulation.</summary>
public abstract class Collider : Component
{
    public bool Enabled { get; set; } = true;
    public bool IsTrigger { get; set; }
    /// <summary>In world space, from the transform as it is now.</summary>
    public abstract Bounds Bounds { get; }
    /// <summary>The nearest point of the shape; the point itself when it lies inside.</summary>
    public Vector3 ClosestPoint(Vector3 point) => throw new NotImplementedException();
    public bool Raycast(Ray ray, float distance, out RayHit hit) => throw new NotImplementedException();
}

public sealed class BoxCollider : Collider
{
    public Vector3 Center { get; set; }
    public Vector3 Size { get; set; } = Vector3.One;
    public override Bounds Bounds => throw new NotImplementedException();
}

public sealed class SphereCollider : Collider
{
    public Vector3 Center { get; set; }
    public float Radius { get; set; } = 0.5f;
    public override Bounds Bounds => throw new NotImplementedException();
}

public sealed class CapsuleCollider : Collider
{
    public Vector3 Center { get; set; }
    public float Radius { get; set; } = 0.5f;
    /// <summary>Ends included.</summary>
    public float Height { get; set; } = 2;
    /// <summary>0, 1 or 2 for x, y or z.</summary>
    public int Axis { get; set; } = 1;
    public override Bounds Bounds => throw new NotImplementedException();
}

public sealed class MeshCollider : Collider
{
    public Mesh? Mesh { get; set; }
    public override Bounds Bounds => throw new NotImplementedException();
}
