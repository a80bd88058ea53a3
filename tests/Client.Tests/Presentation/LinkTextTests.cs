using System.Numerics;
using Engine;
using Kestrun.Tests.Components;
using Kestrun.UI;

namespace Kestrun.Tests.Presentation;

public sealed class LinkTextTests : StageTest
{
    /// <summary>The number of vertices for each character.</summary>
    private const int CORNERS = 4;

    private const string SWORD = "<a color=#ffcc00 data=item:12>Sword</a>";
    private const string HORN = "<quadA name=horn size=20 width=1.5 data=coin/>";
    /// <summary>The size of the image <see cref="HORN"/>. The width in a tag is relative to the height.</summary>
    private static readonly Vector2 mHornSize = new(1.5f * 20, 20);
    private const string TWO_LINES = "<a color=red data=x>Wide words that go on\nbelow</a> and on";

    private readonly KxLinkText mText;
    private readonly KxSpriteGraphic mSprites;
    private readonly VertexRecorder mLetterRecorder;
    private readonly VertexRecorder mImageRecorder;

    public LinkTextTests()
    {
        OpenBundles("resources_ui*");
        _ = new SceneObject("events", typeof(EventSystem));
        var canvas = new SceneObject("canvas", typeof(Canvas));
        var element = new SceneObject("text", typeof(RectTransform));
        element.Transform.SetParent(canvas.Transform, keepWorld: false);
        ((RectTransform)element.Transform).SetSize(new(300, 100));
        var images = new SceneObject("images", typeof(RectTransform));
        images.Transform.SetParent(element.Transform, keepWorld: false);

        mSprites = images.AddComponent<KxSpriteGraphic>();
        mSprites.spriteAsset = new SpriteAsset("UI/Skin/icons.png");
        mText = element.AddComponent<KxLinkText>();
        mLetterRecorder = element.AddComponent<VertexRecorder>();
        mImageRecorder = images.AddComponent<VertexRecorder>();
    }

    /// <param name="converted">
    /// The text with the engine's own tags. The character after the "|" is clicked.
    /// </param>
    /// <param name="expected">The data that the click reports, or null if it reports nothing.</param>
    [Theory]
    // The first and the last letter of a link, and a letter before it.
    [InlineData("Buy " + SWORD + " now", "Buy <color=#ffcc00>|Sword</color> now", "item:12")]
    [InlineData("Buy " + SWORD + " now", "Buy <color=#ffcc00>Swor|d</color> now", "item:12")]
    [InlineData("Buy " + SWORD + " now", "Bu|y <color=#ffcc00>Sword</color> now", null)]
    [InlineData("It costs " + HORN + " a day", "It costs |<quad name=horn size=20 width=1.5 /> a day", "coin")]
    [InlineData("<a color=red data=a b>A<b>B</b></a>" + SWORD, "<color=red>A<b>|B</b></color>", "a b")]
    // Without data there is no link.
    [InlineData("<a color=red>no link</a>", "<a color=red>n|o link</a>", null)]
    // A link on two lines can be clicked on both, but not beside its end.
    [InlineData(TWO_LINES, "<color=red>Wid|e words that go on\nbelow</color> and on", "x")]
    [InlineData(TWO_LINES, "<color=red>Wide words that go on\nb|elow</color> and on", "x")]
    [InlineData(TWO_LINES, "<color=red>Wide words that go on\nbelow</color> a|nd on", null)]
    public void A_click_on_a_link_reports_its_data(string text, string converted, string? expected)
    {
        List<string> reported = [];
        mText.Value = text;
        mText.onlinkClick.AddListener(reported.Add);
        Step();

        // The tags count as characters, too.
        ClickCharacter(converted.IndexOf('|'));

        string[] expectedData = expected is null ? [] : [expected];
        Assert.Equal(expectedData, reported);
    }

    private void ClickCharacter(int index)
    {
        List<UIVertex> vertices = mText.Generator.Vertices;
        Vector3 corner = vertices[index * CORNERS + 1].Position;
        Vector3 oppositeCorner = vertices[index * CORNERS + 3].Position;
        Vector3 middle = (corner + oppositeCorner) / 2;

        Input.Simulate.Mouse(mText.Transform.TransformPoint(middle).AsVector2());
        Input.Simulate.Button(0, down: true);
        Step();
        Input.Simulate.Button(0, down: false);
        Step();
    }

