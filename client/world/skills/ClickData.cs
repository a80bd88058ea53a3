using System.Numerics;

namespace Kestrun.Data;

/// <summary>The direction of the joystick in the world, or zero if it is released.</summary>
public sealed class StickData() : KxData(DataDefine.Stick, true, false)
{
    public Vector3 value;

    /// <summary>Returns whether the joystick is moved, even slightly.</summary>
    public bool IsHaveDir() => value != default;
}

/// <summary>The hero's walk to a point that the player tapped.</summary>
public sealed class ClickData() : KxData(DataDefine.Click, true, false)
{
    /// <summary>0 during the walk, 1 when it is over.</summary>
    public int type;
    public Vector3 targetPos;
    public Vector3[]? path;

    /// <summary>Ends the walk and removes its mark on the ground.</summary>
    public void VisibleTag()
    {
        type = 1;
        DirtyData();
    }
}

/// <summary>The current part of the hero's jump.</summary>
public sealed class JumpPartData() : KxData(DataDefine.Jump, true, false)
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
