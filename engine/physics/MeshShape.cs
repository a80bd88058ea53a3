namespace Engine;

/// <summary>
/// The triangles of a mesh, in a tree that is sorted by position. All colliders with this mesh share it.
/// </summary>
internal sealed class MeshShape
{
    public static readonly MeshShape Empty = new([], []);

    private readonly Vector3[] mPositions;
    private readonly int[] mIndices;

    private MeshShape(Vector3[] positions, int[] indices)
    {
        mPositions = positions;
        mIndices = indices;
        Tree = new(MeshMaths.GetTriangleBounds(positions, indices));
    }

    public BoundsTree Tree { get; }

    public (Vector3 A, Vector3 B, Vector3 C) this[int triangle]
    {
        get
        {
            ReadOnlySpan<int> corners = mIndices.AsSpan(triangle * 3, 3);
            return (mPositions[corners[0]], mPositions[corners[1]], mPositions[corners[2]]);
        }
    }

    /// <summary>Finds the first triangle whose front side a ray hits.</summary>
    /// <param name="time">The distance to the triangle, divided by the length of the direction.</param>
    public bool CastRay(Vector3 origin, Vector3 direction, out float time, out int triangle)
    {
        var cast = new RayCast(this, origin, direction);
        Tree.Visit(ref cast);
        time = cast.Limit;
        triangle = cast.Triangle;
        return triangle >= 0;
    }

    /// <summary>
    /// Collects and sorts the triangles of a mesh on another thread, because for a large landscape this takes longer
    /// than a frame.
    /// </summary>
    public static Task<MeshShape> CreateAsync(Mesh mesh)
    {
        Vector3[] positions = mesh.Positions;
        int[][] submeshes = [.. Enumerable.Range(0, mesh.SubmeshCount)
            .Where(submesh => mesh.GetTopology(submesh) == MeshTopology.Triangles)
            .Select(mesh.GetTriangles)];
        return Task.Run(() => new MeshShape(positions, [.. submeshes.SelectMany(indices => indices)]));
    }

    private struct RayCast(MeshShape shape, Vector3 origin, Vector3 direction) : IBoundsVisitor
    {
        private const float TOLERANCE = 1e-5f;

        /// <summary>The index of the triangle that the ray hits first; -1 if there is none.</summary>
        public int Triangle { get; private set; } = -1;
        public float Limit { get; private set; } = float.MaxValue;

        public readonly float DistanceTo(in Bounds box)
        {
            // For each axis, the times at which the ray passes the two sides of the box.
            Vector3 a = (box.Min - origin) / direction, b = (box.Max - origin) / direction;
            float enter = 0, leave = float.MaxValue;
            for (int axis = 0; axis < 3; axis++)
            {
                bool isParallelToSides = direction[axis] == 0;
                if (isParallelToSides)
                {
                    float tolerance = TOLERANCE * (1 + Math.Abs(origin[axis]));
                    if (Math.Abs(origin[axis] - box.Center[axis]) > box.Extents[axis] + tolerance)
                        return float.PositiveInfinity;
                    continue;
                }
                enter = Math.Max(enter, Math.Min(a[axis], b[axis]));
                leave = Math.Min(leave, Math.Max(a[axis], b[axis]));
            }
            // A ray enters and leaves a flat box at the same time. Without this tolerance, rounding could hide the box.
            return enter <= leave * 1.00001f ? enter : float.PositiveInfinity;
        }

        public void Visit(int item)
        {
            (Vector3 a, Vector3 b, Vector3 c) = shape[item];
            Vector3 ab = b - a, ac = c - a, directionCrossAc = Vector3.Cross(direction, ac);
            float determinant = Vector3.Dot(ab, directionCrossAc);
            bool isBackSide = determinant <= 0;
            if (isBackSide)
                return;

            // The ray meets the triangle's plane at a + (u * ab + v * ac) / determinant.
            Vector3 toOrigin = origin - a, toOriginCrossAb = Vector3.Cross(toOrigin, ab);
            float u = Vector3.Dot(toOrigin, directionCrossAc);
            float v = Vector3.Dot(direction, toOriginCrossAb);
            float time = Vector3.Dot(ac, toOriginCrossAb) / determinant;
            // Enlarge each triangle a little. Otherwise a ray could pass between two triangles that share an edge.
            float margin = TOLERANCE * determinant;
            bool isOutside = u < -margin || v < -margin || u + v > determinant + margin;
            if (isOutside || time < 0 || time >= Limit)
                return;
            Limit = time;
            Triangle = item;
        }
    }
}
