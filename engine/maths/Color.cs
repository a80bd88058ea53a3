using System.Globalization;

namespace Engine;

/// <summary>
/// A colour with components from 0 to 1, or more for bright light. Red, green and blue aren't multiplied by alpha.
/// </summary>
public record struct Color(float R, float G, float B, float A = 1)
{
    public static readonly Color White = new(1, 1, 1);
    public static readonly Color Black = new(0, 0, 0);
    public static readonly Color Clear = new(0, 0, 0, 0);

    public static Color Lerp(Color a, Color b, float t)
    {
        t = Math.Clamp(t, 0, 1);
        return new(a.R + (b.R - a.R) * t, a.G + (b.G - a.G) * t, a.B + (b.B - a.B) * t, a.A + (b.A - a.A) * t);
    }

    public static Color operator *(Color a, Color b) => new(a.R * b.R, a.G * b.G, a.B * b.B, a.A * b.A);
    public static Color operator *(Color a, float b) => new(a.R * b, a.G * b, a.B * b, a.A * b);

    /// <summary>
    /// Reads a colour as web pages write it: "RRGGBB", "RRGGBBAA", "RGB" or "RGBA", with or without '#', or a name. If
    /// it can't be read, returns false and white.
    /// </summary>
    public static bool TryParse(ReadOnlySpan<char> text, out Color color)
    {
        color = White;
        if (ColorNames.TryFind(text, out Color32 known))
        {
            color = known;
            return true;
        }
        if (text.StartsWith("#"))
            text = text[1..];
        if (!uint.TryParse(text, NumberStyles.AllowHexSpecifier, provider: null, out uint rgba))
            return false;
        // Bring all forms to RRGGBBAA. Colours without alpha are opaque.
        switch (text.Length)
        {
            case 3: rgba = RepeatDigits(rgba << 4 | 0xF); break;
            case 4: rgba = RepeatDigits(rgba); break;
            case 6: rgba = rgba << 8 | 0xFF; break;
            case 8: break;
            default: return false;
        }
        color = new Color32((byte)(rgba >> 24), (byte)(rgba >> 16), (byte)(rgba >> 8), (byte)rgba);
        return true;
    }

    /// <summary>Repeats each of the four hexadecimal digits: 0x12AF becomes 0x1122AAFF.</summary>
    private static uint RepeatDigits(uint rgba) =>
        // Move each digit into its own byte. Multiplying by 0x11 then repeats it.
        0x11 * ((rgba & 0xF000) << 12 | (rgba & 0xF00) << 8 | (rgba & 0xF0) << 4 | rgba & 0xF);
}

/// <summary>A colour with one byte per component, as in vertices and pixels.</summary>
public record struct Color32(byte R, byte G, byte B, byte A = 255)
{
    public static implicit operator Color(Color32 c) => new(c.R / 255f, c.G / 255f, c.B / 255f, c.A / 255f);
    public static implicit operator Color32(Color c) => new(ToByte(c.R), ToByte(c.G), ToByte(c.B), ToByte(c.A));
    private static byte ToByte(float v) => (byte)(Math.Clamp(v, 0, 1) * 255 + 0.5f);
}
