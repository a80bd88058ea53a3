using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests.Presentation;

/// <summary>Texts and pictures above entities, and who keeps them.</summary>
public sealed class HudTests : SceneTest
{
    private const long RAM = 7;

    private readonly SceneManager mScene;
    private readonly HudMgr mHuds;
    private readonly Camera mEye;

    public HudTests()
    {
        GameLayers.Define();
        GlobalContext.tweenManager = TweenManager.Instance;
        GlobalContext.sceneManager = mScene = CreateScene();
        // Nothing is drawn here.
        ExpectErrors("load shader failed");
        mEye = new SceneObject("eye") { Tag = "MainCamera" }.AddComponent<Camera>();
        mScene.DoChangeAfter();
        mHuds = (HudMgr)mScene.hudMgr!;
    }

    [Theory]
    [InlineData(TextAlign.UpperLeft, 0, -1)]
    [InlineData(TextAlign.MiddleCenter, -0.5f, -0.5f)]
    [InlineData(TextAlign.LowerCenter, -0.5f, 0)]
    [InlineData(TextAlign.LowerRight, -1, 0)]
    [InlineData((TextAlign)9, 0, 0)]
    public void It_hangs_by_one_of_its_points_at_a_place_that_is_seen_in_the_middle(TextAlign anchor, float left, float low)
    {
        mEye.Target = new RenderTexture(400, 100, 24);
        KxTextMesh text = Write("gap");
        text.SetAnchorType(anchor);
        text.SetAnchorPos(new(0, -1, 20));
        text.SetAnchorOffset(new(0, 1, 0));
        Step();
        Vector2 size = text.hudSize, corner = size * new Vector2(left, low);
        Assert.InRange(size.X, 25, 40);
        AssertNear(corner, CornerOf("text"));
        text.SetPixelOffset(new(30, 40));
        AssertNear(corner + new Vector2(30, 40), CornerOf("text"));

        text.SetText("");
        Step();
        Assert.Equal(size, text.hudSize);
    }

    /// <summary>Either hides it, and none of them shows again what the other one hides.</summary>
    [Fact]
    public void It_is_seen_while_both_the_scripts_and_whoever_has_it_show_it()
    {
        KxTextMesh text = Write("gap");
        IHudMeshes meshes = mHuds;
        Action<bool> byTag = isWanted => mHuds.SetActiveHudMeshByTagId(text.tagId, isWanted);
        Action<bool> byNumber = isWanted => mHuds.SetHudMeshActive(text.instanceId, isWanted);
        foreach (Action<bool> want in (Action<bool>[])[byTag, byNumber])
        {
            foreach ((bool isWanted, bool isBodySeen) in ((bool, bool)[])[(false, true), (true, false), (false, false), (true, true)])
            {
                want(isWanted);
                meshes.SetHudMeshActive(text.instanceId, isBodySeen);
                Step();
                Assert.Equal(isWanted && isBodySeen, Drawn("text").SceneObject.ActiveInHierarchy);
            }
        }
    }

    [Theory]
    [InlineData(2272, 1280, 2)]
    [InlineData(1136, 1280, 1)]
    public void Its_letters_are_drawn_for_the_window_as_it_is_now(int width, int height, float scale)
    {
        KxTextMesh text = Write("gap");
        text.SetPixelOffset(new(30, 40));
        Step();
        Vector2 size = text.hudSize, corner = CornerOf("text");
        float letter = LetterWidth();
        Engine.Screen.Resize(width, height);
        Step();
        Assert.Equal(size.X, text.hudSize.X, 2f);
        Assert.InRange(Vector2.Distance(corner, CornerOf("text")), 0, 2);
        Assert.Equal(letter * scale, LetterWidth(), 2f);

        static float LetterWidth()
        {
            List<UIVertex> corners = Drawn("text").Shape.Vertices;
            return (corners.Take(4).Max(corner => corner.Coordinates.X) - corners[0].Coordinates.X) * Font.Default.Texture.Width;
        }
    }

