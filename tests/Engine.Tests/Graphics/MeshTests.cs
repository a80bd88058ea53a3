using Xunit;

namespace Engine.Tests.Graphics;

public sealed class MeshTests
{
    /// <summary>The number of indices of the simplest closed shape, which has four triangles.</summary>
    private const int MIN_INDICES = 12;

    /// <summary>The ground consists of 40 x 40 squares with sides of 1 metre. Each square has two triangles.</summary>
    [Fact]
    public void A_large_mesh_without_bones_is_divided_into_cells_of_neighbouring_triangles()
    {
        const int SIDE = 40, MAX_CELL_SIZE = SIDE / 4;
        var corners = new List<Vector3>();
        for (int i = 0; i < SIDE * SIDE; i++)
        {
            var corner = new Vector3(i % SIDE, 0, i / SIDE);
            Vector3 right = corner + Vector3.UnitX, up = corner + Vector3.UnitZ, opposite = right + Vector3.UnitZ;
            corners.AddRange([corner, up, right]);
            corners.AddRange([right, up, opposite]);
        }
        var ground = new Mesh { Positions = [.. corners] };
        ground.SetTriangles(0, [.. Enumerable.Range(0, ground.VertexCount)]);

        MeshCells cells = ground.Cells!;

        // Each triangle belongs to exactly one cell.
        Assert.Equal(ground.GetTriangles(0), cells.Indices.Order());
        Assert.Equal(cells.Indices.Length, cells.Cells.Sum(cell => cell.Count));
        // A cell has only a few triangles, so it is much smaller than the ground if these are neighbours.
        foreach (MeshCells.Cell cell in cells.Cells)
        {
            Assert.True(cell.Box.Size.X <= MAX_CELL_SIZE && cell.Box.Size.Z <= MAX_CELL_SIZE);
            foreach (int index in cells.Indices[cell.FirstIndex..(cell.FirstIndex + cell.Count)])
                AssertContains(cell.Box, ground.Positions[index]);
        }

        ground.BoneWeights = new BoneWeight[ground.VertexCount];
        Assert.Null(ground.Cells);

        static void AssertContains(Bounds box, Vector3 point)
        {
            Vector3 distanceOutside = Vector3.Max(Vector3.Abs(point - box.Center) - box.Extents, default);
            Assert.True(distanceOutside.Length() < 0.001f);
        }
    }

    [Fact]
    public async Task A_combined_mesh_has_simplified_versions_only_if_all_of_its_parts_have_them()
    {
        Mesh ball = CreateBall(), ballWithoutVersions = CreateBall(), combined = new();
        ball.LevelsTask = MeshLevels.ComputeAsync(ball);

        combined.Combine([CreateEntry(ballWithoutVersions), CreateEntry(ball)], mergeSubmeshes: false, useTransforms: false);
        Assert.Null(combined.LevelsTask);

        combined.Combine([CreateEntry(ball), CreateEntry(ball)], mergeSubmeshes: false, useTransforms: false);
        Assert.NotNull(await combined.LevelsTask!);
    }

    [Fact]
    public async Task The_more_a_simplified_version_may_deviate_the_fewer_triangles_it_has()
    {
        Mesh ball = CreateBall();
        int originalCount = ball.GetTriangles(0).Length;

        MeshLevels levels = (await MeshLevels.ComputeAsync(ball)!)!;
        int[] exact = GetSimplifiedTriangles(levels, submesh: 0, maxDeviation: 0.001f);
        int[] fine = GetSimplifiedTriangles(levels, submesh: 0, maxDeviation: 0.02f);
        int[] coarse = GetSimplifiedTriangles(levels, submesh: 0, maxDeviation: 0.1f);

        // With so small a deviation, the ball needs all of its triangles, so there is no simplified version.
        Assert.Empty(exact);
        Assert.InRange(fine.Length, MIN_INDICES, originalCount / 3);
        Assert.InRange(coarse.Length, MIN_INDICES, fine.Length / 2);
    }

    /// <summary>The mesh is combined from two balls with a radius of 1, and the test looks at the second one.</summary>
    [Fact]
    public async Task Simplified_versions_of_a_mesh_keep_its_shape_and_its_colours()
    {
        const int SECOND_BALL = 1;
        Mesh ball = CreateBall(), combined = new();
        ball.LevelsTask = MeshLevels.ComputeAsync(ball);
        combined.Combine([CreateEntry(ball), CreateEntry(ball)], mergeSubmeshes: false, useTransforms: false);

        MeshLevels levels = (await combined.LevelsTask!)!;
        int[] indices = GetSimplifiedTriangles(levels, SECOND_BALL, maxDeviation: 0.02f);

        Assert.InRange(indices.Length, MIN_INDICES, ball.GetTriangles(0).Length / 3);
        // The vertices of the second ball follow those of the first one.
        Assert.All(indices, index => Assert.InRange(index, ball.VertexCount, combined.VertexCount - 1));
        foreach (int[] triangle in indices.Chunk(3))
        {
            // One half of the ball is red and the other one blue. No triangle may have both colours.
            Assert.Single(triangle.Select(index => combined.Colors[index]).Distinct());
            // The triangle is near the surface of the ball, and its front faces outwards.
            Vector3 a = combined.Positions[triangle[0]], b = combined.Positions[triangle[1]], c = combined.Positions[triangle[2]];
            Vector3 center = (a + b + c) / 3;
            Assert.InRange(center.Length(), 0.9f, 1.001f);
            Assert.True(Vector3.Dot(Vector3.Cross(b - a, c - a), center) > 0);
        }
    }

