namespace Engine;

/// <summary>Stays round however its object is scaled: of the two scales across its axis, the larger counts.</summary>
public sealed class CapsuleCollider : SolidCollider
{
    public Vector3 Center { get; set => SetShape(ref field, value); }
    public float Radius { get; set => SetShape(ref field, value); } = 0.5f;
    /// <summary>Ends included.</summary>
    public float Height { get; set => SetShape(ref field, value); } = 2;
    /// <summary>0, 1 or 2 for x, y or z.</summary>
    public int Axis { get; set => SetShape(ref field, value); } = 1;

    private protected override Solid MakeSolid()
    {
        Vector3 scale = Vector3.Abs(Transform.LossyScale), axis = default;
        axis[Axis] = 1;
        float radius = Math.Abs(Radius) * Math.Max(scale[(Axis + 1) % 3], scale[(Axis + 2) % 3]);
        float half = Math.Max(0, Math.Abs(Height) * scale[Axis] / 2 - radius);
        Vector3 center = Transform.TransformPoint(Center);
        return new(center, Transform.TransformDirection(axis) * half, default, default, radius);
    }
}
