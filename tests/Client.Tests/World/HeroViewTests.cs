using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>
/// The player's view of the hero. The hero stands at the origin, and the camera 10 metres in front of it, at (0, 0, -10).
/// The tests are about obstacles between the two, the light for entities, and touches on the screen.
/// </summary>
public sealed class HeroViewTests : FighterTest
{
    private const long HERO = 7;

    private const string TRANSPARENCY_KEYWORD = "DITHER";
    private const string OPACITY_PROPERTY = "_Dither";
    private const float OPAQUE = 1;
    /// <summary>The opacity of an obstacle that has completely faded out.</summary>
    private const float FADED = 0.35f;
    /// <summary>A number of frames in which any obstacle fades in or out completely.</summary>
    private const int FADE_FRAMES = 30;

    /// <summary>A position between the camera and the hero.</summary>
    private static readonly Vector3 mInFrontOfHero = new(0, 0, -5);
    private static readonly Vector3 mFarAway = new(30, 0, -5);

    private readonly FakeEntities mEntities;
    private readonly Camera mCamera;
    /// <summary>The events that touches have caused, for example "touch 8" or "zoom 30".</summary>
    private readonly List<string> mEvents = [];

    public HeroViewTests()
    {
        mEntities = new FakeEntities(Scene);
        mCamera = new SceneObject("camera") { Tag = "MainCamera" }.AddComponent<Camera>();
        mCamera.Transform.Position = new Vector3(0, 0, -10);
        GlobalContext.loginManager.playerInfo.entityId = HERO;
        GlobalContext.loginManager.playerInfo.prof = 1;
        Scene.CreateHero();
        mEntities.ProcessRequests();
        Assert.True(Scene.IsHero(HERO));
        Assert.NotNull(Scene.GetHeroData());

        // Layers must be found even if they get their names after the first tap.
        Tap();
        GameLayers.Define();

        Listeners<MgrEvent> events = Scene.CreateListeners();
        events.Listen(MgrEvent.OnTouchEntity, (long id) => mEvents.Add($"touch {id}"));
        events.Listen(MgrEvent.OnTouchGround, (object?[] position) => mEvents.Add($"touch {string.Join(' ', position)}"));
        events.Listen(MgrEvent.OnTouchDrag, movement => mEvents.Add($"drag {movement[0]}"));
        events.Listen(MgrEvent.OnTouchZoom, change => mEvents.Add($"zoom {change[0]}"));
        events.Listen(MgrEvent.OnTouchScreen, position => mEvents.Add($"window {position[0]}"));
    }

    [Fact]
    public void An_obstacle_in_front_of_the_hero_fades_out_and_later_in_again()
    {
        MeshRenderer wall = CreateWall(out Material original);
        Step(5);
        Assert.InRange(GetOpacity(wall), FADED + 0.01f, 0.99f);

        Step(15);
        AssertIsFaded(wall);
        // Other objects with the same material don't fade.
        Assert.False(original.HasKeyword(TRANSPARENCY_KEYWORD));

        wall.Transform.Position = mFarAway;
        Step(FADE_FRAMES);
        AssertIsOpaque(wall);
    }

    [Fact]
    public void After_a_reconnect_obstacles_stay_transparent_until_the_scene_changes()
    {
        MeshRenderer wall = CreateWall(out _);
        Step(FADE_FRAMES);

        // The player still sees the scene while a lost connection is restored.
        Scene.ReconnectClearData();
        Step(FADE_FRAMES);
        AssertIsFaded(wall);

        Scene.DoChangeBefore();
        AssertIsOpaque(wall);
    }

    /// <summary>Objects with the same material are drawn in one call.</summary>
    [Theory]
    [InlineData(1, false)]
    [InlineData(FADE_FRAMES, false)]
    [InlineData(FADE_FRAMES, true)]
    public void An_obstacle_that_is_opaque_again_has_its_original_material(int frames, bool isSceneChanged)
    {
        MeshRenderer wall = CreateWall(out Material original);
        Step(frames);
        Assert.NotSame(original, wall.SharedMaterial);

        if (isSceneChanged)
            Scene.DoChangeBefore();
        else
            wall.Transform.Position = mFarAway;
        Step(FADE_FRAMES);

        Assert.Same(original, wall.SharedMaterial);
    }