    [Fact]
    public void Images_fill_their_gaps_in_the_text_and_the_first_image_replaces_an_unknown_one()
    {
        // The image with the number 7, and one whose name doesn't exist.
        mText.Value = $"a{HORN}b<quad name=#7 size=10 width=1 /><quad name=? size=10 width=1 />";
        Step();

        UIVertex[][] images = [.. mImageRecorder.Vertices.Chunk(CORNERS)];
        Assert.Equal(
            [mHornSize, new(10, 10), new(10, 10)],
            images.Select(corners => GetBounds(corners, vertex => vertex.Position.AsVector2()).Size));

        List<SpriteInfor> sprites = mSprites.spriteAsset!.listSpriteInfor;
        Assert.Equal(["horn", sprites[7].name, sprites[0].name], images.Select(GetSpriteName));

        string GetSpriteName(UIVertex[] corners)
        {
            Vector2 textureSize = new(mSprites.mainTexture!.Width, mSprites.mainTexture.Height);
            Vector2 middle = GetBounds(corners, vertex => vertex.Coordinates * textureSize).Center;
            return sprites.Single(sprite => sprite.rect.Contains(middle)).name;
        }
    }

    /// <summary>Tries many random combinations of complete, incomplete and wrong tags and of unusual characters.</summary>
    [Fact]
    public void Nothing_that_players_write_is_drawn_outside_the_text_element()
    {
        string[] parts =
        [
            "<a color=", "<a color=#f00 data=", "<a color=red data=x>", "</a>", "<quadA name=", " size=9", " width=9", " data=", "/>",
            "<quadA name=gold size=20 width=1 data=", "<quad name=#99999999999 size=99999999999 width=99999999 />",
            "<quad name=horn size=\u0663 width=.5% />", "<size=999999>", "<size=-1>", "</size>", "<color=", "</color>", ">", "<", "%",
            "\0", "\n", "\r", "\uD83D", "\uDE00", "\u202E", "\u0301", "{0}", "雪", "Wide words", " ",
        ];
        var random = new Random(20);
        Rect rect = mText.Rect.Rect;

        // How far a vertex is outside the element. A negative distance is inside.
        float maxDistance = 0;
        for (int i = 0; i < 10_000; i++)
        {
            IEnumerable<string> chosen = Enumerable.Range(0, random.Next(1, 12)).Select(_ => parts[random.Next(parts.Length)]);
            mText.Value = string.Concat(chosen);
            Step();
            foreach (UIVertex vertex in mLetterRecorder.Vertices.Concat(mImageRecorder.Vertices))
            {
                maxDistance = Math.Max(maxDistance, Math.Abs(vertex.Position.X) - rect.XMax);
                maxDistance = Math.Max(maxDistance, Math.Abs(vertex.Position.Y) - rect.YMax);
            }
        }

        Assert.InRange(maxDistance, 0, 0.001f);
    }

    /// <summary>If the parser tried each beginning with each end, it would need hours.</summary>
    [Theory]
    [InlineData("<a color=red data=x>")]
    [InlineData("<quadA name=a size=1 width=1 data=")]
    public void A_text_with_thousands_of_unfinished_tags_is_parsed_quickly(string tag)
    {
        string text = string.Concat(Enumerable.Repeat(tag, 5000));

        var parsing = Task.Run(() => mText.Value = text);

        Poll.Until(() => parsing.IsCompleted, "the text");
        Assert.Null(parsing.Exception);
    }

    private static Rect GetBounds(UIVertex[] corners, Func<UIVertex, Vector2> getPoint)
    {
        Vector2 min = corners.Select(getPoint).Aggregate(Vector2.Min);
        Vector2 max = corners.Select(getPoint).Aggregate(Vector2.Max);
        return new(min.X, min.Y, max.X - min.X, max.Y - min.Y);
    }

    /// <summary>Stores the vertices that an element draws.</summary>
    private sealed class VertexRecorder : MeshEffect
    {
        public List<UIVertex> Vertices { get; } = [];

        public override void ModifyMesh(VertexBuilder builder)
        {
            Vertices.Clear();
            Vertices.AddRange(builder.Vertices);
        }
    }
}
