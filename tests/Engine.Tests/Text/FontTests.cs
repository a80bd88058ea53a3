using System.Buffers.Binary;
using System.Text;
using Xunit;

namespace Engine.Tests.TextTests;

public sealed class FontTests : WorldTest
{
    [Fact]
    public void Glyphs_are_measured_from_the_baseline()
    {
        const int SIZE = 40;
        Font font = Font.Default;
        font.GetGlyph('H', SIZE, FontStyle.Normal, out Glyph capital);
        font.GetGlyph('g', SIZE, FontStyle.Normal, out Glyph descending);
        font.GetGlyph('-', SIZE, FontStyle.Normal, out Glyph hyphen);

        // In this font, capital letters are about 0.73 times as high as the font size, and a little wider.
        Assert.InRange(capital.MinY, -1, 0);
        Assert.InRange(capital.MaxY, 28, 31);
        Assert.InRange(capital.Advance, 28, 32);
        Assert.InRange(descending.MinY, -11, -7);
        Assert.True(hyphen.MinY > 5);
        Assert.True(capital.UpperRight.X > capital.LowerLeft.X && capital.UpperRight.Y > capital.LowerLeft.Y);
    }

    [Fact]
    public void Glyphs_never_overlap_and_keep_their_pixels_when_the_texture_grows()
    {
        Font font = Font.Decode("test", ReadDefaultFontFile())!;
        int rebuiltCount = 0;
        Font.Rebuilt += rebuiltFont => rebuiltCount += rebuiltFont == font ? 1 : 0;
        font.GetGlyph('R', 32, FontStyle.Normal, out Glyph before);
        Color32[] pixels = GetPixels(font, before);

        // These glyphs need more room than the texture has at first.
        const string TEXT = "The quick brown fox jumps over the lazy dog 0123456789";
        int[] sizes = [.. Enumerable.Range(5, 40).Select(i => i * 2)];
        foreach (int size in sizes)
            font.DrawGlyphs(TEXT, size);

        Assert.True(rebuiltCount > 0);
        font.GetGlyph('R', 32, FontStyle.Normal, out Glyph after);
        Assert.NotEqual(before.UpperRight, after.UpperRight);
        Assert.Equal(pixels, GetPixels(font, after));

        var areas = new List<Rect>();
        foreach (int size in sizes)
            foreach (char c in TEXT.Distinct())
            {
                font.GetGlyph(c, size, FontStyle.Normal, out Glyph glyph);
                if (c != ' ')
                    areas.Add(GetArea(font, glyph));
            }
        for (int i = 0; i < areas.Count; i++)
            for (int j = i + 1; j < areas.Count; j++)
                Assert.False(Overlaps(areas[i], areas[j]));

        static bool Overlaps(Rect a, Rect b) => a.XMin < b.XMax && b.XMin < a.XMax && a.YMin < b.YMax && b.YMin < a.YMax;
    }

    [Fact]
    public void Listeners_of_Rebuilt_can_request_other_glyphs()
    {
        Font font = Font.Decode("test", ReadDefaultFontFile())!;
        // The size depends on the texture, so the listener needs new glyphs each time that the texture has grown.
        Font.Rebuilt += rebuiltFont => rebuiltFont.DrawGlyphs("ABCDEFGHIJKLMNOPQRSTUVWXYZ", 20 + rebuiltFont.Texture.Width / 64);
        for (int size = 10; size < 120; size += 3)
            font.DrawGlyphs("abcdefghijklmnopqrstuvwxyz", size);

        font.GetGlyph('m', 40, FontStyle.Normal, out Glyph glyph);

        // The listener may have caused another change of the texture. The letter must be there nevertheless.
        Assert.Contains(GetPixels(font, glyph), pixel => pixel.A > 200);
    }

