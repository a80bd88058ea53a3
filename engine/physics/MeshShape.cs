namespace Engine;

/// <summary>The triangles of a mesh, sorted by place. Many colliders can share them.</summary>
internal sealed class MeshShape
{
    public static readonly MeshShape None = new([], []);

    private readonly Vector3[] mPositions;
    private readonly int[] mIndices;

    private MeshShape(Vector3[] positions, int[] indices)
    {
        mPositions = positions;
        mIndices = indices;
        Tree = new(MeshMaths.TriangleBoundsOf(positions, indices));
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

    /// <summary>Finds the first triangle whose front a ray meets.</summary>
    /// <param name="time">In lengths of the way.</param>
    public bool Cast(Vector3 origin, Vector3 way, out float time, out int triangle)
    {
        var cast = new RayCast(this, origin, way);
        Tree.Visit(ref cast);
        (time, triangle) = (cast.Limit, cast.Triangle);
        return triangle >= 0;
    }

    /// <summary>Sorts them on another thread: the ground of a valley takes longer than a frame.</summary>
    public static Task<MeshShape> Sort(Mesh mesh)
    {
        Vector3[] positions = mesh.Positions;
        int[][] submeshes = [.. Enumerable.Range(0, mesh.SubmeshCount)
            .Where(submesh => mesh.GetTopology(submesh) == MeshTopology.Triangles)
            .Select(mesh.GetTriangles)];
        return Task.Run(() => new MeshShape(positions, [.. submeshes.SelectMany(indices => indices)]));
    }

    private struct RayCast(MeshShape shape, Vector3 origin, Vector3 way) : IBoundsVisitor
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
            (Vector3 a, Vector3 b, Vector3 c) = shape[item];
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
}
