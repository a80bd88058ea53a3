namespace Engine;

/// <summary>
/// A shape that physics queries can find. Nothing moves or collides by itself, because there is no simulation.
/// </summary>
public abstract class Collider : Component
{
    public bool Enabled { get; set; } = true;
    public bool IsTrigger { get; set; }
    /// <summary>The bounds in world space. They always match the current transform.</summary>
    public abstract Bounds Bounds { get; }

    /// <summary>Increases whenever the shape itself changes.</summary>
    internal int ShapeVersion { get; private set; }
    /// <summary>The collider's entry in the tree; null while its object is inactive.</summary>
    internal ColliderEntry? Entry { get; set; }

    /// <summary>Casts a ray against this collider only, even if the collider is disabled.</summary>
    public bool Raycast(Ray ray, float distance, out RayHit hit)
    {
        hit = default;
        // A ray's direction has length 1, so the time is the distance.
        bool isHit = CastRay(ray.Origin, ray.Direction, out float hitDistance, out Vector3 normal);
        if (!isHit || hitDistance > distance)
            return false;
        hit = new(ray.GetPoint(hitDistance), normal, hitDistance, this);
        return true;
    }

    /// <summary>
    /// Casts a ray against the shape. Only hits from outside count. The resulting time is the distance to the hit,
    /// divided by the length of the direction.
    /// </summary>
    internal abstract bool CastRay(Vector3 origin, Vector3 direction, out float time, out Vector3 normal);

    /// <summary>
    /// Moves a body and finds the first point at which it hits the shape. The resulting time is the part of the
    /// movement until the hit, or 0 if the body overlaps the shape already.
    /// </summary>
    internal abstract bool Sweep(in Solid body, Vector3 movement, out float time, out Vector3 point, out Vector3 normal);

    internal abstract bool Overlaps(in Solid body);

    internal override void OnActivated() => ColliderTree.Add(this);

    internal override void OnDeactivated() => ColliderTree.Remove(this);

    private protected void SetShapeProperty<T>(ref T field, T value)
    {
        field = value;
        ShapeVersion++;
        Entry?.MarkStale();
    }
}

/// <summary>A collider whose shape is a single convex body.</summary>
public abstract class SolidCollider : Collider
{
    private Solid mSolid;
    /// <summary>The versions of the transform and the shape for which the body was created.</summary>
    private (int Transform, int Shape) mSolidVersions = (-1, 0);

    public sealed override Bounds Bounds => Solid.Bounds;

    /// <summary>The body in world space. It always matches the current transform.</summary>
    internal Solid Solid
    {
        get
        {
            (int, int) versions = (Transform.Version, ShapeVersion);
            if (mSolidVersions == versions)
                return mSolid;
            mSolidVersions = versions;
            mSolid = CreateSolid();
            return mSolid;
        }
    }

    internal sealed override bool CastRay(Vector3 origin, Vector3 direction, out float time, out Vector3 normal) =>
        Solid.CastRay(origin, direction, out time, out normal);

    internal sealed override bool Sweep(
        in Solid body, Vector3 movement, out float time, out Vector3 point, out Vector3 normal)
    {
        Solid solid = Solid;
        return body.Sweep(movement, solid, solid.Center, out time, out point, out normal);
    }

    internal sealed override bool Overlaps(in Solid body)
    {
        Solid solid = Solid;
        return body.Overlaps(solid, solid.Center);
    }

    private protected abstract Solid CreateSolid();
}
