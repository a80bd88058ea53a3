/*
 * Checks how TextGenerator turns a text and its settings into lines, vertices and carets. Nearly
 * every test builds settings with CreateSettings, calls Update or MeasureWidth on the shared
 * generator, and then reads the results that the generator holds, so Update has to come before any
 * look at Lines, Vertices or Carets. GetVertex finds a corner by the index of the character in the
 * source text, which works only because characters inside tags have vertices too. Positions are
 * measured from the upper left corner of the rectangle, with Y growing upwards, so text below the
 * top has negative Y.
 */
using Xunit;

namespace Engine.Tests.TextTests;

public sealed class TextGeneratorTests : WorldTest
{
    private const int FONT_SIZE = 20;
    private const int VERTICES_PER_CHARACTER = 4;
    /// <summary>The order of the vertices of a character.</summary>
    private const int UPPER_LEFT = 0, UPPER_RIGHT = 1, LOWER_RIGHT = 2, LOWER_LEFT = 3;

    /// <summary>
    /// xUnit creates a new instance of the class for each test case, so every case starts with a
    /// generator that has not seen any text. Within one test, the results of an earlier Update stay
    /// until the next one.
    /// </summary>
    private readonly TextGenerator mGenerator = new();

    /// <param name="widestText">A text that just fits into a line.</param>
    /// <param name="expectedLines">The lines, separated by "|".</param>
    [Theory]
    // Latin text can be wrapped between words, and after hyphens.
    [InlineData("the quick brown fox", "brown fox", "the quick|brown fox")]
    [InlineData("a well-behaved text", "a well-be", "a well-|behaved|text")]
    // A word that is wider than the line is cut.
    [InlineData("mmmmmmmm", "mmm", "mmm|mmm|mm")]
    // Chinese text can be wrapped between any two characters, but no line begins with closing punctuation or ends with
    // opening punctuation.
    [InlineData("云端之上的山谷", "云端之", "云端之|上的山|谷")]
    [InlineData("云端之，上的山", "云端之", "云端|之，上|的山")]
    [InlineData("云端（之上）的", "云端之", "云端|（之|上）的")]
    [InlineData("山谷Kestrun城", "Kestrun", "山谷|Kestrun|城")]
    [InlineData("one\ntwo\n", "longer", "one|two|")]
    public void Long_text_is_wrapped_at_the_right_characters(string text, string widestText, string expectedLines)
    {
        // The limit is measured from a text instead of being written as a number, so the cases
        // don't depend on the exact widths of the font's glyphs.
        float width = mGenerator.MeasureWidth(widestText, CreateSettings());

        mGenerator.Update(text, CreateSettings(width, height: 1000));

        // A line only tells where it starts, so its end is the start of the next one, and the last
        // line ends with the text. For "one\ntwo\n" the starts are 0, 4 and 8 and the ends are 4,
        // 8 and 8, which gives an empty third line.
        IEnumerable<int> lineEnds = mGenerator.Lines.Skip(1).Select(line => line.Start).Append(text.Length);
        // Trim removes the space or line break at which the text was wrapped, because it still
        // belongs to the line before.
        IEnumerable<string> lines = mGenerator.Lines.Zip(lineEnds, (line, end) => text[line.Start..end].Trim());
        Assert.Equal(expectedLines.Split('|'), lines);
    }

    [Theory]
    [InlineData("plain")]
    [InlineData("<color=#ff0000>red</color> and <b>bold</b>")]
    [InlineData("a <quad name=gold size=20 width=1.5 /> b")]
    [InlineData("山谷 🦅\nnext <size=30>line</size>")]
    [InlineData("")]
    public void Every_character_has_four_vertices_and_a_caret_even_in_tags(string text)
    {
        mGenerator.Update(text, CreateSettings(width: 60, height: 1000));

        // The end of the text counts as another character.
        Assert.Equal((text.Length + 1) * VERTICES_PER_CHARACTER, mGenerator.Vertices.Count);
        Assert.Equal(text.Length + 1, mGenerator.Carets.Count);
    }

