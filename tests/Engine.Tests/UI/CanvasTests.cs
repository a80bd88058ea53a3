using Xunit;

namespace Engine.Tests.UI;

public sealed class CanvasTests : InterfaceTest
{
    private CanvasPage Page => Screen.GetComponent<Canvas>()!.Page;

    private List<Text> AddTexts(int count)
    {
        var texts = new List<Text>();
        for (int i = 0; i < count; i++)
        {
            Text text = Add<Text>(i % 25 * 40, i / 25 * 24, 40, 24);
            text.Value = $"{i}";
            texts.Add(text);
        }
        return texts;
    }

    [Fact]
    public void Only_what_changed_is_built_anew()
    {
        List<Text> texts = AddTexts(500);
        Step(2);
        int before = Page.RebuildCount;
        Step(3);
        Assert.Equal(before, Page.RebuildCount);
        texts[250].Value = "new";
        Step(2);
        Assert.Equal(before + 1, Page.RebuildCount);
        // Neither moving, fading nor hiding needs a new mesh.
        texts[3].Rect.AnchoredPosition += new Vector2(5, 0);
        texts[4].CrossFadeAlpha(0.5f, 0.1f);
        texts[5].SceneObject.SetActive(false);
        Step(5);
        Assert.Equal(before + 1, Page.RebuildCount);
        texts[6].Rect.SizeDelta = new Vector2(80, 24);
        Step();
        Assert.Equal(before + 2, Page.RebuildCount);
    }

    [Fact]
    public void A_steady_frame_allocates_nothing()
    {
        List<Text> texts = AddTexts(200);
        Add<Button>(0, 0, 50, 50).SceneObject.AddComponent<Image>();
        Add<ColumnLayout>(0, 0, 100, 400);
        Allocations.AssertNone(() => Host.Step());
        int i = 0;
        Allocations.AssertNone(() =>
        {
            texts[7].Value = i++ % 2 == 0 ? "odd" : "even";
            texts[8].Rect.AnchoredPosition = new Vector2(i % 3, 0);
            Host.Step();
        });
    }

    [Fact]
    public void Neighbours_with_the_same_picture_draw_in_one_call()
    {
        var icon = new Texture(8, 8);
        // A list of rows, each a plain ground, an icon and a text: three calls, not three a row.
        for (int i = 0; i < 10; i++)
        {
            Image row = Add<Image>(0, i * 40, 300, 36);
            Add<RawImage>(4, 4, 28, 28, row).Texture = icon;
            Add<Text>(40, 4, 200, 28, row).Value = "row";
        }
        Step();
        Assert.Equal(3, Page.DrawCalls);
        // What lies over another picture must not be drawn before it.
        Add<Image>(0, 0, 300, 300);
        Step();
        Assert.Equal(4, Page.DrawCalls);
    }

    [Fact]
    public void Masks_cut_what_lies_in_all_of_them_and_skip_what_lies_in_none()
    {
        Mask outer = Add<Mask>(100, 100, 200, 200);
        Mask inner = Add<Mask>(100, 100, 200, 200, outer);
        Image image = Add<Image>(-300, -300, 1000, 1000, inner);
        Image outside = Add<Image>(150, 150, 10, 10, inner);
        Step();
        Assert.Equal(new Rect(200, 200, 100, 100), image.Mesh.Clip);
        Assert.Equal(1, Page.DrawCalls);
        Assert.Equal(image.Mesh.Clip, outside.Mesh.Clip);
        outer.Enabled = false;
        Step();
        Assert.Equal(new Rect(200, 200, 200, 200), image.Mesh.Clip);
    }

