using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>A path that gets faster on its way to a target. Its first parameters are speed and acceleration.</summary>
public abstract class RunningPath(PathType type, Transform transform, JToken? data, Vector3 target)
    : TargetPath(type, transform, data, target)
{
    private float mV0;
    private float mA;
    private float mPreZ;

    public override void Start()
    {
        mPreZ = 0;
        base.Start();
    }

    protected override void ReadParameters(JArray parameters)
    {
        mV0 = GetFloat(parameters, 0);
        mA = GetFloat(parameters, 1);
    }

    /// <summary>How far it comes in this frame.</summary>
    protected float NextStep()
    {
        float way = mV0 * intervalTime + mA * 0.5f * intervalTime * intervalTime;
        float step = way - mPreZ;
        mPreZ = way;
        return step;
    }
}
