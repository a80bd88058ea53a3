/*
 * Checks how a canvas turns its elements into meshes and draw calls, and when it can avoid doing
 * so. The tests add elements, change them, and let Step run frames, because meshes, clips, tints
 * and draw calls are only brought up to date there. They then read the counters of the canvas page
 * or the mesh of a single element. Elements given a parent are placed relative to it, and later
 * siblings are drawn over earlier ones.
 */
using Xunit;

namespace Engine.Tests.UI;

public sealed class CanvasTests : InterfaceTest
{
    private CanvasPage Page => Canvas.Page;

    /// <summary>Adds texts in rows of 25, each with its index as its text.</summary>
    private List<Text> AddTexts(int count)
    {
        const int COLUMNS = 25, WIDTH = 40, HEIGHT = 24;
        var texts = new List<Text>();
        for (int i = 0; i < count; i++)
        {
            // Index 250 is in column 0 and row 10, so it is placed at (0, 240).
            Text text = AddElement<Text>(i % COLUMNS * WIDTH, i / COLUMNS * HEIGHT, WIDTH, HEIGHT);
            text.Value = $"{i}";
            texts.Add(text);
        }
        return texts;
    }

    [Fact]
    public void Only_elements_with_a_new_content_or_size_get_a_new_mesh()
    {
        List<Text> texts = AddTexts(500);
        // New elements need their first meshes, so the count is taken only after these have been
        // built.
        Step(2);
        int initialCount = Page.RebuildCount;

        Step(3);
        Assert.Equal(initialCount, Page.RebuildCount);

        texts[250].Value = "new";
        Step(2);
        Assert.Equal(initialCount + 1, Page.RebuildCount);

        // Moving, fading and hiding don't need a new mesh.
        texts[3].Rect.AnchoredPosition += new Vector2(5, 0);
        texts[4].CrossFadeAlpha(0.5f, 0.1f);
        texts[5].SceneObject.SetActive(false);
        // Several frames give the fade time to change the alpha more than once, and none of these
        // changes may rebuild the mesh.
        Step(5);
        Assert.Equal(initialCount + 1, Page.RebuildCount);

        texts[6].Rect.SizeDelta = new Vector2(80, 24);
        Step();
        Assert.Equal(initialCount + 2, Page.RebuildCount);
    }

    [Fact]
    public void Frames_allocate_nothing_while_texts_change_and_move()
    {
        List<Text> texts = AddTexts(200);
        AddElement<Button>(0, 0, 50, 50).SceneObject.AddComponent<Image>();
        AddElement<ColumnLayout>(0, 0, 100, 400);

        // Nothing changes here, so this covers the cost of an idle frame. The second measurement
        // below adds changes.
        Allocations.AssertNone(() => Host.Step());

        int frame = 0;
        Allocations.AssertNone(() =>
        {
            // The text differs from that of the previous frame each time, so a new mesh is needed.
            // Both strings are literals, because creating one here would count as an allocation.
            texts[7].Value = frame % 2 == 0 ? "even" : "odd";
            texts[8].Rect.AnchoredPosition = new Vector2(frame % 3, 0);
            frame++;
            Host.Step();
        });
    }

    [Fact]
    public void Elements_with_the_same_texture_share_a_draw_call()
    {
        // All rows use this one texture object, which allows their icons to be drawn together.
        var icon = new Texture(8, 8);
        for (int i = 0; i < 10; i++)
        {
            Image row = AddElement<Image>(0, i * 40, 300, 36);
            AddElement<RawImage>(4, 4, 28, 28, row).Texture = icon;
            AddElement<Text>(40, 4, 200, 28, row).Value = "row";
        }
        // Ten rows have 30 elements that alternate between three kinds. They can be grouped by
        // kind because the rows don't overlap each other.
        Step();
        // One draw call for the backgrounds of all rows, one for the icons and one for the texts.
        Assert.Equal(3, Page.DrawCalls);

        // This image covers icons and texts, so it can't be drawn together with the backgrounds behind them.
        AddElement<Image>(0, 0, 300, 300);
        Step();
        Assert.Equal(4, Page.DrawCalls);
    }

