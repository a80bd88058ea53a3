using Xunit;

namespace Engine.Tests.TextTests;

public sealed class TextGeneratorTests : WorldTest
{
    private readonly TextGenerator mGenerator = new();

    private static TextSettings Settings(float width = 0, float height = 0) => new()
    {
        Font = Font.Default,
        Size = 20,
        Color = Color.White,
        Rich = true,
        Wrap = true,
        Overflow = true,
        Extents = new Vector2(width, height),
        Pivot = new Vector2(0, 1),
    };

    private string[] LinesOf(string text, float width)
    {
        mGenerator.Populate(text, Settings(width, 1000));
        var ends = mGenerator.Lines.Skip(1).Select(line => line.Start).Append(text.Length);
        return [.. mGenerator.Lines.Zip(ends, (line, end) => text[line.Start..end].Trim())];
    }

    [Theory]
    // Latin breaks between words, and after hyphens.
    [InlineData("the quick brown fox", "brown fox", "the quick|brown fox")]
    [InlineData("a well-behaved text", "a well-be", "a well-|behaved|text")]
    // A word wider than the line is cut.
    [InlineData("mmmmmmmm", "mmm", "mmm|mmm|mm")]
    // Chinese breaks between any two characters, but no line begins with a closing mark or ends with an opening one.
    [InlineData("云端之上的山谷", "云端之", "云端之|上的山|谷")]
    [InlineData("云端之，上的山", "云端之", "云端|之，上|的山")]
    [InlineData("云端（之上）的", "云端之", "云端|（之|上）的")]
    [InlineData("山谷Kestrun城", "Kestrun", "山谷|Kestrun|城")]
    [InlineData("one\ntwo\n", "longer", "one|two|")]
    public void Lines_end_where_readers_expect(string text, string widest, string lines)
    {
        Assert.Equal(lines.Split('|'), LinesOf(text, mGenerator.MeasureWidth(widest, Settings())));
    }

    [Theory]
    [InlineData("plain")]
    [InlineData("<color=#ff0000>red</color> and <b>bold</b>")]
    [InlineData("a <quad name=gold size=20 width=1.5 /> b")]
    [InlineData("山谷 🦅\nnext <size=30>line</size>")]
    [InlineData("")]
    public void Every_character_has_four_vertices_tags_included(string text)
    {
        mGenerator.Populate(text, Settings(60, 1000));
        Assert.Equal((text.Length + 1) * 4, mGenerator.Vertices.Count);
        Assert.Equal(text.Length + 1, mGenerator.Carets.Count);
    }

    [Fact]
    public void Tags_colour_size_and_hide_themselves()
    {
        const string TEXT = "a<color=#ff0000>b<size=40>c</size></color>d";
        mGenerator.Populate(TEXT, Settings() with { Color = new Color(0, 1, 0, 0.5f) });
        UIVertex At(char c) => mGenerator.Vertices[TEXT.LastIndexOf(c) * 4];

        Assert.Equal(new Color32(0, 255, 0, 128), At('a').Color);
        Assert.Equal(new Color32(255, 0, 0, 128), mGenerator.Vertices[TEXT.IndexOf(">b") * 4 + 4].Color);
        Assert.Equal(new Color32(0, 255, 0, 128), At('d').Color);
        float Height(int i) => mGenerator.Vertices[i * 4].Position.Y - mGenerator.Vertices[i * 4 + 3].Position.Y;
        Assert.True(Height(TEXT.IndexOf("c<")) > Height(TEXT.IndexOf(">b") + 1));
        for (int i = 1; i < TEXT.IndexOf(">b") + 1; i++)
            Assert.Equal(0, Height(i));
    }

    [Theory]
    [InlineData("I <3 you")]
    [InlineData("1 < 2 > 0")]
    [InlineData("</b>")]
    [InlineData("<color=nonsense>x")]
    [InlineData("<size=-4>x")]
    [InlineData("<quad name=x>")]
    public void What_is_no_tag_stays_text(string text)
    {
        mGenerator.Populate(text, Settings());
        for (int i = 0; i < text.Length; i++)
        {
            bool isSeen = mGenerator.Vertices[i * 4].Position != mGenerator.Vertices[i * 4 + 2].Position;
            Assert.Equal(text[i] != ' ', isSeen);
        }
    }

