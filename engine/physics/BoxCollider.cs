namespace Engine;

/// <summary>A box that physics queries can find. It follows every scale of its object, also an uneven one.</summary>
public sealed class BoxCollider : SolidCollider
{
    public Vector3 Center { get; set => SetShapeProperty(ref field, value); }
    public Vector3 Size { get; set => SetShapeProperty(ref field, value); } = Vector3.One;

    private protected override Solid CreateSolid() => new(
        Transform.TransformPoint(Center),
        Transform.TransformVector(new(Size.X / 2, 0, 0)),
        Transform.TransformVector(new(0, Size.Y / 2, 0)),
        Transform.TransformVector(new(0, 0, Size.Z / 2)),
        Radius: 0);
}