    [Fact]
    public void A_transparent_obstacle_is_drawn_after_everything_behind_it()
    {
        const int QUEUE = 2095, TRANSPARENT_QUEUE = 3000;
        MeshRenderer wall = CreateWall(out Material original);
        original.Queue = QUEUE;
        Step(5);
        Assert.Equal(TRANSPARENT_QUEUE, wall.Material!.Queue);
        Assert.Equal(1, wall.Material.GetFloat("_Blend"));

        // The obstacle fades in, but hides the hero again before it is opaque. TRANSPARENT_QUEUE must not count as its original
        // queue now.
        wall.Transform.Position = mFarAway;
        Step(2);
        wall.Transform.Position = mInFrontOfHero;
        Step(FADE_FRAMES);

        wall.Transform.Position = mFarAway;
        Step(FADE_FRAMES);
        Assert.Equal(QUEUE, wall.Material.Queue);
        Assert.Equal(0, wall.Material.GetFloat("_Blend"));
    }

    [Fact]
    public void The_hero_is_hidden_only_if_the_ground_hides_the_middle_of_its_body()
    {
        // The ridge is a cube of one metre. The line from the camera to the middle of the body passes it at a height of 0.7 metres,
        // the line to the feet at a height of 0.
        var ridge = new SceneObject("ridge") { Layer = Layers.IndexOf("GroundNormal") };
        ridge.AddComponent<BoxCollider>();
        var view = new SceneMgr(Scene);

        // This hides only the feet.
        ridge.Transform.Position = new Vector3(0, -0.3f, -3);
        Assert.True(IsHeroVisible(view));

        ridge.Transform.Position = new Vector3(0, 0.6f, -3);
        Assert.False(IsHeroVisible(view));
    }

    /// <summary>
    /// Ground is invisible from its back. An example is the area behind a gate that receives taps. Here, the front faces the
    /// camera unless the ground is turned round.
    /// </summary>
    [Theory]
    [InlineData(0, false)]
    [InlineData(180, true)]
    public void Ground_hides_the_hero_only_if_its_front_faces_the_camera(float rotation, bool isHeroVisible)
    {
        var ground = new SceneObject("ground") { Layer = Layers.IndexOf("GroundNormal") };
        ground.AddComponent<MeshCollider>().Mesh = Mesh.Quad;
        ground.Transform.Position = new Vector3(0, 0, -3);
        ground.Transform.LocalEulerAngles = new Vector3(0, rotation, 0);
        ground.Transform.LocalScale = new Vector3(5);

        Assert.Equal(isHeroVisible, IsHeroVisible(new SceneMgr(Scene)));
    }

    /// <summary>
    /// The edge of the collider is always 0.8 metres beside the line of sight. An entity with a large collider is a giant. Its
    /// arms reach farther than the collider, so they hide the hero.
    /// </summary>
    /// <param name="isTrigger">True for the area that an attack hits. It is invisible.</param>
    [Theory]
    [InlineData(1.8f, false, false)]
    [InlineData(0.6f, false, true)]
    [InlineData(1.8f, true, true)]
    public void Only_a_giant_hides_the_hero_from_beside_the_line_of_sight(float radius, bool isTrigger, bool isHeroVisible)
    {
        var entity = new SceneObject("entity") { Layer = Layers.IndexOf("Entity") };
        CapsuleCollider collider = entity.AddComponent<CapsuleCollider>();
        collider.Radius = radius;
        collider.Height = 6;
        collider.IsTrigger = isTrigger;
        entity.Transform.Position = new Vector3(radius + 0.8f, 0, -4);

        Assert.Equal(isHeroVisible, IsHeroVisible(new SceneMgr(Scene)));
    }

    [Fact]
    public void An_obstacle_fades_together_with_its_parent_and_its_children()
    {
        MeshRenderer parent = CreateWall(out _), child = CreateWall(out _);
        child.Transform.SetParent(parent.Transform);

        // Only the parent hides the hero.
        child.Transform.Position = new Vector3(4, 0, -5);
        Step(FADE_FRAMES);
        Assert.Equal(FADED, GetOpacity(child));

        // Only the child hides the hero, because it moves together with its parent.
        parent.Transform.Position = new Vector3(-4, 0, -5);
        Assert.Equal(0, child.Transform.Position.X);
        Step(FADE_FRAMES);
        Assert.Equal(FADED, GetOpacity(parent));
    }