    [Fact]
    public void Nested_masks_show_only_the_area_inside_all_of_them()
    {
        // The outer mask covers the range from 100 to 300 on both axes, the inner one the range from 200 to 400.
        Mask outer = AddElement<Mask>(100, 100, 200, 200);
        Mask inner = AddElement<Mask>(100, 100, 200, 200, outer);
        // Relative to the inner mask, this covers -100 to 900 on both axes, so the clip depends on
        // the masks alone.
        Image image = AddElement<Image>(-300, -300, 1000, 1000, inner);
        // It lies at 350 to 360, inside the inner mask but outside the outer one, which ends at
        // 300.
        RawImage outside = AddElement<RawImage>(150, 150, 10, 10, inner);
        outside.Texture = new Texture(8, 8);

        Step();
        // The area common to 100 to 300 and 200 to 400 is 200 to 300.
        Assert.Equal(new Rect(200, 200, 100, 100), image.Mesh.Clip);
        Assert.Equal(image.Mesh.Clip, outside.Mesh.Clip);
        // The element outside the outer mask would need a draw call of its own, because it has another texture.
        Assert.Equal(1, Page.DrawCalls);

        // A disabled mask no longer clips its children, so the whole area of the inner mask
        // remains.
        outer.Enabled = false;
        Step();
        Assert.Equal(new Rect(200, 200, 200, 200), image.Mesh.Clip);
    }

    [Fact]
    public void Groups_fade_everything_inside_them()
    {
        CanvasGroup outer = AddElement<CanvasGroup>(0, 0, 500, 500);
        CanvasGroup inner = AddElement<CanvasGroup>(0, 0, 500, 500, outer);
        Image image = AddElement<Image>(0, 0, 10, 10, inner);

        outer.Alpha = 0.5f;
        inner.Alpha = 0.5f;
        Step();
        Assert.Equal(0.5f * 0.5f, image.Mesh.Tint.A);

        // The factor of the outer group is dropped, and the tint rises from 0.25 to the 0.5 of the
        // inner group.
        inner.IgnoreParentGroups = true;
        Step();
        Assert.Equal(0.5f, image.Mesh.Tint.A);

        inner.Alpha = 0;
        Step();
        Assert.False(image.Mesh.IsShown);
    }

    [Fact]
    public void Elements_never_share_vertices_while_others_change()
    {
        List<Text> texts = AddTexts(60);
        // The fixed seed repeats the same changes in each run, so a failure can be reproduced.
        var random = new Random(5);
        for (int round = 0; round < 60; round++)
        {
            Text text = texts[random.Next(texts.Count)];
            // Lengths from 0 to 59 make meshes outgrow their reserved range, shrink, or become
            // empty.
            text.Value = new string('x', random.Next(60));
            texts[random.Next(texts.Count)].SceneObject.SetActive(random.Next(2) == 0);
            if (random.Next(4) == 0)
                texts[random.Next(texts.Count)].Transform.SiblingIndex = 0;
            Step();

            // Hidden texts are left out, since their former range may be given to others. Sorting
            // by the first vertex makes it enough to compare neighbours.
            List<GraphicMesh> meshes =
                [.. texts.Where(t => t.SceneObject.ActiveSelf).Select(t => t.Mesh).OrderBy(mesh => mesh.FirstVertex)];
            // The reserved range counts, not just the part in use: a mesh at 100 with 40 reserved
            // vertices allows the next one from 140 on.
            for (int i = 1; i < meshes.Count; i++)
                Assert.True(meshes[i - 1].FirstVertex + meshes[i - 1].ReservedVertices <= meshes[i].FirstVertex);
        }
    }

