namespace Stream;

/// <summary>The positions of the header fields in a binary table, in bytes from the start of the file.</summary>
public static class StreamPos
{
    public const int ArrayPos = 0;
    public const int IndexNum = 1;
    public const int IndexPos = 5;
    public const int TypeNum = 9;
    public const int TypeIndexPos = 10;
}
