namespace Engine;

/// <summary>
/// A line by its first character; its top in the space of the text, its size without spaces at the end.
/// </summary>
public record struct TextLine(int Start, float Top, float Height, float Width);
