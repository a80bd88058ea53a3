using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>A path that follows where its target is now.</summary>
public abstract class TargetPath(PathType type, Transform transform, JToken? data, Vector3 target)
    : BasePath(type, transform, data)
{
    /// <summary>How far above the target's feet a follower aims.</summary>
    private const float AIM_HEIGHT = 1;

    protected Vector3 Target { get; private set; } = target;

    public override bool Loop(Vector3 targetPos)
    {
        if (!base.Loop(targetPos))
            return false;
        Target = targetPos;
        return true;
    }

    /// <summary>From the object to the target's middle.</summary>
    protected Vector3 GetAim() => Target + Vector3.UnitY * AIM_HEIGHT - transform.Position;
}
