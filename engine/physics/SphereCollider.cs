namespace Engine;

/// <summary>
/// A sphere that physics queries can find. If its object is scaled unevenly, the sphere stays round. Its radius then
/// depends on the largest of the three scales.
/// </summary>
public sealed class SphereCollider : SolidCollider
{
    public Vector3 Center { get; set => SetShapeProperty(ref field, value); }
    public float Radius { get; set => SetShapeProperty(ref field, value); } = 0.5f;

    private protected override Solid CreateSolid()
    {
        Vector3 scale = Vector3.Abs(Transform.LossyScale);
        float largest = Math.Max(scale.X, Math.Max(scale.Y, scale.Z));
        return new(Transform.TransformPoint(Center), X: default, Y: default, Z: default, Math.Abs(Radius) * largest);
    }
}
