using SharpGLTF.Schema2;

namespace Engine;

/// <summary>Makes a mesh of a model file's parts: each becomes a submesh.</summary>
internal sealed class ModelMesh
{
    private static readonly string[] mCoordinateNames = ["TEXCOORD_0", "TEXCOORD_1", "TEXCOORD_2", "TEXCOORD_3"];
    /// <summary>From linear light to what a screen is told, for 0 to 255.</summary>
    private static readonly byte[] mToDisplay = [.. Enumerable.Range(0, 4096).Select(i => ToDisplay(i / 4095f))];

    private readonly MeshPrimitive[] mParts;
    private readonly int mCount;

    private ModelMesh(SharpGLTF.Schema2.Mesh source)
    {
        mParts = [.. source.Primitives.Where(IsSolid)];
        mCount = mParts.Sum(CountOf);
    }

    /// <summary>Points and lines are of no use in a model.</summary>
    public static bool IsSolid(MeshPrimitive part) => part.DrawPrimitiveType is
        PrimitiveType.TRIANGLES or PrimitiveType.TRIANGLE_STRIP or PrimitiveType.TRIANGLE_FAN;

    public static Mesh Make(SharpGLTF.Schema2.Mesh source, Skin? skin, string name) =>
        new ModelMesh(source).Make(skin, name);

    private Mesh Make(Skin? skin, string name)
    {
        var mesh = new Mesh
        {
            Name = name,
            Positions = Gather<Vector3, Vector3>("POSITION", a => a.AsVector3Array(), default, Mirror.Point),
            Normals = Gather<Vector3, Vector3>("NORMAL", a => a.AsVector3Array(), Vector3.UnitY, Mirror.Point),
            Tangents = Gather<Vector4, Vector4>("TANGENT", a => a.AsVector4Array(), new(1, 0, 0, 1), MirrorTangent),
            Colors = Gather<Vector4, Color32>("COLOR_0", a => a.AsColorArray(1), Vector4.One, ToDisplay),
        };
        for (int i = 0; i < mCoordinateNames.Length; i++)
        {
            Vector2[] places = Gather<Vector2, Vector2>(mCoordinateNames[i], a => a.AsVector2Array(), default, Flip);
            mesh.SetCoordinates(i, places);
        }
        int first = 0;
        for (int i = 0; i < mParts.Length; i++)
        {
            mesh.SetTriangles(i, Triangles(mParts[i], first));
            first += CountOf(mParts[i]);
        }
        if (mesh.Normals.Length == 0)
            mesh.RecalculateNormals();
        if (skin is not null)
            Bind(mesh, skin);
        // Who draws nothing needs none.
        if (Host.Current is { HasWindow: true })
            mesh.ComingLevels = MeshLevels.Find(mesh);
        // Here it keeps no frame waiting.
        (_, _) = (mesh.Bounds, mesh.Cells);
        return mesh;
    }

    private void Bind(Mesh mesh, Skin skin)
    {
        mesh.BoneNames = [.. skin.Joints.Select(ModelFile.NameOf)];
        mesh.BindPoses = [.. skin.InverseBindMatrices.Select(matrix => Mirror.Matrix(matrix))];
        Vector4[] bones = Gather<Vector4, Vector4>("JOINTS_0", a => a.AsVector4Array(), default, b => b);
        Vector4[] weights = Gather<Vector4, Vector4>("WEIGHTS_0", a => a.AsVector4Array(), Vector4.UnitX, w => w);
        var bound = new BoneWeight[mCount];
        for (int i = 0; i < bones.Length; i++)
        {
            Vector4 b = bones[i], w = weights[i] / Math.Max(Vector4.Dot(weights[i], Vector4.One), 1e-6f);
            bound[i] = new((int)b.X, (int)b.Y, (int)b.Z, (int)b.W, w.X, w.Y, w.Z, w.W);
        }
        mesh.BoneWeights = bound;
    }

    /// <summary>One list of all parts' values; empty when no part has any.</summary>
    private TOut[] Gather<TIn, TOut>(
        string attribute, Func<Accessor, IReadOnlyList<TIn>> read, TIn missing, Func<TIn, TOut> convert)
    {
        if (!Array.Exists(mParts, part => part.GetVertexAccessor(attribute) is not null))
            return [];
        var all = new TOut[mCount];
        int at = 0;
        foreach (MeshPrimitive part in mParts)
        {
            int end = at + CountOf(part);
            IReadOnlyList<TIn>? values = part.GetVertexAccessor(attribute) is { } accessor ? read(accessor) : null;
            for (int i = 0; at < end; i++, at++)
                all[at] = convert(values is null ? missing : values[i]);
        }
        return all;
    }

    /// <summary>Clockwise from the front, in the world as in the file's mirror image.</summary>
    private static int[] Triangles(MeshPrimitive part, int first)
    {
        var indices = new List<int>();
        foreach ((int a, int b, int c) in part.GetTriangleIndices())
            indices.AddRange([first + a, first + c, first + b]);
        return [.. indices];
    }

    /// <summary>The mirror turns the second tangent's side as well.</summary>
    private static Vector4 MirrorTangent(Vector4 t) => new(-t.X, t.Y, t.Z, -t.W);

    /// <summary>Pictures begin at the lower left here, at the upper left in files.</summary>
    private static Vector2 Flip(Vector2 place) => new(place.X, 1 - place.Y);

    private static int CountOf(MeshPrimitive part) => part.GetVertexAccessor("POSITION").Count;

    /// <summary>Files hold linear light, vertices and materials the values that a screen is told.</summary>
    public static Color32 ToDisplay(Vector4 linear)
    {
        Vector4 c = Vector4.Clamp(linear, Vector4.Zero, Vector4.One) * 4095 + new Vector4(0.5f);
        byte alpha = (byte)(Math.Clamp(linear.W, 0, 1) * 255 + 0.5f);
        return new(mToDisplay[(int)c.X], mToDisplay[(int)c.Y], mToDisplay[(int)c.Z], alpha);
    }

    private static byte ToDisplay(float v) =>
        (byte)((v <= 0.0031308f ? v * 12.92f : 1.055f * MathF.Pow(v, 1 / 2.4f) - 0.055f) * 255 + 0.5f);
}
