using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// On a part of an effect: it lies on the ground below its place there, and leans as that does. So what is told ahead is seen where it
/// will happen, also on slopes and below an edge.
/// </summary>
public sealed class LiesOnGround : Behaviour
{
    /// <summary>Metres above and below its place in which there may be ground.</summary>
    private const float ABOVE = 3, BELOW = 10;

    private Vector3 mPlace;
    /// <summary>The version of the effect's place for which it lies right.</summary>
    private int mLaid = -1;

    protected override void OnStart() => mPlace = Transform.LocalPosition;

    protected override void OnLate()
    {
        Transform? effect = Transform.Parent;
        if (effect == null || effect.Version == mLaid)
            return;
        mLaid = effect.Version;
        Vector3 place = effect.TransformPoint(mPlace), ahead = effect.Forward, up = Vector3.UnitY;
        if (Physics.Raycast(new Ray(place + ABOVE * up, -up), out RayHit ground, ABOVE + BELOW, Layers.Mask("GroundNormal")))
            (place, up) = (ground.Point, ground.Normal);
        Transform.Position = place;
        Transform.Rotation = Angles.Look(ahead - Vector3.Dot(ahead, up) * up, up);
    }
}
