namespace Engine;

/// <summary>A mesh that bones move.</summary>
public sealed class SkinnedMeshRenderer : Renderer
{
    private Bounds mPosed;
    private int mPosedFrame = -1, mPosedVersion;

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
            Bounds[] moved = Mesh.BoneBounds;
            Vector3 min = new(float.MaxValue), max = new(float.MinValue);
            for (int i = 0; i < moved.Length; i++)
            {
                if (moved[i].Extents.X < 0)
                    continue;
                Bounds box = moved[i].Transform(in BoneMatrix(i));
                min = Vector3.Min(min, box.Min);
                max = Vector3.Max(max, box.Max);
            }
            return min.X > max.X ? new(Transform.Position, default) : Bounds.FromMinMax(min, max);
        }
    }

    /// <summary>As the pose left them, unless the body was moved afterwards.</summary>
    internal override Bounds BoundsInFrame =>
        mPosedFrame == Time.Frame && mPosedVersion == Transform.Version ? mPosed : Bounds;

    /// <summary>
    /// The bones are at hand now. When cameras and lights ask, the processor has gone through those of a whole crowd.
    /// </summary>
    internal override void Posed()
    {
        if (ActiveIndex >= 0 && Enabled)
            (mPosed, mPosedFrame, mPosedVersion) = (Bounds, Time.Frame, Transform.Version);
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

    private ref readonly Matrix4x4 BoneMatrix(int index)
    {
        Transform? bone = index < Bones.Length ? Bones[index] : null;
        return ref (bone == null ? Transform : bone).World;
    }
}