    [Fact]
    public void Tags_change_the_colour_and_the_size_of_the_text_and_are_invisible()
    {
        const string TEXT = "1<color=#ff0000>2<size=40>3</size></color>4";
        // Indices count the characters of the tags as well: '2' is at 16 and '3' at 26.
        int second = TEXT.IndexOf('2'), third = TEXT.IndexOf('3');

        // The text is half transparent, and so are its coloured parts.
        mGenerator.Update(TEXT, CreateSettings() with { Color = new Color(0, 1, 0, 0.5f) });

        // An alpha of 0.5 is 127.5 of 255 and is rounded to 128. The tag names no alpha, yet the
        // red part must keep that of the settings.
        Assert.Equal(new Color32(0, 255, 0, 128), GetVertex(0, UPPER_LEFT).Color);
        Assert.Equal(new Color32(255, 0, 0, 128), GetVertex(second, UPPER_LEFT).Color);
        Assert.Equal(new Color32(0, 255, 0, 128), GetVertex(TEXT.Length - 1, UPPER_LEFT).Color);
        Assert.True(GetHeight(third) > GetHeight(second));
        // Indices 1 to 15 are the opening colour tag. Its characters keep their vertices, but
        // these must have no height.
        for (int i = 1; i < second; i++)
            Assert.Equal(0, GetHeight(i));

        float GetHeight(int character) =>
            GetVertex(character, UPPER_LEFT).Position.Y - GetVertex(character, LOWER_LEFT).Position.Y;
    }

    [Theory]
    [InlineData("I <3 you")]
    [InlineData("1 < 2 > 0")]
    [InlineData("</b>")]
    [InlineData("<color=nonsense>x")]
    [InlineData("<size=-4>x")]
    [InlineData("<quad name=x>")]
    public void Invalid_tags_are_shown_as_text(string text)
    {
        mGenerator.Update(text, CreateSettings());

        for (int i = 0; i < text.Length; i++)
        {
            // A character that is not drawn has all its corners at one point, so comparing two
            // opposite corners is enough. If a tag were accepted by mistake, its characters would
            // collapse like that and fail here, while spaces are expected to.
            bool isVisible = GetVertex(i, UPPER_LEFT).Position != GetVertex(i, LOWER_RIGHT).Position;
            Assert.Equal(text[i] != ' ', isVisible);
        }
    }

    /// <summary>The vertices of the tag's first character are the corners of the box.</summary>
    [Fact]
    public void A_quad_tag_leaves_an_empty_box_in_the_text()
    {
        const string TEXT = "ab<quad name=gold size=20 width=1.5 />c";
        const float HEIGHT = 20, WIDTH = 1.5f * HEIGHT;
        // The letter after the tag is the last character, so its caret shows where the text
        // continues.
        int tag = TEXT.IndexOf('<'), next = TEXT.Length - 1;

        mGenerator.Update(TEXT, CreateSettings());

        Vector3 size = GetVertex(tag, UPPER_RIGHT).Position - GetVertex(tag, LOWER_LEFT).Position;
        Assert.Equal(new Vector3(WIDTH, HEIGHT, 0), size);
        // All characters of the tag together may advance the text by only the width of the box,
        // 1.5 * 20 = 30.
        Assert.Equal(WIDTH, mGenerator.Carets[next].X - mGenerator.Carets[tag].X);
    }

    [Theory]
    [InlineData(1f)]
    [InlineData(1.6875f)]
    [InlineData(2.4f)]
    public void Glyphs_are_placed_at_whole_pixels_at_every_scale(float scale)
    {
        // Odd extents with centred text lead to positions such as 333 / 2 = 166.5, which would be
        // between pixels without rounding.
        TextSettings settings = CreateSettings(width: 333, height: 77) with { Scale = scale, Align = TextAlign.MiddleCenter };

        mGenerator.Update("Hamburg 山谷\nsecond line", settings);

        foreach (UIVertex vertex in mGenerator.Vertices)
        {
            // Vertices are in units of the interface. Relative to PixelOrigin and multiplied by
            // the scale they become pixels, whose fraction must be nearly zero.
            Vector2 pixel = (new Vector2(vertex.Position.X, vertex.Position.Y) - mGenerator.PixelOrigin) * scale;
            Assert.Equal(0, (pixel - Vector2.Round(pixel)).Length(), 0.01);
        }
    }

