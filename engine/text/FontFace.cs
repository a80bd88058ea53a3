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
    /// <summary>Letters that are lower than this, in pixels, aren't stretched, because it would distort them.</summary>
    private const float MIN_STRETCHED_HEIGHT = 3;
    /// <summary>The first number in a file that contains several fonts. Only the first font is used.</summary>
    private const uint COLLECTION_TAG = 0x74746366;
    /// <summary>The sizes of a font's header, and of each entry in the list of tables behind it, in bytes.</summary>
    private const int HEADER_SIZE = 12, TABLE_ENTRY_SIZE = 16;
    /// <summary>
    /// The sum of all 32-bit numbers in a font file. The format prescribes this result for undamaged files.
    /// </summary>
    private const uint FILE_CHECKSUM = 0xB1B0AFBA;
    /// <summary>The first number of a font, for the formats that StbTrueType can read.</summary>
    private static readonly uint[] mOutlineFormats = [0x00010000, 0x4F54544F, 0x74727565];
    /// <summary>The names of the tables that the library StbTrueType reads from a font file.</summary>
    private const string USED_TABLES = "cmap head hhea hmtx maxp loca glyf kern GPOS CFF ";
    private const string HEAD_TABLE = "head", GLYPH_COUNT_TABLE = "maxp";

    private readonly byte[] mFile;
    private readonly stbtt_fontinfo mInfo = new();
    /// <summary>The heights of "x" and "H", in the units of the font file.</summary>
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

    /// <summary>Reads a font file. Returns null if it isn't a valid font.</summary>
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
    public float GetAdvance(int glyph)
    {
        int advance, bearing;
        stbtt_GetGlyphHMetrics(mInfo, glyph, &advance, &bearing);
        return advance * EmScale;
    }

    /// <summary>
    /// Returns by how much the distance between two particular glyphs differs from the usual distance, as a fraction of
    /// the font size.
    /// </summary>
    public float GetKerning(int left, int right) => stbtt_GetGlyphKernAdvance(mInfo, left, right) * EmScale;

    /// <summary>
    /// Draws a glyph. Letters are stretched a little in height, so that they end exactly at the edge of a pixel and
    /// look sharp.
    /// </summary>
    /// <returns>False if the glyph is empty.</returns>
    public bool Draw(int glyph, int character, int size, FontStyle style, out GlyphImage image)
    {
        image = default;
        int left, bottom, right, top;
        if (stbtt_GetGlyphBox(mInfo, glyph, &left, &bottom, &right, &top) == 0)
            return false;
        if (right <= left || top <= bottom)
            return false;

        // Find the pixels that the glyph covers. In the font, y points up. In these pixels it points down, so y is the upper
        // edge of the glyph, and y + height the lower one.
        float slant = (style & FontStyle.Italic) != 0 ? SLANT : 0;
        float thickening = (style & FontStyle.Bold) != 0 ? size * BOLDNESS : 0;
        float scaleX = EmScale * size;
        float scaleY = scaleX * GetHeightFactor(character, scaleX);
        int x = (int)MathF.Floor((left + bottom * slant) * scaleX);
        int y = (int)MathF.Floor(-top * scaleY);
        int width = (int)MathF.Ceiling((right + top * slant) * scaleX + thickening) - x;
        int height = (int)MathF.Ceiling(-bottom * scaleY) - y;
        if (width <= 0 || height <= 0)
            return false;

        // The image stores its lower edge, with y pointing up again.
        image = new GlyphImage(x, -y - height, width, height, new byte[width * height]);
        stbtt_vertex* outline;
        int count = stbtt_GetGlyphShape(mInfo, glyph, &outline);
        if (slant != 0)
            Slant(new Span<stbtt_vertex>(outline, count), slant);
        fixed (byte* pixels = image.Coverage)
        {
            // How far the drawn outline may differ from the exact curves, in pixels.
            const float TOLERANCE = 0.25f;
            const int NO_SHIFT = 0, INVERT_Y = 1;
            var target = new stbtt__bitmap { w = width, h = height, stride = width, pixels = pixels };
            stbtt_Rasterize(&target, TOLERANCE, outline, count, scaleX, scaleY, NO_SHIFT, NO_SHIFT, x, y, INVERT_Y, null, false);
        }
        stbtt_FreeShape(mInfo, outline);
        if (thickening > 0)
            Thicken(image, thickening);
        return true;
    }

    /// <summary>Returns the height of a letter in the units of the font file; 0 if the letter is missing.</summary>
    private int GetTop(char letter)
    {
        int left, bottom, right, top;
        bool isFound = stbtt_GetGlyphBox(mInfo, FindGlyph(letter), &left, &bottom, &right, &top) != 0;
        return isFound ? top : 0;
    }

    /// <summary>
    /// Returns the factor by which a letter is stretched in height, so that letters of its kind are a whole number of
    /// pixels high.
    /// </summary>
    private float GetHeightFactor(int character, float scale)
    {
        if (character >= FIRST_EAST_ASIAN)
            return 1;
        float height = (IsTall(character) ? mCapitalHeight : mLowerCaseHeight) * scale;
        return height < MIN_STRETCHED_HEIGHT ? 1 : MathF.Round(height) / height;
    }

    /// <summary>True for capital letters and digits.</summary>
    private static bool IsTall(int character)
    {
        if (character < 0x80)
            return char.IsAsciiLetterUpper((char)character) || char.IsAsciiDigit((char)character);
        return character <= char.MaxValue && char.IsUpper((char)character);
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
    private static void Thicken(in GlyphImage image, float pixels)
    {
        // Extend each letter to the right: a pixel becomes at least as opaque as the pixels to its left.
        int wholePixels = (int)pixels;
        float rest = pixels - wholePixels;
        for (int row = 0; row < image.Height; row++)
        {
            Span<byte> line = image.Coverage.AsSpan(row * image.Width, image.Width);
            // Begin on the right, because each pixel depends on the original values to its left.
            for (int x = line.Length - 1; x > 0; x--)
            {
                int coverage = line[x];
                for (int i = 1; i <= wholePixels && i <= x; i++)
                    coverage = Math.Max(coverage, line[x - i]);
                if (x > wholePixels)
                    coverage = Math.Max(coverage, (int)(line[x - wholePixels - 1] * rest));
                line[x] = (byte)coverage;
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
        if (file.Length < HEADER_SIZE)
            return false;
        int start = 0;
        if (BinaryPrimitives.ReadUInt32BigEndian(file) == COLLECTION_TAG)
        {
            // The header of the collection is followed by the position of its first font.
            if (file.Length < HEADER_SIZE + sizeof(int))
                return false;
            start = BinaryPrimitives.ReadInt32BigEndian(file[HEADER_SIZE..]);
            if (start < 0 || start > file.Length - HEADER_SIZE)
                return false;
        }
        bool hasFileChecksum = start == 0 && GetChecksum(file) == FILE_CHECKSUM;
        uint format = BinaryPrimitives.ReadUInt32BigEndian(file[start..]);
        if (!mOutlineFormats.Contains(format))
            return false;

        int tableCount = BinaryPrimitives.ReadUInt16BigEndian(file[(start + 4)..]);
        if (start + HEADER_SIZE + tableCount * TABLE_ENTRY_SIZE > file.Length)
            return false;
        // Without the table that contains the number of glyphs, StbTrueType would accept any glyph number.
        bool hasGlyphCount = false;
        for (int i = 0; i < tableCount; i++)
        {
            ReadOnlySpan<byte> entry = file[(start + HEADER_SIZE + i * TABLE_ENTRY_SIZE)..];
            string name = Encoding.ASCII.GetString(entry[..4]);
            uint checksum = BinaryPrimitives.ReadUInt32BigEndian(entry[4..]);
            long offset = BinaryPrimitives.ReadUInt32BigEndian(entry[8..]);
            long length = BinaryPrimitives.ReadUInt32BigEndian(entry[12..]);
            if (offset + length > file.Length)
                return false;
            if (name == GLYPH_COUNT_TABLE)
                hasGlyphCount = true;
            bool needsChecksum = !hasFileChecksum && USED_TABLES.Contains(name, StringComparison.Ordinal);
            if (needsChecksum && GetTableChecksum(name, file.Slice((int)offset, (int)length)) != checksum)
                return false;
        }
        return hasGlyphCount;
    }

    private static uint GetTableChecksum(string name, ReadOnlySpan<byte> table)
    {
        // The head table contains a number that makes the checksum of the whole file correct. The table's own checksum
        // was calculated without that number.
        uint correction = name == HEAD_TABLE && table.Length >= 12 ? BinaryPrimitives.ReadUInt32BigEndian(table[8..]) : 0;
        return GetChecksum(table) - correction;
    }

    /// <summary>Returns the sum of all 32-bit numbers. Missing bytes at the end count as 0.</summary>
    private static uint GetChecksum(ReadOnlySpan<byte> bytes)
    {
        uint sum = 0;
        foreach (uint number in MemoryMarshal.Cast<byte, uint>(bytes))
            sum += BinaryPrimitives.ReverseEndianness(number);
        Span<byte> rest = stackalloc byte[sizeof(uint)];
        bytes[(bytes.Length / sizeof(uint) * sizeof(uint))..].CopyTo(rest);
        return sum + BinaryPrimitives.ReadUInt32BigEndian(rest);
    }
}

/// <summary>
/// The image of a glyph: its lower left corner relative to the start of the character on the baseline, its size, and
/// how much of each pixel the glyph covers, row by row from the top.
/// </summary>
internal readonly record struct GlyphImage(int X, int Y, int Width, int Height, byte[] Coverage);
