namespace Engine;

/// <summary>Stays round however its object is scaled: the largest of the three scales counts.</summary>
public sealed class SphereCollider : SolidCollider
{
    public Vector3 Center { get; set => SetShape(ref field, value); }
    public float Radius { get; set => SetShape(ref field, value); } = 0.5f;

    private protected override Solid MakeSolid()
    {
        Vector3 scale = Vector3.Abs(Transform.LossyScale);
        float largest = Math.Max(scale.X, Math.Max(scale.Y, scale.Z));
        return new(Transform.TransformPoint(Center), default, default, default, Math.Abs(Radius) * largest);
    }
}
