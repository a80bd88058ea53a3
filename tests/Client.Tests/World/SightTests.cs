using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>The hero stands before the camera; what is between them, what lights him, and whom the player taps.</summary>
public sealed class SightTests : FighterTest
{
    private readonly StandIns mEntities;
    private readonly Camera mCamera;
    private readonly List<string> mHeard = [];

    public SightTests()
    {
        mEntities = new StandIns(Scene);
        mCamera = new SceneObject("eye") { Tag = "MainCamera" }.AddComponent<Camera>();
        mCamera.Transform.Position = new Vector3(0, 0, -10);
        GlobalContext.loginManager.playerInfo.entityId = 7;
        GlobalContext.loginManager.playerInfo.prof = 1;
        Scene.CreateHero();
        mEntities.Step();
        Assert.True(Scene.IsHero(7) && Scene.GetHeroData() is not null);
        // What looked about before the layers had their names finds them all the same.
        Tap();
        GameLayers.Define();

        Listeners<MgrEvent> events = Scene.CreateListeners();
        events.Listen(MgrEvent.OnTouchEntity, (long id) => mHeard.Add($"touch {id}"));
        events.Listen(MgrEvent.OnTouchGround, (object?[] place) => mHeard.Add($"touch {string.Join(' ', place)}"));
        events.Listen(MgrEvent.OnTouchDrag, step => mHeard.Add($"drag {step[0]}"));
        events.Listen(MgrEvent.OnTouchZoom, step => mHeard.Add($"zoom {step[0]}"));
        events.Listen(MgrEvent.OnTouchScreen, place => mHeard.Add($"window {place[0]}"));
    }

    [Fact]
    public void What_hides_the_hero_turns_glassy_and_solid_again()
    {
        MeshRenderer wall = AddWall(out Material shared);
        Step(5);
        float halfway = wall.Material!.GetFloat("_Dither");
        Assert.InRange(halfway, 0.36f, 0.99f);
        Step(15);
        Assert.Equal((0.35f, true), (wall.Material.GetFloat("_Dither"), wall.Material.HasKeyword("DITHER")));
        Assert.False(shared.HasKeyword("DITHER"));

        wall.Transform.Position = new Vector3(30, 0, -5);
        Step(30);
        Assert.Equal((1, false), (wall.Material.GetFloat("_Dither"), wall.Material.HasKeyword("DITHER")));

        // A reconnect keeps the scene and its look, until the hero is there again.
        wall.Transform.Position = new Vector3(0, 0, -5);
        Step(30);
        Scene.ReconnectClearData();
        Step(30);
        Assert.Equal((0.35f, true), (wall.Material.GetFloat("_Dither"), wall.Material.HasKeyword("DITHER")));
        Scene.DoChangeBefore();
        Assert.Equal((1, false), (wall.Material.GetFloat("_Dither"), wall.Material.HasKeyword("DITHER")));
    }

    /// <summary>As long as they share it, they are drawn in one call.</summary>
    [Theory]
    [InlineData(1, false)]
    [InlineData(30, false)]
    [InlineData(30, true)]
    public void What_has_faded_shares_its_look_with_others_again(int frames, bool isEnded)
    {
        MeshRenderer wall = AddWall(out Material shared);
        Step(frames);
        Assert.NotSame(shared, wall.SharedMaterial);
        if (isEnded)
            Scene.DoChangeBefore();
        else
            wall.Transform.Position = new Vector3(30, 0, -5);
        Step(30);
        Assert.Same(shared, wall.SharedMaterial);
    }

    [Fact]
    public void What_fades_is_drawn_over_all_that_lies_behind_it_until_it_is_solid_again()
    {
        MeshRenderer wall = AddWall(out Material shared);
        shared.Queue = 2095;
        Step(5);
        Assert.Equal((3000, 1), (wall.Material!.Queue, wall.Material.GetFloat("_Blend")));
        wall.Transform.Position = new Vector3(30, 0, -5);
        Step(2);
        wall.Transform.Position = new Vector3(0, 0, -5);
        Step(30);
        wall.Transform.Position = new Vector3(30, 0, -5);
        Step(30);
        Assert.Equal((2095, 0), (wall.Material.Queue, wall.Material.GetFloat("_Blend")));
    }

