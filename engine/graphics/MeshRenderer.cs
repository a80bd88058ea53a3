namespace Engine;

/// <summary>Draws a mesh that moves with its object.</summary>
public sealed class MeshRenderer : Renderer
{
    private Bounds mBounds;
    /// <summary>The mesh and the transform for which <see cref="mBounds"/> was computed.</summary>
    private (int MeshId, int MeshVersion, int TransformVersion) mBoundsKey;

    public Mesh? Mesh { get; set; }

    public override Bounds Bounds
    {
        get
        {
            Transform transform = Transform;
            if (Mesh == null)
                return new(transform.Position, default);
            (int, int, int) key = (Mesh.InstanceId, Mesh.Version, transform.Version);
            if (mBoundsKey == key)
                return mBounds;
            mBoundsKey = key;
            mBounds = Mesh.Bounds.Transform(transform.LocalToWorld);
            return mBounds;
        }
    }

    /// <summary>Combines the IDs and versions of everything that determines the shadow.</summary>
    internal override long ShadowVersion => Mesh == null
        ? 0
        : ((long)InstanceId << 32) + ((long)Mesh.InstanceId << 40) + (Transform.Version << 8) + Mesh.Version;

    protected internal override void AddToDrawList(Camera camera, DrawList list)
    {
        if (Mesh == null)
            return;
        Matrix4x4 matrix = Transform.LocalToWorld;
        // The camera has just read Bounds to find out whether the renderer is in view, so mBounds is up to date.
        for (int i = 0; i < Mesh.SubmeshCount; i++)
            list.Add(this, Mesh, i, GetMaterial(i), matrix, mBounds.Center);
    }
}
