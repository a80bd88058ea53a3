using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

public static class PathFactory
{
    /// <summary>Creates a path that moves an object.</summary>
    /// <param name="args">
    /// The object's transform and the JSON parameters of the path. If the type of path has a target, the third argument
    /// is the target's position. A patrol has two more arguments instead: the list of waypoints and the speed.
    /// </param>
    /// <returns>The path, or null if the type is <see cref="PathType.Stay"/> or unknown.</returns>
    public static BasePath? Create(PathType type, params object?[] args)
    {
        var transform = (Transform)args[0]!;
        var data = (JToken?)args[1];
        // For paths that lead to a target, the third argument is its position.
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
