namespace Engine;

/// <summary>
/// A visible line: the index of its first character, the position of its upper edge in the text's rectangle, its
/// height, and its width without the spaces at its end.
/// </summary>
public record struct TextLine(int Start, float Top, float Height, float Width);
