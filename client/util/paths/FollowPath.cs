using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Runs forward and turns towards its target on the way. Parameters: speed, acceleration, and how many degrees it turns
/// for each unit of the way.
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

        float step = NextStep();
        TurnTo(GetAim(), step * mAngleSpeed);
        SetPosOffset(new(0, 0, step));
        return true;
    }

    private void TurnTo(Vector3 aim, float degrees)
    {
        if (aim == Vector3.Zero)
            return;
        SetLimitToMesh(x: true, y: true, z: true, isYLimitToMeshUp: false);
        float angle = Angles.Between(transform.Forward, aim);
        Vector3 level = aim with { Y = 0 };
        if (level == Vector3.Zero)
            return;

        float part = angle > 0 ? degrees / angle : 1;
        transform.Rotation = Angles.Blend(transform.Rotation, Angles.Look(level, Vector3.UnitY), part);
    }
}
