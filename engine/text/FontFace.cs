using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Text;
using StbTrueTypeSharp;
using static StbTrueTypeSharp.StbTrueType;

namespace Engine;

/// <summary>
/// Reads the outlines of the glyphs in a font file, and draws them as images that are sharp in a given size.
/// </summary>
internal sealed unsafe class FontFace
{
    /// <summary>
    /// The horizontal shift per unit of height with which italic letters are drawn. They lean by about 12 degrees.
    /// </summary>
    private const float SLANT = 0.21f;
    /// <summary>How much thicker the strokes of a bold letter are, as a fraction of the font size.</summary>
    private const float BOLDNESS = 1 / 20f;
    private const int FIRST_EAST_ASIAN = 0x2E80;
    private const uint COLLECTION_TAG = 0x74746366;
    /// <summary>
    /// The sum of all 32-bit numbers in a font file. The format prescribes this result for undamaged files.
    /// </summary>
    private const uint FILE_CHECKSUM = 0xB1B0AFBA;
    private static readonly uint[] mOutlineFormats = [0x00010000, 0x4F54544F, 0x74727565];
    /// <summary>The names of the tables that the library StbTrueType reads from a font file.</summary>
    private const string USED_TABLES = "cmap head hhea hmtx maxp loca glyf kern GPOS CFF ";
    private const string HEAD_TABLE = "head", GLYPH_COUNT_TABLE = "maxp";

    private readonly byte[] mFile;
    private readonly stbtt_fontinfo mInfo = new();
    private readonly int mLowerCaseHeight, mCapitalHeight;

    private FontFace(byte[] file)
    {
        // StbTrueType keeps a pointer into the file, so the bytes must never move in memory.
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
        mLowerCaseHeight = GetTop('x');
        mCapitalHeight = GetTop('H');
        IsUsable = EmScale > 0 && float.IsFinite(EmScale);
    }

    private bool IsUsable { get; }

    /// <summary>The factor that converts the units of the font file to fractions of the font size.</summary>
    public float EmScale { get; }
    /// <summary>
    /// The height of a line above its baseline, its depth below it (<see cref="Descent"/>), and the extra distance
    /// between two lines (<see cref="LineGap"/>), as fractions of the font size.
    /// </summary>
    public float Ascent { get; }
    public float Descent { get; }
    public float LineGap { get; }

    public static FontFace? Open(byte[] file)
    {
        if (!HasValidTables(file))
            return null;
        var face = new FontFace(file);
        return face.IsUsable ? face : null;
    }

    /// <summary>Returns the number of a character's glyph, or 0 if the font doesn't have the character.</summary>
    public int FindGlyph(int character) => stbtt_FindGlyphIndex(mInfo, character);

    /// <summary>
    /// Returns the distance from the start of a glyph to that of the next one, as a fraction of the font size.
    /// </summary>
    public float Advance(int glyph)
    {
        int advance, bearing;
        stbtt_GetGlyphHMetrics(mInfo, glyph, &advance, &bearing);
        return advance * EmScale;
    }

    /// <summary>
    /// Returns by how much the distance between two particular glyphs differs from the usual distance, as a fraction of
    /// the font size.
    /// </summary>
    public float Kerning(int left, int right) => stbtt_GetGlyphKernAdvance(mInfo, left, right) * EmScale;

