using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Text;
using StbTrueTypeSharp;
using static StbTrueTypeSharp.StbTrueType;

namespace Engine;

/// <summary>
/// The outlines of one font file, and the way from an outline to a picture that is sharp at its size.
/// </summary>
internal sealed unsafe class FontFace
{
    /// <summary>How far an upright letter leans when it is made italic: about 12 degrees.</summary>
    private const float SLANT = 0.21f;
    /// <summary>A bold stem is thicker by this part of the size.</summary>
    private const float BOLDNESS = 1 / 20f;
    private const int FIRST_EAST_ASIAN = 0x2E80;
    private const uint COLLECTION = 0x74746366;
    /// <summary>What all numbers of a font file add up to.</summary>
    private const uint SUM = 0xB1B0AFBA;
    private static readonly uint[] mOutlineFormats = [0x00010000, 0x4F54544F, 0x74727565];
    /// <summary>The tables that the outline reader looks into.</summary>
    private const string NEEDED = "cmap head hhea hmtx maxp loca glyf kern GPOS CFF ";
    private const string HEAD = "head", GLYPH_COUNT = "maxp";

    private readonly byte[] mFile;
    private readonly stbtt_fontinfo mInfo = new();
    private readonly int mSmallHeight, mCapitalHeight;

    private FontFace(byte[] file)
    {
        // The outline reader keeps a pointer into the file, so the bytes must never move.
        mFile = GC.AllocateUninitializedArray<byte>(file.Length, pinned: true);
        file.CopyTo(mFile, 0);
        byte* data = (byte*)Marshal.UnsafeAddrOfPinnedArrayElement(mFile, 0);
        if (stbtt_InitFont(mInfo, data, stbtt_GetFontOffsetForIndex(data, 0)) == 0)
            return;

        int ascent, descent, gap;
        stbtt_GetFontVMetrics(mInfo, &ascent, &descent, &gap);
        EmScale = stbtt_ScaleForMappingEmToPixels(mInfo, 1);
        Ascent = ascent * EmScale;
        Descent = -descent * EmScale;
        LineGap = gap * EmScale;
        mSmallHeight = TopOf('x');
        mCapitalHeight = TopOf('H');
        IsUsable = EmScale > 0 && float.IsFinite(EmScale);
    }

    private bool IsUsable { get; }

    /// <summary>Font units into parts of the size.</summary>
    public float EmScale { get; }
    /// <summary>
    /// Highest point of a line over its baseline, lowest below it and extra distance, as parts of the size.
    /// </summary>
    public float Ascent { get; }
    public float Descent { get; }
    public float LineGap { get; }

    public static FontFace? Open(byte[] file)
    {
        if (!HasSoundTables(file))
            return null;
        var face = new FontFace(file);
        return face.IsUsable ? face : null;
    }

    /// <summary>The glyph of a character; 0 when the face lacks it.</summary>
    public int Find(int character) => stbtt_FindGlyphIndex(mInfo, character);

    /// <summary>In parts of the size.</summary>
    public float Advance(int glyph)
    {
        int advance, bearing;
        stbtt_GetGlyphHMetrics(mInfo, glyph, &advance, &bearing);
        return advance * EmScale;
    }

    /// <summary>How much closer two neighbours stand, as a part of the size.</summary>
    public float Kerning(int left, int right) => stbtt_GetGlyphKernAdvance(mInfo, left, right) * EmScale;

    /// <summary>Draws a glyph. Letters are stretched a little so that their tops meet a row of pixels.</summary>
    /// <returns>False when there is nothing to see.</returns>
    public bool Draw(int glyph, int character, int size, FontStyle style, out GlyphPicture picture)
    {
        picture = default;
        int left, bottom, right, top;
        if (stbtt_GetGlyphBox(mInfo, glyph, &left, &bottom, &right, &top) == 0)
            return false;
        if (right <= left || top <= bottom)
            return false;

        float slant = (style & FontStyle.Italic) != 0 ? SLANT : 0;
        float across = EmScale * size;
        float up = across * Stretch(character, across);
        int x = (int)MathF.Floor((left + bottom * slant) * across);
        int y = (int)MathF.Floor(-top * up);
        float thickening = (style & FontStyle.Bold) != 0 ? size * BOLDNESS : 0;
        int width = (int)MathF.Ceiling((right + top * slant) * across + thickening) - x;
        int height = (int)MathF.Ceiling(-bottom * up) - y;
        if (width <= 0 || height <= 0)
            return false;

        picture = new GlyphPicture(x, -y - height, width, height, new byte[width * height]);
        stbtt_vertex* outline;
        int count = stbtt_GetGlyphShape(mInfo, glyph, &outline);
        if (slant != 0)
            Lean(new Span<stbtt_vertex>(outline, count), slant);
        fixed (byte* pixels = picture.Coverage)
        {
            var target = new stbtt__bitmap { w = width, h = height, stride = width, pixels = pixels };
            stbtt_Rasterize(&target, 0.25f, outline, count, across, up, 0, 0, x, y, 1, null, false);
        }
        stbtt_FreeShape(mInfo, outline);
        if (thickening > 0)
            Thicken(picture, thickening);
        return true;
    }

