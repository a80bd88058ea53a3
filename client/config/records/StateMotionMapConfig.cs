namespace Kestrun.Config;

/// <summary>The motions that an entity's state may play.</summary>
public sealed class StateMotionMapConfig : KxConfig
{
    public string? state;
    public string[]? motionName;
}
