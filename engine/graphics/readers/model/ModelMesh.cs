using SharpGLTF.Schema2;

namespace Engine;

/// <summary>Creates a mesh from a mesh in a model file. Each part (primitive) of it becomes a submesh.</summary>
internal sealed class ModelMesh
{
    private const int MAX_LINEAR_VALUE = 4095;

    private static readonly string[] mCoordinateNames = ["TEXCOORD_0", "TEXCOORD_1", "TEXCOORD_2", "TEXCOORD_3"];
    /// <summary>
    /// For each value of linear light, from 0 to 4095, the sRGB value that screens use, from 0 to 255.
    /// </summary>
    private static readonly byte[] mSrgbTable =
        [.. Enumerable.Range(0, MAX_LINEAR_VALUE + 1).Select(i => ToSrgb(i / (float)MAX_LINEAR_VALUE))];

    private readonly MeshPrimitive[] mParts;
    private readonly int mVertexCount;

    private ModelMesh(SharpGLTF.Schema2.Mesh source)
    {
        mParts = [.. source.Primitives.Where(HasTriangles)];
        mVertexCount = mParts.Sum(GetVertexCount);
    }

    /// <summary>True if the part consists of triangles. Points and lines aren't used.</summary>
    public static bool HasTriangles(MeshPrimitive part) => part.DrawPrimitiveType is
        PrimitiveType.TRIANGLES or PrimitiveType.TRIANGLE_STRIP or PrimitiveType.TRIANGLE_FAN;

    public static Mesh Create(SharpGLTF.Schema2.Mesh source, Skin? skin, string name) =>
        new ModelMesh(source).Create(skin, name);

    private Mesh Create(Skin? skin, string name)
    {
        var mesh = new Mesh
        {
            Name = name,
            Positions = GatherValues<Vector3, Vector3>("POSITION", a => a.AsVector3Array(), default, ModelSpace.ConvertPoint),
            Normals = GatherValues<Vector3, Vector3>("NORMAL", a => a.AsVector3Array(), Vector3.UnitY, ModelSpace.ConvertPoint),
            Tangents = GatherValues<Vector4, Vector4>("TANGENT", a => a.AsVector4Array(), new(1, 0, 0, 1), MirrorTangent),
            Colors = GatherValues<Vector4, Color32>("COLOR_0", a => a.AsColorArray(1), Vector4.One, ToSrgb),
        };
        for (int i = 0; i < mCoordinateNames.Length; i++)
        {
            Vector2[] coordinates = GatherValues<Vector2, Vector2>(mCoordinateNames[i], a => a.AsVector2Array(), default, FlipVertically);
            mesh.SetCoordinates(i, coordinates);
        }
        int first = 0;
        for (int i = 0; i < mParts.Length; i++)
        {
            mesh.SetTriangles(i, GetTriangles(mParts[i], first));
            first += GetVertexCount(mParts[i]);
        }
        if (mesh.Normals.Length == 0)
            mesh.RecalculateNormals();
        if (skin is not null)
            BindToSkin(mesh, skin);
        // Versions of the mesh with fewer triangles are only useful if something is drawn.
        if (Host.Current is { HasWindow: true })
            mesh.LevelsTask = MeshLevels.ComputeAsync(mesh);
        // Compute the bounds and the cells now, on this thread, so that no frame has to wait for them later.
        _ = mesh.Bounds;
        _ = mesh.Cells;
        return mesh;
    }

    private void BindToSkin(Mesh mesh, Skin skin)
    {
        mesh.BoneNames = [.. skin.Joints.Select(ModelFile.GetName)];
        mesh.BindPoses = [.. skin.InverseBindMatrices.Select(matrix => ModelSpace.ConvertMatrix(matrix))];
        Vector4[] bones = GatherValues<Vector4, Vector4>("JOINTS_0", a => a.AsVector4Array(), default, b => b);
        Vector4[] weights = GatherValues<Vector4, Vector4>("WEIGHTS_0", a => a.AsVector4Array(), Vector4.UnitX, w => w);
        var boneWeights = new BoneWeight[mVertexCount];
        for (int i = 0; i < bones.Length; i++)
        {
            // Make the sum of the weights 1.
            float sum = Vector4.Dot(weights[i], Vector4.One);
            Vector4 b = bones[i], w = weights[i] / Math.Max(sum, 1e-6f);
            boneWeights[i] = new((int)b.X, (int)b.Y, (int)b.Z, (int)b.W, w.X, w.Y, w.Z, w.W);
        }
        mesh.BoneWeights = boneWeights;
    }

    /// <summary>
    /// Returns one list with the values of all parts. A part without values gets a default value for each of its
    /// vertices. The list is empty if no part has values.
    /// </summary>
    /// <param name="missing">The default value, which is converted like those of the file.</param>
    private TOut[] GatherValues<TIn, TOut>(
        string attribute, Func<Accessor, IReadOnlyList<TIn>> read, TIn missing, Func<TIn, TOut> convert)
    {
        if (!Array.Exists(mParts, part => part.GetVertexAccessor(attribute) is not null))
            return [];
        var all = new TOut[mVertexCount];
        int index = 0;
        foreach (MeshPrimitive part in mParts)
        {
            int end = index + GetVertexCount(part);
            Accessor? accessor = part.GetVertexAccessor(attribute);
            IReadOnlyList<TIn>? values = accessor is null ? null : read(accessor);
            for (int i = 0; index < end; i++)
            {
                all[index] = convert(values is null ? missing : values[i]);
                index++;
            }
        }
        return all;
    }

    /// <summary>
    /// Returns the corners of the triangles in clockwise order. The file has them in counterclockwise order.
    /// </summary>
    private static int[] GetTriangles(MeshPrimitive part, int first)
    {
        var indices = new List<int>();
        foreach ((int a, int b, int c) in part.GetTriangleIndices())
            indices.AddRange([first + a, first + c, first + b]);
        return [.. indices];
    }

    /// <summary>
    /// Returns a tangent with a reversed x axis. This also reverses the bitangent, whose direction is the fourth
    /// component.
    /// </summary>
    private static Vector4 MirrorTangent(Vector4 t) => new(-t.X, t.Y, t.Z, -t.W);

    /// <summary>
    /// Converts texture coordinates from the file, which start at the upper left, to the engine's, which start at the
    /// lower left.
    /// </summary>
    private static Vector2 FlipVertically(Vector2 coordinates) => new(coordinates.X, 1 - coordinates.Y);

    private static int GetVertexCount(MeshPrimitive part) => part.GetVertexAccessor("POSITION").Count;

    /// <summary>
    /// Converts linear light, as in model files, to the sRGB values that vertices and materials have here.
    /// </summary>
    public static Color32 ToSrgb(Vector4 linear)
    {
        Vector4 c = Vector4.Clamp(linear, Vector4.Zero, Vector4.One) * MAX_LINEAR_VALUE + new Vector4(0.5f);
        byte alpha = (byte)(Math.Clamp(linear.W, 0, 1) * 255 + 0.5f);
        return new(mSrgbTable[(int)c.X], mSrgbTable[(int)c.Y], mSrgbTable[(int)c.Z], alpha);
    }

    /// <summary>Converts a colour component with the formula that the sRGB standard defines.</summary>
    private static byte ToSrgb(float v) =>
        (byte)((v <= 0.0031308f ? v * 12.92f : 1.055f * MathF.Pow(v, 1 / 2.4f) - 0.055f) * 255 + 0.5f);
}
