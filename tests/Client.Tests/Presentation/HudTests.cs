using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests.Presentation;

/// <summary>Texts and images above entities (HUD meshes), and how their manager places and reuses them.</summary>
public sealed class HudTests : SceneTest
{
    // The kinds of meshes. The scripts of the game use the same names.
    private const string NAME_PLATE = "name";
    private const string MARK = "mark";
    private const string HEALTH_BAR = "life";
    private const string DAMAGE_NUMBER = "blow";

    /// <summary>The ID of the entity to which most meshes belong.</summary>
    private const long MONSTER = 7;

    /// <summary>After this number of frames, names and marks have stopped fading and moving.</summary>
    private const int FRAMES_TO_SETTLE = 10;

    /// <summary>The number of vertices for each letter and for each part of an image.</summary>
    private const int CORNERS = 4;

    // The texture of the health bars contains two sprites. Each has a border on the left and on the right.
    private const int TEXTURE_SIZE = 64;
    private const int SPRITE_WIDTH = 32;
    private const int SPRITE_HEIGHT = 16;
    private const int BORDER = 8;

    private readonly SceneManager mScene;
    private readonly HudMgr mHuds;
    private readonly Camera mCamera;

    public HudTests()
    {
        GameLayers.Define();
        GlobalContext.tweenManager = TweenManager.Instance;
        mScene = CreateScene();
        GlobalContext.sceneManager = mScene;
        // There are no shaders, because these tests don't draw anything.
        ExpectErrors("load shader failed");
        mCamera = new SceneObject("camera") { Tag = "MainCamera" }.AddComponent<Camera>();
        mScene.DoChangeAfter();
        mHuds = (HudMgr)mScene.hudMgr!;
    }

    private KxTextMesh CreateText(string value, string name = "text", long owner = MONSTER, float seconds = 0)
    {
        KxTextMesh text = mHuds.CreateTextMesh(name, owner, seconds);
        text.SetFont(Font.Default, 20, FontStyle.Normal);
        text.SetText(value);
        return text;
    }

    /// <summary>Creates a text in front of the camera, in the middle of the screen.</summary>
    private KxTextMesh CreateTextAt(float distance, string name, long owner = MONSTER)
    {
        KxTextMesh text = CreateText("Wren", name, owner);
        text.SetAnchorPos(new(0, 0, distance));
        return text;
    }

    private static HudRenderer GetRenderer(string name, long owner = MONSTER) =>
        SceneObject.Find($"HudCamera/{owner}/{name}")!.GetComponent<HudRenderer>()!;

    /// <summary>
    /// Returns the lower left corner of a mesh, in units of the interface design from the middle of the screen.
    /// </summary>
    private Vector2 GetCorner(string name)
    {
        HudRenderer renderer = GetRenderer(name);
        return (renderer.Bounds.Min - renderer.Transform.Root.Position).AsVector2() / mHuds.unitPerPixel;
    }

    /// <summary>Compares two positions. They can differ a little, because letters have some space around them.</summary>
    private static void AssertNear(Vector2 expected, Vector2 actual) =>
        Assert.True(Vector2.Distance(expected, actual) < 2, $"{actual} instead of {expected}");

    private static Sprite CreateSprite(Texture texture, int x) =>
        new(texture, new(x, 0, SPRITE_WIDTH, SPRITE_HEIGHT), new(BORDER, 0, BORDER, 0));

    private static void AddPanel(SceneObject window, Vector2 position, float size)
    {
        var panel = new SceneObject("panel", typeof(RectTransform), typeof(Image));
        panel.Transform.SetParent(window.Transform, keepWorld: false);
        var rect = (RectTransform)panel.Transform;
        rect.SizeDelta = new(size, size);
        rect.AnchoredPosition = position;
    }

