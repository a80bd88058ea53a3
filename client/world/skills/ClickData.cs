using System.Numerics;

namespace Kestrun.Data;

/// <summary>Where the joystick points, in the world; nowhere when it is let go.</summary>
public sealed class StickData() : KxData(DataDefine.Stick, true, false)
{
    public Vector3 value;

    /// <summary>However little.</summary>
    public bool IsHaveDir() => value != default;
}

/// <summary>The walk to a place that the player tapped.</summary>
public sealed class ClickData() : KxData(DataDefine.Click, true, false)
{
    /// <summary>0 on the way, 1 when it is over.</summary>
    public int type;
    public Vector3 targetPos;
    public Vector3[]? path;

    /// <summary>The walk is over, and its mark on the ground can go.</summary>
    public void VisibleTag()
    {
        type = 1;
        DirtyData();
    }
}

/// <summary>The part of the hero's jump that plays now.</summary>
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
