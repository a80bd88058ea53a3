using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>Base class of paths whose position is a function of time.</summary>
public abstract class SampledPath(PathType type, Transform transform, JToken? data, bool isWalking = true)
    : BasePath(type, transform, data, isWalking)
{
    /// <summary>The sampled position of the previous step, relative to the start of the path.</summary>
    private Vector3 mPrePos;

    [Given] public abstract override Vector3 SamplePosition(float t);

    public override void Start()
    {
        mPrePos = Vector3.Zero;
        base.Start();
    }

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;
        if (MustEnd())
        {
            Stop();
            return false;
        }

        // intervalTime is the time since the start of the path.
        Vector3 before = mPrePos;
        mPrePos = SamplePosition(intervalTime);
        bool isValid = SetPosOffset(mPrePos - before);
        if (!isValid)
            return false;
        OnMoved(before, mPrePos);
        return true;
    }

    /// <summary>True if the path must end now, before it moves again.</summary>
    protected virtual bool MustEnd() => false;

    /// <summary>
    /// Called after each step with the sampled positions of the previous step and of this one, relative to the start of
    /// the path.
    /// </summary>
    protected virtual void OnMoved(Vector3 before, Vector3 sample) { }
}