    [Fact]
    public void Characters_that_no_font_has_are_shown_as_a_dot()
    {
        Font font = Font.Decode("test", ReadDefaultFontFile())!;
        font.GetGlyph('·', 20, FontStyle.Normal, out Glyph dot);
        foreach (int character in (int[])['山', 0x1F985, 0xFFFF])
        {
            Assert.False(font.HasCharacter(character));
            Assert.False(font.GetGlyph(character, 20, FontStyle.Normal, out Glyph placeholder));
            Assert.Equal(dot.MinX, placeholder.MinX);
            Assert.Equal(dot.MaxX, placeholder.MaxX);
            Assert.Equal(dot.MinY, placeholder.MinY);
            Assert.Equal(dot.MaxY, placeholder.MaxY);
            Assert.Equal(dot.Advance, placeholder.Advance);
        }

        // An emoji consists of two characters in a string. The first one is shown as a dot, and the second one is empty.
        font.GetGlyph("🦅", 0, 20, FontStyle.Normal, out Glyph first);
        font.GetGlyph("🦅", 1, 20, FontStyle.Normal, out Glyph second);
        Assert.Equal(dot.Advance, first.Advance);
        Assert.Equal(0, second.Advance);
        Assert.Equal(0, second.MaxX);
    }

    [Fact]
    public void A_font_can_not_be_its_own_fallback()
    {
        Font font = Font.Decode("test", ReadDefaultFontFile())!;

        Assert.Throws<ArgumentException>(() => font.Fallback = font);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(3)]
    [InlineData(200)]
    public void A_truncated_or_empty_file_is_not_a_font(int length)
    {
        Assert.Null(Font.Decode("x", ReadDefaultFontFile()[..length]));
        Assert.Null(Font.Decode("x", new byte[length]));
    }

    /// <summary>
    /// Many programs change fonts without updating the checksum of the whole file. A font is therefore valid if the tables
    /// that the engine reads have correct checksums.
    /// </summary>
    [Fact]
    public void A_font_is_only_rejected_if_a_table_that_is_used_is_damaged()
    {
        byte[] file = ReadDefaultFontFile();
        const int FILE_CHECKSUM_OFFSET = 8;
        Assert.True(IsValidAfterDamage("head", FILE_CHECKSUM_OFFSET));
        Assert.True(IsValidAfterDamage("name", offset: 0));
        foreach (string table in new[] { "head", "hhea", "hmtx", "maxp", "cmap", "loca", "glyf", "GPOS" })
            Assert.False(IsValidAfterDamage(table, offset: 20), table);

        // Without the table "maxp", the number of glyphs is unknown.
        file[FindTableEntry("maxp")] ^= 64;
        Assert.Null(Font.Decode("x", file));

        // Changes a byte in a table for a moment.
        bool IsValidAfterDamage(string table, int offset)
        {
            int position = BinaryPrimitives.ReadInt32BigEndian(file.AsSpan(FindTableEntry(table) + 8)) + offset;
            file[position] ^= 64;
            bool isValid = Font.Decode("x", file) != null;
            file[position] ^= 64;
            return isValid;
        }

        int FindTableEntry(string table) => file.AsSpan().IndexOf(Encoding.ASCII.GetBytes(table));
    }

    private static byte[] ReadDefaultFontFile()
    {
        using Stream stream = typeof(Font).Assembly.GetManifestResourceStream("DejaVuSans.ttf")!;
        using var bytes = new MemoryStream();
        stream.CopyTo(bytes);
        return bytes.ToArray();
    }

    /// <summary>Returns the area of a glyph in the texture, in pixels.</summary>
    private static Rect GetArea(Font font, in Glyph glyph)
    {
        Vector2 textureSize = new(font.Texture.Width, font.Texture.Height);
        Vector2 lower = glyph.LowerLeft * textureSize, upper = glyph.UpperRight * textureSize;
        return new Rect(MathF.Round(lower.X), MathF.Round(lower.Y), MathF.Round(upper.X - lower.X), MathF.Round(upper.Y - lower.Y));
    }

    private static Color32[] GetPixels(Font font, in Glyph glyph)
    {
        Rect area = GetArea(font, glyph);
        Color32[] texturePixels = font.Texture.GetPixels();
        var pixels = new List<Color32>();
        for (int y = (int)area.YMin; y < area.YMax; y++)
            for (int x = (int)area.XMin; x < area.XMax; x++)
                pixels.Add(texturePixels[y * font.Texture.Width + x]);
        return [.. pixels];
    }
}