    [Fact]
    public void A_bird_flies_away_from_the_hero_and_the_cameras_line_of_sight()
    {
        GlobalContext.sceneManager = Scene;
        var bird = new SceneObject("bird");
        Transform body = new SceneObject("Bip001").Transform;
        body.SetParent(bird.Transform);
        var collider = bird.AddComponent<CapsuleCollider>();
        bird.AddComponent<StaysAside>();
        // The bird keeps about 2 metres away from the hero's head, and from the line between the camera and the head.
        Vector3 camera = new(0, 0, -10), head = new(0, 2, 0);
        Vector3 lineOfSight = Vector3.Normalize(head - camera);

        foreach (Vector3 start in (Vector3[])[new(0, 3, -0.5f), new(0.5f, 1, -5), new(0, 2, 1)])
        {
            body.Position = start;
            Step(90);
            Assert.InRange(Vector3.Distance(body.Position, head), 1.9f, 6);
            Vector3 fromCamera = body.Position - camera;
            Vector3 fromLine = fromCamera - Vector3.Dot(fromCamera, lineOfSight) * lineOfSight;
            Assert.InRange(fromLine.Length(), 1.9f, 3);
            // The bird doesn't receive taps, because the player wants to tap what is behind it.
            Assert.False(collider.Enabled);
        }

        // Where it hides nothing, it stays.
        body.Position = new Vector3(5, 3, 0);
        Step(90);
        Assert.Equal(5, body.Position.X, 0.01f);
    }

    [Fact]
    public void A_lantern_moves_aside_from_the_line_of_sight_at_the_same_height()
    {
        const float HEIGHT = 1.6f;
        Transform flame = CreateLantern();
        foreach (float x in (float[])[0, 0.3f, -0.3f])
        {
            flame.Position = new Vector3(x, HEIGHT, -1.5f);
            Step(90);
            // The flame keeps about 1 metre away from the line, which is at x = 0.
            Assert.InRange(Math.Abs(flame.Position.X), 0.95f, 1.1f);
            Assert.Equal(HEIGHT, flame.Position.Y, 0.01f);
        }
    }

    [Fact]
    public void A_lantern_also_moves_aside_from_other_players()
    {
        const long FRIEND = 8;
        const float HEIGHT = 1.6f;
        // Metres that a lantern keeps from the middle of other players.
        const float DISTANCE = 0.9f;
        Transform flame = CreateLantern();
        Scene.CreateEntityAndData(new PlayerCoreData { id = FRIEND, etype = EntityType.Player });
        Transform friend = CreateBody<CapsuleCollider>(FRIEND, 0);
        friend.Position = new Vector3(3, 0, 0);

        flame.Position = new Vector3(3.2f, HEIGHT, 0);
        Step(90);

        Vector3 offset = flame.Position - friend.Position;
        Assert.InRange(new Vector2(offset.X, offset.Z).Length(), DISTANCE - 0.05f, DISTANCE + 0.1f);
        Assert.Equal(HEIGHT, flame.Position.Y, 0.01f);
    }

    /// <summary>
    /// An example is a tree whose branches are above the line of sight and fill the upper part of the screen. An obstacle is
    /// large if its width is at least 0.6 times its distance from the camera, which is 6 metres here.
    /// </summary>
    [Theory]
    [InlineData(5, true)]
    [InlineData(1, false)]
    public void A_large_obstacle_near_the_camera_fades_even_if_it_does_not_hide_the_hero(float width, bool fades)
    {
        MeshRenderer treetop = CreateWall(out _);
        treetop.Transform.LocalScale = new Vector3(width, 2, width);
        treetop.Transform.Position = new Vector3(3.5f, 4, -5);

        Step(FADE_FRAMES);

        Assert.Equal(fades, treetop.SharedMaterial!.HasKeyword(TRANSPARENCY_KEYWORD));
    }

    /// <summary>Finished tweens are reused, so the wall must not keep the tween of its last fade.</summary>
    [Fact]
    public void Fading_again_does_not_stop_the_tweens_of_others()
    {
        MeshRenderer wall = CreateWall(out _);
        Step(FADE_FRAMES);
        var others = new List<TweenHandle>();
        for (int i = 0; i < 5; i++)
        {
            var tween = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
            tween.AppendInterval(100);
            others.Add(EffectHelper.ExecuteTween(tween));
        }

        // The wall no longer hides the hero, so it begins another fade.
        wall.Transform.Position = mFarAway;
        Step(3);

        Assert.All(others, other => Assert.True(other.IsRunning));
    }

