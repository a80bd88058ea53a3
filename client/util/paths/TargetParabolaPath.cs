using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object flies in an arc to the position that the target had when the path was created. Its
/// parameters are the height of the arc, and the gravity.
/// </summary>
public sealed class TargetParabolaPath(Transform transform, JToken? data, Vector3 target)
    : ParabolaPath(PathType.TargetParabola, transform, data, false)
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
        Vector3 toTarget = target - transform.Position;
        float distance = target == Vector3.Zero ? 0 : new Vector2(toTarget.X, toTarget.Z).Length();
        if (target != Vector3.Zero && toTarget != Vector3.Zero)
            transform.Rotation = Angles.LookRotation(toTarget, Vector3.UnitY);
        MoveData = new(0, mHeight, distance);
        InitXYZV0();
    }
}
