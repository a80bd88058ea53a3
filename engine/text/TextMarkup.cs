using System.Globalization;

namespace Engine;

internal enum TextCellKind : byte
{
    Glyph,
    Space,
    LineEnd,
    /// <summary>An empty box for an icon, which a "quad" tag leaves in the text.</summary>
    Box,
    /// <summary>A character of a tag.</summary>
    Hidden,
}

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

    /// <summary>The colours and sizes of the open tags. The first entry is that of the whole text.</summary>
    private readonly List<Color32> mOpenColors = [];
    private readonly List<int> mOpenSizes = [];
    /// <summary>The numbers of open tags for bold and italic text.</summary>
    private int mBoldCount, mItalicCount;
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
        mBoldCount = (settings.Style & FontStyle.Bold) != 0 ? 1 : 0;
        mItalicCount = (settings.Style & FontStyle.Italic) != 0 ? 1 : 0;
        mBaseColor = settings.Color;
        mScale = scale;
        mOpenColors.Add(mBaseColor);
        mOpenSizes.Add(ToPixels(settings.Size));

        int i = 0;
        while (i < text.Length)
        {
            int tagLength = settings.Rich && text[i] == '<' ? GetTagLength(text.AsSpan(i)) : 0;
            // A "quad" tag sets the box.
            mBox = default;
            bool isTag = tagLength > 0 && TryApplyTag(text.AsSpan(i + 1, tagLength - 2));
            if (!isTag)
            {
                cells[i] = CreateCell(GetKind(text[i]));
                i++;
                continue;
            }
            TextCell hidden = CreateCell(TextCellKind.Hidden);
            cells.Slice(i, tagLength).Fill(hidden);
            if (mBox.Width > 0)
                cells[i] = hidden with { Kind = TextCellKind.Box, Size = mBox.Height, Advance = mBox.Width };
            i += tagLength;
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
        Style = (mBoldCount > 0 ? FontStyle.Bold : 0) | (mItalicCount > 0 ? FontStyle.Italic : 0),
        Color = mOpenColors[^1],
        Size = mOpenSizes[^1],
    };

    private int ToPixels(float size) => (int)MathF.Round(Math.Clamp(size * mScale, 1, Font.MAX_SIZE));

    /// <summary>Returns the number of characters up to the next "&gt;"; 0 if there is none nearby.</summary>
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
            case "b": mBoldCount++; return true;
            case "i": mItalicCount++; return true;
            case "/b": return TryCloseTag(ref mBoldCount);
            case "/i": return TryCloseTag(ref mItalicCount);
            case "/color": return TryCloseTag(mOpenColors);
            case "/size": return TryCloseTag(mOpenSizes);
            case "color" when Color.TryParse(value, out Color color):
                // If the whole text is transparent, so are its coloured parts.
                Color32 ownColor = color;
                mOpenColors.Add(ownColor with { A = (byte)(ownColor.A * mBaseColor.A / 255) });
                return true;
            case "size" when TryReadNumber(value, out float size) && size > 0:
                mOpenSizes.Add(ToPixels(size));
                return true;
        }
        return tag.StartsWith("quad ") && TryReadQuad(tag);
    }

    private static bool TryCloseTag(ref int openCount)
    {
        if (openCount == 0)
            return false;
        openCount--;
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
