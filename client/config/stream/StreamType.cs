namespace Stream;

/// <summary>The column types of a binary table, by the code that stands in the file.</summary>
public enum StreamType : byte
{
    Int = 1,
    Long = 2,
    Float = 3,
    Bool = 4,
    String = 5,
    Double = 6,
}