    [Fact]
    public void A_bar_keeps_its_ends_and_shows_a_part_of_its_width()
    {
        var texture = new Texture(64, 64);
        Sprite track = new(texture, new(0, 0, 32, 16), new(8, 0, 8, 0)), fill = new(texture, new(32, 0, 32, 16), new(8, 0, 8, 0));
        KxSpriteMesh bar = mHuds.CreateSpriteMesh("bar", RAM);
        bar.AddSprite(track, KxSpriteMesh.SliceType.Slice, new(100, 10), default, 1);
        bar.AddSprite(fill, KxSpriteMesh.SliceType.Slice, new(100, 10), default, 0.25f);
        bar.AddSprite(null, KxSpriteMesh.SliceType.Normal, default, default, 1);
        Step();
        Assert.Equal(new(100, 10), bar.hudSize);
        AssertNear(new(-50, 0), CornerOf("bar"));
        List<UIVertex> corners = Drawn("bar").Shape.Vertices;
        float[] columns = [.. corners.Select(corner => MathF.Round(corner.Position.X / mHuds.unitPerPixel)).Distinct()];
        Assert.Equal([-50, -42, 42, 50], columns);
        // The part ends at 17 of 84 units between the ends, so 17 / 84 of 16 pixels after the first 40.
        Assert.Equal((40 + 16 * 17 / 84f) / 64, corners[^1].Coordinates1.Y, 4);

        ExpectErrors("spriteIndex out of range");
        bar.SetSpriteFillAmount(-1, 0);
        bar.SetSpriteImage(3, track);
        bar.SetSprite(track);
        Step();
        Assert.Equal(new(32, 16), bar.hudSize);
    }

    [Fact]
    public void Meshes_are_used_again_under_new_numbers_and_end_in_their_time_only_once()
    {
        KxTextMesh first = Write("one", seconds: 0.5f), second = Write("two");
        Assert.Equal((0, 1), (first.instanceId, second.instanceId));
        first.Show(false);
        mHuds.DestroyHudMesh(0);
        Assert.Equal(-1, first.instanceId);
        Assert.Same(first, Write("three"));
        Step();
        Assert.Equal((2, true), (first.instanceId, Drawn("text").Enabled));
        Step(30);
        Assert.Same(first, mHuds.TryGetHudMesh(2));

        mHuds.DestroyHudMeshByTagId(RAM);
        Assert.Null(SceneObject.Find("HudCamera/7"));
        ExpectErrors("instaceId doesn't exist.(instanceId = 2)", "Hud is not SpriteMesh.(instanceId = 3)");
        Assert.Equal(default, mHuds.GetHudMeshSize(2));
        Write("four");
        Assert.Null(mHuds.GetSpriteMesh(3));
        mScene.DoChangeBefore();
        Assert.Null(SceneObject.Find("HudCamera"));
        mScene.DoChangeAfter();
        Assert.Equal(0, Write("five").instanceId);
    }

    [Fact]
    public void A_text_keeps_its_letters_when_they_move_in_their_texture()
    {
        KxTextMesh text = Write("Wren");
        Step();
        Vector2 before = Drawn("text").Shape.Vertices[0].Coordinates;
        for (int size = 30; size < 90; size++)
            Font.Default.Request("abcdefghijklmnopqrstuvwxyz", size);
        Font.Default.Glyph('W', 20, FontStyle.Normal, out Glyph glyph);
        Assert.NotEqual(before, glyph.LowerLeft);
        Assert.Equal(glyph.LowerLeft, Drawn("text").Shape.Vertices[0].Coordinates);
        Assert.Equal(4 * 4, Drawn("text").Shape.Vertices.Count);
        text.SetEffectType(KxHudMesh.HudEffectType.Outline);
        Step();
        Assert.Equal(8 * 4, Drawn("text").Shape.Vertices.Count);
    }

