using System.Buffers.Binary;
using System.Text;
using Xunit;

namespace Engine.Tests.TextTests;

public sealed class FontTests : WorldTest
{
    private static byte[] FontFile()
    {
        using Stream stream = typeof(Font).Assembly.GetManifestResourceStream("DejaVuSans.ttf")!;
        using var bytes = new MemoryStream();
        stream.CopyTo(bytes);
        return bytes.ToArray();
    }

    [Fact]
    public void Boxes_are_measured_from_the_baseline()
    {
        Font font = Font.Default;
        font.Glyph('H', 40, FontStyle.Normal, out Glyph capital);
        font.Glyph('g', 40, FontStyle.Normal, out Glyph descending);
        font.Glyph('-', 40, FontStyle.Normal, out Glyph raised);
        Assert.InRange(capital.MinY, -1, 0);
        Assert.InRange(capital.MaxY, 28, 31);
        Assert.InRange(descending.MinY, -11, -7);
        Assert.True(raised.MinY > 5);
        Assert.InRange(capital.Advance, 28, 32);
        Assert.True(capital.UpperRight.X > capital.LowerLeft.X && capital.UpperRight.Y > capital.LowerLeft.Y);
    }

    [Fact]
    public void Glyphs_never_overlap_and_keep_their_picture_while_the_atlas_grows()
    {
        Font font = Font.Decode("test", FontFile())!;
        int rebuilt = 0;
        Font.Rebuilt += moved => rebuilt += moved == font ? 1 : 0;
        font.Glyph('R', 32, FontStyle.Normal, out Glyph before);
        Color32[] picture = PictureOf(font, before);

        const string TEXT = "The quick brown fox jumps over the lazy dog 0123456789";
        for (int size = 10; size < 90; size += 2)
            font.Request(TEXT, size);

        Assert.True(rebuilt > 0);
        font.Glyph('R', 32, FontStyle.Normal, out Glyph after);
        Assert.NotEqual(before.UpperRight, after.UpperRight);
        Assert.Equal(picture, PictureOf(font, after));

        var places = new List<Rect>();
        for (int size = 10; size < 90; size += 2)
            foreach (char c in TEXT.Distinct())
            {
                font.Glyph(c, size, FontStyle.Normal, out Glyph glyph);
                if (c != ' ')
                    places.Add(PlaceOf(font, glyph));
            }
        for (int i = 0; i < places.Count; i++)
            for (int j = i + 1; j < places.Count; j++)
                Assert.False(places[i].XMin < places[j].XMax && places[j].XMin < places[i].XMax
                    && places[i].YMin < places[j].YMax && places[j].YMin < places[i].YMax);
    }

    [Fact]
    public void A_listener_that_asks_again_while_it_hears_of_a_rebuild_gets_sound_glyphs()
    {
        Font font = Font.Decode("test", FontFile())!;
        Font.Rebuilt += f => f.Request("ABCDEFGHIJKLMNOPQRSTUVWXYZ", 20 + f.Texture.Width / 64);
        for (int size = 10; size < 120; size += 3)
            font.Request("abcdefghijklmnopqrstuvwxyz", size);
        font.Glyph('m', 40, FontStyle.Normal, out Glyph glyph);
        Assert.Contains(PictureOf(font, glyph), pixel => pixel.A > 200);
    }

    [Fact]
    public void Missing_characters_come_from_the_fallback_or_show_as_a_dot()
    {
        Font font = Font.Decode("test", FontFile())!;
        font.Glyph('·', 20, FontStyle.Normal, out Glyph dot);
        foreach (int missing in (int[])['山', 0x1F985, 0xFFFF])
        {
            Assert.False(font.HasCharacter(missing));
            Assert.False(font.Glyph(missing, 20, FontStyle.Normal, out Glyph standIn));
            Assert.Equal((dot.MinX, dot.MaxX, dot.MinY, dot.MaxY, dot.Advance),
                (standIn.MinX, standIn.MaxX, standIn.MinY, standIn.MaxY, standIn.Advance));
        }
        Assert.Throws<ArgumentException>(() => font.Fallback = font);

        // An emoji takes two characters, but is one dot.
        font.Glyph("🦅", 0, 20, FontStyle.Normal, out Glyph first);
        font.Glyph("🦅", 1, 20, FontStyle.Normal, out Glyph second);
        Assert.Equal((dot.Advance, 0f, 0f), (first.Advance, second.Advance, second.MaxX));
    }

    [Theory]
    [InlineData(0)]
    [InlineData(3)]
    [InlineData(200)]
    public void What_is_no_font_is_refused(int length)
    {
        Assert.Null(Font.Decode("x", FontFile()[..length]));
        Assert.Null(Font.Decode("x", new byte[length]));
    }

    /// <summary>Many fonts have been worked on by programs that left the sum of the whole file as it was.</summary>
    [Fact]
    public void Only_damage_that_would_lead_astray_makes_a_font_useless()
    {
        byte[] file = FontFile();
        const int SUM_IN_HEAD = 8;
        Assert.True(Opens("head", SUM_IN_HEAD));
        Assert.True(Opens("name", 0));
        foreach (string table in new[] { "head", "hhea", "hmtx", "maxp", "cmap", "loca", "glyf", "GPOS" })
            Assert.False(Opens(table, 20), table);
        int count = Find("maxp");
        file[count] ^= 64;
        Assert.Null(Font.Decode("x", file));

        bool Opens(string table, int place)
        {
            int at = BinaryPrimitives.ReadInt32BigEndian(file.AsSpan(Find(table) + 8)) + place;
            file[at] ^= 64;
            bool opens = Font.Decode("x", file) != null;
            file[at] ^= 64;
            return opens;
        }

        int Find(string table) => file.AsSpan().IndexOf(Encoding.ASCII.GetBytes(table));
    }

    private static Rect PlaceOf(Font font, in Glyph glyph)
    {
        Vector2 size = new(font.Texture.Width, font.Texture.Height);
        Vector2 low = glyph.LowerLeft * size, high = glyph.UpperRight * size;
        return new Rect(MathF.Round(low.X), MathF.Round(low.Y), MathF.Round(high.X - low.X),
            MathF.Round(high.Y - low.Y));
    }

    private static Color32[] PictureOf(Font font, in Glyph glyph)
    {
        Rect place = PlaceOf(font, glyph);
        Color32[] pixels = font.Texture.GetPixels();
        var picture = new List<Color32>();
        for (int y = (int)place.YMin; y < place.YMax; y++)
            for (int x = (int)place.XMin; x < place.XMax; x++)
                picture.Add(pixels[y * font.Texture.Width + x]);
        return [.. picture];
    }
}
