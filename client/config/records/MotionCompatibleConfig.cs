namespace Kestrun.Config;

/// <summary>The motion to play where a model lacks one.</summary>
public sealed class MotionCompatibleConfig : KxConfig
{
    public string? missingMotion;
    public string? replaceMotion;
}
