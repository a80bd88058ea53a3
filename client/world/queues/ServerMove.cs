using System.Numerics;

namespace Kestrun;

/// <summary>An event from the server that says where an entity is and where it moves.</summary>
/// <param name="Position">The entity's current position on the server.</param>
/// <param name="Target">The position to which the entity moves. It is the current position if the entity stands still.</param>
/// <param name="Speed">The speed in metres per second.</param>
/// <param name="Forward">
/// The direction that the entity faces when it stops at the target. Null if it will move on from there. Some servers
/// never send a direction.
/// </param>
/// <param name="IsSkilling">True if a skill moves the entity.</param>
public readonly record struct ServerMove(Vector3 Position, Vector3 Target, float Speed, Vector3? Forward, bool IsSkilling = false)
{
    /// <summary>True if the entity is at the target on the server.</summary>
    public bool HasArrived => MathHelper.Vector3EqualNoY(Position, Target);

    /// <summary>True if the entity stops at the target, false if it will move on from there.</summary>
    public bool IsStop => Forward is not null || (HasArrived && !IsSkilling);
}