    [Fact]
    public void He_shows_through_the_ground_once_his_heart_is_behind_it_but_not_for_his_boots()
    {
        var ridge = new SceneObject("ridge") { Layer = Layers.IndexOf("GroundNormal") };
        ridge.AddComponent<BoxCollider>();
        var sight = new SceneMgr(Scene);
        Assert.Equal(1, See(-0.6f));
        Assert.Equal(0, See(0.6f));

        float See(float height)
        {
            ridge.Transform.Position = new Vector3(0, height, -3);
            Look(sight);
            return sight.HeroVisibility;
        }
    }

    /// <summary>What hears the clicks into a gate lies behind it.</summary>
    [Theory]
    [InlineData(0, 0)]
    [InlineData(180, 1)]
    public void He_doesnt_show_through_ground_that_looks_the_other_way(float turn, int seen)
    {
        var sheet = new SceneObject("sheet") { Layer = Layers.IndexOf("GroundNormal") };
        sheet.AddComponent<MeshCollider>().Mesh = Mesh.Quad;
        sheet.Transform.Position = new Vector3(0, 0, -3);
        sheet.Transform.LocalEulerAngles = new Vector3(0, turn, 0);
        sheet.Transform.LocalScale = new Vector3(5);
        var sight = new SceneMgr(Scene);
        Look(sight);
        Assert.Equal(seen, sight.HeroVisibility);
    }

    /// <summary>They reach out of its collider. Nobody else hides him beside whom the line passes, nor does a blow.</summary>
    [Theory]
    [InlineData(1.8f, false, 0)]
    [InlineData(0.6f, false, 1)]
    [InlineData(1.8f, true, 1)]
    public void He_shows_through_the_arms_of_a_giant(float broad, bool isBlow, int seen)
    {
        var body = new SceneObject("body") { Layer = Layers.IndexOf("Entity") };
        CapsuleCollider collider = body.AddComponent<CapsuleCollider>();
        (collider.Radius, collider.Height, collider.IsTrigger) = (broad, 6, isBlow);
        body.Transform.Position = new Vector3(broad + 0.8f, 0, -4);
        var sight = new SceneMgr(Scene);
        Look(sight);
        Assert.Equal(seen, sight.HeroVisibility);
    }

    [Fact]
    public void What_hangs_on_something_fades_with_it()
    {
        MeshRenderer stone = AddWall(out _), cloth = AddWall(out _);
        cloth.Transform.SetParent(stone.Transform);
        cloth.Transform.Position = new Vector3(4, 0, -5);
        Step(30);
        Assert.Equal(0.35f, cloth.Material!.GetFloat("_Dither"));

        // And what it hangs on with that.
        stone.Transform.Position = new Vector3(-4, 0, -5);
        Assert.Equal(0, cloth.Transform.Position.X);
        Step(30);
        Assert.Equal(0.35f, stone.Material!.GetFloat("_Dither"));
    }

    [Fact]
    public void A_bird_keeps_away_from_the_hero_and_the_cameras_line_to_him()
    {
        GlobalContext.sceneManager = Scene;
        var bird = new SceneObject("bird");
        Transform body = new SceneObject("Bip001").Transform;
        body.SetParent(bird.Transform);
        var touched = bird.AddComponent<CapsuleCollider>();
        bird.AddComponent<StaysAside>();
        foreach (Vector3 place in (Vector3[])[new(0, 3, -0.5f), new(0.5f, 1, -5), new(0, 2, 1)])
        {
            body.Position = place;
            Step(90);
            Assert.InRange(Vector3.Distance(body.Position, new Vector3(0, 2, 0)), 1.9f, 6);
            // The line goes from (0, 0, -10) to (0, 2, 0).
            Vector3 line = Vector3.Normalize(new Vector3(0, 2, 10)), way = body.Position - new Vector3(0, 0, -10);
            Assert.InRange((way - Vector3.Dot(way, line) * line).Length(), 1.9f, 3);
            // Whoever taps it means what lies behind it.
            Assert.False(touched.Enabled);
        }
        // Nobody moves it where it hides nothing.
        body.Position = new Vector3(5, 3, 0);
        Step(90);
        Assert.Equal(5, body.Position.X, 0.01f);
    }