    [Fact]
    public void Names_make_room_for_nearer_ones_and_for_windows()
    {
        KxTextMesh near = Name(10, "name"), far = Name(20, "name"), number = Name(15, "blow");
        Step(10);
        Assert.Equal((1, 0, 1), (near.Opacity, far.Opacity, number.Opacity));
        far.SetAnchorPos(new(5, 0, 20));
        Step(10);
        Assert.Equal(1, far.Opacity);
        // Hardly anything is free between them.
        far.SetAnchorPos(new(0, 0, 20));
        far.SetPixelOffset(new(near.hudSize.X + 1, 0));
        Step(10);
        Assert.Equal(1, far.Opacity);
        // Nobody reads a few letters at the picture's edge.
        foreach ((float x, float opacity) in ((float, float)[])[(Screen.Width / 2, 0), ((Screen.Width - far.hudSize.X) / 2 - 1, 1)])
        {
            far.SetPixelOffset(new(x, 0));
            Step(10);
            Assert.Equal(opacity, far.Opacity);
        }
        far.SetPixelOffset(new(near.hudSize.X + 1, 0));

        var window = new SceneObject("window", typeof(Canvas));
        var panel = new SceneObject("panel", typeof(RectTransform), typeof(Image));
        panel.Transform.SetParent(window.Transform, keepWorld: false);
        ((RectTransform)panel.Transform).SizeDelta = new(100, 100);
        Step(10);
        Assert.Equal((0, 0, 1), (near.Opacity, far.Opacity, number.Opacity));
        panel.GetComponent<Image>()!.Color = new(1, 1, 1, 0.1f);
        Step(10);
        Assert.Equal((1, 1), (near.Opacity, far.Opacity));

        KxTextMesh Name(float distance, string name)
        {
            KxTextMesh text = mHuds.CreateTextMesh(name, RAM);
            text.SetFont(Font.Default, 20, FontStyle.Normal);
            text.SetText("Wren");
            text.SetAnchorPos(new(0, 0, distance));
            return text;
        }
    }

    /// <summary>Whom a beast hides, the player finds by his name.</summary>
    [Fact]
    public void A_players_name_stays_before_that_of_a_nearer_beast()
    {
        long wren = mScene.CreateEntity(new() { etype = EntityType.Player, configID = 1 });
        KxTextMesh[] names = [.. new[] { RAM, wren }.Select((owner, place) =>
        {
            KxTextMesh name = mHuds.CreateTextMesh("name", owner);
            name.SetFont(Font.Default, 20, FontStyle.Normal);
            name.SetText("Wren");
            name.SetAnchorPos(new(0, 0, 10 + place));
            return name;
        })];
        Step(10);
        Assert.Equal((0, 1), (names[0].Opacity, names[1].Opacity));
    }

    /// <summary>Wherever its owner stands, and whatever lies there.</summary>
    [Fact]
    public void What_the_player_looks_for_is_seen_whole_at_the_edge_and_beside_windows()
    {
        const int WIDE = 1136, HIGH = 640, PANEL = 100;
        KxTextMesh mark = mHuds.CreateTextMesh("mark", RAM);
        mark.SetFont(Font.Default, 20, FontStyle.Normal);
        mark.SetText("Wren");
        foreach ((float x, float y) in ((float, float)[])[(-40, 0), (40, 0), (0, 40), (0, -40), (40, 40)])
        {
            mark.SetAnchorPos(new(x, y, 10));
            Step();
            Vector2 low = CornerOf("mark"), high = low + mark.hudSize;
            Assert.True(low.X >= -WIDE / 2 && low.Y >= -HIGH / 2 && high.X <= WIDE / 2 && high.Y <= HIGH / 2, $"{low} for {(x, y)}");
        }
        // Nor does one cover another there.
        KxTextMesh other = mHuds.CreateTextMesh("mark", RAM + 1);
        other.SetFont(Font.Default, 20, FontStyle.Normal);
        other.SetText("Wren");
        mark.SetAnchorPos(new(-40, 0, 10));
        other.SetAnchorPos(new(-41, 0, 10));
        Step();
        int[] seen = [.. new[] { RAM, RAM + 1 }.Select(id => Enumerable.Range(0, WIDE * HIGH / 16)
            .Count(at => mHuds.FindEntityByLabel(new(at % (WIDE / 4) * 4, at / (WIDE / 4) * 4)) == id))];
        Assert.True(Math.Min(seen[0], seen[1]) * 2 > Math.Max(seen[0], seen[1]), $"{seen[0]} and {seen[1]}");
        mHuds.DestroyHudMesh(other);
        mark.SetAnchorPos(new(0, 0, 10));
        Step();
        Vector2 alone = CornerOf("mark");

        var window = new SceneObject("window", typeof(Canvas));
        foreach (int at in (int[])[0, 1])
        {
            var panel = new SceneObject("panel", typeof(RectTransform), typeof(Image));
            panel.Transform.SetParent(window.Transform, keepWorld: false);
            ((RectTransform)panel.Transform).SizeDelta = new(PANEL, PANEL);
            ((RectTransform)panel.Transform).AnchoredPosition = new(0, at * PANEL);
        }
        Step(3);
        Vector2 beside = CornerOf("mark");
        Vector2 end = beside + mark.hudSize;
        Assert.True(end.Y <= -PANEL / 2 || beside.X >= PANEL / 2 || end.X <= -PANEL / 2, $"{beside}");
        Assert.InRange(Vector2.Distance(alone, beside), 1, PANEL);
    }