    [Fact]
    public void The_light_for_entities_turns_with_the_camera_and_the_light_for_the_ground_is_off()
    {
        // The ground doesn't need a light of its own, because its colours already include the light.
        Light groundLight = CreateLightForLayers("GroundNormal"), entityLight = CreateLightForLayers("Entity", "GroundNormal");
        Scene.DoChangeAfter();

        mCamera.Transform.Rotation = Angles.ToRotation(new Vector3(10, 20, 0));
        Step();

        Assert.True(entityLight.Enabled);
        Assert.False(groundLight.Enabled);
        Assert.Equal(mCamera.Transform.Rotation, entityLight.Transform.Rotation);
    }

    [Fact]
    public void A_tap_selects_the_nearest_entity_except_the_hero()
    {
        MonsterData far = CreateMonster(), near = CreateMonster();
        mEntities.ProcessRequests();
        // The camera looks along the z axis from -10, so the hero is the nearest entity. Only capsules receive taps. Boxes are
        // used for hits in fights.
        CreateBody<CapsuleCollider>(HERO, -8);
        CreateBody<BoxCollider>(near.id, -6);
        CreateBody<CapsuleCollider>(near.id, -5);
        CreateBody<CapsuleCollider>(far.id, -4);

        Tap();
        // While touches are locked, a tap does nothing.
        Scene.TouchLock(true);
        Tap();
        Scene.TouchLock(false);

        Assert.Equal([$"touch {near.id}"], mEvents.Where(text => text.StartsWith("touch")));
    }

    [Fact]
    public void A_tap_next_to_all_entities_selects_a_point_on_the_ground()
    {
        // The front of this box is at z = 5.
        var ground = new SceneObject("ground") { Layer = Layers.IndexOf("GroundNormal") };
        ground.Transform.Position = new Vector3(0, 0, 5.5f);
        ground.AddComponent<BoxCollider>();

        Tap();
        ground.SetActive(false);
        Tap();

        Assert.Equal(["touch 0 0 5"], mEvents.Where(text => text.StartsWith("touch")));
    }

    /// <summary>Otherwise a mark would show that the hero walks to the ground behind the wall.</summary>
    [Fact]
    public void A_tap_on_a_wall_doesnt_select_the_ground_behind_it_unless_the_wall_is_transparent()
    {
        var ground = new SceneObject("ground") { Layer = Layers.IndexOf("GroundNormal") };
        ground.Transform.Position = new Vector3(0, 0, 5.5f);
        ground.AddComponent<BoxCollider>();
        MeshRenderer wall = CreateWall(out _);

        wall.Transform.Position = new Vector3(0, 0, 3);
        Tap();
        Assert.DoesNotContain(mEvents, text => text.StartsWith("touch"));

        wall.Transform.Position = mInFrontOfHero;
        Step(FADE_FRAMES);
        Tap();
        Assert.Contains("touch 0 0 5", mEvents);
    }

    [Fact]
    public void Two_fingers_zoom_until_one_of_them_is_lifted()
    {
        MoveFinger(1, 100, TouchPhase.Began);
        MoveFinger(2, 200, TouchPhase.Began);
        mEvents.Clear();
        MoveFinger(2, 230, TouchPhase.Moved);
        Assert.Equal(["zoom 30"], mEvents);

        // The remaining finger does nothing until it is lifted, too.
        MoveFinger(2, 230, TouchPhase.Ended);
        mEvents.Clear();
        MoveFinger(1, 90, TouchPhase.Moved);
        Assert.Empty(mEvents);

        // Another finger can drag.
        MoveFinger(3, 60, TouchPhase.Began);
        mEvents.Clear();
        MoveFinger(3, 70, TouchPhase.Moved);
        Assert.Equal(["drag <10, 0>"], mEvents);
    }

    [Fact]
    public void Two_fingers_that_touch_the_screen_in_the_same_frame_zoom_too()
    {
        Input.Simulate.Finger(1, new(100, 50), TouchPhase.Began);
        MoveFinger(2, 200, TouchPhase.Began);
        mEvents.Clear();

        MoveFinger(2, 230, TouchPhase.Moved);

        Assert.Equal(["zoom 30"], mEvents);
    }