    [Fact]
    public void A_lantern_goes_to_the_side_of_the_cameras_line_and_keeps_its_height()
    {
        Transform body = AddLantern();
        foreach (float x in (float[])[0, 0.3f, -0.3f])
        {
            body.Position = new Vector3(x, 1.6f, -1.5f);
            Step(90);
            Assert.InRange(Math.Abs(body.Position.X), 0.95f, 1.1f);
            Assert.Equal(1.6f, body.Position.Y, 0.01f);
        }
    }

    [Fact]
    public void A_lantern_flies_round_who_walks_beside_the_hero()
    {
        Transform body = AddLantern();
        Scene.CreateEntityAndData(new PlayerCoreData { id = 8, etype = EntityType.Player });
        AddBody<CapsuleCollider>(8, 0);
        Transform friend = SceneObject.Find("body")!.Transform;
        friend.Position = new Vector3(3, 0, 0);
        body.Position = new Vector3(3.2f, 1.6f, 0);
        Step(90);
        Vector3 way = body.Position - friend.Position;
        Assert.InRange(new Vector2(way.X, way.Z).Length(), 0.85f, 1);
        Assert.Equal(1.6f, body.Position.Y, 0.01f);
    }

    /// <summary>The camera looks below a tree's needles, and they fill the picture above him.</summary>
    [Theory]
    [InlineData(5, true)]
    [InlineData(1, false)]
    public void What_is_large_before_the_camera_fades_though_it_hides_nobody(float width, bool fades)
    {
        MeshRenderer crown = AddWall(out _);
        crown.Transform.LocalScale = new Vector3(width, 2, width);
        crown.Transform.Position = new Vector3(3.5f, 4, -5);
        Step(30);
        Assert.Equal(fades, crown.SharedMaterial!.HasKeyword("DITHER"));
    }

    /// <summary>A fade that is over has given its tween back, and others run with it.</summary>
    [Fact]
    public void A_wall_that_comes_and_goes_stops_nobody_elses_tween()
    {
        MeshRenderer wall = AddWall(out _);
        Step(30);
        var others = new List<TweenHandle>();
        for (int i = 0; i < 5; i++)
        {
            var tween = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
            tween.AppendInterval(100);
            others.Add(EffectHelper.ExecuteTween(tween));
        }
        wall.Transform.Position = new Vector3(30, 0, -5);
        Step(3);
        Assert.All(others, other => Assert.True(other.IsRunning));
    }

    [Fact]
    public void The_peoples_light_shines_as_the_camera_looks_and_the_ground_has_none()
    {
        Light ground = AddLight("GroundNormal"), people = AddLight("Entity", "GroundNormal");
        Scene.DoChangeAfter();
        mCamera.Transform.Rotation = Angles.ToRotation(new Vector3(10, 20, 0));
        Step();
        Assert.True(people.Enabled && !ground.Enabled);
        Assert.Equal(mCamera.Transform.Rotation, people.Transform.Rotation);
    }

    [Fact]
    public void A_tap_finds_whoever_is_seen_first_but_not_the_hero()
    {
        MonsterData far = NewRam(), near = NewRam();
        mEntities.Step();
        AddBody<CapsuleCollider>(7, -8);
        AddBody<BoxCollider>(near.id, -6);
        AddBody<CapsuleCollider>(near.id, -5);
        AddBody<CapsuleCollider>(far.id, -4);
        Tap();
        Scene.TouchLock(true);
        Tap();
        Scene.TouchLock(false);
        Assert.Equal([$"touch {near.id}"], mHeard.Where(heard => heard.StartsWith("touch")));
    }

    [Fact]
    public void A_tap_that_meets_nobody_finds_the_ground()
    {
        var ground = new SceneObject("ground") { Layer = Layers.IndexOf("GroundNormal") };
        ground.Transform.Position = new Vector3(0, 0, 5.5f);
        ground.AddComponent<BoxCollider>();
        Tap();
        ground.SetActive(false);
        Tap();
        Assert.Equal(["touch 0 0 5"], mHeard.Where(heard => heard.StartsWith("touch")));
    }