    /// <param name="x">The x of the text's left edge, relative to the text's width.</param>
    /// <param name="y">The y of the text's lower edge, relative to the text's height.</param>
    [Theory]
    [InlineData(TextAlign.UpperLeft, 0, -1)]
    [InlineData(TextAlign.MiddleCenter, -0.5f, -0.5f)]
    [InlineData(TextAlign.LowerCenter, -0.5f, 0)]
    [InlineData(TextAlign.LowerRight, -1, 0)]
    // An unknown value.
    [InlineData((TextAlign)9, 0, 0)]
    public void The_anchor_of_a_text_lies_at_its_position(TextAlign anchor, float x, float y)
    {
        mCamera.Target = new RenderTexture(400, 100, 24);
        KxTextMesh text = CreateText("gap");
        text.SetAnchorType(anchor);
        // Together, the position and its offset are in the middle of the view.
        text.SetAnchorPos(new(0, -1, 20));
        text.SetAnchorOffset(new(0, 1, 0));
        Step();
        Vector2 size = text.hudSize;
        Vector2 expected = size * new Vector2(x, y);
        // The text has three letters with a height of 20 units.
        Assert.InRange(size.X, 25, 40);
        AssertNear(expected, GetCorner("text"));

        text.SetPixelOffset(new(30, 40));
        AssertNear(expected + new Vector2(30, 40), GetCorner("text"));
    }

    [Fact]
    public void An_empty_text_keeps_the_size_of_the_last_text()
    {
        KxTextMesh text = CreateText("gap");
        Step();
        Vector2 size = text.hudSize;
        Assert.True(size.X > 0);

        text.SetText("");
        Step();

        Assert.Equal(size, text.hudSize);
    }

    /// <summary>Scripts can activate a mesh by its ID, or all meshes of an entity by the entity's ID.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_mesh_is_active_only_while_its_owner_is_visible_and_scripts_have_activated_it(bool byOwner)
    {
        KxTextMesh text = CreateText("gap");
        // The owner uses this interface. Its SetHudMeshActive is another method than that for scripts.
        IHudMeshes ownersMeshes = mHuds;

        SetAndCheck(isActivatedByScript: false, isOwnerVisible: true);
        SetAndCheck(isActivatedByScript: true, isOwnerVisible: false);
        SetAndCheck(isActivatedByScript: false, isOwnerVisible: false);
        SetAndCheck(isActivatedByScript: true, isOwnerVisible: true);

        void SetAndCheck(bool isActivatedByScript, bool isOwnerVisible)
        {
            if (byOwner)
                mHuds.SetActiveHudMeshByTagId(text.tagId, isActivatedByScript);
            else
                mHuds.SetHudMeshActive(text.instanceId, isActivatedByScript);
            ownersMeshes.SetHudMeshActive(text.instanceId, isOwnerVisible);
            Step();

            Assert.Equal(isActivatedByScript && isOwnerVisible, GetRenderer("text").SceneObject.ActiveInHierarchy);
        }
    }

    /// <summary>The design area of the interface has 1136 × 640 units. It is enlarged until it fills the window.</summary>
    [Theory]
    [InlineData(2272, 1280, 2)]
    // The window is only higher than the design area, so letters have the same size.
    [InlineData(1136, 1280, 1)]
    public void A_text_in_a_larger_window_uses_larger_letters(int width, int height, float scale)
    {
        KxTextMesh text = CreateText("gap");
        text.SetPixelOffset(new(30, 40));
        Step();
        Vector2 size = text.hudSize;
        Vector2 corner = GetCorner("text");
        float letterWidth = GetFirstLetterWidth();

        Engine.Screen.Resize(width, height);
        Step();

        // In units of the interface design, nothing has changed.
        Assert.Equal(size.X, text.hudSize.X, 2f);
        Assert.InRange(Vector2.Distance(corner, GetCorner("text")), 0, 2);
        Assert.Equal(letterWidth * scale, GetFirstLetterWidth(), 2f);

        // In pixels of the font's texture.
        static float GetFirstLetterWidth()
        {
            List<UIVertex> vertices = GetRenderer("text").Shape.Vertices;
            float left = vertices[0].Coordinates.X;
            float right = vertices.Take(CORNERS).Max(vertex => vertex.Coordinates.X);
            return (right - left) * Font.Default.Texture.Width;
        }
    }

    [Fact]
    public void A_health_bar_is_stretched_only_between_its_borders()
    {
        const float WIDTH = 100;
        const float HEIGHT = 10;
        KxSpriteMesh bar = CreateHealthBar(WIDTH, HEIGHT, fillAmount: 1);
        // An image that doesn't exist changes nothing.
        bar.AddSprite(null, KxSpriteMesh.SliceType.Normal, default, default, fillAmount: 1);

        Step();

        Assert.Equal(new(WIDTH, HEIGHT), bar.hudSize);
        // The anchor in the middle of the lower edge is in the middle of the screen.
        AssertNear(new(-WIDTH / 2, 0), GetCorner("bar"));
        // The borders keep their width.
        List<UIVertex> vertices = GetRenderer("bar").Shape.Vertices;
        float[] columns = [.. vertices.Select(vertex => MathF.Round(vertex.Position.X / mHuds.unitPerPixel)).Distinct()];
        Assert.Equal([-WIDTH / 2, -WIDTH / 2 + BORDER, WIDTH / 2 - BORDER, WIDTH / 2], columns);
    }