    [Fact]
    public void A_quad_tag_keeps_a_box_free_and_gives_it_to_its_first_character()
    {
        const string TEXT = "ab<quad name=gold size=20 width=1.5 />c";
        mGenerator.Populate(TEXT, Settings());
        UIVertex lowerLeft = mGenerator.Vertices[2 * 4 + 3], upperRight = mGenerator.Vertices[2 * 4 + 1];
        Assert.Equal(new Vector3(30, 20, 0), upperRight.Position - lowerLeft.Position);
        Assert.Equal(30, mGenerator.Carets[^2].X - mGenerator.Carets[2].X);
    }

    [Theory]
    [InlineData(1f)]
    [InlineData(1.6875f)]
    [InlineData(2.4f)]
    public void Glyphs_lie_on_whole_pixels_at_every_scale(float scale)
    {
        TextSettings settings = Settings(333, 77) with { Scale = scale, Align = TextAlign.MiddleCenter };
        mGenerator.Populate("Hamburg 山谷\nsecond line", settings);
        foreach (UIVertex vertex in mGenerator.Vertices)
        {
            Vector2 pixel = (new Vector2(vertex.Position.X, vertex.Position.Y) - mGenerator.PixelOrigin) * scale;
            Assert.Equal(0, (pixel - Vector2.Round(pixel)).Length(), 0.01);
        }
    }

    [Theory]
    [InlineData(TextAlign.UpperLeft, 0, 0)]
    [InlineData(TextAlign.MiddleCenter, 0.5f, 0.5f)]
    [InlineData(TextAlign.LowerRight, 1, 1)]
    public void The_block_stands_where_it_is_aligned(TextAlign align, float across, float down)
    {
        mGenerator.Populate("one\nlonger", Settings(300, 200) with { Align = align });
        float width = mGenerator.Lines[1].Width, height = mGenerator.Lines.Sum(line => line.Height);
        Assert.Equal((300 - width) * across, mGenerator.Carets[4].X, 1f);
        Assert.Equal(-(200 - height) * down, mGenerator.Lines[0].Top, 1f);
    }

    [Fact]
    public void Lines_that_do_not_fit_are_left_out_but_never_the_first()
    {
        const string TEXT = "one\ntwo\nthree";
        mGenerator.Populate(TEXT, Settings(300, 50) with { Overflow = false });
        Assert.Equal(2, mGenerator.Lines.Count);
        Assert.Equal(TEXT.IndexOf("three"), mGenerator.VisibleCharacters);
        mGenerator.Populate(TEXT, Settings(300, 5) with { Overflow = false });
        Assert.Single(mGenerator.Lines);
    }

    [Fact]
    public void Best_fit_shrinks_until_everything_fits()
    {
        TextSettings settings = Settings(120, 40) with { BestFit = true, MinSize = 8 };
        mGenerator.Populate("Quite a long label", settings);
        Assert.InRange(mGenerator.FittedSize, 8, 19);
        Assert.True(mGenerator.Lines.Sum(line => line.Height) <= 40.5f);
        mGenerator.Populate("Short", settings);
        Assert.Equal(20, mGenerator.FittedSize);
    }

    [Fact]
    public void A_measured_text_fits_into_its_own_size()
    {
        const string TEXT = "Welcome to the 山谷, traveller";
        TextSettings settings = Settings() with { Scale = 1.6875f };
        float width = mGenerator.MeasureWidth(TEXT, settings);
        mGenerator.Populate(TEXT, settings with { Extents = new Vector2(width, 100) });
        Assert.Single(mGenerator.Lines);
    }

    [Fact]
    public void Nothing_is_laid_out_twice()
    {
        Assert.True(mGenerator.Populate("text", Settings()));
        Assert.False(mGenerator.Populate("text", Settings()));
        Assert.True(mGenerator.Populate("text", Settings() with { Scale = 2 }));
    }
}