    [Fact]
    public void Groups_fade_everything_below_them()
    {
        CanvasGroup outer = Add<CanvasGroup>(0, 0, 500, 500);
        CanvasGroup inner = Add<CanvasGroup>(0, 0, 500, 500, outer);
        Image image = Add<Image>(0, 0, 10, 10, inner);
        (outer.Alpha, inner.Alpha) = (0.5f, 0.5f);
        Step();
        Assert.Equal(0.25f, image.Mesh.Tint.A);
        inner.IgnoreParentGroups = true;
        Step();
        Assert.Equal(0.5f, image.Mesh.Tint.A);
        inner.Alpha = 0;
        Step();
        Assert.False(image.Mesh.IsShown);
    }

    [Fact]
    public void Elements_keep_their_place_in_the_vertices_while_others_come_and_go()
    {
        List<Text> texts = AddTexts(60);
        var random = new Random(5);
        for (int round = 0; round < 60; round++)
        {
            Text text = texts[random.Next(texts.Count)];
            text.Value = new string('x', random.Next(60));
            texts[random.Next(texts.Count)].SceneObject.SetActive(random.Next(2) == 0);
            if (random.Next(4) == 0)
                texts[random.Next(texts.Count)].Transform.SiblingIndex = 0;
            Step();
            var places = texts.Where(t => t.SceneObject.ActiveSelf).Select(t => t.Mesh).OrderBy(m => m.FirstVertex).ToList();
            for (int i = 1; i < places.Count; i++)
                Assert.True(places[i - 1].FirstVertex + places[i - 1].ReservedVertices <= places[i].FirstVertex);
        }
    }

    [Fact]
    public void Text_on_the_screen_outlives_the_glyphs_of_text_that_is_gone()
    {
        Text text = Add<Text>(0, 0, 200, 40);
        text.Value = "always here";
        Step(300);
        Font font = Font.Default;
        int size = 20, cleared = 0;
        for (int before = 0; cleared < 2 && size < 500; size++)
        {
            font.Request("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ", size);
            if (font.Version != before && font.Texture.Width >= 2048)
                cleared++;
            before = font.Version;
            Step();
            font.Glyph('a', 20, FontStyle.Normal, out Glyph glyph);
            Assert.Equal(glyph.UpperLeft, text.Generator.Vertices[0].Coordinates);
        }
        Assert.Equal(2, cleared);
    }

    [Fact]
    public void A_canvas_within_another_keeps_its_groups_and_masks_wherever_it_is_ordered()
    {
        CanvasGroup window = Add<CanvasGroup>(100, 100, 300, 300);
        window.Alpha = 0.5f;
        window.SceneObject.AddComponent<Mask>();
        Canvas tip = Add<Canvas>(200, 200, 300, 300, window);
        Image inner = Add<Image>(0, 0, 300, 300, tip, "inner"), cover = Add<Image>(0, 0, 1000, 500, name: "cover");
        var hits = new List<SceneObject>();
        foreach ((bool above, string topmost) in ((bool, string)[])[(false, "cover"), (true, "inner"), (false, "cover")])
        {
            (tip.OverrideOrder, tip.Order) = (above, 1);
            Step();
            Assert.Equal((0.5f, new Rect(100, 100, 300, 300)), (inner.Mesh.Tint.A, inner.Mesh.Clip));
            Events.RaycastAll(new Vector2(350, 350), hits);
            Assert.Equal(topmost, hits[0].Name);
            Assert.Equal(2, hits.Count);
        }
        Assert.True(cover.Mesh.IsShown);
        tip.Enabled = false;
        Step();
        Events.RaycastAll(new Vector2(350, 350), hits);
        Assert.Single(hits);
    }

    [Fact]
    public void A_failing_graphic_is_logged_and_the_rest_is_drawn()
    {
        Add<Broken>(0, 0, 10, 10);
        Image sound = Add<Image>(0, 0, 10, 10);
        Step();
        Assert.True(sound.Mesh.IsShown);
        Assert.Contains(Errors, error => error.Contains("broken mesh"));
    }

    private sealed class Broken : Graphic
    {
        protected override void OnFillMesh(VertexBuilder builder) => throw new InvalidOperationException("broken mesh");
    }
}
