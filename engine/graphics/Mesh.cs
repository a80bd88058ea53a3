namespace Engine;

/// <summary>Up to four bones that move a vertex, by their index in the mesh's bind poses.</summary>
public record struct BoneWeight(
    int Bone0, int Bone1, int Bone2, int Bone3, float Weight0, float Weight1, float Weight2, float Weight3);

public enum MeshTopology { Triangles, Lines }

/// <summary>
/// Triangles, clockwise from the front. Lists that a mesh doesn't use are empty. The lists are the mesh's own, not
/// copies: whoever changes one in place assigns it again, and the change shows.
/// </summary>
public sealed class Mesh : EngineObject
{
    public const int COORDINATE_CHANNELS = 4;

    /// <summary>By which templates name the <see cref="Quad"/>.</summary>
    internal const string QUAD = "Engine/Quad";

    private static Mesh? mQuad;

    private readonly Vector2[][] mCoordinates = [[], [], [], []];
    private readonly List<Submesh> mSubmeshes = [];
    private Bounds mBounds;
    private bool mBoundsKnown;
    private Bounds[] mBoneBounds = [];
    private int mBoneBoundsOf;
    private Task<MeshShape>? mShape;
    private int mShapeOf;
    private MeshCells? mCells;
    private int mCellsOf;
    private Task<MeshLevels?>? mLevels;
    private int mLevelsOf;
    private bool mIsFaceted;
    private int mIsFacetedOf;
    private VertexArray? mGpu;
    private int mUploaded;
    private MeshLevels? mUploadedLevels;

    /// <summary>A sheet one unit wide and high around its middle; its front looks back along z. Shared by all.</summary>
    public static Mesh Quad => mQuad == null ? mQuad = MakeQuad() : mQuad;

    public Vector3[] Positions
    {
        get;
        set
        {
            field = value;
            mBoundsKnown = false;
            Version++;
        }
    } = [];

    public Vector3[] Normals { get; set => Assign(ref field, value); } = [];
    /// <summary>The fourth component is the side of the second tangent, 1 or -1.</summary>
    public Vector4[] Tangents { get; set => Assign(ref field, value); } = [];
    public Color32[] Colors { get; set => Assign(ref field, value); } = [];
    public BoneWeight[] BoneWeights { get; set => Assign(ref field, value); } = [];
    /// <summary>From the mesh's space to that of each bone, as it was when the mesh was bound.</summary>
    public Matrix4x4[] BindPoses { get; set => Assign(ref field, value); } = [];
    /// <summary>What its file calls them, for whoever puts it on another skeleton.</summary>
    public string[] BoneNames { get; set; } = [];

    /// <summary>Four pairs of texture coordinates, channels 0 to 3.</summary>
    public Vector2[] GetCoordinates(int channel) => mCoordinates[channel];
    public void SetCoordinates(int channel, Vector2[] coordinates) => Assign(ref mCoordinates[channel], coordinates);

    public int VertexCount => Positions.Length;

    /// <summary>Fewer drops the last ones, more adds empty ones.</summary>
    public int SubmeshCount
    {
        get => mSubmeshes.Count;
        set
        {
            if (value < mSubmeshes.Count)
                mSubmeshes.RemoveRange(value, mSubmeshes.Count - value);
            while (mSubmeshes.Count < value)
                mSubmeshes.Add(new([], MeshTopology.Triangles, 0));
            Version++;
        }
    }

    public int[] GetTriangles(int submesh) => mSubmeshes[submesh].Indices;
    public MeshTopology GetTopology(int submesh) => mSubmeshes[submesh].Topology;

    /// <summary>Three indices a triangle, or two a line. A submesh that isn't there yet is added.</summary>
    public void SetTriangles(int submesh, int[] indices, MeshTopology topology = MeshTopology.Triangles)
    {
        if (submesh >= mSubmeshes.Count)
            SubmeshCount = submesh + 1;
        mSubmeshes[submesh] = new(indices, topology, 0);
        Version++;
    }

    /// <summary>Around all positions, unless a box was set.</summary>
    public Bounds Bounds
    {
        get
        {
            if (!mBoundsKnown)
                mBounds = MeshMaths.BoundsOf(Positions);
            mBoundsKnown = true;
            return mBounds;
        }
        set
        {
            mBounds = value;
            mBoundsKnown = true;
            Version++;
        }
    }

    /// <summary>For each bone, the box around what it moves, in its own space; of negative size for nothing.</summary>
    internal Bounds[] BoneBounds
    {
        get
        {
            if (mBoneBoundsOf != Version)
                (mBoneBounds, mBoneBoundsOf) = (MeshMaths.BoneBoundsOf(this), Version);
            return mBoneBounds;
        }
    }

