using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// A component for a part of an effect: places the part on the ground below its position in the effect, and tilts it with
/// the slope. The warning before an attack is therefore visible exactly where the attack will hit, also on slopes and
/// below an edge.
/// </summary>
public sealed class LiesOnGround : Behaviour
{
    /// <summary>
    /// The search for the ground begins this many metres above the part and ends this many metres below it.
    /// </summary>
    private const float SEARCH_ABOVE = 3, SEARCH_BELOW = 10;

    private Vector3 mLocalPosition;
    /// <summary>
    /// The version number of the effect's transform when the part was last placed. The number changes when the effect
    /// moves.
    /// </summary>
    private int mPlacedVersion = -1;

    protected override void OnStart() => mLocalPosition = Transform.LocalPosition;

    protected override void OnLate()
    {
        Transform? effect = Transform.Parent;
        if (effect == null || effect.Version == mPlacedVersion)
            return;
        mPlacedVersion = effect.Version;

        Vector3 position = effect.TransformPoint(mLocalPosition);
        Vector3 forward = effect.Forward;
        Vector3 up = Vector3.UnitY;
        var ray = new Ray(position + SEARCH_ABOVE * up, -up);
        if (Physics.Raycast(ray, out RayHit ground, SEARCH_ABOVE + SEARCH_BELOW, Layers.Mask("GroundNormal")))
        {
            position = ground.Point;
            up = ground.Normal;
        }
        Vector3 forwardAlongGround = forward - Vector3.Dot(forward, up) * up;
        Transform.Position = position;
        Transform.Rotation = Angles.LookRotation(forwardAlongGround, up);
    }
}
