namespace Engine;

/// <summary>A mesh that bones move.</summary>
public sealed class SkinnedMeshRenderer : Renderer
{
    private Bounds[] mBoneBounds = [];
    private (Mesh? Mesh, int Version) mBoneBoundsOf;

    public Mesh? Mesh { get; set; }
    /// <summary>One for each bind pose; a hole counts as this renderer's own transform.</summary>
    public Transform?[] Bones { get; set; } = [];
    public Transform? RootBone { get; set; }

    /// <summary>Around the bones as they stand now, with the flesh that hangs on each.</summary>
    public override Bounds Bounds
    {
        get
        {
            if (Mesh == null)
                return new(Transform.Position, default);
            if (Mesh.BindPoses.Length == 0)
                return Mesh.Bounds.Transform(Transform.LocalToWorld);
            FindBoneBounds(Mesh);
            Vector3 min = new(float.MaxValue), max = new(float.MinValue);
            for (int i = 0; i < mBoneBounds.Length; i++)
            {
                if (mBoneBounds[i].Extents.X < 0)
                    continue;
                Bounds box = mBoneBounds[i].Transform(BoneMatrix(i));
                min = Vector3.Min(min, box.Min);
                max = Vector3.Max(max, box.Max);
            }
            return min.X > max.X ? new(Transform.Position, default) : Bounds.FromMinMax(min, max);
        }
    }

    /// <summary>Something in a moving body always moves.</summary>
    internal override long ShadowStamp => Mesh == null ? 0 : ((long)InstanceId << 32) + Time.Frame;

    protected internal override void Collect(Camera camera, DrawList list)
    {
        if (Mesh == null)
            return;
        Matrix4x4 own = Transform.LocalToWorld;
        Matrix4x4[] poses = Mesh.BindPoses;
        int firstBone = -1;
        for (int i = 0; i < poses.Length; i++)
        {
            int bone = list.AddBone(poses[i] * BoneMatrix(i));
            if (i == 0)
                firstBone = bone;
        }
        // The bones alone place the vertices; the matrix only says whether they are mirrored.
        Vector3 center = RootBone == null ? own.Translation : RootBone.Position;
        for (int i = 0; i < Mesh.SubmeshCount; i++)
            list.Add(this, Mesh, i, MaterialOf(i), own, center, firstBone);
    }

    private Matrix4x4 BoneMatrix(int index)
    {
        Transform? bone = index < Bones.Length ? Bones[index] : null;
        return bone == null ? Transform.LocalToWorld : bone.LocalToWorld;
    }

    /// <summary>For each bone, the box around what it moves, in its own space; of negative size for nothing.</summary>
    private void FindBoneBounds(Mesh mesh)
    {
        if (ReferenceEquals(mBoneBoundsOf.Mesh, mesh) && mBoneBoundsOf.Version == mesh.Version)
            return;
        mBoneBoundsOf = (mesh, mesh.Version);

        Matrix4x4[] poses = mesh.BindPoses;
        var min = new Vector3[poses.Length];
        var max = new Vector3[poses.Length];
        Array.Fill(min, new Vector3(float.MaxValue));
        Array.Fill(max, new Vector3(float.MinValue));
        int count = Math.Min(mesh.VertexCount, mesh.BoneWeights.Length);
        for (int i = 0; i < count; i++)
        {
            Vector3 position = mesh.Positions[i];
            BoneWeight w = mesh.BoneWeights[i];
            Widen(w.Bone0, w.Weight0, position);
            Widen(w.Bone1, w.Weight1, position);
            Widen(w.Bone2, w.Weight2, position);
            Widen(w.Bone3, w.Weight3, position);
        }
        mBoneBounds = new Bounds[poses.Length];
        for (int i = 0; i < poses.Length; i++)
            mBoneBounds[i] = Bounds.FromMinMax(min[i], max[i]);

        void Widen(int bone, float weight, Vector3 position)
        {
            if (weight <= 0 || (uint)bone >= (uint)poses.Length)
                return;
            position = Vector3.Transform(position, poses[bone]);
            min[bone] = Vector3.Min(min[bone], position);
            max[bone] = Vector3.Max(max[bone], position);
        }
    }
}
