namespace Engine;

/// <summary>Draws a mesh that is moved by bones.</summary>
public sealed class SkinnedMeshRenderer : Renderer
{
    private Bounds mPoseBounds;
    /// <summary>The frame and the version of the transform in which <see cref="mPoseBounds"/> was computed.</summary>
    private int mPoseFrame = -1, mPoseVersion;

    public Mesh? Mesh { get; set; }
    /// <summary>One bone for each of the mesh's bind poses. A null entry stands for the renderer's own transform.</summary>
    public Transform?[] Bones { get; set; } = [];
    public Transform? RootBone { get; set; }

    /// <summary>
    /// The box around the mesh in its current pose. It is computed from the boxes around the parts that each bone
    /// moves.
    /// </summary>
    public override Bounds Bounds
    {
        get
        {
            if (Mesh == null)
                return new(Transform.Position, default);
            if (Mesh.BindPoses.Length == 0)
                return Mesh.Bounds.Transform(Transform.LocalToWorld);
            Bounds[] boneBounds = Mesh.BoneBounds;
            Vector3 min = new(float.MaxValue), max = new(float.MinValue);
            for (int i = 0; i < boneBounds.Length; i++)
            {
                bool movesNoVertices = boneBounds[i].Extents.X < 0;
                if (movesNoVertices)
                    continue;
                Bounds box = boneBounds[i].Transform(in GetBoneMatrix(i));
                min = Vector3.Min(min, box.Min);
                max = Vector3.Max(max, box.Max);
            }
            bool hasNoBox = min.X > max.X;
            return hasNoBox ? new(Transform.Position, default) : Bounds.FromMinMax(min, max);
        }
    }

    /// <summary>The bounds that were computed together with the pose, unless the object has moved since.</summary>
    internal override Bounds CachedBounds =>
        mPoseFrame == Time.Frame && mPoseVersion == Transform.Version ? mPoseBounds : Bounds;

    /// <summary>
    /// Computes the bounds now, while the bones are still in the CPU's cache. Later, when cameras and lights need the
    /// bounds, the cache contains the bones of other characters.
    /// </summary>
    internal override void OnPoseUpdated()
    {
        if (ActiveIndex < 0 || !Enabled)
            return;
        mPoseBounds = Bounds;
        mPoseFrame = Time.Frame;
        mPoseVersion = Transform.Version;
    }

    /// <summary>A number that changes in every frame, because an animated character always moves.</summary>
    internal override long ShadowVersion => Mesh == null ? 0 : ((long)InstanceId << 32) + Time.Frame;

    protected internal override void AddToDrawList(Camera camera, DrawList list)
    {
        if (Mesh == null)
            return;
        Matrix4x4 own = Transform.LocalToWorld;
        Matrix4x4[] poses = Mesh.BindPoses;
        int firstBone = -1;
        for (int i = 0; i < poses.Length; i++)
        {
            int bone = list.AddBone(poses[i] * GetBoneMatrix(i));
            if (i == 0)
                firstBone = bone;
        }
        // Only the bones move the vertices. The draw list uses this matrix just to find out whether the object is
        // mirrored.
        Vector3 center = RootBone == null ? own.Translation : RootBone.Position;
        for (int i = 0; i < Mesh.SubmeshCount; i++)
            list.Add(this, Mesh, i, GetMaterial(i), own, center, firstBone);
    }

    private ref readonly Matrix4x4 GetBoneMatrix(int index)
    {
        Transform? bone = index < Bones.Length ? Bones[index] : null;
        Transform boneOrOwn = bone == null ? Transform : bone;
        return ref boneOrOwn.WorldMatrix;
    }
}
