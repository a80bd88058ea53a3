using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object moves forward and swings from side to side. Its parameters are the speed, the
/// acceleration, the distance between two crossings of the middle line, and the total width of the swing.
/// </summary>
public sealed class CurvePath(Transform transform, JToken? data) : SampledPath(PathType.Curve, transform, data)
{
    /// <summary>The speed at the start.</summary>
    private float mV0;
    /// <summary>The acceleration.</summary>
    private float mA;
    /// <summary>Metres between two crossings of the middle line.</summary>
    private float mCycle;
    /// <summary>The total width of the swing in metres.</summary>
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
        float distance = mV0 * t + mA * 0.5f * t * t;
        float sideways = MathF.Sin(distance / mCycle * MathF.PI) * mRange * 0.5f;
        return new(sideways, 0, distance);
    }
}
