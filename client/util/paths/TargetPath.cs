using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>Base class of paths that follow the current position of their target.</summary>
public abstract class TargetPath(PathType type, Transform transform, JToken? data, Vector3 target)
    : BasePath(type, transform, data)
{
    /// <summary>The height above the target's feet at which the path aims, in metres.</summary>
    private const float AIM_HEIGHT = 1;

    protected Vector3 Target { get; private set; } = target;

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;
        Target = targetPos;
        return true;
    }

    /// <summary>Returns the vector from the object to the middle of the target.</summary>
    protected Vector3 GetVectorToTarget() => Target + Vector3.UnitY * AIM_HEIGHT - transform.Position;
}
