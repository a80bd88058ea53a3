namespace Engine;

/// <summary>
/// A capsule that physics queries can find. If its object is scaled unevenly, the capsule stays round. Its radius then
/// depends on the larger of the two scales across its axis.
/// </summary>
public sealed class CapsuleCollider : SolidCollider
{
    public Vector3 Center { get; set => SetShapeProperty(ref field, value); }
    public float Radius { get; set => SetShapeProperty(ref field, value); } = 0.5f;
    /// <summary>The whole height, including the round ends.</summary>
    public float Height { get; set => SetShapeProperty(ref field, value); } = 2;
    /// <summary>The direction of the capsule: 0 for the x axis, 1 for y and 2 for z.</summary>
    public int Axis { get; set => SetShapeProperty(ref field, value); } = 1;

    private protected override Solid CreateSolid()
    {
        Vector3 scale = Vector3.Abs(Transform.LossyScale), axis = default;
        axis[Axis] = 1;
        float radius = Math.Abs(Radius) * Math.Max(scale[(Axis + 1) % 3], scale[(Axis + 2) % 3]);
        // Half the length of the part between the round ends.
        float halfLength = Math.Max(0, Math.Abs(Height) * scale[Axis] / 2 - radius);
        Vector3 center = Transform.TransformPoint(Center);
        // A capsule consists of all points within the radius of a line, so it has only one half axis.
        return new(center, X: Transform.TransformDirection(axis) * halfLength, Y: default, Z: default, radius);
    }
}
