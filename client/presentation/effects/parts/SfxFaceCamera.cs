using System.Numerics;
using Engine;

/// <summary>Keeps one side of an object turned to the camera.</summary>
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
        Vector3 way = camera.Transform.Position - Transform.Position;
        Transform.Rotation = Angles.Look(way, Vector3.UnitY) * FromSide(normalDir);
    }

    /// <summary>The turn that brings a side to the front.</summary>
    private static Quaternion FromSide(NormalDir side) => Angles.ToRotation(side switch
    {
        NormalDir.PositiveX => new(0, -90, 0),
        NormalDir.NegativeX => new(0, 90, 0),
        NormalDir.PositiveY => new(90, 0, 0),
        NormalDir.NegativeY => new(-90, 0, 0),
        NormalDir.NegativeZ => new(0, 180, 0),
        _ => default,
    });
}
