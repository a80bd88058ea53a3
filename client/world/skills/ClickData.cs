using System.Numerics;

namespace Kestrun.Data;

/// <summary>The direction of the joystick in the world, or zero if it is released.</summary>
public sealed class StickData() : KxData(DataDefine.Stick, isAtOnce: true, isUpNotify: false)
{
    public Vector3 value;

    /// <summary>Returns whether the joystick is moved, even slightly.</summary>
    public bool IsHaveDir() => value != default;
}

/// <summary>The hero's walk to a point that the player tapped.</summary>
public sealed class ClickData() : KxData(DataDefine.Click, isAtOnce: true, isUpNotify: false)
{
    /// <summary>The values of <see cref="type"/>: during the walk, and when it is over.</summary>
    public const int WALKING = 0, ENDED = 1;

    public int type;
    public Vector3 targetPos;
    public Vector3[]? path;

    /// <summary>Ends the walk and removes its mark on the ground.</summary>
    public void VisibleTag()
    {
        type = ENDED;
        DirtyData();
    }
}

/// <summary>The current part of the hero's jump.</summary>
public sealed class JumpPartData() : KxData(DataDefine.Jump, isAtOnce: true, isUpNotify: false)
{
    private int mPart;

    public int part
    {
        get => mPart;
        set
        {
            mPart = value;
            DirtyData();
        }
    }
}
