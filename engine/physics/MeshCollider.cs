using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// The triangles of a mesh. Rays meet their fronts only; whatever lies within the mesh overlaps nothing.
/// </summary>
public sealed class MeshCollider : Collider
{
    private int mKnown = -1;
    private MeshShape mShape = MeshShape.None;

    /// <summary>Assign one that has changed anew.</summary>
    public Mesh? Mesh
    {
        get;
        set
        {
            SetShape(ref field, value);
            // By the first question it may be sorted.
            if (value != null)
                _ = value.Shape;
        }
    }

    public override Bounds Bounds => Mesh == null
        ? new(Transform.Position, default)
        : Mesh.Bounds.Transform(Transform.LocalToWorld);

    internal override bool Cast(Vector3 origin, Vector3 way, out float time, out Vector3 normal)
    {
        Renew();
        // The times are the same in every space.
        Matrix4x4 inverse = Transform.WorldToLocal;
        normal = default;
        if (!mShape.Cast(Vector3.Transform(origin, inverse), Vector3.TransformNormal(way, inverse), out time, out int triangle))
            return false;
        (Vector3 a, Vector3 b, Vector3 c) = WorldTriangle(triangle, Transform.LocalToWorld);
        normal = Vector3.Normalize(Vector3.Cross(b - a, c - a));
        // A mirrored mesh is seen from its other side.
        if (Vector3.Dot(normal, way) > 0)
            normal = -normal;
        return true;
    }

    internal override bool Sweep(in Solid body, Vector3 way, out float time, out Vector3 point, out Vector3 normal)
    {
        Renew();
        Bounds start = body.Bounds, end = start with { Center = start.Center + way };
        var sweep = new BodySweep(this, body, way, start.Union(end).Transform(Transform.WorldToLocal));
        mShape.Tree.Visit(ref sweep);
        (time, point, normal) = (sweep.Time, sweep.Point, sweep.Normal);
        return time < float.PositiveInfinity;
    }

    internal override bool Overlaps(in Solid body) =>
        Sweep(body, default, out float time, out _, out _) && time == 0;

    private void Renew()
    {
        if (mKnown == ShapeVersion)
            return;
        mKnown = ShapeVersion;
        mShape = MeshShape.None;
        if (Mesh != null)
            mShape = Mesh.Shape.GetAwaiter().GetResult();
    }

    private (Vector3 A, Vector3 B, Vector3 C) WorldTriangle(int index, in Matrix4x4 matrix)
    {
        (Vector3 a, Vector3 b, Vector3 c) = mShape[index];
        return (Vector3.Transform(a, matrix), Vector3.Transform(b, matrix), Vector3.Transform(c, matrix));
    }

    private struct BodySweep(MeshCollider mesh, Solid body, Vector3 way, Bounds region) : IBoundsVisitor
    {
        private readonly Matrix4x4 mMatrix = mesh.Transform.LocalToWorld;

        public float Time { get; private set; } = float.PositiveInfinity;
        public Vector3 Point { get; private set; }
        public Vector3 Normal { get; private set; }
        public readonly float Limit => 0;

        public readonly float DistanceTo(in Bounds box) => box.Intersects(region) ? 0 : float.PositiveInfinity;

        public void Visit(int item)
        {
            (Vector3 a, Vector3 b, Vector3 c) = mesh.WorldTriangle(item, mMatrix);
            var triangle = new Sheet(a - a, b - a, c - a);
            if (body.Overlaps(triangle, a))
                (Time, Point, Normal) = (0, default, default);
            if (Time == 0 || way == default)
                return;
            if (!body.Sweep(way, triangle, a, out float time, out Vector3 point, out Vector3 normal))
                return;
            if (time < Time)
                (Time, Point, Normal) = (time, point, normal);
        }
    }

    /// <summary>One triangle for the narrow phase.</summary>
    private readonly record struct Sheet(Vector3 A, Vector3 B, Vector3 C) : ISupportMappable
    {
        public void SupportMap(in JVector direction, out JVector result)
        {
            Vector3 way = direction;
            float a = Vector3.Dot(A, way), b = Vector3.Dot(B, way), c = Vector3.Dot(C, way);
            result = a >= b && a >= c ? A : b >= c ? B : C;
        }

        public void GetCenter(out JVector point) => point = (A + B + C) / 3;
    }
}