    /// <summary>Neither a plate nor letters without a ground lie on one, nor does another one.</summary>
    [Fact]
    public void A_sign_of_a_window_lies_beside_its_other_parts_and_other_signs()
    {
        const int WIDE = 100, HIGH = 20;
        Rect wanted = new(0, 0, WIDE, HIGH);
        (SceneObject window, SceneObject signs) = (NewPage(typeof(Text)), NewPage(typeof(Image)));
        window.GetComponent<Text>()!.Value = "Kestrun Valley, and more";
        window.GetComponent<Text>()!.Align = TextAlign.LowerLeft;
        signs.GetComponent<Canvas>()!.GivesWay = true;
        Step(3);
        Vector2[] found = [.. Enumerable.Range(0, 4).Select(_ => mHuds.FindFreePosition(wanted))];
        Assert.True(found[0].Y > HIGH / 2, $"{found[0]}");
        Assert.All(found, place =>
            Assert.Single(found, other => Math.Abs(other.X - place.X) < WIDE && Math.Abs(other.Y - place.Y) < HIGH));
        window.SetActive(false);
        Step();
        Assert.InRange(mHuds.FindFreePosition(wanted).Length(), 0, HIGH / 2);

        static SceneObject NewPage(Type part)
        {
            var page = new SceneObject("page", typeof(Canvas), part);
            Canvas.UpdateAll();
            return page;
        }
    }

    /// <summary>A ram that stands right behind the hero would give him its red bar.</summary>
    [Fact]
    public void Who_has_lost_life_keeps_name_and_bar_together_above_nearer_names()
    {
        var texture = new Texture(64, 64);
        (KxTextMesh Name, KxSpriteMesh Life) near = Hang(1, 10), far = Hang(2, 20), crowd = Hang(3, 30);
        Step(30);
        Assert.Equal((1, 1, 1, 1), (near.Name.Opacity, near.Life.Opacity, far.Name.Opacity, far.Life.Opacity));
        Assert.Equal(1, crowd.Name.Opacity);
        Bounds[] upwards = [Box(1, "life"), Box(1, "name"), Box(2, "life"), Box(2, "name"), Box(3, "life"), Box(3, "name")];
        Assert.All(upwards.Zip(upwards.Skip(1)), pair => Assert.True(pair.Second.Min.Y >= pair.First.Max.Y - 0.01f));

        // Unhurt it makes room as others do, and where there is room it hangs at its place.
        far.Life.Show(false);
        Step(30);
        Assert.Equal(0, far.Name.Opacity);
        far.Life.Show(true);
        foreach (KxHudMesh mesh in (KxHudMesh[])[far.Name, far.Life])
            mesh.SetAnchorPos(new(8, 0, 20));
        Step(30);
        Assert.Equal(1, far.Name.Opacity);
        Assert.Equal(Box(1, "name").Min.Y, Box(2, "name").Min.Y, 0.01f);

        static Bounds Box(long owner, string name) =>
            SceneObject.Find($"HudCamera/{owner}/{name}")!.GetComponent<HudRenderer>()!.Bounds;

        (KxTextMesh, KxSpriteMesh) Hang(long owner, float distance)
        {
            KxTextMesh name = mHuds.CreateTextMesh("name", owner);
            name.SetFont(Font.Default, 12, FontStyle.Normal);
            name.SetText("Wren");
            name.SetPixelOffset(new(0, 9));
            KxSpriteMesh life = mHuds.CreateSpriteMesh("life", owner);
            life.AddSprite(new(texture, new(0, 0, 32, 16), new(8, 0, 8, 0)), KxSpriteMesh.SliceType.Slice, new(58, 7), default, 1);
            name.SetAnchorPos(new(0, 0, distance));
            life.SetAnchorPos(new(0, 0, distance));
            return (name, life);
        }
    }

