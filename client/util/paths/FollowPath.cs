using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object moves forward and turns towards its target at the same time. Its parameters are the
/// speed, the acceleration, and the number of degrees that the object turns in each metre.
/// </summary>
public sealed class FollowPath(Transform transform, JToken? data, Vector3 target)
    : RunningPath(PathType.Follow, transform, data, target)
{
    private float mAngleSpeed;

    protected override void ReadParameters(JArray parameters)
    {
        base.ReadParameters(parameters);
        mAngleSpeed = GetFloat(parameters, 2);
    }

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;

        float step = GetStepDistance();
        TurnTowards(GetVectorToTarget(), step * mAngleSpeed);
        SetPosOffset(new(0, 0, step));
        return true;
    }

    private void TurnTowards(Vector3 aim, float degrees)
    {
        if (aim == Vector3.Zero)
            return;
        SetLimitToMesh(x: true, y: true, z: true, isYLimitToMeshUp: false);
        float angle = Angles.GetAngle(transform.Forward, aim);
        Vector3 level = aim with { Y = 0 };
        if (level == Vector3.Zero)
            return;

        float part = angle > 0 ? degrees / angle : 1;
        transform.Rotation = Angles.Interpolate(transform.Rotation, Angles.LookRotation(level, Vector3.UnitY), part);
    }
}
