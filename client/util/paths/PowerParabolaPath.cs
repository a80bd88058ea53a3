using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Flies an arc whose roundness can be chosen: 1 is a tent, 2 a parabola, more is a plateau. Parameters: height, flight
/// time, that exponent, and the speed forward.
/// </summary>
public sealed class PowerParabolaPath(Transform transform, JToken? data)
    : SampledPath(PathType.PowerParabola, transform, data)
{
    private float mH;
    private float mFT;
    private float mP;
    private float mZSpeed;

    protected override void ReadParameters(JArray parameters)
    {
        mH = GetFloat(parameters, 0);
        mFT = GetFloat(parameters, 1) / 2;
        mP = GetFloat(parameters, 2);
        mZSpeed = GetFloat(parameters, 3);
    }

    public override Vector3 SamplePosition(float t)
    {
        float fall = MathF.Pow(MathF.Pow(mH, 1 / mP) / mFT * MathF.Abs(t - mFT), mP);
        return new(0, mH - fall, mZSpeed * t);
    }
}
