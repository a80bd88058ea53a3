namespace Engine;

/// <summary>A shape that physics queries find. There is no simulation.</summary>
public abstract class Collider : Component
{
    public bool Enabled { get; set; } = true;
    public bool IsTrigger { get; set; }
    /// <summary>In world space, from the transform as it is now.</summary>
    public abstract Bounds Bounds { get; }

    /// <summary>Grows whenever the shape itself changes.</summary>
    internal int ShapeVersion { get; private set; }
    /// <summary>Its entry in the tree while the object is active.</summary>
    internal ColliderEntry? Entry { get; set; }

    /// <summary>Meets this collider only, also while it is disabled.</summary>
    public bool Raycast(Ray ray, float distance, out RayHit hit)
    {
        hit = default;
        if (!Cast(ray.Origin, ray.Direction, out float at, out Vector3 normal) || at > distance)
            return false;
        hit = new(ray.At(at), normal, at, this);
        return true;
    }

    /// <summary>Whether a line meets the shape from outside, and after how many times the way.</summary>
    internal abstract bool Cast(Vector3 origin, Vector3 way, out float time, out Vector3 normal);

    /// <summary>
    /// Whether a moving body meets the shape, and after how many times the way; 0 where they overlap.
    /// </summary>
    internal abstract bool Sweep(in Solid body, Vector3 way, out float time, out Vector3 point, out Vector3 normal);

    internal abstract bool Overlaps(in Solid body);

    internal override void Activated() => ColliderTree.Add(this);

    internal override void Deactivated() => ColliderTree.Remove(this);

    private protected void SetShape<T>(ref T field, T value)
    {
        field = value;
        ShapeVersion++;
        Entry?.MarkStale();
    }
}

/// <summary>A collider that is a single convex body.</summary>
public abstract class SolidCollider : Collider
{
    private Solid mSolid;
    private (int Transform, int Shape) mKnown = (-1, 0);

    public sealed override Bounds Bounds => Solid.Bounds;

    /// <summary>In world space, from the transform as it is now.</summary>
    internal Solid Solid
    {
        get
        {
            (int, int) now = (Transform.Version, ShapeVersion);
            if (mKnown == now)
                return mSolid;
            mKnown = now;
            return mSolid = MakeSolid();
        }
    }

    internal sealed override bool Cast(Vector3 origin, Vector3 way, out float time, out Vector3 normal) =>
        Solid.Cast(origin, way, out time, out normal);

    internal sealed override bool Sweep(
        in Solid body, Vector3 way, out float time, out Vector3 point, out Vector3 normal)
    {
        Solid solid = Solid;
        return body.Sweep(way, solid, solid.Center, out time, out point, out normal);
    }

    internal sealed override bool Overlaps(in Solid body)
    {
        Solid solid = Solid;
        return body.Overlaps(solid, solid.Center);
    }

    private protected abstract Solid MakeSolid();
}
