namespace Engine;

/// <summary>Changes the mesh of the graphic on the same object after it was built.</summary>
public abstract class MeshEffect : Behaviour
{
    public abstract void ModifyMesh(VertexBuilder builder);

    internal override void Activated() => MarkGraphic();
    internal override void Deactivated() => MarkGraphic();

    /// <summary>To be called when a setting changed that the mesh depends on.</summary>
    protected void MarkGraphic()
    {
        Graphic? graphic = GetComponent<Graphic>();
        if (graphic != null)
            graphic.MarkDirty();
    }
}
