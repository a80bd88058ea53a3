namespace Kestrun;

/// <summary>
/// Flags of a versioned file. Files that are essential (ESS) or belong to the core (CORE) are downloaded before the
/// player can play.
/// </summary>
public static class FileType
{
    public static readonly int NONE = 0;
    public static readonly int SCENE = 1;
    public static readonly int ESS = 2;
    public static readonly int CORE = 4;
}