    /// <summary>
    /// The shader draws a sprite only up to a certain point of its texture. Each vertex contains this point as a texture
    /// coordinate, in Coordinates1.Y.
    /// </summary>
    [Fact]
    public void The_filling_of_a_health_bar_ends_at_a_part_of_the_bars_width()
    {
        const float WIDTH = 100;
        const float FILL_AMOUNT = 0.25f;
        CreateHealthBar(WIDTH, height: 10, FILL_AMOUNT);

        Step();

        // The filling ends in the stretched area between the borders. This is the part of that area that is filled.
        float filledPart = (WIDTH * FILL_AMOUNT - BORDER) / (WIDTH - 2 * BORDER);
        // Find the same point in the texture, in which the sprite of the filling begins at SPRITE_WIDTH.
        float endPixel = SPRITE_WIDTH + BORDER + (SPRITE_WIDTH - 2 * BORDER) * filledPart;
        UIVertex vertexOfFilling = GetRenderer("bar").Shape.Vertices[^1];
        Assert.Equal(endPixel / TEXTURE_SIZE, vertexOfFilling.Coordinates1.Y, 4);
    }

    /// <summary>Creates a mesh named "bar" with a background and a filling.</summary>
    private KxSpriteMesh CreateHealthBar(float width, float height, float fillAmount)
    {
        var texture = new Texture(TEXTURE_SIZE, TEXTURE_SIZE);
        Sprite background = CreateSprite(texture, x: 0);
        Sprite filling = CreateSprite(texture, x: SPRITE_WIDTH);
        KxSpriteMesh bar = mHuds.CreateSpriteMesh("bar", MONSTER);
        bar.AddSprite(background, KxSpriteMesh.SliceType.Slice, new(width, height), default, fillAmount: 1);
        bar.AddSprite(filling, KxSpriteMesh.SliceType.Slice, new(width, height), default, fillAmount);
        return bar;
    }

    [Fact]
    public void SetSprite_replaces_all_images_of_a_mesh()
    {
        var texture = new Texture(TEXTURE_SIZE, TEXTURE_SIZE);
        Sprite sprite = CreateSprite(texture, x: 0);
        KxSpriteMesh bar = mHuds.CreateSpriteMesh("bar", MONSTER);
        bar.AddSprite(sprite, KxSpriteMesh.SliceType.Slice, new(100, 10), default, fillAmount: 1);
        bar.AddSprite(CreateSprite(texture, x: SPRITE_WIDTH), KxSpriteMesh.SliceType.Slice, new(100, 10), default, fillAmount: 1);

        bar.SetSprite(sprite);
        Step();

        // Both images were 100 units wide. The new one has the size of its sprite, and so has the mesh.
        Assert.Equal(new(SPRITE_WIDTH, SPRITE_HEIGHT), bar.hudSize);
    }

    [Fact]
    public void Changing_an_image_that_a_mesh_does_not_have_is_an_error()
    {
        Sprite sprite = CreateSprite(new Texture(TEXTURE_SIZE, TEXTURE_SIZE), x: 0);
        KxSpriteMesh bar = mHuds.CreateSpriteMesh("bar", MONSTER);
        bar.AddSprite(sprite, KxSpriteMesh.SliceType.Slice, new(100, 10), default, fillAmount: 1);

        // The mesh has only the image 0.
        bar.SetSpriteFillAmount(-1, 0);
        bar.SetSpriteImage(1, sprite);

        Assert.Equal(2, Errors.Count(error => error.Contains("spriteIndex out of range")));
    }

    [Fact]
    public void A_destroyed_mesh_is_reused_with_a_new_ID()
    {
        KxTextMesh first = CreateText("one", seconds: 0.5f);
        KxTextMesh second = CreateText("two", "other");
        Assert.Equal(0, first.instanceId);
        Assert.Equal(1, second.instanceId);

        first.Show(false);
        mHuds.DestroyHudMesh(0);
        Assert.Equal(-1, first.instanceId);

        Assert.Same(first, CreateText("three"));
        Step();
        Assert.Equal(2, first.instanceId);
        Assert.True(GetRenderer("text").Enabled);

        // The duration of its first use has no effect on the second one.
        Step(30);
        Assert.Same(first, mHuds.TryGetHudMesh(2));
    }

