using System.Numerics;
using Engine;

namespace Kestrun.Data;

public enum MoveType
{
    POINT = 1,
    DIR = 2,
    /// <summary>Straight there, whatever stands in between.</summary>
    Tween = 3,
}

/// <summary>Through this node the data moves its entity.</summary>
public sealed class MoveHandler() : KxData(DataDefine.MoveHandler, true, false)
{
    public MoveType moveType;
    public Vector3 moveDir;
    public Vector3 targetPos;
    /// <summary>Metres a second.</summary>
    public float moveSpeed;
    /// <summary>The entity looks where it goes.</summary>
    public bool isFaceOn = true;

    /// <summary>The last target again is no command, not even after a stop.</summary>
    public void SetTaget(Vector3 target, float speed)
    {
        if (MathHelper.Vector3Equal(target, targetPos))
            return;
        moveType = MoveType.POINT;
        targetPos = target;
        Go(speed);
    }

    public void SetDir(Vector3 dir, float speed)
    {
        if (MathHelper.Vector3Equal(dir, moveDir))
            return;
        moveType = MoveType.DIR;
        moveDir = dir;
        Go(speed);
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

    /// <returns>A unit, or zero for who is to stand. On his way to a place he looks where he goes.</returns>
    public Vector3 GetWay(Vector3 forward) => moveType == MoveType.DIR ? Vectors.Unit(moveDir) : forward;

    /// <summary>The next order is one, also if it is the last one again.</summary>
    public void Forget()
    {
        moveType = MoveType.DIR;
        moveDir = default;
        targetPos = new(float.NaN);
    }

    private void Go(float speed)
    {
        if (speed > 0)
            moveSpeed = speed;
        DirtyData();
    }
}

// The writer sets what it wants and marks these two changed.

public sealed class RollHandler() : KxData(DataDefine.RollHandler, true, false)
{
    public int type;
    public Vector3 forward;
    public Vector3 pos;
}

public sealed class FlyHandler() : KxData(DataDefine.FlyHandler, true, false)
{
    /// <summary>Seconds.</summary>
    public float duration;
    public Vector3 pos;
}

public sealed class RotateHandler() : KxData(DataDefine.RotateHandler, true, false)
{
    public Quaternion rotation;

    public void SetRotation(Quaternion value)
    {
        rotation = value;
        DirtyData();
    }
}
