using System.Numerics;
using Engine;

/// <summary>Turns an object so that one of its sides always faces the camera.</summary>
public sealed class SfxFaceCamera : Behaviour
{
    public NormalDir normalDir = NormalDir.PositiveZ;

    public enum NormalDir
    {
        PositiveX = 0,
        PositiveY = 1,
        PositiveZ = 2,
        NegativeX = 3,
        NegativeY = 4,
        NegativeZ = 5,
    }

    protected override void OnFrame()
    {
        Camera? camera = Camera.Main;
        if (camera == null)
            return;
        Vector3 direction = camera.Transform.Position - Transform.Position;
        Transform.Rotation = Angles.LookRotation(direction, Vector3.UnitY) * GetRotation(normalDir);
    }

    /// <summary>Returns the rotation that turns a side of the object to the front.</summary>
    private static Quaternion GetRotation(NormalDir side) => Angles.ToRotation(side switch
    {
        NormalDir.PositiveX => new(0, -90, 0),
        NormalDir.NegativeX => new(0, 90, 0),
        NormalDir.PositiveY => new(90, 0, 0),
        NormalDir.NegativeY => new(-90, 0, 0),
        NormalDir.NegativeZ => new(0, 180, 0),
        _ => default,
    });
}
