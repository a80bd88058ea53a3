using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Base class of paths that accelerate on the way to a target. Their first parameters are the speed and the
/// acceleration.
/// </summary>
public abstract class RunningPath(PathType type, Transform transform, JToken? data, Vector3 target)
    : TargetPath(type, transform, data, target)
{
    /// <summary>The speed at the start.</summary>
    private float mV0;
    /// <summary>The acceleration.</summary>
    private float mA;
    /// <summary>The distance from the start to the position after the previous step.</summary>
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

    /// <summary>Returns the distance for the current frame. Must be called once in each frame.</summary>
    protected float AdvanceAndGetStepDistance()
    {
        // intervalTime is the time since the start of the path.
        float distance = mV0 * intervalTime + mA * 0.5f * intervalTime * intervalTime;
        float step = distance - mPreZ;
        mPreZ = distance;
        return step;
    }
}
