using System.Numerics;

namespace Kestrun.Com;

/// <summary>An entity's way over the ground.</summary>
public interface IMove : IComponent
{
    void SetSpeed(float speed);
    void MoveToPoint(Vector3 target, float speed);
    /// <param name="target">Where the move ends, or zero for one without end.</param>
    void MoveToDir(Vector3 direction, float speed, Vector3 target);
    void StopMove();
    /// <returns>The path's corners; null when there is none.</returns>
    Vector3[]? CalculatePath(Vector3 target);
    bool CanReach(Vector3 target);
    /// <summary>How far it gets straight towards a point, before the first wall. Who can't walk gets everywhere.</summary>
    Vector3 Reach(Vector3 target);
    /// <summary>Makes it a box that stands in others' way.</summary>
    void UpdateToObstruct(Vector3 center, Vector3 size);
    /// <returns>False when it can't walk.</returns>
    bool UpdateNextPosition(Vector3 position);
    /// <summary>Where the ground let it get to.</summary>
    Vector3 GetNextPosition();
    bool IsMove();
    void SetEnable(bool enable);
}
