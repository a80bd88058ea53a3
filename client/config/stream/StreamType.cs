namespace Stream;

/// <summary>The types of columns in a binary table. The file stores these numbers.</summary>
public enum StreamType : byte
{
    Int = 1,
    Long = 2,
    Float = 3,
    Bool = 4,
    String = 5,
    Double = 6,
}
