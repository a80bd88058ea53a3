namespace Kestrun.Config;

/// <summary>The motions that an entity can play in a certain state. The first one is the default motion.</summary>
public sealed class StateMotionMapConfig : KxConfig
{
    public string? state;
    public string[]? motionName;
}
