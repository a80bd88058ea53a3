namespace Kestrun;

public enum PathStatus
{
    Play = 0,
    Pause = 1,

    /// <summary>The path has ended, and its owner can remove it.</summary>
    Destroy = 2,
}
