namespace Engine;

/// <summary>Changes the mesh of the graphic on the same object after it was built.</summary>
public abstract class MeshEffect : Behaviour
{
    public abstract void ModifyMesh(VertexBuilder builder);

    internal override void OnActivated() => MarkGraphicDirty();
    internal override void OnDeactivated() => MarkGraphicDirty();

    /// <summary>Must be called after every change of a setting that affects the mesh.</summary>
    protected void MarkGraphicDirty()
    {
        Graphic? graphic = GetComponent<Graphic>();
        if (graphic != null)
            graphic.MarkDirty();
    }
}
