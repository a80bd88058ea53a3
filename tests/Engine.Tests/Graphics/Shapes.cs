namespace Engine.Tests.Graphics;

/// <summary>Creates simple meshes with vertex colours and flat shading, and objects that show a mesh.</summary>
internal static class Shapes
{
    public static Mesh CreateMesh(string name, IEnumerable<(Vector3 A, Vector3 B, Vector3 C, Color Color)> triangles)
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

    /// <summary>Gives all vertices at the same position the same normal, so that no edges are visible between triangles.</summary>
    public static void SmoothNormals(Mesh mesh)
    {
        var sums = new Dictionary<Vector3, Vector3>();
        for (int i = 0; i < mesh.VertexCount; i++)
        {
            Vector3 position = mesh.Positions[i];
            sums[position] = sums.GetValueOrDefault(position) + mesh.Normals[i];
        }
        mesh.Normals = [.. mesh.Positions.Select(position => Vector3.Normalize(sums[position]))];
    }

    /// <summary>
    /// Returns the triangles of a round shape, such as one from a lathe. It consists of rings around the y axis, which are
    /// listed from the bottom to the top.
    /// </summary>
    /// <param name="sides">The number of corners of each ring.</param>
    public static IEnumerable<(Vector3, Vector3, Vector3, Color)> CreateTurnedShape(
        int sides, Color color, params (float Radius, float Height)[] rings)
    {
        for (int ring = 0; ring + 1 < rings.Length; ring++)
        {
            (float Radius, float Height) lower = rings[ring], upper = rings[ring + 1];
            for (int i = 0; i < sides; i++)
            {
                Vector3 lowerLeft = GetCorner(lower, i), lowerRight = GetCorner(lower, i + 1);
                Vector3 upperLeft = GetCorner(upper, i), upperRight = GetCorner(upper, i + 1);
                if (lower.Radius > 0)
                    yield return (lowerLeft, upperLeft, lowerRight, color);
                if (upper.Radius > 0)
                    yield return (lowerRight, upperLeft, upperRight, color);
            }
        }

        // Seen from outside, the corners are numbered from left to right.
        Vector3 GetCorner((float Radius, float Height) ring, int i)
        {
            float angle = i * MathF.Tau / sides;
            return new(MathF.Cos(angle) * ring.Radius, ring.Height, MathF.Sin(angle) * ring.Radius);
        }
    }

    /// <summary>Returns the triangles of a box.</summary>
    public static IEnumerable<(Vector3, Vector3, Vector3, Color)> CreateBox(Vector3 center, Vector3 size, Color color)
    {
        // For each side: the direction in which it faces, and the direction to the right for a viewer outside.
        (Vector3 Facing, Vector3 Right)[] sides =
        [
            (-Vector3.UnitZ, Vector3.UnitX), (Vector3.UnitX, Vector3.UnitZ), (Vector3.UnitZ, -Vector3.UnitX),
            (-Vector3.UnitX, -Vector3.UnitZ), (Vector3.UnitY, Vector3.UnitX), (-Vector3.UnitY, -Vector3.UnitX),
        ];
        foreach ((Vector3 facing, Vector3 right) in sides)
        {
            Vector3 up = Vector3.Cross(right, facing);
            Vector3 a = GetCorner(-1, -1), b = GetCorner(-1, 1), c = GetCorner(1, 1), d = GetCorner(1, -1);
            yield return (a, b, c, color);
            yield return (a, c, d, color);

            Vector3 GetCorner(float x, float y) => center + (facing + right * x + up * y) * size / 2;
        }
    }

    /// <summary>Adds an object that shows a mesh.</summary>
    /// <param name="angle">The rotation around the vertical axis, in degrees.</param>
    public static SceneObject AddObject(
        string name, Mesh mesh, Material material, Vector3 position = default, float angle = 0, float scale = 1)
    {
        var sceneObject = new SceneObject(name, typeof(MeshRenderer));
        var renderer = sceneObject.GetComponent<MeshRenderer>()!;
        renderer.Mesh = mesh;
        renderer.SharedMaterial = material;
        sceneObject.Transform.Position = position;
        sceneObject.Transform.EulerAngles = new(0, angle, 0);
        sceneObject.Transform.LocalScale = new(scale);
        return sceneObject;
    }
}
