namespace Engine;

/// <summary>
/// Up to four bones that move a vertex, as indices into the mesh's bind poses, and the influence of each.
/// </summary>
public record struct BoneWeight(
    int Bone0, int Bone1, int Bone2, int Bone3, float Weight0, float Weight1, float Weight2, float Weight3);

public enum MeshTopology { Triangles, Lines }

/// <summary>
/// A list of triangles. Their corners are in clockwise order, seen from the front. Lists that a mesh doesn't use are
/// empty. The properties return the mesh's own lists, not copies. After changing a list in place, assign it again, or
/// the change has no effect.
/// </summary>
public sealed class Mesh : EngineObject
{
    public const int COORDINATE_CHANNELS = 4;

    /// <summary>The name of <see cref="Quad"/> in templates.</summary>
    internal const string QUAD_NAME = "Engine/Quad";

    private static Mesh? mQuad;

    private readonly Vector2[][] mCoordinates = [[], [], [], []];
    private readonly List<Submesh> mSubmeshes = [];
    private Bounds mBounds;
    private bool mHasValidBounds;
    private Bounds[] mBoneBounds = [];
    private int mBoneBoundsVersion;
    private Task<MeshShape>? mColliderShape;
    private int mColliderShapeVersion;
    private MeshCells? mCells;
    private int mCellsVersion;
    private Task<MeshLevels?>? mLevelsTask;
    private int mLevelsVersion;
    private bool mIsFlatShaded;
    private int mIsFlatShadedVersion;
    private VertexArray? mVertexArray;
    private int mUploadedVersion;
    private MeshLevels? mUploadedLevels;

    /// <summary>
    /// A square with sides of length 1 around the origin, whose front faces along negative z. All users share it.
    /// </summary>
    public static Mesh Quad
    {
        get
        {
            if (mQuad == null)
                mQuad = CreateQuad();
            return mQuad;
        }
    }

    public Vector3[] Positions
    {
        get;
        set
        {
            field = value;
            mHasValidBounds = false;
            Version++;
        }
    } = [];

    public Vector3[] Normals { get; set => Assign(ref field, value); } = [];
    /// <summary>The tangent of each vertex. The fourth component is the direction of the bitangent: 1 or -1.</summary>
    public Vector4[] Tangents { get; set => Assign(ref field, value); } = [];
    public Color32[] Colors { get; set => Assign(ref field, value); } = [];
    public BoneWeight[] BoneWeights { get; set => Assign(ref field, value); } = [];
    /// <summary>
    /// For each bone, the matrix from the mesh's space to the bone's space when the mesh was bound to its skeleton.
    /// </summary>
    public Matrix4x4[] BindPoses { get; set => Assign(ref field, value); } = [];
    /// <summary>
    /// The names of the bones in the model file, which are needed to attach the mesh to another skeleton.
    /// </summary>
    public string[] BoneNames { get; set; } = [];

    /// <summary>Returns the texture coordinates of a channel from 0 to 3.</summary>
    public Vector2[] GetCoordinates(int channel) => mCoordinates[channel];
    public void SetCoordinates(int channel, Vector2[] coordinates) => Assign(ref mCoordinates[channel], coordinates);

    public int VertexCount => Positions.Length;

    /// <summary>
    /// The number of submeshes. Setting a lower number removes the last submeshes, and setting a higher number adds
    /// empty ones.
    /// </summary>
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

    /// <summary>
    /// Sets the indices of a submesh: three for each triangle, or two for each line. Adds the submesh if it doesn't
    /// exist.
    /// </summary>
    public void SetTriangles(int submesh, int[] indices, MeshTopology topology = MeshTopology.Triangles)
    {
        if (submesh >= mSubmeshes.Count)
            SubmeshCount = submesh + 1;
        mSubmeshes[submesh] = new(indices, topology, 0);
        Version++;
    }

    /// <summary>The box around all positions, unless another box was set.</summary>
    public Bounds Bounds
    {
        get
        {
            if (!mHasValidBounds)
            {
                mBounds = MeshMaths.GetBounds(Positions);
                mHasValidBounds = true;
            }
            return mBounds;
        }
        set
        {
            mBounds = value;
            mHasValidBounds = true;
            Version++;
        }
    }

    /// <summary>
    /// For each bone, the box around the vertices that the bone moves, in the bone's space. The box has a negative size
    /// if the bone moves no vertices.
    /// </summary>
    internal Bounds[] BoneBounds
    {
        get
        {
            if (mBoneBoundsVersion != Version)
            {
                mBoneBounds = MeshMaths.GetBoneBounds(this);
                mBoneBoundsVersion = Version;
            }
            return mBoneBounds;
        }
    }