    /// <summary>
    /// Returns the triangles of the simplified version that is used if the surface may deviate this far, as three indices
    /// each. Returns none if the submesh needs all of its triangles.
    /// </summary>
    private static int[] GetSimplifiedTriangles(MeshLevels levels, int submesh, float maxDeviation)
    {
        (int first, int count) = levels.GetIndexRange(submesh, maxDeviation);
        // The range counts from the first index of the whole mesh. The simplified versions begin at levels.FirstIndex.
        return count == 0 ? [] : levels.Indices.Slice(first - levels.FirstIndex, count).ToArray();
    }

    /// <summary>If the end of a thin stick disappeared, the object at this end would float in the air.</summary>
    [Fact]
    public async Task Simplified_versions_of_a_thin_stick_keep_its_length()
    {
        const float WIDTH = 0.01f, LENGTH = 1;
        var stick = new Mesh
        {
            Positions =
            [
                default, new(WIDTH, 0, 0), new(WIDTH, WIDTH, 0), new(0, WIDTH, 0),
                new(0, 0, LENGTH), new(WIDTH, 0, LENGTH), new(WIDTH, WIDTH, LENGTH), new(0, WIDTH, LENGTH),
            ],
            // Only meshes with bones are simplified.
            BoneWeights = new BoneWeight[8],
        };
        int[] sides = [0, 1, 4, 1, 5, 4, 1, 2, 5, 2, 6, 5, 2, 3, 6, 3, 7, 6, 3, 0, 7, 0, 4, 7];
        int[] ends = [0, 2, 1, 0, 3, 2, 4, 5, 6, 4, 6, 7];
        stick.SetTriangles(0, [.. sides, .. ends]);

        MeshLevels levels = (await MeshLevels.ComputeAsync(stick)!)!;

        // The surface may deviate by more than the width of the stick, but not at its ends.
        int[] indices = GetSimplifiedTriangles(levels, submesh: 0, maxDeviation: 0.1f);
        int indicesWithoutOneTriangle = stick.GetTriangles(0).Length - 3;
        Assert.InRange(indices.Length, MIN_INDICES, indicesWithoutOneTriangle);
        Assert.Equal(0, indices.Min(index => stick.Positions[index].Z));
        Assert.Equal(LENGTH, indices.Max(index => stick.Positions[index].Z));
    }

    [Fact]
    public void Normals_point_to_the_side_from_which_the_corners_are_in_clockwise_order()
    {
        // Seen along the z axis, x points to the right and y up, so these corners are in clockwise order.
        var mesh = new Mesh { Positions = [Vector3.Zero, Vector3.UnitY, Vector3.UnitX] };
        mesh.SetTriangles(0, [0, 1, 2]);

        mesh.RecalculateNormals();

        Assert.All(mesh.Normals, normal => Assert.Equal(-Vector3.UnitZ, normal));
    }

    [Fact]
    public void The_bounds_of_a_mesh_are_the_smallest_box_around_its_vertices()
    {
        var mesh = new Mesh { Positions = [Vector3.Zero, Vector3.UnitY, Vector3.UnitX] };

        Assert.Equal(Bounds.FromMinMax(Vector3.Zero, new(1, 1, 0)), mesh.Bounds);
    }

    [Fact]
    public void Combined_submeshes_of_the_same_mesh_share_its_vertices_and_bones()
    {
        Mesh body = CreateTriangle(default), head = CreateTriangle(new(0, 2, 0));
        body.SetTriangles(1, [2, 1, 0]);
        body.BindPoses = [Matrix4x4.Identity, Matrix4x4.Identity];
        head.BindPoses = [Matrix4x4.CreateTranslation(0, -2, 0)];
        head.BoneWeights = CreateBoneWeights(head);
        head.Colors = [new(255, 0, 0), new(255, 0, 0), new(255, 0, 0)];

        var combined = new Mesh();
        CombineEntry[] entries = [CreateEntry(body), CreateEntry(body, submesh: 1), CreateEntry(head)];
        combined.Combine(entries, mergeSubmeshes: false, useTransforms: false);

        Assert.Equal(body.VertexCount + head.VertexCount, combined.VertexCount);
        Assert.Equal(3, combined.SubmeshCount);
        Assert.Equal([2, 1, 0], combined.GetTriangles(1));
        Assert.Equal([3, 4, 5], combined.GetTriangles(2));
        // The head's bone follows the two bones of the body.
        Assert.Equal(3, combined.BindPoses.Length);
        Assert.Equal(0, combined.BoneWeights[0].Bone0);
        Assert.Equal(2, combined.BoneWeights[5].Bone0);
        // The body has no colours, so its vertices become white.
        Assert.Equal(new Color32(255, 255, 255), combined.Colors[0]);
        Assert.Equal(new Color32(255, 0, 0), combined.Colors[3]);
    }

