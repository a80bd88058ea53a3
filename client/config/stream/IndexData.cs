namespace Stream;

/// <summary>One index entry of a binary table: the key and where its rows lie.</summary>
/// <param name="Position">Offset of the first row from the start of the file.</param>
/// <param name="SubLength">Number of rows in an array table, 0 in a plain one.</param>
/// <param name="KeyLength">Length of the key in UTF-8 bytes.</param>
public sealed record IndexData(int Position, int SubLength, byte KeyLength, string Key);
