namespace Engine;

[Flags]
public enum FontStyle { Normal = 0, Bold = 1, Italic = 2 }

/// <summary>Where a character's picture lies: a box relative to the baseline, and its corners in the atlas.</summary>
public struct Glyph
{
    public float MinX, MinY, MaxX, MaxY;
    public float Advance;
    public Vector2 LowerLeft, UpperLeft, UpperRight, LowerRight;
}

/// <summary>
/// A typeface whose glyphs are drawn when they are first asked for. The atlas grows until all text on the screen fits;
/// then every glyph moves and <see cref="Rebuilt"/> says so.
/// </summary>
public sealed class Font : EngineObject
{
    private Font() { }

    /// <summary>From a .ttf file; null when it isn't one.</summary>
    public static Font? Decode(string name, byte[] file) => throw new NotImplementedException();
    /// <summary>The one that comes with the engine, for messages that must show before any bundle is open.</summary>
    public static Font Default => throw new NotImplementedException();

    public Texture Texture => throw new NotImplementedException();
    public event Action<Font>? Rebuilt;
    /// <summary>Asks for all characters of a text at once, so that at most one rebuild happens.</summary>
    public void Request(string text, int size, FontStyle style = FontStyle.Normal) => throw new NotImplementedException();
    public bool Glyph(int character, int size, FontStyle style, out Glyph glyph) => throw new NotImplementedException();
    public bool Has(int character) => throw new NotImplementedException();
    public float Ascent(int size) => throw new NotImplementedException();
    public float LineHeight(int size) => throw new NotImplementedException();
    /// <summary>Where characters are looked up that this one lacks.</summary>
    public Font? Fallback { get; set; }
}
