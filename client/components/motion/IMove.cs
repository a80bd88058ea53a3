using System.Numerics;

namespace Kestrun.Com;

/// <summary>Moves an entity over the ground.</summary>
public interface IMove : IComponent
{
    void SetSpeed(float speed);
    void MoveToPoint(Vector3 target, float speed);
    /// <param name="target">
    /// The movement ends after the distance to this point. With a zero vector it continues until it is stopped.
    /// </param>
    void MoveToDir(Vector3 direction, float speed, Vector3 target);
    void StopMove();
    /// <returns>The corners of the path, or null if there is none.</returns>
    Vector3[]? CalculatePath(Vector3 target);
    bool CanReach(Vector3 target);
    /// <summary>
    /// Returns the point that the entity can reach on a straight line to the target: the target itself, or the first
    /// wall on the way. If the entity can't walk, this is always the target.
    /// </summary>
    Vector3 GetReachablePoint(Vector3 target);
    /// <summary>Makes the entity an obstacle with the shape of a box.</summary>
    void UpdateToObstruct(Vector3 center, Vector3 size);
    /// <summary>Moves the entity by one step on the ground. The result is in <see cref="GetNextPosition"/>.</summary>
    /// <returns>False if the entity can't walk.</returns>
    bool UpdateNextPosition(Vector3 position);
    /// <summary>Returns the position that the last step has reached.</summary>
    Vector3 GetNextPosition();
    bool IsMove();
    void SetEnable(bool enable);
}