    private int TopOf(char letter)
    {
        int left, bottom, right, top;
        return stbtt_GetGlyphBox(mInfo, Find(letter), &left, &bottom, &right, &top) == 0 ? 0 : top;
    }

    private float Stretch(int character, float scale)
    {
        if (character >= FIRST_EAST_ASIAN)
            return 1;
        bool tall = character < 0x80 ? char.IsAsciiLetterUpper((char)character) || char.IsAsciiDigit((char)character)
            : character <= char.MaxValue && char.IsUpper((char)character);
        float height = (tall ? mCapitalHeight : mSmallHeight) * scale;
        return height < 3 ? 1 : MathF.Round(height) / height;
    }

    private static void Lean(Span<stbtt_vertex> outline, float slant)
    {
        foreach (ref stbtt_vertex v in outline)
        {
            v.x += (short)(v.y * slant);
            v.cx += (short)(v.cy * slant);
            v.cx1 += (short)(v.cy1 * slant);
        }
    }

    /// <summary>Draws every row over itself, moved to the right by up to so many pixels.</summary>
    private static void Thicken(in GlyphPicture picture, float pixels)
    {
        int whole = (int)pixels;
        float rest = pixels - whole;
        for (int row = 0; row < picture.Height; row++)
        {
            Span<byte> line = picture.Coverage.AsSpan(row * picture.Width, picture.Width);
            for (int x = line.Length - 1; x > 0; x--)
            {
                int covered = line[x];
                for (int i = 1; i <= whole && i <= x; i++)
                    covered = Math.Max(covered, line[x - i]);
                if (x > whole)
                    covered = Math.Max(covered, (int)(line[x - whole - 1] * rest));
                line[x] = (byte)covered;
            }
        }
    }

    /// <summary>
    /// The outline reader trusts its file, and a damaged one would lead it out of the process's memory. So before it sees
    /// them, the tables must lie inside and be as they were made. The sum of the whole file tells that; but many have been
    /// worked on since it was written, so where it is wrong, each table's own one counts.
    /// </summary>
    private static bool HasSoundTables(ReadOnlySpan<byte> file)
    {
        if (file.Length < 12)
            return false;
        int start = 0;
        if (BinaryPrimitives.ReadUInt32BigEndian(file) == COLLECTION)
        {
            if (file.Length < 16)
                return false;
            start = BinaryPrimitives.ReadInt32BigEndian(file[12..]);
            if (start < 0 || start > file.Length - 12)
                return false;
        }
        bool isAsMade = start == 0 && SumOf(file) == SUM;
        if (Array.IndexOf(mOutlineFormats, BinaryPrimitives.ReadUInt32BigEndian(file[start..])) < 0)
            return false;

        int tables = BinaryPrimitives.ReadUInt16BigEndian(file[(start + 4)..]);
        if (start + 12 + tables * 16 > file.Length)
            return false;
        // Without their number, the reader takes any glyph for one that is there.
        bool areGlyphsCounted = false;
        for (int i = 0; i < tables; i++)
        {
            ReadOnlySpan<byte> entry = file[(start + 12 + i * 16)..];
            string name = Encoding.ASCII.GetString(entry[..4]);
            long offset = BinaryPrimitives.ReadUInt32BigEndian(entry[8..]);
            long length = BinaryPrimitives.ReadUInt32BigEndian(entry[12..]);
            if (offset + length > file.Length)
                return false;
            areGlyphsCounted |= name == GLYPH_COUNT;
            if (!isAsMade && NEEDED.Contains(name, StringComparison.Ordinal) &&
                SumOf(name, file.Slice((int)offset, (int)length)) != BinaryPrimitives.ReadUInt32BigEndian(entry[4..]))
                return false;
        }
        return areGlyphsCounted;
    }

    private static uint SumOf(string name, ReadOnlySpan<byte> table)
    {
        // This one holds the number that sets the whole file's sum right, and was counted without.
        uint extra = name == HEAD && table.Length >= 12 ? BinaryPrimitives.ReadUInt32BigEndian(table[8..]) : 0;
        return SumOf(table) - extra;
    }

    private static uint SumOf(ReadOnlySpan<byte> file)
    {
        uint sum = 0;
        foreach (uint number in MemoryMarshal.Cast<byte, uint>(file))
            sum += BinaryPrimitives.ReverseEndianness(number);
        Span<byte> rest = stackalloc byte[sizeof(uint)];
        file[(file.Length / sizeof(uint) * sizeof(uint))..].CopyTo(rest);
        return sum + BinaryPrimitives.ReadUInt32BigEndian(rest);
    }
}

/// <summary>
/// A drawn glyph: its lower left corner from the pen on the baseline, and how much of each pixel it covers, from the
/// top row down.
/// </summary>
internal readonly record struct GlyphPicture(int X, int Y, int Width, int Height, byte[] Coverage);
