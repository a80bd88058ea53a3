namespace Engine;

public record struct RayHit(Vector3 Point, Vector3 Normal, float Distance, Collider Collider)
{
    public readonly Transform Transform => Collider.Transform;
}

public static class Physics
{
    public static bool Raycast(Ray ray, out RayHit hit, float distance = float.PositiveInfinity, int layers = -1) => throw new NotImplementedException();
    /// <summary>Nearest first.</summary>
    public static RayHit[] RaycastAll(Ray ray, float distance = float.PositiveInfinity, int layers = -1) => throw new NotImplementedException();
    public static int RaycastAll(Ray ray, List<RayHit> into, float distance = float.PositiveInfinity, int layers = -1) => throw new NotImplementedException();
    /// <summary>A collider that overlaps the capsule at its start reports the point (0, 0, 0) and the distance 0.</summary>
    public static RayHit[] CapsuleSweepAll(Vector3 start, Vector3 end, float radius, Vector3 direction, float distance = float.PositiveInfinity, int layers = -1) => throw new NotImplementedException();
    public static Collider[] OverlapSphere(Vector3 center, float radius, int layers = -1) => throw new NotImplementedException();
    public static Collider[] OverlapBox(Vector3 center, Vector3 extents, Quaternion rotation, int layers = -1) => throw new NotImplementedException();
    public static Collider[] OverlapCapsule(Vector3 start, Vector3 end, float radius, int layers = -1) => throw new NotImplementedException();
}
