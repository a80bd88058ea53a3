using Xunit;

namespace Engine.Tests.Graphics;

public sealed class MeshTests
{
    [Fact]
    public void A_large_mesh_that_stands_still_is_also_there_in_cells_of_neighbours()
    {
        const int SIDE = 40;
        var shape = new List<(Vector3, Vector3, Vector3)>();
        for (int i = 0; i < SIDE * SIDE; i++)
        {
            var at = new Vector3(i % SIDE, 0, i / SIDE);
            shape.Add((at, at + Vector3.UnitZ, at + Vector3.UnitX));
            shape.Add((at + Vector3.UnitX, at + Vector3.UnitZ, at + Vector3.UnitX + Vector3.UnitZ));
        }
        var ground = new Mesh { Positions = [.. shape.SelectMany(t => new[] { t.Item1, t.Item2, t.Item3 })] };
        ground.SetTriangles(0, [.. Enumerable.Range(0, ground.VertexCount)]);

        MeshCells cells = ground.Cells!;
        Assert.Equal(ground.GetTriangles(0), cells.Indices.Order());
        Assert.Equal(cells.Indices.Length, cells.Cells.Sum(cell => cell.Count));
        Assert.All(cells.Cells, cell =>
        {
            Assert.True(cell.Box.Size.X <= SIDE / 4 && cell.Box.Size.Z <= SIDE / 4);
            Assert.All(cells.Indices[cell.FirstIndex..(cell.FirstIndex + cell.Count)], i => Assert.True(
                Vector3.Max(Vector3.Abs(ground.Positions[i] - cell.Box.Center) - cell.Box.Extents, default).Length() < 0.001f));
        });
        ground.BoneWeights = new BoneWeight[ground.VertexCount];
        Assert.Null(ground.Cells);
    }

    [Fact]
    public async Task A_body_far_away_has_few_triangles_which_keep_its_shape_and_its_colours()
    {
        Mesh ball = Ball(), all = new();
        ball.LevelsTask = MeshLevels.ComputeAsync(ball);
        all.Combine([new(Ball(), 0, default), new(ball, 0, default)], mergeSubmeshes: false, useTransforms: false);
        Assert.Null(all.LevelsTask);
        all.Combine([new(ball, 0, default), new(ball, 0, default)], mergeSubmeshes: false, useTransforms: false);

        MeshLevels levels = (await all.LevelsTask!)!;
        int whole = ball.GetTriangles(0).Length;
        Assert.Equal(default, levels.GetIndexRange(1, 0.001f));
        (int near, int far) = (levels.GetIndexRange(1, 0.02f).Count, levels.GetIndexRange(1, 0.1f).Count);
        Assert.InRange(near, 12, whole / 3);
        Assert.InRange(far, 12, near / 2);
        (int first, int count) = levels.GetIndexRange(1, 0.02f);
        int[] corners = levels.Indices.Slice(first - levels.FirstIndex, count).ToArray();
        Assert.All(corners, i => Assert.InRange(i, ball.VertexCount, all.VertexCount - 1));
        Assert.All(corners.Chunk(3), t =>
        {
            Assert.Single(t.Select(i => all.Colors[i]).Distinct());
            Vector3 a = all.Positions[t[0]], b = all.Positions[t[1]], c = all.Positions[t[2]], middle = (a + b + c) / 3;
            Assert.InRange(middle.Length(), 0.9f, 1.001f);
            Assert.True(Vector3.Dot(Vector3.Cross(b - a, c - a), middle) > 0);
        });
    }

    /// <summary>What it holds up would hang in the air without it.</summary>
    [Fact]
    public async Task A_stick_far_away_stays_as_long_as_it_is()
    {
        const float THIN = 0.01f;
        var stick = new Mesh
        {
            Positions = [default, new(THIN, 0, 0), new(THIN, THIN, 0), new(0, THIN, 0),
                Vector3.UnitZ, new(THIN, 0, 1), new(THIN, THIN, 1), new(0, THIN, 1)],
            BoneWeights = new BoneWeight[8],
        };
        stick.SetTriangles(0, [0, 1, 4, 1, 5, 4, 1, 2, 5, 2, 6, 5, 2, 3, 6, 3, 7, 6, 3, 0, 7, 0, 4, 7, 0, 2, 1, 0, 3, 2, 4, 5, 6, 4, 6, 7]);

        MeshLevels levels = (await MeshLevels.ComputeAsync(stick)!)!;
        (int first, int count) = levels.GetIndexRange(0, 0.1f);
        Assert.InRange(count, 12, stick.GetTriangles(0).Length - 3);
        float[] along = [.. levels.Indices.Slice(first - levels.FirstIndex, count).ToArray().Select(i => stick.Positions[i].Z)];
        Assert.Equal((0, 1), (along.Min(), along.Max()));
    }

    [Fact]
    public void Normals_point_to_the_side_from_which_a_triangle_runs_clockwise()
    {
        Mesh mesh = Triangle(default);
        mesh.RecalculateNormals();
        Assert.All(mesh.Normals, n => Assert.Equal(-Vector3.UnitZ, n));
        Assert.Equal(new Bounds(new(0.5f, 0.5f, 0), new(0.5f, 0.5f, 0)), mesh.Bounds);
    }

