using System.Numerics;

namespace Kestrun.Com;

/// <summary>Moves an entity over the navigation mesh.</summary>
public sealed class KxMove() : KxComponent(COM_MOVE), IMove
{
    public void SetSpeed(float speed) => throw new NotImplementedException();
    public void MoveToPoint(Vector3 target, float speed) => throw new NotImplementedException();
    public void MoveToDir(Vector3 direction, float speed, Vector3 target) => throw new NotImplementedException();
    public void StopMove() => throw new NotImplementedException();
    public Vector3[]? CalculatePath(Vector3 target) => throw new NotImplementedException();
    public bool CanReach(Vector3 target) => throw new NotImplementedException();
    public void UpdateToObstruct(Vector3 center, Vector3 size) => throw new NotImplementedException();
    public bool UpdateNextPosition(Vector3 position) => throw new NotImplementedException();
    public Vector3 GetNextPosition() => throw new NotImplementedException();
    public bool IsMove() => throw new NotImplementedException();
    public void SetEnable(bool enable) => throw new NotImplementedException();
    public void UpdateToPoint(Vector3 target) => throw new NotImplementedException();
}
