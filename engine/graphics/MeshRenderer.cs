namespace Engine;

/// <summary>A mesh that stands as its object stands.</summary>
public sealed class MeshRenderer : Renderer
{
    private Bounds mBounds;
    private (int Mesh, int Shape, int Place) mBoundsOf;

    public Mesh? Mesh { get; set; }

    public override Bounds Bounds
    {
        get
        {
            Transform transform = Transform;
            if (Mesh == null)
                return new(transform.Position, default);
            (int, int, int) now = (Mesh.InstanceId, Mesh.Version, transform.Version);
            if (mBoundsOf == now)
                return mBounds;
            mBoundsOf = now;
            return mBounds = Mesh.Bounds.Transform(transform.LocalToWorld);
        }
    }

    internal override long ShadowStamp => Mesh == null
        ? 0
        : ((long)InstanceId << 32) + ((long)Mesh.InstanceId << 40) + (Transform.Version << 8) + Mesh.Version;

    protected internal override void Collect(Camera camera, DrawList list)
    {
        if (Mesh == null)
            return;
        Matrix4x4 matrix = Transform.LocalToWorld;
        for (int i = 0; i < Mesh.SubmeshCount; i++)
            list.Add(this, Mesh, i, MaterialOf(i), matrix, mBounds.Center);
    }
}
