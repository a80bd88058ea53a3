using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object flies straight to its target and stops close to it. Its parameters are the speed, the
/// acceleration, a turning speed that isn't used, the distance from the target at which the path ends, and the maximum
/// speed. A maximum speed of 0 means no limit.
/// </summary>
public sealed class LootFollowPath(Transform transform, JToken? data, Vector3 target)
    : RunningPath(PathType.LootFollowPath, transform, data, target)
{
    private float mStopDistance;
    private float mLimitSpeed;

    protected override void ReadParameters(JArray parameters)
    {
        base.ReadParameters(parameters);
        // The parameter with the index 2 isn't used.
        mStopDistance = GetFloat(parameters, 3);
        mLimitSpeed = GetFloat(parameters, 4);
    }

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;

        float step = AdvanceAndGetStepDistance();
        if (mLimitSpeed > 0)
            step = MathF.Min(step, mLimitSpeed * Time.Delta);

        // Don't move beyond the target. Otherwise a fast object would jump back and forth over it forever.
        Vector3 toTarget = GetVectorToTarget();
        SetPosOffset(Vectors.NormalizeOrZero(toTarget) * MathF.Min(step, toTarget.Length()));

        // Because of rounding, the object can stop a tiny distance away from the target, so don't compare with 0.
        if (GetVectorToTarget().Length() > Math.Max(mStopDistance, POSITION_TOLERANCE))
            return true;
        Stop();
        return false;
    }
}
