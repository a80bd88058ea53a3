using System.Globalization;

namespace Engine;

internal enum TextCellKind : byte { Glyph, Space, LineEnd, Box, Hidden }

/// <summary>The style and the position of one character. Lengths are in pixels.</summary>
internal struct TextCell
{
    public TextCellKind Kind;
    public FontStyle Style;
    public Color32 Color;
    /// <summary>The font size of a glyph, or the height of a box.</summary>
    public int Size;
    public float Advance;
    public float X;
}

/// <summary>
/// Reads the tags b, i, color, size and quad. Anything that isn't a valid tag is shown as text, so that players can
/// write "&lt;3".
/// </summary>
internal sealed class TextMarkup
{
    private const int MAX_TAG_LENGTH = 256;

    private readonly List<Color32> mOpenColors = [];
    private readonly List<int> mOpenSizes = [];
    private int mBold, mItalic;
    private Color32 mBaseColor;
    private float mScale;
    /// <summary>The width and height in pixels of the box that the last "quad" tag requested.</summary>
    private (int Width, int Height) mBox;

    /// <summary>Determines the kind, style, colour and size of every character.</summary>
    /// <param name="scale">Pixels per unit of font size.</param>
    public void Read(string text, in TextSettings settings, float scale, Span<TextCell> cells)
    {
        mOpenColors.Clear();
        mOpenSizes.Clear();
        mBold = (settings.Style & FontStyle.Bold) != 0 ? 1 : 0;
        mItalic = (settings.Style & FontStyle.Italic) != 0 ? 1 : 0;
        mBaseColor = settings.Color;
        mScale = scale;
        mOpenColors.Add(mBaseColor);
        mOpenSizes.Add(ToPixels(settings.Size));

        for (int i = 0; i < text.Length;)
        {
            int tag = settings.Rich && text[i] == '<' ? GetTagLength(text.AsSpan(i)) : 0;
            mBox = default;
            if (tag > 0 && TryApplyTag(text.AsSpan(i + 1, tag - 2)))
            {
                TextCell hidden = CreateCell(TextCellKind.Hidden);
                cells.Slice(i, tag).Fill(hidden);
                if (mBox.Width > 0)
                    cells[i] = hidden with { Kind = TextCellKind.Box, Size = mBox.Height, Advance = mBox.Width };
                i += tag;
                continue;
            }
            cells[i] = CreateCell(GetKind(text[i]));
            i++;
        }
    }

    private static TextCellKind GetKind(char c) => c switch
    {
        '\n' => TextCellKind.LineEnd,
        '\r' => TextCellKind.Hidden,
        _ => LineBreaks.IsSpace(c) ? TextCellKind.Space : TextCellKind.Glyph,
    };

    private TextCell CreateCell(TextCellKind kind) => new()
    {
        Kind = kind,
        Style = (mBold > 0 ? FontStyle.Bold : 0) | (mItalic > 0 ? FontStyle.Italic : 0),
        Color = mOpenColors[^1],
        Size = mOpenSizes[^1],
    };

    private int ToPixels(float size) => (int)MathF.Round(Math.Clamp(size * mScale, 1, Font.MAX_SIZE));

    private static int GetTagLength(ReadOnlySpan<char> text) =>
        text[..Math.Min(text.Length, MAX_TAG_LENGTH)].IndexOf('>') + 1;

    /// <summary>Applies a tag to the characters after it. Returns false if it isn't a valid tag.</summary>
    private bool TryApplyTag(ReadOnlySpan<char> tag)
    {
        int equals = tag.IndexOf('=');
        ReadOnlySpan<char> name = equals < 0 ? tag : tag[..equals];
        ReadOnlySpan<char> value = equals < 0 ? "" : tag[(equals + 1)..].Trim("\"' ");
        switch (name)
        {
            case "b": mBold++; return true;
            case "i": mItalic++; return true;
            case "/b": return TryCloseTag(ref mBold);
            case "/i": return TryCloseTag(ref mItalic);
            case "/color": return TryCloseTag(mOpenColors);
            case "/size": return TryCloseTag(mOpenSizes);
            case "color" when Color.TryParse(value, out Color color):
                Color32 shown = color;
                mOpenColors.Add(shown with { A = (byte)(shown.A * mBaseColor.A / 255) });
                return true;
            case "size" when TryReadNumber(value, out float size) && size > 0:
                mOpenSizes.Add(ToPixels(size));
                return true;
        }
        return tag.StartsWith("quad ") && TryReadQuad(tag);
    }

    private static bool TryCloseTag(ref int depth)
    {
        if (depth == 0)
            return false;
        depth--;
        return true;
    }

    private static bool TryCloseTag<T>(List<T> open)
    {
        if (open.Count == 1)
            return false;
        open.RemoveAt(open.Count - 1);
        return true;
    }

    private static bool TryReadNumber(ReadOnlySpan<char> text, out float number) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number) && float.IsFinite(number);

    /// <summary>
    /// Reads a tag such as "quad name=gold size=20 width=1.5". It leaves an empty box in the text, in which an icon can
    /// be shown. "size" is the height of the box, and "width" is its width as a multiple of the height.
    /// </summary>
    private bool TryReadQuad(ReadOnlySpan<char> tag)
    {
        if (!TryReadAttribute(tag, " size=", out float size) || size <= 0)
            return false;
        if (!TryReadAttribute(tag, " width=", out float ratio))
            ratio = 1;
        mBox = (ToPixels(size * ratio), ToPixels(size));
        return true;
    }

    private static bool TryReadAttribute(ReadOnlySpan<char> tag, string name, out float value)
    {
        value = 0;
        int start = tag.IndexOf(name);
        if (start < 0)
            return false;
        ReadOnlySpan<char> rest = tag[(start + name.Length)..];
        int end = rest.IndexOfAny(' ', '/');
        return TryReadNumber(end < 0 ? rest : rest[..end], out value);
    }
}
