namespace Engine;

public record struct RayHit(Vector3 Point, Vector3 Normal, float Distance, Collider Collider)
{
    public readonly Transform Transform => Collider.Transform;
}
