using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object moves in a straight line with a constant acceleration. Its parameters are the speed along
/// x, the speed along z, the acceleration along x, the acceleration along z, and the duration in seconds. A duration of
/// 0 means that the path has no end.
/// </summary>
public sealed class LinearPath(Transform transform, JToken? data) : SampledPath(PathType.Linear, transform, data)
{
    private Vector3 mSpeed;
    private Vector3 mAcceleration;
    private float mDuration;

    protected override void ReadParameters(JArray parameters)
    {
        mSpeed = new(GetFloat(parameters, 0), 0, GetFloat(parameters, 1));
        mAcceleration = new(GetFloat(parameters, 2), 0, GetFloat(parameters, 3));
        mDuration = GetFloat(parameters, 4);
    }

    protected override bool MustEnd() => mDuration > 0 && intervalTime > mDuration;

    public override Vector3 SamplePosition(float t) => mSpeed * t + mAcceleration * (0.5f * t * t);
}
