namespace Engine;

/// <summary>A mesh that stands as its object stands.</summary>
public sealed class MeshRenderer : Renderer
{
    private Bounds mBounds;
    private (Mesh? Mesh, int Shape, int Place) mBoundsOf;

    public Mesh? Mesh { get; set; }

    public override Bounds Bounds
    {
        get
        {
            Transform transform = Transform;
            int place = transform.Version;
            if (Mesh == null) return new(transform.Position, default);
            if (mBoundsOf.Place == place && mBoundsOf.Shape == Mesh.Version && ReferenceEquals(mBoundsOf.Mesh, Mesh)) return mBounds;
            mBounds = Mesh.Bounds.Transform(transform.LocalToWorld);
            mBoundsOf = (Mesh, Mesh.Version, place);
            return mBounds;
        }
    }

    internal override void Collect(Camera camera, DrawList list)
    {
        if (Mesh == null) return;
        Matrix4x4 matrix = Transform.LocalToWorld;
        for (int i = 0; i < Mesh.SubmeshCount; i++) list.Add(this, Mesh, i, MaterialOf(i), matrix, mBounds.Center);
    }
}