    /// <summary>For example, the icon of a stolen item is on a tile.</summary>
    [Fact]
    public void A_newer_image_of_an_entity_is_drawn_over_an_older_one_even_if_they_reuse_other_meshes()
    {
        KxSpriteMesh first = mHuds.CreateSpriteMesh("first", MONSTER);
        KxSpriteMesh second = mHuds.CreateSpriteMesh("second", MONSTER);
        mHuds.DestroyHudMesh(second);
        mHuds.DestroyHudMesh(first);

        Assert.Same(second, mHuds.CreateSpriteMesh("tile", MONSTER));
        Assert.Same(first, mHuds.CreateSpriteMesh("icon", MONSTER));

        Assert.True(GetRenderer("icon").Order > GetRenderer("tile").Order);
    }

    [Fact]
    public void All_meshes_of_an_entity_can_be_destroyed_together()
    {
        CreateText("one");
        int idOfSecond = CreateText("two").instanceId;

        mHuds.DestroyHudMeshByTagId(MONSTER);

        Assert.Null(SceneObject.Find($"HudCamera/{MONSTER}"));
        ExpectErrors($"instaceId doesn't exist.(instanceId = {idOfSecond})");
        Assert.Equal(default, mHuds.GetHudMeshSize(idOfSecond));
    }

    [Fact]
    public void A_text_isnt_returned_as_an_image()
    {
        KxTextMesh text = CreateText("one");

        ExpectErrors($"Hud is not SpriteMesh.(instanceId = {text.instanceId})");
        Assert.Null(mHuds.GetSpriteMesh(text.instanceId));
    }

    [Fact]
    public void A_change_of_scene_destroys_all_meshes_and_restarts_their_IDs()
    {
        CreateText("one");
        CreateText("two");

        mScene.DoChangeBefore();
        Assert.Null(SceneObject.Find("HudCamera"));

        mScene.DoChangeAfter();
        Assert.Equal(0, CreateText("three").instanceId);
    }

    [Fact]
    public void A_text_is_updated_when_its_font_moves_the_glyphs_in_the_texture()
    {
        CreateText("Wren");
        Step();
        Vector2 before = GetFirstVertex().Coordinates;

        // Request so many glyphs that the font needs a larger texture.
        for (int size = 30; size < 90; size++)
            Font.Default.DrawGlyphs("abcdefghijklmnopqrstuvwxyz", size);

        Font.Default.GetGlyph('W', 20, FontStyle.Normal, out Glyph glyph);
        Assert.NotEqual(before, glyph.LowerLeft);
        Assert.Equal(glyph.LowerLeft, GetFirstVertex().Coordinates);

        static UIVertex GetFirstVertex() => GetRenderer("text").Shape.Vertices[0];
    }

    [Fact]
    public void An_outline_adds_a_second_quad_for_each_letter()
    {
        KxTextMesh text = CreateText("Wren");
        Step();
        Assert.Equal("Wren".Length * CORNERS, GetRenderer("text").Shape.Vertices.Count);

        text.SetEffectType(KxHudMesh.HudEffectType.Outline);
        Step();
        Assert.Equal(2 * "Wren".Length * CORNERS, GetRenderer("text").Shape.Vertices.Count);
    }

    [Fact]
    public void A_name_is_hidden_while_it_overlaps_a_nearer_name()
    {
        KxTextMesh near = CreateTextAt(10, NAME_PLATE);
        KxTextMesh far = CreateTextAt(20, NAME_PLATE);
        KxTextMesh damageNumber = CreateTextAt(15, DAMAGE_NUMBER);
        Step();
        Assert.Equal(0, far.Opacity);

        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, near.Opacity);
        Assert.Equal(0, far.Opacity);
        Assert.Equal(1, damageNumber.Opacity);

