using System.Numerics;
using Engine;

namespace Kestrun.Data;

public enum MoveType
{
    POINT = 1,
    DIR = 2,
    /// <summary>The entity moves straight to the target, through obstacles.</summary>
    Tween = 3,
}

/// <summary>A node that makes the entity move. Skills, buffs and events from the server use it.</summary>
public sealed class MoveHandler() : KxData(DataDefine.MoveHandler, isAtOnce: true, isUpNotify: false)
{
    public MoveType moveType;
    public Vector3 moveDir;
    public Vector3 targetPos;
    /// <summary>The speed in metres per second.</summary>
    public float moveSpeed;
    /// <summary>True if the entity faces the direction in which it moves.</summary>
    public bool isFaceOn = true;

    /// <summary>
    /// Makes the entity walk to a target. Does nothing if the target is the same as in the last call, even if the
    /// entity has stopped since then.
    /// </summary>
    public void SetTaget(Vector3 target, float speed)
    {
        if (MathHelper.Vector3Equal(target, targetPos))
            return;
        moveType = MoveType.POINT;
        targetPos = target;
        StartMove(speed);
    }

    public void SetDir(Vector3 dir, float speed)
    {
        if (MathHelper.Vector3Equal(dir, moveDir))
            return;
        moveType = MoveType.DIR;
        moveDir = dir;
        StartMove(speed);
    }

    [Given]
    public void SetTween(Vector3 target)
    {
        moveType = MoveType.Tween;
        targetPos = target;
        DirtyData();
    }

    public void StopMove()
    {
        moveType = MoveType.DIR;
        moveDir = default;
        DirtyData();
    }

    /// <summary>Returns the direction in which the entity moves.</summary>
    /// <param name="forward">
    /// The direction that the entity faces. An entity that walks to a target moves in this direction.
    /// </param>
    /// <returns>A unit vector, or zero if the entity should stand still.</returns>
    public Vector3 GetMoveDirection(Vector3 forward) => moveType == MoveType.DIR ? Vectors.NormalizeOrZero(moveDir) : forward;

    /// <summary>
    /// Clears the last target and direction, so that the next call has an effect even if its target or direction is the
    /// same.
    /// </summary>
    public void ResetTarget()
    {
        moveType = MoveType.DIR;
        moveDir = default;
        targetPos = new(float.NaN);
    }

    /// <param name="speed">The new speed, or 0 to keep the last one.</param>
    private void StartMove(float speed)
    {
        if (speed > 0)
            moveSpeed = speed;
        DirtyData();
    }
}

// The caller sets the fields of the next two nodes and then calls DirtyData.

public sealed class RollHandler() : KxData(DataDefine.RollHandler, isAtOnce: true, isUpNotify: false)
{
    public int type;
    public Vector3 forward;
    public Vector3 pos;
}

public sealed class FlyHandler() : KxData(DataDefine.FlyHandler, isAtOnce: true, isUpNotify: false)
{
    /// <summary>In seconds.</summary>
    public float duration;
    public Vector3 pos;
}

public sealed class RotateHandler() : KxData(DataDefine.RotateHandler, isAtOnce: true, isUpNotify: false)
{
    public Quaternion rotation;

    public void SetRotation(Quaternion value)
    {
        rotation = value;
        DirtyData();
    }
}
