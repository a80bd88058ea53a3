namespace Stream;

/// <summary>An index entry of a binary table: a key, and where its rows are.</summary>
/// <param name="Position">The offset of the first row from the start of the file.</param>
/// <param name="SubLength">The number of rows in an array table, 0 in any other table.</param>
/// <param name="KeyLength">The length of the key in UTF-8 bytes.</param>
public sealed record IndexData(int Position, int SubLength, byte KeyLength, string Key);