        far.SetAnchorPos(new(5, 0, 20));
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, far.Opacity);

        // It doesn't fade out in front of the other name, but disappears at once.
        far.SetAnchorPos(new(0, 0, 20));
        Step();
        Assert.Equal(0, far.Opacity);

        // A visible name stays visible directly beside the other one.
        far.SetAnchorPos(new(5, 0, 20));
        Step(FRAMES_TO_SETTLE);
        far.SetAnchorPos(new(0, 0, 20));
        far.SetPixelOffset(new(near.hudSize.X + 1, 0));
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, far.Opacity);
    }

    [Fact]
    public void A_name_is_hidden_if_a_part_of_it_is_outside_the_screen()
    {
        KxTextMesh name = CreateTextAt(distance: 20, NAME_PLATE);
        Step();

        name.SetPixelOffset(new(Screen.Width / 2, 0));
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(0, name.Opacity);

        name.SetPixelOffset(new((Screen.Width - name.hudSize.X) / 2 - 1, 0));
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, name.Opacity);
    }

    [Fact]
    public void Names_are_hidden_while_a_window_covers_them()
    {
        KxTextMesh near = CreateTextAt(10, NAME_PLATE);
        KxTextMesh far = CreateTextAt(20, NAME_PLATE);
        KxTextMesh damageNumber = CreateTextAt(15, DAMAGE_NUMBER);
        Step();
        // Move one name beside the other, so that both are visible.
        far.SetPixelOffset(new(near.hudSize.X + 10, 0));
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, near.Opacity);
        Assert.Equal(1, far.Opacity);

        var window = new SceneObject("window", typeof(Canvas));
        AddPanel(window, position: default, size: 300);
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(0, near.Opacity);
        Assert.Equal(0, far.Opacity);
        Assert.Equal(1, damageNumber.Opacity);

        // An almost transparent panel doesn't count.
        window.Transform.GetChild(0).SceneObject.GetComponent<Image>()!.Color = new(1, 1, 1, 0.2f);
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, near.Opacity);
        Assert.Equal(1, far.Opacity);

        // But a text that is still fading in does, because two texts over each other can't be read.
        var text = new SceneObject("text", typeof(RectTransform), typeof(Text));
        text.Transform.SetParent(window.Transform, keepWorld: false);
        text.GetComponent<Text>()!.Value = "Kestrun Valley";
        text.GetComponent<Text>()!.Align = TextAlign.MiddleCenter;
        text.GetComponent<Text>()!.Color = new(1, 1, 1, 0.2f);
        Step(3);
        Assert.Equal(0, near.Opacity);
    }

    /// <summary>Otherwise the player couldn't find a friend who stands behind a monster.</summary>
    [Fact]
    public void The_name_of_a_player_has_priority_over_the_nearer_name_of_a_monster()
    {
        long player = mScene.CreateEntity(new() { etype = EntityType.Player, configID = 1 });
        KxTextMesh monsterName = CreateTextAt(10, NAME_PLATE);
        KxTextMesh playerName = CreateTextAt(11, NAME_PLATE, player);

        Step(FRAMES_TO_SETTLE);

        Assert.Equal(0, monsterName.Opacity);
        Assert.Equal(1, playerName.Opacity);
    }

    /// <summary>A sign is an element of a canvas that gives way to others. The game's scripts move it.</summary>
    [Fact]
    public void The_name_of_a_player_behind_a_sign_is_hidden_until_the_sign_has_moved_away()
    {
        const float SIGN_SIZE = 40;
        long player = mScene.CreateEntity(new() { etype = EntityType.Player, configID = 1 });
        KxTextMesh name = CreateTextAt(10, NAME_PLATE, player);
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, name.Opacity);

        var signs = new SceneObject("signs", typeof(Canvas));
        signs.GetComponent<Canvas>()!.GivesWay = true;
        AddPanel(signs, position: default, SIGN_SIZE);
        Step(3);
        Assert.Equal(0, name.Opacity);
        // Otherwise the scripts would create a sign that shows where this player is.
        Assert.True(mHuds.IsNameReadable(player));

        // The name needs the place, so the sign gets another one.
        Rect signArea = new((Screen.Width - SIGN_SIZE) / 2, (Screen.Height - SIGN_SIZE) / 2, SIGN_SIZE, SIGN_SIZE);
        Vector2 corner = mHuds.FindFreePosition(signArea);
        ((RectTransform)signs.Transform.GetChild(0)).AnchoredPosition = corner - new Vector2(signArea.X, signArea.Y);
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, name.Opacity);
    }

    [Theory]
    [InlineData(-40, 0)]
    [InlineData(40, 0)]
    [InlineData(0, 40)]
    [InlineData(0, -40)]
    [InlineData(40, 40)]
    public void A_mark_stays_on_the_screen_when_its_entity_is_outside(float x, float y)
    {
        KxTextMesh mark = CreateText("Wren", MARK);
        // The entity is 10 metres in front of the camera, where 40 metres to a side are far outside the view.
        mark.SetAnchorPos(new(x, y, 10));

        Step();

        const float HALF_WIDTH = WindowHelper.DesignWidth / 2;
        const float HALF_HEIGHT = WindowHelper.DesignHeight / 2;
        Vector2 lowerLeft = GetCorner(MARK);
        Assert.InRange(lowerLeft.X, -HALF_WIDTH, HALF_WIDTH - mark.hudSize.X);
        Assert.InRange(lowerLeft.Y, -HALF_HEIGHT, HALF_HEIGHT - mark.hudSize.Y);
    }

    [Fact]
    public void Marks_dont_cover_each_other_at_the_edge_of_the_screen()
    {
        const long OTHER_MONSTER = MONSTER + 1;
        CreateText("Wren", MARK).SetAnchorPos(new(-40, 0, 10));
        CreateText("Wren", MARK, OTHER_MONSTER).SetAnchorPos(new(-41, 0, 10));

        Step(FRAMES_TO_SETTLE);

        // Both marks have the same size. If neither covers the other, a click hits each at about the same number of points.
        int points = CountPointsOf(MONSTER);
        int otherPoints = CountPointsOf(OTHER_MONSTER);
        Assert.True(Math.Min(points, otherPoints) * 2 > Math.Max(points, otherPoints), $"{points} and {otherPoints}");
    }

    [Fact]
    public void A_new_mark_appears_when_no_damage_number_covers_it_any_more()
    {
        KxTextMesh damageNumber = CreateTextAt(10, DAMAGE_NUMBER);
        KxTextMesh mark = CreateTextAt(10, MARK);
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(0, mark.Opacity);

        mHuds.DestroyHudMesh(damageNumber);
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, mark.Opacity);

        // Later numbers don't hide it again.
        CreateTextAt(10, DAMAGE_NUMBER);
        Step(FRAMES_TO_SETTLE);
        Assert.Equal(1, mark.Opacity);
    }

    /// <summary>Searches the screen, and returns at how many points a click would hit the name or mark of an entity.</summary>
    private int CountPointsOf(long entity)
    {
        const int STEP = 4;
        int count = 0;
        for (int y = 0; y < Screen.Height; y += STEP)
        {
            for (int x = 0; x < Screen.Width; x += STEP)
            {
                if (mHuds.FindEntityByLabel(new(x, y)) == entity)
                    count++;
            }
        }
        return count;
    }

    [Fact]
    public void A_mark_moves_beside_the_windows_that_cover_it()
    {
        const float PANEL_SIZE = 100;
        KxTextMesh mark = CreateTextAt(distance: 10, MARK);
        Step();
        Vector2 before = GetCorner(MARK);

        // Two panels, one above the other. The lower one is in the middle of the screen, where the mark is.
        var window = new SceneObject("window", typeof(Canvas));
        AddPanel(window, new(0, 0), PANEL_SIZE);
        AddPanel(window, new(0, PANEL_SIZE), PANEL_SIZE);
        Step(3);

        Vector2 lowerLeft = GetCorner(MARK);
        Vector2 upperRight = lowerLeft + mark.hudSize;
        bool isBelow = upperRight.Y <= -PANEL_SIZE / 2;
        bool isBeside = lowerLeft.X >= PANEL_SIZE / 2 || upperRight.X <= -PANEL_SIZE / 2;
        Assert.True(isBelow || isBeside, $"{lowerLeft}");
        // The mark doesn't move further than necessary.
        Assert.InRange(Vector2.Distance(before, lowerLeft), 1, PANEL_SIZE);
    }

    /// <summary>Otherwise the icon above a thief looks like a button of the window.</summary>
    [Fact]
    public void The_mark_of_an_entity_outside_the_screen_is_not_directly_beside_a_window()
    {
        const float PANEL_SIZE = 100;
        const float PANEL_RIGHT = PANEL_SIZE - WindowHelper.DesignWidth / 2;
        const float PANEL_BOTTOM = 25;
        const float MIN_DISTANCE = 20;
        // The entity is far to the left, so its mark is at the left edge of the screen, just below the panel.
        KxTextMesh mark = CreateText("Wren", MARK);
        mark.SetAnchorPos(new(-40, 0, 10));
        var window = new SceneObject("window", typeof(Canvas));
        AddPanel(window, new(PANEL_RIGHT - PANEL_SIZE / 2, PANEL_BOTTOM + PANEL_SIZE / 2), PANEL_SIZE);

        Step(3);

        Vector2 lowerLeft = GetCorner(MARK);
        float distanceBelow = PANEL_BOTTOM - (lowerLeft.Y + mark.hudSize.Y);
        float distanceBeside = lowerLeft.X - PANEL_RIGHT;
        Assert.True(Math.Max(distanceBelow, distanceBeside) >= MIN_DISTANCE, $"{lowerLeft}");
    }

    /// <summary>A sign is an element of a canvas that gives way to others.</summary>
    [Fact]
    public void Signs_are_placed_beside_the_texts_of_windows_and_beside_each_other()
    {
        const int WIDTH = 100;
        const int HEIGHT = 20;
        Rect requestedArea = new(0, 0, WIDTH, HEIGHT);
        SceneObject window = CreateCanvas(typeof(Text));
        Text text = window.GetComponent<Text>()!;
        text.Value = "Kestrun Valley, and more";
        text.Align = TextAlign.LowerLeft;
        // The image of this canvas covers the whole screen, but doesn't count.
        SceneObject signs = CreateCanvas(typeof(Image));
        signs.GetComponent<Canvas>()!.GivesWay = true;
        Step(3);

        Vector2[] positions = [.. Enumerable.Range(0, 4).Select(_ => mHuds.FindFreePosition(requestedArea))];
        // The text is in the lower left corner of the screen, which is the requested area. So the first sign is above it.
        Assert.True(positions[0].Y > HEIGHT / 2, $"{positions[0]}");
        for (int i = 0; i < positions.Length; i++)
        {
            for (int j = 0; j < i; j++)
            {
                Vector2 distance = Vector2.Abs(positions[i] - positions[j]);
                Assert.True(distance.X >= WIDTH || distance.Y >= HEIGHT, $"{positions[i]} and {positions[j]}");
            }
        }

        window.SetActive(false);
        Step();
        Assert.InRange(mHuds.FindFreePosition(requestedArea).Length(), 0, HEIGHT / 2);

        static SceneObject CreateCanvas(Type element)
        {
            var canvas = new SceneObject("canvas", typeof(Canvas), element);
            Canvas.UpdateAll();
            return canvas;
        }
    }

    /// <summary>Otherwise the health bar of a monster behind the hero could seem to be the hero's.</summary>
    [Fact]
    public void A_name_with_a_health_bar_moves_up_together_with_it_if_a_nearer_name_is_in_the_way()
    {
        const long NEAR = 1;
        const long MIDDLE = 2;
        const long FAR = 3;
        var texture = new Texture(TEXTURE_SIZE, TEXTURE_SIZE);
        (KxTextMesh nearName, KxSpriteMesh nearBar) = CreateNameAndBar(NEAR, distance: 10);
        (KxTextMesh middleName, KxSpriteMesh middleBar) = CreateNameAndBar(MIDDLE, distance: 20);
        (KxTextMesh farName, _) = CreateNameAndBar(FAR, distance: 30);
        Step(30);

        Assert.All([nearName, nearBar, middleName, middleBar, farName], (KxHudMesh mesh) => Assert.Equal(1, mesh.Opacity));
        Bounds[] fromBottomToTop =
        [
            GetBounds(NEAR, HEALTH_BAR), GetBounds(NEAR, NAME_PLATE),
            GetBounds(MIDDLE, HEALTH_BAR), GetBounds(MIDDLE, NAME_PLATE),
            GetBounds(FAR, HEALTH_BAR), GetBounds(FAR, NAME_PLATE),
        ];
        for (int i = 1; i < fromBottomToTop.Length; i++)
            Assert.True(fromBottomToTop[i].Min.Y >= fromBottomToTop[i - 1].Max.Y - 0.01f, $"{i}");

        // Without a health bar, the name is hidden like all others.
        middleBar.Show(false);
        Step(30);
        Assert.Equal(0, middleName.Opacity);

        // If nothing is in the way, the name isn't moved up.
        middleBar.Show(true);
        middleName.SetAnchorPos(new(8, 0, 20));
        middleBar.SetAnchorPos(new(8, 0, 20));
        Step(30);
        Assert.Equal(1, middleName.Opacity);
        Assert.Equal(GetBounds(NEAR, NAME_PLATE).Min.Y, GetBounds(MIDDLE, NAME_PLATE).Min.Y, 0.01f);

        static Bounds GetBounds(long owner, string name) => GetRenderer(name, owner).Bounds;

        (KxTextMesh, KxSpriteMesh) CreateNameAndBar(long owner, float distance)
        {
            KxTextMesh name = CreateTextAt(distance, NAME_PLATE, owner);
            name.SetFont(Font.Default, 12, FontStyle.Normal);
            name.SetPixelOffset(new(0, 9));
            KxSpriteMesh bar = mHuds.CreateSpriteMesh(HEALTH_BAR, owner);
            bar.AddSprite(CreateSprite(texture, x: 0), KxSpriteMesh.SliceType.Slice, new(58, 7), default, 1);
            bar.SetAnchorPos(new(0, 0, distance));
            return (name, bar);
        }
    }

    [Fact]
    public void The_name_and_health_bar_of_an_entity_are_hidden_behind_a_wall_and_at_a_large_distance()
    {
        const float BESIDE = 10;
        const float IN_FRONT = 0;
        KxTextMesh name = mHuds.CreateTextMesh(NAME_PLATE, MONSTER);
        KxTextMesh damageNumber = mHuds.CreateTextMesh(DAMAGE_NUMBER, MONSTER);
        KxSpriteMesh healthBar = mHuds.CreateSpriteMesh(HEALTH_BAR, MONSTER);
        var wall = new SceneObject("wall", typeof(BoxCollider));

        MoveAndCheck(distance: 12, wallX: BESIDE, isVisible: true);
        MoveAndCheck(distance: 12, wallX: IN_FRONT, isVisible: false);
        MoveAndCheck(distance: 12, wallX: BESIDE, isVisible: true);
        // Names and health bars are visible up to a distance of 40 metres.
        MoveAndCheck(distance: 60, wallX: BESIDE, isVisible: false);
        MoveAndCheck(distance: 12, wallX: BESIDE, isVisible: true);

        void MoveAndCheck(float distance, float wallX, bool isVisible)
        {
            wall.Transform.Position = new(wallX, 0, 5);
            foreach (KxHudMesh mesh in (KxHudMesh[])[name, healthBar, damageNumber])
                mesh.SetAnchorPos(new(0, 0.5f, distance));
            Step(12);

            float expected = isVisible ? 1 : 0;
            Assert.Equal(expected, name.Opacity);
            Assert.Equal(expected, healthBar.Opacity);
            Assert.Equal(1, damageNumber.Opacity);
        }
    }

    /// <summary>The collider of a tree is wider than its trunk.</summary>
    [Fact]
    public void A_name_is_hidden_only_behind_the_mesh_of_an_obstacle_not_behind_its_wider_collider()
    {
        KxTextMesh name = mHuds.CreateTextMesh(NAME_PLATE, MONSTER);
        name.SetAnchorPos(new(0, 0.5f, 12));
        var tree = new SceneObject("tree", typeof(BoxCollider));
        tree.GetComponent<BoxCollider>()!.Size = new(4, 1, 1);
        tree.AddComponent<MeshRenderer>().Mesh = Mesh.Quad;

        // The collider is 4 metres wide and covers the name. The mesh is 1 metre wide and is beside the name.
        tree.Transform.Position = new(1, 0, 5);
        Step(12);
        Assert.Equal(1, name.Opacity);

        tree.Transform.Position = new(0, 0, 5);
        Step(12);
        Assert.Equal(0, name.Opacity);
    }

    [Fact]
    public void The_main_camera_doesnt_draw_HUD_meshes() => Assert.Equal(0, mCamera.CullingMask & Layers.Mask("Hud"));

    [Fact]
    public void Changing_many_names_bars_and_numbers_in_each_frame_allocates_nothing()
    {
        var crowd = new HudCrowd(mHuds);
        Camera camera = SceneObject.Find("HudCamera")!.GetComponent<Camera>()!;

        Allocations.AssertNone(() =>
        {
            crowd.Change();
            camera.Render();
        });
    }
}