    [Fact]
    public void Who_is_hidden_or_far_away_has_no_name()
    {
        KxTextMesh name = mHuds.CreateTextMesh("name", RAM), blow = mHuds.CreateTextMesh("blow", RAM);
        KxSpriteMesh life = mHuds.CreateSpriteMesh("life", RAM);
        var wall = new SceneObject("wall", typeof(BoxCollider));
        wall.Transform.Position = new(10, 0, 5);
        (float, float, float)[] cases = [(12, 10, 1), (12, 0, 0), (12, 10, 1), (60, 10, 0), (12, 10, 1)];
        foreach ((float distance, float wallX, float expected) in cases)
        {
            wall.Transform.Position = new(wallX, 0, 5);
            foreach (KxHudMesh mesh in (KxHudMesh[])[name, life, blow])
                mesh.SetAnchorPos(new(0, 0.5f, distance));
            Step(12);
            Assert.Equal((expected, expected, 1), (name.Opacity, life.Opacity, blow.Opacity));
        }

        // A tree's collider is wider than its trunk.
        wall.GetComponent<BoxCollider>()!.Size = new(4, 1, 1);
        wall.AddComponent<MeshRenderer>().Mesh = Mesh.Quad;
        foreach ((float wallX, float expected) in ((float, float)[])[(1, 1), (0, 0)])
        {
            wall.Transform.Position = new(wallX, 0, 5);
            Step(12);
            Assert.Equal(expected, name.Opacity);
        }
        Assert.Equal(0, mEye.CullingMask & Layers.Mask("Hud"));
    }

    [Fact]
    public void A_crowds_names_bars_and_numbers_change_in_every_frame_and_leave_nothing_for_the_collector()
    {
        var crowd = new HudCrowd(mHuds);
        Camera camera = SceneObject.Find("HudCamera")!.GetComponent<Camera>()!;
        Allocations.AssertNone(() =>
        {
            crowd.Change();
            camera.Render();
        });
    }

    private KxTextMesh Write(string value, float seconds = 0)
    {
        KxTextMesh text = mHuds.CreateTextMesh("text", RAM, seconds);
        text.SetFont(Font.Default, 20, FontStyle.Normal);
        text.SetText(value);
        return text;
    }

    private static HudRenderer Drawn(string name) =>
        SceneObject.Find($"HudCamera/{RAM}/{name}")!.GetComponent<HudRenderer>()!;

    /// <summary>The lower left one, in units of the design from the middle of the screen.</summary>
    private Vector2 CornerOf(string name) =>
        (Drawn(name).Bounds.Min - Drawn(name).Transform.Root.Position).AsVector2() / mHuds.unitPerPixel;

    /// <summary>The box of a letter is a little wider or narrower than its place in the line.</summary>
    private static void AssertNear(Vector2 expected, Vector2 found) =>
        Assert.True(Vector2.Distance(expected, found) < 2, $"{found} instead of {expected}");
}
