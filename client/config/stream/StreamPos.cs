namespace Stream;

/// <summary>Where the header fields of a binary table stand, in bytes from its start.</summary>
public static class StreamPos
{
    public const int ArrayPos = 0;
    public const int IndexNum = 1;
    public const int IndexPos = 5;
    public const int TypeNum = 9;
    public const int TypeIndexPos = 10;
}
