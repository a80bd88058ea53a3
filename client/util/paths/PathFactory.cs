using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

public static class PathFactory
{
    /// <summary>Makes a path that moves a transform as its JSON parameters say.</summary>
    /// <param name="args">
    /// The transform and the parameters, then the target's position for the kinds that have one. A patrol has its list
    /// of waypoints and its speed there.
    /// </param>
    /// <returns>Null for a kind that doesn't move.</returns>
    public static BasePath? Create(PathType type, params object?[] args)
    {
        var transform = (Transform)args[0]!;
        var data = (JToken?)args[1];
        return type switch
        {
            PathType.Linear => new LinearPath(transform, data),
            PathType.Curve => new CurvePath(transform, data),
            PathType.Parabola => new ParabolaPath(transform, data),
            PathType.Bounce => new BouncePath(transform, data),
            PathType.PowerParabola => new PowerParabolaPath(transform, data),
            PathType.Follow => new FollowPath(transform, data, (Vector3)args[2]!),
            PathType.TargetParabola => new TargetParabolaPath(transform, data, (Vector3)args[2]!),
            PathType.Whirlwind => new WhirlwindPath(transform, data, (Vector3)args[2]!),
            PathType.TargetBottom => new TargetBottomPath(transform, data, (Vector3)args[2]!),
            PathType.LootFollowPath => new LootFollowPath(transform, data, (Vector3)args[2]!),
            PathType.Patrol => args is [_, _, IReadOnlyList<PatrolPathNode> nodes, float speed, ..]
                ? new PatrolPath(transform, data, nodes, speed)
                : throw new ArgumentException("A patrol needs a list of waypoints and a speed.", nameof(args)),
            _ => null,
        };
    }
}