    [Fact]
    public void Combining_keeps_submeshes_apart_and_lists_a_meshs_bones_once()
    {
        Mesh body = Triangle(default), head = Triangle(new(0, 2, 0));
        body.SetTriangles(1, [2, 1, 0]);
        body.BindPoses = [Matrix4x4.Identity, Matrix4x4.Identity];
        head.BindPoses = [Matrix4x4.CreateTranslation(0, -2, 0)];
        head.BoneWeights = [.. Enumerable.Repeat(new BoneWeight(0, 0, 0, 0, 1, 0, 0, 0), 3)];
        head.Colors = [new(255, 0, 0), new(255, 0, 0), new(255, 0, 0)];

        var all = new Mesh();
        all.Combine([new(body, 0, default), new(body, 1, default), new(head, 0, default)], mergeSubmeshes: false, useTransforms: false);
        Assert.Equal((6, 3, 3), (all.VertexCount, all.SubmeshCount, all.BindPoses.Length));
        Assert.Equal([2, 1, 0], all.GetTriangles(1));
        Assert.Equal([3, 4, 5], all.GetTriangles(2));
        Assert.Equal((0, 2), (all.BoneWeights[0].Bone0, all.BoneWeights[5].Bone0));
        Assert.Equal((new Color32(255, 255, 255), new Color32(255, 0, 0)), (all.Colors[0], all.Colors[3]));
    }

    [Fact]
    public void Two_swords_of_one_kind_hang_on_bones_of_their_own()
    {
        Mesh sword = Triangle(default), both = new();
        sword.BindPoses = [Matrix4x4.Identity];
        sword.BoneWeights = [.. Enumerable.Repeat(new BoneWeight(0, 0, 0, 0, 1, 0, 0, 0), 3)];
        both.Combine([new(sword, 0, default), new(sword, 0, default)], mergeSubmeshes: false, useTransforms: false);
        Assert.Equal((2, 0, 1), (both.BindPoses.Length, both.BoneWeights[0].Bone0, both.BoneWeights[3].Bone0));
    }

    [Fact]
    public void Combining_moves_vertices_and_turns_mirrored_triangles_round()
    {
        Mesh mesh = Triangle(default), all = new();
        mesh.RecalculateNormals();
        all.Combine([new(mesh, 0, Matrix4x4.CreateTranslation(5, 0, 0)), new(mesh, 0, Matrix4x4.CreateScale(-1, 1, 1))], true, true);
        Assert.Equal((6, 1), (all.VertexCount, all.SubmeshCount));
        Assert.Equal([0, 1, 2, 3, 5, 4], all.GetTriangles(0));
        Assert.Equal((new Vector3(5, 0, 0), new Vector3(-1, 0, 0)), (all.Positions[0], all.Positions[5]));
        Vector3[] normals = all.Normals;
        all.RecalculateNormals();
        Assert.Equal(normals, all.Normals);
    }

    /// <summary>Red above and blue below.</summary>
    private static Mesh Ball()
    {
        const int ROWS = 24, COLUMNS = 48;
        var corners = new List<(Vector3 Place, Color32 Color)>();
        for (int i = 0; i < ROWS * COLUMNS; i++)
        {
            (int row, int column) = (i / COLUMNS, i % COLUMNS);
            Color32 color = row < ROWS / 2 ? new(255, 0, 0) : new(0, 0, 255);
            Vector3 a = At(row, column), b = At(row, column + 1), c = At(row + 1, column), d = At(row + 1, column + 1);
            foreach (Vector3 place in (Vector3[])[a, d, b, a, c, d])
                corners.Add((place, color));
        }
        List<(Vector3 Place, Color32 Color)> shared = [.. corners.Distinct()];
        var ball = new Mesh { Positions = [.. shared.Select(v => v.Place)], Colors = [.. shared.Select(v => v.Color)] };
        ball.SetTriangles(0, [.. corners.Select(v => shared.IndexOf(v))]);
        ball.BoneWeights = [.. Enumerable.Repeat(new BoneWeight(0, 0, 0, 0, 1, 0, 0, 0), shared.Count)];
        ball.BindPoses = [Matrix4x4.Identity];
        return ball;

        static Vector3 At(int row, int column)
        {
            (float y, float ring) = row is 0 or ROWS ? (row == 0 ? 1 : -1, 0) : MathF.SinCos((0.5f - (float)row / ROWS) * MathF.PI);
            (float x, float z) = MathF.SinCos(column % COLUMNS * MathF.Tau / COLUMNS);
            return new(x * ring, y, z * ring);
        }
    }

    private static Mesh Triangle(Vector3 at)
    {
        var mesh = new Mesh { Positions = [at, at + Vector3.UnitY, at + Vector3.UnitX] };
        mesh.SetTriangles(0, [0, 1, 2]);
        return mesh;
    }
}
