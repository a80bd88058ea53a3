namespace Engine.Tests.Graphics;

/// <summary>Simple meshes in vertex colours, each triangle with an edge of its own.</summary>
internal static class Shapes
{
    public static Mesh Make(string name, IEnumerable<(Vector3 A, Vector3 B, Vector3 C, Color Color)> triangles)
    {
        var positions = new List<Vector3>();
        var colors = new List<Color32>();
        foreach ((Vector3 a, Vector3 b, Vector3 c, Color color) in triangles)
        {
            positions.AddRange([a, b, c]);
            colors.AddRange([color, color, color]);
        }
        var mesh = new Mesh { Name = name, Positions = [.. positions], Colors = [.. colors] };
        mesh.SetTriangles(0, [.. Enumerable.Range(0, positions.Count)]);
        mesh.RecalculateNormals();
        return mesh;
    }

    /// <summary>Lets light flow over the edges between triangles that meet in a place.</summary>
    public static Mesh Smooth(Mesh mesh)
    {
        var sums = new Dictionary<Vector3, Vector3>();
        for (int i = 0; i < mesh.VertexCount; i++)
            sums[mesh.Positions[i]] = sums.GetValueOrDefault(mesh.Positions[i]) + mesh.Normals[i];
        mesh.Normals = [.. mesh.Positions.Select(p => Vector3.Normalize(sums[p]))];
        return mesh;
    }

    /// <summary>A body turned about the y axis: rings of a radius and a height, from the bottom to the top.</summary>
    public static IEnumerable<(Vector3, Vector3, Vector3, Color)> Turned(
        int sides, Color color, params (float Radius, float Height)[] rings)
    {
        for (int r = 0; r + 1 < rings.Length; r++)
        {
            for (int i = 0; i < sides; i++)
            {
                Vector3 lowerLeft = At(rings[r], i), lowerRight = At(rings[r], i + 1);
                Vector3 upperLeft = At(rings[r + 1], i), upperRight = At(rings[r + 1], i + 1);
                if (rings[r].Radius > 0)
                    yield return (lowerLeft, upperLeft, lowerRight, color);
                if (rings[r + 1].Radius > 0)
                    yield return (lowerRight, upperLeft, upperRight, color);
            }
        }

        // Seen from outside, the next corner lies to the right.
        Vector3 At((float Radius, float Height) ring, int i)
        {
            float angle = i * MathF.Tau / sides;
            return new(MathF.Cos(angle) * ring.Radius, ring.Height, MathF.Sin(angle) * ring.Radius);
        }
    }

    public static IEnumerable<(Vector3, Vector3, Vector3, Color)> Box(Vector3 center, Vector3 size, Color color)
    {
        (Vector3 Out, Vector3 Right)[] sides =
        [
            (-Vector3.UnitZ, Vector3.UnitX), (Vector3.UnitX, Vector3.UnitZ), (Vector3.UnitZ, -Vector3.UnitX),
            (-Vector3.UnitX, -Vector3.UnitZ), (Vector3.UnitY, Vector3.UnitX), (-Vector3.UnitY, -Vector3.UnitX),
        ];
        foreach ((Vector3 facing, Vector3 right) in sides)
        {
            Vector3 up = Vector3.Cross(right, facing);
            Vector3 a = At(-1, -1), b = At(-1, 1), c = At(1, 1), d = At(1, -1);
            yield return (a, b, c, color);
            yield return (a, c, d, color);

            Vector3 At(float x, float y) => center + (facing + right * x + up * y) * size / 2;
        }
    }

    public static SceneObject Place(string name, Mesh mesh, Material material, Vector3 position = default, float turn = 0, float scale = 1)
    {
        var thing = new SceneObject(name, typeof(MeshRenderer));
        var renderer = thing.GetComponent<MeshRenderer>()!;
        renderer.Mesh = mesh;
        renderer.SharedMaterial = material;
        thing.Transform.Position = position;
        thing.Transform.EulerAngles = new(0, turn, 0);
        thing.Transform.LocalScale = new(scale);
        return thing;
    }
}