    /// <summary>
    /// The triangles for colliders, sorted for fast searches. The first access starts the sorting on another thread.
    /// </summary>
    internal Task<MeshShape> ColliderShape
    {
        get
        {
            if (mColliderShape is null || mColliderShapeVersion != Version)
            {
                mColliderShape = MeshShape.CreateAsync(this);
                mColliderShapeVersion = Version;
            }
            return mColliderShape;
        }
    }

    /// <summary>
    /// Returns the part of the line between two points that is in front of the mesh, from 0 to 1. It is 1 if the mesh
    /// doesn't block the line. Both points are in the mesh's space.
    /// </summary>
    public float GetVisibleShareOfLine(Vector3 eye, Vector3 target)
    {
        MeshShape shape = ColliderShape.GetAwaiter().GetResult();
        // The ray arrives at the target at time 1.
        bool isHit = shape.CastRay(eye, target - eye, out float time, out _);
        return isHit ? Math.Min(time, 1) : 1;
    }

    /// <summary>True if all three vertices of every triangle have the same normal (flat shading).</summary>
    internal bool IsFlatShaded
    {
        get
        {
            if (mIsFlatShadedVersion != Version)
            {
                mIsFlatShaded = MeshMaths.IsFlatShaded(this);
                mIsFlatShadedVersion = Version;
            }
            return mIsFlatShaded;
        }
    }

    /// <summary>
    /// The mesh, divided into cells that can be drawn separately. Null if the mesh is always drawn as a whole.
    /// </summary>
    internal MeshCells? Cells
    {
        get
        {
            if (mCellsVersion != Version)
            {
                mCells = MeshCells.TryCreate(this);
                mCellsVersion = Version;
            }
            return mCells;
        }
    }

    /// <summary>
    /// Versions of the mesh with fewer triangles, for objects that are far away. Null if the mesh has none, or until
    /// they are computed.
    /// </summary>
    internal MeshLevels? Levels => LevelsTask is { IsCompletedSuccessfully: true } task ? task.Result : null;

    /// <summary>The task that computes <see cref="Levels"/>. Every change of the mesh resets it to null.</summary>
    internal Task<MeshLevels?>? LevelsTask
    {
        get => mLevelsVersion == Version ? mLevelsTask : null;
        set
        {
            mLevelsTask = value;
            mLevelsVersion = Version;
        }
    }

    /// <summary>
    /// Increases with every change, so that users can tell whether data that they derived from the mesh is still valid.
    /// </summary>
    internal int Version { get; private set; } = 1;

    /// <summary>
    /// Computes smooth normals. The normal of a vertex is the average of the normals of all triangles around it, in
    /// which larger triangles count more.
    /// </summary>
    public void RecalculateNormals() => Normals = MeshMaths.CalculateNormals(this);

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

    /// <summary>
    /// Replaces the content with the given submeshes of other meshes. Each entry becomes a submesh, or all entries are
    /// merged into a single one.
    /// </summary>
    public void Combine(IReadOnlyList<CombineEntry> entries, bool mergeSubmeshes, bool useTransforms) =>
        new MeshCombiner(entries, useTransforms).WriteTo(this, mergeSubmeshes);

    /// <summary>
    /// Sends the mesh to the GPU if it has changed, and returns its vertex array there. Requires a window.
    /// </summary>
    internal VertexArray Upload()
    {
        MeshLevels? levels = Levels;
        bool isUpToDate = mUploadedVersion == Version && ReferenceEquals(mUploadedLevels, levels);
        if (mVertexArray is { IsLost: false } && isUpToDate)
            return mVertexArray;

        if (mVertexArray is null or { IsLost: true })
            mVertexArray = new VertexArray();
        MeshUpload.Write(this, levels, mVertexArray);
        mUploadedVersion = Version;
        mUploadedLevels = levels;
        return mVertexArray;
    }

    /// <summary>
    /// Returns the range of a submesh's indices in the index buffer on the GPU. The count is 0 if there is no such
    /// submesh.
    /// </summary>
    internal (int First, int Count, MeshTopology Topology) GetIndexRange(int submesh)
    {
        if (submesh >= mSubmeshes.Count)
            return default;
        Submesh found = mSubmeshes[submesh];
        return (found.First, found.Indices.Length, found.Topology);
    }

    internal void SetFirstIndex(int submesh, int first) => mSubmeshes[submesh] = mSubmeshes[submesh] with { First = first };

    internal override void OnReleased()
    {
        mVertexArray?.Free();
        mVertexArray = null;
    }

    private static Mesh CreateQuad()
    {
        var quad = new Mesh
        {
            Name = QUAD_NAME,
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

    /// <param name="First">The position of the indices in the index buffer on the GPU.</param>
    private readonly record struct Submesh(int[] Indices, MeshTopology Topology, int First);
}
