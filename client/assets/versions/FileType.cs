namespace Kestrun;

/// <summary>What a versioned file is needed for; flags of its record.</summary>
public static class FileType
{
    public static readonly int NONE = 0;
    public static readonly int SCENE = 1;
    public static readonly int ESS = 2;
    public static readonly int CORE = 4;
}
