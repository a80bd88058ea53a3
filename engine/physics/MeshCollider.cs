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
        Matrix4x4 inverse = Transform.WorldToLocal;
        var cast = new RayCast(this, Vector3.Transform(origin, inverse), Vector3.TransformNormal(way, inverse));
        mShape.Tree.Visit(ref cast);
        time = cast.Limit;
        normal = default;
        if (cast.Triangle < 0)
            return false;
        (Vector3 a, Vector3 b, Vector3 c) = WorldTriangle(cast.Triangle, Transform.LocalToWorld);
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

    /// <summary>Works in the mesh's own space; the times are the same in every space.</summary>
    private struct RayCast(MeshCollider mesh, Vector3 origin, Vector3 way) : IBoundsVisitor
    {
        private const float HAIR = 1e-5f;

        public int Triangle { get; private set; } = -1;
        public float Limit { get; private set; } = float.MaxValue;

        public readonly float DistanceTo(in Bounds box)
        {
            Vector3 a = (box.Min - origin) / way, b = (box.Max - origin) / way;
            float enter = 0, leave = float.MaxValue;
            for (int axis = 0; axis < 3; axis++)
            {
                if (way[axis] == 0)
                {
                    if (Math.Abs(origin[axis] - box.Center[axis]) > box.Extents[axis] + HAIR * (1 + Math.Abs(origin[axis])))
                        return float.PositiveInfinity;
                    continue;
                }
                enter = Math.Max(enter, Math.Min(a[axis], b[axis]));
                leave = Math.Min(leave, Math.Max(a[axis], b[axis]));
            }
            // Flat boxes are left where they are entered, but for rounding.
            return enter <= leave * 1.00001f ? enter : float.PositiveInfinity;
        }

        public void Visit(int item)
        {
            (Vector3 a, Vector3 b, Vector3 c) = mesh.mShape[item];
            Vector3 ab = b - a, ac = c - a, across = Vector3.Cross(way, ac);
            float facing = Vector3.Dot(ab, across);
            if (facing <= 0)
                return;
            Vector3 from = origin - a, turned = Vector3.Cross(from, ab);
            float u = Vector3.Dot(from, across), v = Vector3.Dot(way, turned), time = Vector3.Dot(ac, turned) / facing;
            // So much wider than it is, or a ray could go between two that share an edge.
            float edge = HAIR * facing;
            if (u < -edge || v < -edge || u + v > facing + edge || time < 0 || time >= Limit)
                return;
            Limit = time;
            Triangle = item;
        }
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
