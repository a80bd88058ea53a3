using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// A path on which the object flies in an arc. The shape of the arc depends on an exponent: 1 for a triangle, 2 for a
/// parabola, more for an arc with a flat top. The parameters are the height, the duration of the flight, the exponent,
/// and the forward speed.
/// </summary>
public sealed class PowerParabolaPath(Transform transform, JToken? data)
    : SampledPath(PathType.PowerParabola, transform, data)
{
    /// <summary>The height.</summary>
    private float mH;
    /// <summary>Half of the duration, which is the time until the object is at its highest point.</summary>
    private float mFT;
    /// <summary>The exponent.</summary>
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
        // How far the object is below its highest point. The first factor makes this the full height (mH) at the start and at
        // the end, which are mFT seconds away from the middle.
        float fall = MathF.Pow(MathF.Pow(mH, 1 / mP) / mFT * MathF.Abs(t - mFT), mP);
        return new(0, mH - fall, mZSpeed * t);
    }
}
