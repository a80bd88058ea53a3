using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Flies straight at its target and ends close to it. Parameters: speed, acceleration, a turn rate that plays no part,
/// the distance at which it ends, and a speed limit, 0 for none.
/// </summary>
public sealed class LootFollowPath(Transform transform, JToken? data, Vector3 target)
    : RunningPath(PathType.LootFollowPath, transform, data, target)
{
    private float mStopDistance;
    private float mLimitSpeed;

    protected override void ReadParameters(JArray parameters)
    {
        base.ReadParameters(parameters);
        mStopDistance = GetFloat(parameters, 3);
        mLimitSpeed = GetFloat(parameters, 4);
    }

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;

        float step = NextStep();
        if (mLimitSpeed > 0)
            step = MathF.Min(step, mLimitSpeed * Time.Delta);

        // Never beyond the target: a fast one would jump to and fro over it for ever.
        Vector3 aim = GetAim();
        SetPosOffset(Vectors.Unit(aim) * MathF.Min(step, aim.Length()));
        // It may be rounded to a place a hair's breadth away.
        if (GetAim().Length() > Math.Max(mStopDistance, SAME_PLACE))
            return true;
        Stop();
        return false;
    }
}