    [Fact]
    public void Two_fingers_zoom_until_one_is_lifted()
    {
        Finger(1, 100, TouchPhase.Began);
        Finger(2, 200, TouchPhase.Began);
        mHeard.Clear();
        Finger(2, 230, TouchPhase.Moved);
        Assert.Equal(["zoom 30"], mHeard);

        // Who lifts one has to begin anew with the other.
        Finger(2, 230, TouchPhase.Ended);
        mHeard.Clear();
        Finger(1, 90, TouchPhase.Moved);
        Assert.Empty(mHeard);
        Finger(3, 60, TouchPhase.Began);
        mHeard.Clear();
        Finger(3, 70, TouchPhase.Moved);
        Assert.Equal(["drag <10, 0>"], mHeard);
    }

    [Fact]
    public void Fingers_that_come_down_together_zoom_too()
    {
        Input.Simulate.Finger(1, new(100, 50), TouchPhase.Began);
        Finger(2, 200, TouchPhase.Began);
        mHeard.Clear();
        Finger(2, 230, TouchPhase.Moved);
        Assert.Equal(["zoom 30"], mHeard);
    }

    /// <summary>Whoever looks about with one may strike with the other. In between two places nobody looks at the mouse.</summary>
    [Fact]
    public void The_mouse_drags_as_long_as_a_button_is_held()
    {
        Drag(100);
        Press(1, true);
        Assert.Equal("drag <10, 0>", Drag(110));
        Press(0, true);
        Press(0, false);
        Assert.Equal("drag <10, 0>", Drag(120));

        Scene.DoPauseLoop(true);
        Press(1, false);
        Scene.DoPauseLoop(false);
        Assert.Null(Drag(130));

        void Press(int button, bool isDown)
        {
            Input.Simulate.Button(button, isDown);
            Step();
        }

        string? Drag(float x)
        {
            mHeard.Clear();
            Input.Simulate.Mouse(new Vector2(x, 50));
            Step();
            return mHeard.Find(heard => heard.StartsWith("drag"));
        }
    }

    /// <summary>He is seen for some frames.</summary>
    private void Look(SceneMgr sight)
    {
        for (int i = 0; i < 10; i++)
        {
            Step();
            sight.UpdateCameraRaycast();
        }
    }

    /// <returns>Its flame, which keeps aside.</returns>
    private Transform AddLantern()
    {
        GlobalContext.sceneManager = Scene;
        Transform flame = new SceneObject("flame").Transform;
        flame.SetParent(new SceneObject("lantern").Transform);
        StaysAside aside = flame.Parent!.SceneObject.AddComponent<StaysAside>();
        (aside.body, aside.level, aside.radius) = ("flame", true, 1);
        return flame;
    }

    private void Finger(int id, float x, TouchPhase phase)
    {
        Input.Simulate.Finger(id, new Vector2(x, 50), phase);
        Step();
    }

    private void Tap()
    {
        Input.Simulate.Mouse(new Vector2(Screen.Width, Screen.Height) / 2);
        Input.Simulate.Button(0, down: true);
        Step();
        Input.Simulate.Button(0, down: false);
        Step();
    }

    private static void AddBody<T>(long id, float z) where T : Collider
    {
        var body = new SceneObject("body") { Layer = Layers.IndexOf("Entity") };
        body.Transform.Position = new Vector3(0, 0, z);
        body.AddComponent<T>();
        body.AddComponent<DataBehaviour>().id = id;
    }

    private static Light AddLight(params string[] layers)
    {
        Light light = new SceneObject("light").AddComponent<Light>();
        light.CullingMask = layers.Sum(layer => 1 << Layers.IndexOf(layer));
        return light;
    }

    private static MeshRenderer AddWall(out Material shared)
    {
        var wall = new SceneObject("wall").AddComponent<MeshRenderer>();
        wall.SceneObject.AddComponent<BoxCollider>();
        wall.Transform.Position = new Vector3(0, 0, -5);
        wall.SharedMaterial = shared = new Material(Shader.Find("Engine/Lit"));
        return wall;
    }
}
