namespace Kestrun.Config;

/// <summary>
/// A replacement for a motion. Models that don't have the missing motion play the replacement instead.
/// </summary>
public sealed class MotionCompatibleConfig : KxConfig
{
    public string? missingMotion;
    public string? replaceMotion;
}