    /// <summary>
    /// Draws a glyph. Letters are stretched a little in height, so that they end exactly at the edge of a pixel and
    /// look sharp.
    /// </summary>
    /// <returns>False if the glyph is empty.</returns>
    public bool Draw(int glyph, int character, int size, FontStyle style, out GlyphImage picture)
    {
        picture = default;
        int left, bottom, right, top;
        if (stbtt_GetGlyphBox(mInfo, glyph, &left, &bottom, &right, &top) == 0)
            return false;
        if (right <= left || top <= bottom)
            return false;

        float slant = (style & FontStyle.Italic) != 0 ? SLANT : 0;
        float across = EmScale * size;
        float up = across * GetStretch(character, across);
        int x = (int)MathF.Floor((left + bottom * slant) * across);
        int y = (int)MathF.Floor(-top * up);
        float thickening = (style & FontStyle.Bold) != 0 ? size * BOLDNESS : 0;
        int width = (int)MathF.Ceiling((right + top * slant) * across + thickening) - x;
        int height = (int)MathF.Ceiling(-bottom * up) - y;
        if (width <= 0 || height <= 0)
            return false;

        picture = new GlyphImage(x, -y - height, width, height, new byte[width * height]);
        stbtt_vertex* outline;
        int count = stbtt_GetGlyphShape(mInfo, glyph, &outline);
        if (slant != 0)
            Slant(new Span<stbtt_vertex>(outline, count), slant);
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

    private int GetTop(char letter)
    {
        int left, bottom, right, top;
        return stbtt_GetGlyphBox(mInfo, FindGlyph(letter), &left, &bottom, &right, &top) == 0 ? 0 : top;
    }

    private float GetStretch(int character, float scale)
    {
        if (character >= FIRST_EAST_ASIAN)
            return 1;
        bool tall = character < 0x80 ? char.IsAsciiLetterUpper((char)character) || char.IsAsciiDigit((char)character)
            : character <= char.MaxValue && char.IsUpper((char)character);
        float height = (tall ? mCapitalHeight : mLowerCaseHeight) * scale;
        return height < 3 ? 1 : MathF.Round(height) / height;
    }

    private static void Slant(Span<stbtt_vertex> outline, float slant)
    {
        foreach (ref stbtt_vertex v in outline)
        {
            v.x += (short)(v.y * slant);
            v.cx += (short)(v.cy * slant);
            v.cx1 += (short)(v.cy1 * slant);
        }
    }

    /// <summary>
    /// Makes the strokes of a glyph thicker. Each covered area is extended to the right by this number of pixels.
    /// </summary>
    private static void Thicken(in GlyphImage picture, float pixels)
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
    /// Checks the tables of a font file before StbTrueType uses them. StbTrueType doesn't check the file itself, so a
    /// damaged file could make it read outside the process's memory. All tables must be inside the file and undamaged.
    /// This is certain if the checksum of the whole file is correct. Many tools change fonts without updating that
    /// checksum. In that case the checksums of the single tables must be correct.
    /// </summary>
    private static bool HasValidTables(ReadOnlySpan<byte> file)
    {
        if (file.Length < 12)
            return false;
        int start = 0;
        if (BinaryPrimitives.ReadUInt32BigEndian(file) == COLLECTION_TAG)
        {
            if (file.Length < 16)
                return false;
            start = BinaryPrimitives.ReadInt32BigEndian(file[12..]);
            if (start < 0 || start > file.Length - 12)
                return false;
        }
        bool isUnchanged = start == 0 && GetChecksum(file) == FILE_CHECKSUM;
        if (Array.IndexOf(mOutlineFormats, BinaryPrimitives.ReadUInt32BigEndian(file[start..])) < 0)
            return false;

        int tables = BinaryPrimitives.ReadUInt16BigEndian(file[(start + 4)..]);
        if (start + 12 + tables * 16 > file.Length)
            return false;
        // Without the table that contains the number of glyphs, StbTrueType would accept any glyph number.
        bool hasGlyphCount = false;
        for (int i = 0; i < tables; i++)
        {
            ReadOnlySpan<byte> entry = file[(start + 12 + i * 16)..];
            string name = Encoding.ASCII.GetString(entry[..4]);
            long offset = BinaryPrimitives.ReadUInt32BigEndian(entry[8..]);
            long length = BinaryPrimitives.ReadUInt32BigEndian(entry[12..]);
            if (offset + length > file.Length)
                return false;
            hasGlyphCount |= name == GLYPH_COUNT_TABLE;
            if (!isUnchanged && USED_TABLES.Contains(name, StringComparison.Ordinal) &&
                GetChecksum(name, file.Slice((int)offset, (int)length)) != BinaryPrimitives.ReadUInt32BigEndian(entry[4..]))
                return false;
        }
        return hasGlyphCount;
    }

    private static uint GetChecksum(string name, ReadOnlySpan<byte> table)
    {
        // The head table contains a number that makes the checksum of the whole file correct. The table's own checksum
        // was calculated without that number.
        uint extra = name == HEAD_TABLE && table.Length >= 12 ? BinaryPrimitives.ReadUInt32BigEndian(table[8..]) : 0;
        return GetChecksum(table) - extra;
    }

    private static uint GetChecksum(ReadOnlySpan<byte> file)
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
/// The image of a glyph: its lower left corner relative to the start of the character on the baseline, its size, and
/// how much of each pixel the glyph covers, row by row from the top.
/// </summary>
internal readonly record struct GlyphImage(int X, int Y, int Width, int Height, byte[] Coverage);
