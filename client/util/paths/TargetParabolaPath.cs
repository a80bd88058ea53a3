using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object flies in an arc to the position that the target had when the path was created. Its
/// parameters are the height of the arc, and the gravity.
/// </summary>
public sealed class TargetParabolaPath(Transform transform, JToken? data, Vector3 target)
    : ParabolaPath(PathType.TargetParabola, transform, data, isWalking: false)
{
    private float mHeight;

    protected override void ReadParameters(JArray parameters)
    {
        mHeight = GetFloat(parameters, 0);
        Gravity = GetFloat(parameters, 1);
    }

    public override void Start()
    {
        base.Start();
        // Without a target, the object flies straight up and down.
        bool hasTarget = target != Vector3.Zero;
        Vector3 toTarget = target - transform.Position;
        float distance = hasTarget ? new Vector2(toTarget.X, toTarget.Z).Length() : 0;
        if (hasTarget && toTarget != Vector3.Zero)
            transform.Rotation = Angles.LookRotation(toTarget, Vector3.UnitY);
        // The object now looks at its target, so it is thrown forward.
        MoveData = new(0, mHeight, distance);
        InitXYZV0();
    }
}