    /// <param name="left">The share of the free space that is to the left of the text.</param>
    /// <param name="above">The share of the free space that is above the text.</param>
    [Theory]
    [InlineData(TextAlign.UpperLeft, 0, 0)]
    [InlineData(TextAlign.MiddleCenter, 0.5f, 0.5f)]
    [InlineData(TextAlign.LowerRight, 1, 1)]
    public void The_alignment_determines_the_position_in_the_rectangle(TextAlign align, float left, float above)
    {
        const string TEXT = "one\nlonger";
        const float WIDTH = 300, HEIGHT = 200;

        mGenerator.Update(TEXT, CreateSettings(WIDTH, HEIGHT) with { Align = align });

        // The second line is the wider one, so its caret is compared. The first would have
        // additional free space on its left.
        float textWidth = mGenerator.Lines[1].Width, textHeight = mGenerator.Lines.Sum(line => line.Height);
        float secondLineX = mGenerator.Carets[TEXT.IndexOf("longer")].X;
        Assert.Equal((WIDTH - textWidth) * left, secondLineX, 1f);
        // Top is negative below the upper edge. With LowerRight, all the free height is above the
        // text, so the first line starts at -(200 - textHeight).
        Assert.Equal(-(HEIGHT - textHeight) * above, mGenerator.Lines[0].Top, 1f);
    }

    [Fact]
    public void Lines_that_do_not_fit_into_the_height_are_hidden_except_the_first_one()
    {
        const string TEXT = "one\ntwo\nthree";
        float lineHeight = Font.Default.GetLineHeight(FONT_SIZE);
        mGenerator.Update(TEXT, CreateSettings(width: 300, height: 2.1f * lineHeight) with { Overflow = false });
        Assert.Equal(2, mGenerator.Lines.Count);
        // Characters before "three" remain visible, including both line breaks, which makes 8.
        Assert.Equal(TEXT.IndexOf("three"), mGenerator.VisibleCharacters);

        // Not even one line fits now, but the text must not vanish completely.
        mGenerator.Update(TEXT, CreateSettings(width: 300, height: 0.2f * lineHeight) with { Overflow = false });
        Assert.Single(mGenerator.Lines);
    }

    [Fact]
    public void BestFit_reduces_the_font_size_until_the_text_fits()
    {
        const int MIN_SIZE = 8;
        const float HEIGHT = 40;
        TextSettings settings = CreateSettings(width: 120, HEIGHT) with { BestFit = true, MinSize = MIN_SIZE };

        mGenerator.Update("Quite a long label", settings);
        Assert.InRange(mGenerator.FittedSize, MIN_SIZE, FONT_SIZE - 1);
        Assert.True(mGenerator.Lines.Sum(line => line.Height) <= HEIGHT + 0.5f);

        // The same generator has just used a smaller size. A short text must get the full size
        // again, so the fitted size must not carry over.
        mGenerator.Update("Short", settings);
        Assert.Equal(FONT_SIZE, mGenerator.FittedSize);
    }

    [Fact]
    public void A_text_is_not_wrapped_in_a_rectangle_with_its_measured_width()
    {
        const string TEXT = "Welcome to the 山谷, traveller";
        // This is the scale of the interface in a window with a height of 1080 pixels.
        TextSettings settings = CreateSettings() with { Scale = 1.6875f };

        // Measuring and wrapping have to round glyph widths in the same way. If they differed by a
        // fraction of a pixel at this scale, the last word would move to a second line.
        float width = mGenerator.MeasureWidth(TEXT, settings);
        mGenerator.Update(TEXT, settings with { Extents = new Vector2(width, 100) });

        Assert.Single(mGenerator.Lines);
    }

    [Fact]
    public void Update_does_nothing_if_neither_the_text_nor_the_settings_have_changed()
    {
        Assert.True(mGenerator.Update("text", CreateSettings()));
        // CreateSettings returns a new value each time, so the settings must be compared by their
        // content.
        Assert.False(mGenerator.Update("text", CreateSettings()));
        Assert.True(mGenerator.Update("text", CreateSettings() with { Scale = 2 }));
    }

    /// <summary>
    /// A width of 0 does not wrap the text although Wrap is set: the test of the quad tag relies on
    /// one continuous line. The pivot (0, 1) puts the origin into the upper left corner, which the
    /// expected positions depend on.
    /// </summary>
    private static TextSettings CreateSettings(float width = 0, float height = 0) => new()
    {
        Font = Font.Default,
        Size = FONT_SIZE,
        Color = Color.White,
        Rich = true,
        Wrap = true,
        Overflow = true,
        Extents = new Vector2(width, height),
        Pivot = new Vector2(0, 1),
    };

    /// <param name="corner">One of the constants from <see cref="UPPER_LEFT"/> to <see cref="LOWER_LEFT"/>.</param>
    private UIVertex GetVertex(int character, int corner) => mGenerator.Vertices[character * VERTICES_PER_CHARACTER + corner];
}
