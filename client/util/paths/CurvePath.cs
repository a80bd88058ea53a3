using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Swings from side to side on its way forward. Parameters: speed, acceleration, the way from one crossing of the
/// middle to the next, and the width of the whole wave.
/// </summary>
public sealed class CurvePath(Transform transform, JToken? data) : SampledPath(PathType.Curve, transform, data)
{
    private float mV0;
    private float mA;
    private float mCycle;
    private float mRange;

    protected override void ReadParameters(JArray parameters)
    {
        mV0 = GetFloat(parameters, 0);
        mA = GetFloat(parameters, 1);
        mCycle = GetFloat(parameters, 2);
        mRange = GetFloat(parameters, 3);
    }

    public override Vector3 SamplePosition(float t)
    {
        float way = mV0 * t + mA * 0.5f * t * t;
        return new(MathF.Sin(way / mCycle * MathF.PI) * mRange * 0.5f, 0, way);
    }
}