    /// <summary>Its triangles for colliders, as they are now. Sorting them begins when somebody first asks.</summary>
    internal Task<MeshShape> Shape
    {
        get
        {
            if (mShape is null || mShapeOf != Version)
                (mShape, mShapeOf) = (MeshShape.Sort(this), Version);
            return mShape;
        }
    }

    /// <summary>Whether it hides one place from another, both in its own space.</summary>
    public bool IsBetween(Vector3 eye, Vector3 place) =>
        Shape.GetAwaiter().GetResult().Cast(eye, place - eye, out float time, out _) && time < 1;

    /// <summary>Whether its surface looks one way all over each triangle.</summary>
    internal bool IsFaceted
    {
        get
        {
            if (mIsFacetedOf != Version)
                (mIsFaceted, mIsFacetedOf) = (MeshMaths.IsFaceted(this), Version);
            return mIsFaceted;
        }
    }

    /// <summary>Null for one that is drawn as a whole.</summary>
    internal MeshCells? Cells
    {
        get
        {
            if (mCellsOf != Version)
                (mCells, mCellsOf) = (MeshCells.Of(this), Version);
            return mCells;
        }
    }

    /// <summary>Fewer triangles for who is far away; null before they are found, and where there are none.</summary>
    internal MeshLevels? Levels => ComingLevels is { IsCompletedSuccessfully: true } found ? found.Result : null;

    /// <summary>Lost with every change of the mesh.</summary>
    internal Task<MeshLevels?>? ComingLevels
    {
        get => mLevelsOf == Version ? mLevels : null;
        set => (mLevels, mLevelsOf) = (value, Version);
    }

    /// <summary>Grows with every change, so that users can cache what they derive from the mesh.</summary>
    internal int Version { get; private set; } = 1;

    /// <summary>Smooth over triangles that share a vertex, the larger ones counting more.</summary>
    public void RecalculateNormals() => Normals = MeshMaths.NormalsOf(this);

    public void Clear()
    {
        Positions = Normals = [];
        Tangents = [];
        Colors = [];
        BoneWeights = [];
        BindPoses = [];
        BoneNames = [];
        Array.Fill(mCoordinates, []);
        mSubmeshes.Clear();
    }

    /// <summary>Replaces this mesh by the given ones, each a submesh of its own or all merged into one.</summary>
    public void Combine(IReadOnlyList<CombineEntry> entries, bool mergeSubmeshes, bool useTransforms) =>
        new MeshCombiner(entries, useTransforms).WriteTo(this, mergeSubmeshes);

    /// <summary>The mesh on the GPU as it is now; only with a window.</summary>
    internal VertexArray Upload()
    {
        MeshLevels? levels = Levels;
        if (mGpu is { IsLost: false } && mUploaded == Version && ReferenceEquals(mUploadedLevels, levels))
            return mGpu;
        if (mGpu is null or { IsLost: true })
            mGpu = new VertexArray();
        MeshUpload.Write(this, levels, mGpu);
        (mUploaded, mUploadedLevels) = (Version, levels);
        return mGpu;
    }

    /// <summary>Where a submesh's indices lie in the uploaded ones.</summary>
    internal (int First, int Count, MeshTopology Topology) RangeOf(int submesh)
    {
        if (submesh >= mSubmeshes.Count)
            return default;
        Submesh s = mSubmeshes[submesh];
        return (s.First, s.Indices.Length, s.Topology);
    }

    internal void SetFirst(int submesh, int first) => mSubmeshes[submesh] = mSubmeshes[submesh] with { First = first };

    internal override void Released()
    {
        mGpu?.Free();
        mGpu = null;
    }

    private static Mesh MakeQuad()
    {
        var quad = new Mesh
        {
            Name = QUAD,
            Positions = [new(-0.5f, -0.5f, 0), new(-0.5f, 0.5f, 0), new(0.5f, 0.5f, 0), new(0.5f, -0.5f, 0)],
            Normals = [-Vector3.UnitZ, -Vector3.UnitZ, -Vector3.UnitZ, -Vector3.UnitZ],
            Tangents = [.. Enumerable.Repeat(new Vector4(1, 0, 0, -1), 4)],
        };
        quad.SetCoordinates(0, [new(0, 0), new(0, 1), new(1, 1), new(1, 0)]);
        quad.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        return quad;
    }

    private void Assign<T>(ref T[] field, T[] value)
    {
        field = value;
        Version++;
    }

    private readonly record struct Submesh(int[] Indices, MeshTopology Topology, int First);
}
