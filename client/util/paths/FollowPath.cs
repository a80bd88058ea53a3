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
    /// <summary>The degrees that the object turns in each metre.</summary>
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

        float step = AdvanceAndGetStepDistance();
        Vector3 toTarget = GetVectorToTarget();
        if (toTarget != Vector3.Zero)
        {
            // The target can lead the object beyond the edge of the navigation mesh. With these limits, the path also
            // reports when the object touches the ground there.
            SetLimitToMesh(x: true, y: true, z: true, isYLimitToMeshUp: false);
            TurnTowards(toTarget, step * mAngleSpeed);
        }
        SetPosOffset(new(0, 0, step));
        return true;
    }

    private void TurnTowards(Vector3 toTarget, float degrees)
    {
        Vector3 horizontalDirection = toTarget with { Y = 0 };
        if (horizontalDirection == Vector3.Zero)
            return;
        Quaternion targetRotation = Angles.LookRotation(horizontalDirection, Vector3.UnitY);
        float remainingAngle = Angles.GetAngle(transform.Forward, toTarget);
        float fraction = remainingAngle > 0 ? degrees / remainingAngle : 1;
        transform.Rotation = Angles.Interpolate(transform.Rotation, targetRotation, fraction);
    }
}