    [Fact]
    public void The_mouse_drags_while_the_right_button_is_held_even_if_the_left_one_is_clicked()
    {
        const int LEFT = 0, RIGHT = 1;
        MoveMouse(100);
        SetButton(RIGHT, isDown: true);
        Assert.Equal("drag <10, 0>", MoveMouse(110));

        SetButton(LEFT, isDown: true);
        SetButton(LEFT, isDown: false);
        Assert.Equal("drag <10, 0>", MoveMouse(120));

        // The button is released while the scene is paused, for example during a change of scene.
        Scene.DoPauseLoop(true);
        SetButton(RIGHT, isDown: false);
        Scene.DoPauseLoop(false);
        Assert.Null(MoveMouse(130));

        void SetButton(int button, bool isDown)
        {
            Input.Simulate.Button(button, isDown);
            Step();
        }

        // Returns the drag event that the movement has caused, or null.
        string? MoveMouse(float x)
        {
            mEvents.Clear();
            Input.Simulate.Mouse(new Vector2(x, 50));
            Step();
            return mEvents.Find(text => text.StartsWith("drag"));
        }
    }

    /// <summary>In a long frame, the player can press the button, move the mouse and release the button.</summary>
    [Fact]
    public void A_drag_counts_even_if_it_begins_and_ends_within_one_frame()
    {
        const int RIGHT = 1;
        Input.Simulate.Mouse(new Vector2(100, 50));
        Step();

        Input.Simulate.Button(RIGHT, down: true);
        Input.Simulate.Mouse(new Vector2(140, 50));
        Input.Simulate.Button(RIGHT, down: false);
        Step(3);

        Assert.Contains("drag <40, 0>", mEvents);
    }

    private static float GetOpacity(MeshRenderer renderer) => renderer.Material!.GetFloat(OPACITY_PROPERTY);

    private static void AssertIsFaded(MeshRenderer renderer)
    {
        Assert.Equal(FADED, GetOpacity(renderer));
        Assert.True(renderer.Material!.HasKeyword(TRANSPARENCY_KEYWORD));
    }

    private static void AssertIsOpaque(MeshRenderer renderer)
    {
        Assert.Equal(OPAQUE, GetOpacity(renderer));
        Assert.False(renderer.Material!.HasKeyword(TRANSPARENCY_KEYWORD));
    }

    /// <summary>Returns whether the hero is visible, and not hidden by an obstacle.</summary>
    private bool IsHeroVisible(SceneMgr view)
    {
        // After these frames, the visibility has reached its final value.
        for (int i = 0; i < 10; i++)
        {
            Step();
            view.UpdateCameraRaycast();
        }
        Assert.True(view.HeroVisibility is 0 or 1);
        return view.HeroVisibility == 1;
    }

    /// <summary>Creates a lantern, and returns its flame, which moves aside.</summary>
    private Transform CreateLantern()
    {
        GlobalContext.sceneManager = Scene;
        var lantern = new SceneObject("lantern");
        Transform flame = new SceneObject("flame").Transform;
        flame.SetParent(lantern.Transform);
        StaysAside behaviour = lantern.AddComponent<StaysAside>();
        behaviour.body = "flame";
        behaviour.level = true;
        behaviour.radius = 1;
        return flame;
    }

    private void MoveFinger(int id, float x, TouchPhase phase)
    {
        Input.Simulate.Finger(id, new Vector2(x, 50), phase);
        Step();
    }

    /// <summary>Taps the middle of the screen.</summary>
    private void Tap()
    {
        Input.Simulate.Mouse(new Vector2(Screen.Width, Screen.Height) / 2);
        Input.Simulate.Button(0, down: true);
        Step();
        Input.Simulate.Button(0, down: false);
        Step();
    }

    /// <summary>Creates a collider of an entity, which receives taps.</summary>
    private static Transform CreateBody<T>(long id, float z) where T : Collider
    {
        var body = new SceneObject("body") { Layer = Layers.IndexOf("Entity") };
        body.Transform.Position = new Vector3(0, 0, z);
        body.AddComponent<T>();
        body.AddComponent<DataBehaviour>().id = id;
        return body.Transform;
    }

    private static Light CreateLightForLayers(params string[] layers)
    {
        Light light = new SceneObject("light").AddComponent<Light>();
        light.CullingMask = layers.Sum(layer => 1 << Layers.IndexOf(layer));
        return light;
    }

    /// <summary>Creates a wall between the camera and the hero.</summary>
    private static MeshRenderer CreateWall(out Material material)
    {
        var wall = new SceneObject("wall").AddComponent<MeshRenderer>();
        wall.SceneObject.AddComponent<BoxCollider>();
        wall.Transform.Position = mInFrontOfHero;
        material = new Material(Shader.Find("Engine/Lit"));
        wall.SharedMaterial = material;
        return wall;
    }
}
