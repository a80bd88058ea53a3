using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Engine;

/// <summary>
/// The triangles of a mesh. Rays only hit their front sides. A body that is completely inside the mesh doesn't overlap
/// it.
/// </summary>
public sealed class MeshCollider : Collider
{
    /// <summary>The version of the shape to which <see cref="mShape"/> belongs.</summary>
    private int mKnownVersion = -1;
    private MeshShape mShape = MeshShape.Empty;

    /// <summary>The mesh. If its triangles have changed, assign it again.</summary>
    public Mesh? Mesh
    {
        get;
        set
        {
            SetShapeProperty(ref field, value);
            // This starts sorting the triangles in the background, so that they may be ready for the first query.
            if (value != null)
                _ = value.ColliderShape;
        }
    }

    public override Bounds Bounds => Mesh == null
        ? new(Transform.Position, default)
        : Mesh.Bounds.Transform(Transform.LocalToWorld);

    internal override bool CastRay(Vector3 origin, Vector3 direction, out float time, out Vector3 normal)
    {
        UpdateShape();
        // Convert the ray to the mesh's own space. The resulting time is the same there, because the distance and the
        // length of the direction change by the same factor.
        Matrix4x4 inverse = Transform.WorldToLocal;
        Vector3 localOrigin = Vector3.Transform(origin, inverse);
        Vector3 localDirection = Vector3.TransformNormal(direction, inverse);
        normal = default;
        if (!mShape.CastRay(localOrigin, localDirection, out time, out int triangle))
            return false;

        (Vector3 a, Vector3 b, Vector3 c) = GetWorldTriangle(triangle, Transform.LocalToWorld);
        normal = Vector3.Normalize(Vector3.Cross(b - a, c - a));
        // A negative scale turns the triangles inside out, and the normal with them.
        if (Vector3.Dot(normal, direction) > 0)
            normal = -normal;
        return true;
    }

    internal override bool Sweep(in Solid body, Vector3 movement, out float time, out Vector3 point, out Vector3 normal)
    {
        UpdateShape();
        Bounds start = body.Bounds, end = start with { Center = start.Center + movement };
        Bounds localRegion = start.Union(end).Transform(Transform.WorldToLocal);
        var sweep = new BodySweep(this, body, movement, localRegion);
        mShape.Tree.Visit(ref sweep);
        time = sweep.Time;
        point = sweep.Point;
        normal = sweep.Normal;
        return time < float.PositiveInfinity;
    }

    internal override bool Overlaps(in Solid body) =>
        Sweep(body, default, out float time, out _, out _) && time == 0;

    private void UpdateShape()
    {
        if (mKnownVersion == ShapeVersion)
            return;
        mKnownVersion = ShapeVersion;
        mShape = MeshShape.Empty;
        if (Mesh != null)
            mShape = Mesh.ColliderShape.GetAwaiter().GetResult();
    }

    private (Vector3 A, Vector3 B, Vector3 C) GetWorldTriangle(int index, in Matrix4x4 matrix)
    {
        (Vector3 a, Vector3 b, Vector3 c) = mShape[index];
        return (Vector3.Transform(a, matrix), Vector3.Transform(b, matrix), Vector3.Transform(c, matrix));
    }

    /// <summary>Finds the first triangle that a moving body hits.</summary>
    /// <param name="region">The box through which the body moves, in the space of the mesh.</param>
    private struct BodySweep(MeshCollider mesh, Solid body, Vector3 movement, Bounds region) : IBoundsVisitor
    {
        private readonly Matrix4x4 mMatrix = mesh.Transform.LocalToWorld;

        public float Time { get; private set; } = float.PositiveInfinity;
        public Vector3 Point { get; private set; }
        public Vector3 Normal { get; private set; }
        public readonly float Limit => 0;

        public readonly float DistanceTo(in Bounds box) => box.Intersects(region) ? 0 : float.PositiveInfinity;

        public void Visit(int item)
        {
            (Vector3 a, Vector3 b, Vector3 c) = mesh.GetWorldTriangle(item, mMatrix);
            // The collision library needs the corners relative to the triangle's position, which is its first corner.
            var triangle = new CollisionTriangle(a - a, b - a, c - a);
            if (body.Overlaps(triangle, a))
                SetHit(time: 0, point: default, normal: default);
            if (Time == 0 || movement == default)
                return;
            bool isHit = body.Sweep(movement, triangle, a, out float time, out Vector3 point, out Vector3 normal);
            if (isHit && time < Time)
                SetHit(time, point, normal);
        }

        private void SetHit(float time, Vector3 point, Vector3 normal)
        {
            Time = time;
            Point = point;
            Normal = normal;
        }
    }

    /// <summary>A triangle in the form that the collision library needs.</summary>
    private readonly record struct CollisionTriangle(Vector3 A, Vector3 B, Vector3 C) : ISupportMappable
    {
        public void SupportMap(in JVector direction, out JVector result)
        {
            Vector3 towards = direction;
            float a = Vector3.Dot(A, towards), b = Vector3.Dot(B, towards), c = Vector3.Dot(C, towards);
            if (a >= b && a >= c)
                result = A;
            else
                result = b >= c ? B : C;
        }

        public void GetCenter(out JVector point) => point = (A + B + C) / 3;
    }
}
