using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Runs straight, ever faster or slower. Parameters: speed along x and z, acceleration along x and z, and the duration,
/// 0 for no end.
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

    protected override bool IsOver() => mDuration > 0 && intervalTime > mDuration;

    public override Vector3 SamplePosition(float t) => mSpeed * t + mAcceleration * (0.5f * t * t);
}
