namespace Engine;

/// <summary>The point at which a ray or a moving body first hits a collider.</summary>
public record struct RayHit(Vector3 Point, Vector3 Normal, float Distance, Collider Collider)
{
    public readonly Transform Transform => Collider.Transform;
}
