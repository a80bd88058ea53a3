using System.Numerics;
using Engine;
using Kestrun.Tests.Components;
using Kestrun.UI;

namespace Kestrun.Tests.Presentation;

public sealed class LinkTextTests : StageTest
{
    private const string SWORD = "<a color=#ffcc00 data=item:12>Sword</a>";
    private const string HORN = "<quadA name=horn size=20 width=1.5 data=coin/>";

    private readonly KxLinkText mText;
    private readonly KxSpriteGraphic mSprites;
    private readonly Tap mLetters, mPictures;
    private readonly List<string> mClicked = [];

    public LinkTextTests()
    {
        Open("resources_ui*");
        _ = new SceneObject("events", typeof(EventSystem));
        var canvas = new SceneObject("canvas", typeof(Canvas));
        var element = new SceneObject("text", typeof(RectTransform));
        element.Transform.SetParent(canvas.Transform, keepWorld: false);
        ((RectTransform)element.Transform).SetSize(new(300, 100));
        var pictures = new SceneObject("pictures", typeof(RectTransform));
        pictures.Transform.SetParent(element.Transform, keepWorld: false);
        mSprites = pictures.AddComponent<KxSpriteGraphic>();
        mSprites.spriteAsset = new SpriteAsset("UI/Skin/icons.png");
        mText = element.AddComponent<KxLinkText>();
        (mLetters, mPictures) = (element.AddComponent<Tap>(), pictures.AddComponent<Tap>());
    }

    /// <param name="letter">That is clicked, counted in the text with the engine's own tags.</param>
    [Theory]
    [InlineData("Buy " + SWORD + " now", 19, "item:12")]
    [InlineData("Buy " + SWORD + " now", 23, "item:12")]
    [InlineData("Buy " + SWORD + " now", 2, "")]
    [InlineData("It costs " + HORN + " a day", 9, "coin")]
    [InlineData("<a color=red data=a b>A<b>B</b></a>" + SWORD, 15, "a b")]
    [InlineData("<a color=red>no link</a>", 14, "")]
    // On each of its lines, but not beside it.
    [InlineData("<a color=red data=x>Wide words that go on\nbelow</a> and on", 14, "x")]
    [InlineData("<a color=red data=x>Wide words that go on\nbelow</a> and on", 34, "x")]
    [InlineData("<a color=red data=x>Wide words that go on\nbelow</a> and on", 48, "")]
    public void A_click_on_a_link_tells_its_data(string text, int letter, string heard)
    {
        mText.Value = text;
        mText.onlinkClick.AddListener(mClicked.Add);
        Step();
        List<UIVertex> vertices = mText.Generator.Vertices;
        Vector3 middle = (vertices[letter * 4 + 1].Position + vertices[letter * 4 + 3].Position) / 2;
        Input.Simulate.Mouse(mText.Transform.TransformPoint(middle).AsVector2());
        Input.Simulate.Button(0, true);
        Step();
        Input.Simulate.Button(0, false);
        Step();
        Assert.Equal(heard, string.Join(' ', mClicked));
    }

    [Fact]
    public void Pictures_fill_their_gaps_and_missing_ones_are_the_first()
    {
        mText.Value = $"a{HORN}b<quad name=#7 size=10 width=1 /><quad name=? size=10 width=1 />";
        Step();
        UIVertex[][] pictures = [.. mPictures.Vertices.Chunk(4)];
        Assert.Equal(
            [new(30, 20), new(10, 10), new(10, 10)],
            pictures.Select(corners => Around(corners, v => v.Position.AsVector2()).Size));
        Vector2 size = new(mSprites.mainTexture!.Width, mSprites.mainTexture.Height);
        List<SpriteInfor> known = mSprites.spriteAsset!.listSpriteInfor;
        Assert.Equal(["horn", known[7].name, known[0].name], pictures.Select(corners =>
        {
            Vector2 middle = Around(corners, v => v.Coordinates * size).Center;
            return known.Single(sprite => sprite.rect.Contains(middle)).name;
        }));
    }

    [Fact]
    public void Whatever_players_write_stays_within_the_text()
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
        float most = 0;
        for (int i = 0; i < 10_000; i++)
        {
            IEnumerable<string> chosen = Enumerable.Range(0, random.Next(1, 12)).Select(_ => parts[random.Next(parts.Length)]);
            mText.Value = string.Concat(chosen);
            Step();
            foreach (UIVertex vertex in mLetters.Vertices.Concat(mPictures.Vertices))
                most = Math.Max(most, Math.Max(Math.Abs(vertex.Position.X) - rect.XMax, Math.Abs(vertex.Position.Y) - rect.YMax));
        }
        Assert.InRange(most, -1, 0.001f);
    }

    [Theory]
    [InlineData("<a color=red data=x>")]
    [InlineData("<quadA name=a size=1 width=1 data=")]
    public void Unfinished_tags_cannot_stop_the_game(string part)
    {
        // Were every beginning tried with every end, it would take hours.
        var reading = Task.Run(() => mText.Value = string.Concat(Enumerable.Repeat(part, 5000)));
        Patience.Until(() => reading.IsCompleted, "the text");
        Assert.Null(reading.Exception);
    }

    private static Rect Around(UIVertex[] corners, Func<UIVertex, Vector2> place)
    {
        Vector2 min = corners.Select(place).Aggregate(Vector2.Min), max = corners.Select(place).Aggregate(Vector2.Max);
        return new(min.X, min.Y, max.X - min.X, max.Y - min.Y);
    }

    /// <summary>Sees what an element draws.</summary>
    private sealed class Tap : MeshEffect
    {
        public List<UIVertex> Vertices { get; } = [];

        public override void ModifyMesh(VertexBuilder builder)
        {
            Vertices.Clear();
            Vertices.AddRange(builder.Vertices);
        }
    }
}