    [Fact]
    public void Visible_text_stays_correct_when_the_font_texture_is_cleared_or_grows()
    {
        Text text = AddElement<Text>(0, 0, 200, 40);
        text.Value = "always here";
        Font font = Font.Default;
        // A font clears its texture at most once in 300 frames.
        Step(300);

        // Request glyphs in more and more sizes, so that the texture is full again and again.
        bool wasCleared = false, hasGrown = false;
        // The loop ends as soon as both events have happened. The limit of 500 keeps it finite,
        // and the assertions after it fail if one is missing.
        for (int size = text.FontSize; !(wasCleared && hasGrown) && size < 500; size++)
        {
            int previousVersion = font.Version, previousWidth = font.Texture.Width;
            font.DrawGlyphs("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ", size);
            // The width is checked first, so a new version counts as clearing only if the texture
            // has not grown.
            if (font.Texture.Width > previousWidth)
                hasGrown = true;
            else if (font.Version != previousVersion)
                wasCleared = true;
            // The text gets one frame to notice that its glyphs have moved.
            Step();

            font.GetGlyph('a', text.FontSize, FontStyle.Normal, out Glyph firstLetter);
            // The first vertex is the upper left corner of the 'a' in "always". Outdated
            // coordinates would show some other part of the texture.
            Assert.Equal(firstLetter.UpperLeft, text.Generator.Vertices[0].Coordinates);
        }
        Assert.True(wasCleared);
        Assert.True(hasGrown);
    }

    [Fact]
    public void Groups_and_masks_apply_to_an_inner_canvas_that_is_drawn_separately()
    {
        var windowArea = new Rect(100, 100, 300, 300);
        CanvasGroup window = AddElement<CanvasGroup>(windowArea.X, windowArea.Y, windowArea.Width, windowArea.Height);
        window.Alpha = 0.5f;
        window.SceneObject.AddComponent<Mask>();
        // Relative to the window this begins at (300, 300) and reaches beyond the window's edge at
        // 400, so only the window's mask can limit it.
        Canvas innerCanvas = AddElement<Canvas>(200, 200, 300, 300, window);
        innerCanvas.Order = 1;
        Image inner = AddElement<Image>(0, 0, 300, 300, innerCanvas, "inner");
        Image cover = AddElement<Image>(0, 0, 1000, 500, name: "cover");

        // Without an order of its own, the inner canvas is behind the later element that covers the window.
        AssertElements(overrideOrder: false, "cover", "inner");
        AssertElements(overrideOrder: true, "inner", "cover");
        // Switching back must restore the first order, so nothing of the override may remain.
        AssertElements(overrideOrder: false, "cover", "inner");
        Assert.True(cover.Mesh.IsShown);

        innerCanvas.Enabled = false;
        Step();
        Assert.Equal(["cover"], FindElements());

        void AssertElements(bool overrideOrder, params string[] topmostFirst)
        {
            innerCanvas.OverrideOrder = overrideOrder;
            Step();
            // The inner canvas has no group or mask itself, so both values must come from the
            // window around it.
            Assert.Equal(window.Alpha, inner.Mesh.Tint.A);
            Assert.Equal(windowArea, inner.Mesh.Clip);
            Assert.Equal(topmostFirst, FindElements());
        }

        List<string> FindElements()
        {
            var hits = new List<SceneObject>();
            // The point (350, 350) is inside the window, the inner image and the cover, so the
            // order of the hits shows which is on top.
            Events.RaycastAll(new Vector2(350, 350), hits);
            return [.. hits.Select(hit => hit.Name)];
        }
    }

    [Fact]
    public void A_failing_graphic_is_logged_and_the_others_are_drawn()
    {
        AddElement<FailingGraphic>(0, 0, 10, 10);
        Image image = AddElement<Image>(0, 0, 10, 10);

        Step();

        Assert.True(image.Mesh.IsShown);
        // The exception must not leave Step, but its message has to reach the log.
        Assert.Contains(Errors, error => error.Contains("broken mesh"));
    }

    private sealed class FailingGraphic : Graphic
    {
        /// <summary>
        /// Throws whenever its mesh is requested, which puts the failure in the middle of the
        /// canvas's own work.
        /// </summary>
        protected override void OnFillMesh(VertexBuilder builder) => throw new InvalidOperationException("broken mesh");
    }
}