    [Fact]
    public void Combining_the_same_submesh_twice_creates_separate_bones()
    {
        Mesh sword = CreateTriangle(default), combined = new();
        sword.BindPoses = [Matrix4x4.Identity];
        sword.BoneWeights = CreateBoneWeights(sword);

        combined.Combine([CreateEntry(sword), CreateEntry(sword)], mergeSubmeshes: false, useTransforms: false);

        Assert.Equal(2, combined.BindPoses.Length);
        Assert.Equal(0, combined.BoneWeights[0].Bone0);
        Assert.Equal(1, combined.BoneWeights[3].Bone0);
    }

    [Fact]
    public void Combining_with_transforms_moves_vertices_and_corrects_mirrored_triangles()
    {
        // The triangle's corners are (0, 0, 0), (0, 1, 0) and (1, 0, 0).
        Mesh mesh = CreateTriangle(default), combined = new();
        mesh.RecalculateNormals();
        CombineEntry moved = new(mesh, 0, Matrix4x4.CreateTranslation(5, 0, 0)), mirrored = new(mesh, 0, Matrix4x4.CreateScale(-1, 1, 1));

        combined.Combine([moved, mirrored], mergeSubmeshes: true, useTransforms: true);

        Assert.Equal(2 * mesh.VertexCount, combined.VertexCount);
        Assert.Equal(1, combined.SubmeshCount);
        Assert.Equal(new Vector3(5, 0, 0), combined.Positions[0]);
        Assert.Equal(new Vector3(-1, 0, 0), combined.Positions[5]);
        // The mirrored triangle has its last two corners exchanged, so that its front stays on the same side.
        Assert.Equal([0, 1, 2, 3, 5, 4], combined.GetTriangles(0));
        Vector3[] normals = combined.Normals;
        combined.RecalculateNormals();
        Assert.Equal(normals, combined.Normals);
    }

    /// <summary>
    /// Returns a ball with a radius of 1, whose upper half is red and whose lower half is blue. Triangles share a vertex if it
    /// has the same position and colour.
    /// </summary>
    private static Mesh CreateBall()
    {
        const int ROWS = 24, COLUMNS = 48;
        var corners = new List<(Vector3 Position, Color32 Color)>();
        for (int row = 0; row < ROWS; row++)
            for (int column = 0; column < COLUMNS; column++)
            {
                Color32 color = row < ROWS / 2 ? new(255, 0, 0) : new(0, 0, 255);
                Vector3 a = GetPosition(row, column), b = GetPosition(row, column + 1);
                Vector3 c = GetPosition(row + 1, column), d = GetPosition(row + 1, column + 1);
                foreach (Vector3 position in (Vector3[])[a, d, b, a, c, d])
                    corners.Add((position, color));
            }
        List<(Vector3 Position, Color32 Color)> vertices = [.. corners.Distinct()];
        var ball = new Mesh
        {
            Positions = [.. vertices.Select(vertex => vertex.Position)],
            Colors = [.. vertices.Select(vertex => vertex.Color)],
            BindPoses = [Matrix4x4.Identity],
        };
        ball.SetTriangles(0, [.. corners.Select(corner => vertices.IndexOf(corner))]);
        ball.BoneWeights = CreateBoneWeights(ball);
        return ball;

        static Vector3 GetPosition(int row, int column)
        {
            // All positions in the first and last row must be exactly equal.
            if (row == 0)
                return Vector3.UnitY;
            if (row == ROWS)
                return -Vector3.UnitY;
            (float y, float ringRadius) = MathF.SinCos((0.5f - (float)row / ROWS) * MathF.PI);
            (float x, float z) = MathF.SinCos(column % COLUMNS * MathF.Tau / COLUMNS);
            return new(x * ringRadius, y, z * ringRadius);
        }
    }

    /// <summary>Returns an entry for <see cref="Mesh.Combine"/> without a transform.</summary>
    private static CombineEntry CreateEntry(Mesh mesh, int submesh = 0) => new(mesh, submesh, Transform: default);

    /// <summary>Returns a triangle with a right angle at this corner and two sides of 1 metre.</summary>
    private static Mesh CreateTriangle(Vector3 corner)
    {
        var mesh = new Mesh { Positions = [corner, corner + Vector3.UnitY, corner + Vector3.UnitX] };
        mesh.SetTriangles(0, [0, 1, 2]);
        return mesh;
    }

    /// <summary>Returns weights with which the first bone moves all vertices.</summary>
    private static BoneWeight[] CreateBoneWeights(Mesh mesh) =>
        [.. Enumerable.Repeat(new BoneWeight { Weight0 = 1 }, mesh.VertexCount)];
}
