using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Effect;
using Kestrun.Game;

namespace Kestrun.Tests.Presentation;

/// <summary>Reflections on water.</summary>
public sealed class MirrorTests : EntityDataTest
{
    private const float WATER_HEIGHT = 2;
    /// <summary>The surface of the water is this many metres above its object.</summary>
    private const float SURFACE_OFFSET = 0.1f;
    private const float CAMERA_HEIGHT = 5;

    private readonly Camera mCamera = new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
    private readonly SceneObject mWater = new("water") { Tag = "Reflection" };

    public MirrorTests()
    {
        GameLayers.Define();
        mWater.Transform.Position = new(0, WATER_HEIGHT, 0);
        mCamera.Transform.Position = new(0, CAMERA_HEIGHT, 0);
        mCamera.Transform.EulerAngles = new(25, 30, 4);
        Step();
    }

    /// <summary>The camera that draws the reflection. It exists only while reflections are enabled.</summary>
    private static Camera? ReflectionCamera => SceneObject.Find("reflection_camera").OrNull()?.GetComponent<Camera>();

    private static void AssertReflections(bool areEnabled) => Assert.Equal(areEnabled, ReflectionCamera != null);

    private void EnableReflections()
    {
        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        Step();
    }

    [Fact]
    public void Reflections_begin_when_the_hero_comes_near_the_water_and_end_when_the_hero_is_far_away()
    {
        HeroData hero = CreateHero();

        // Reflections begin at 20 metres and end at 40 metres. Between them nothing changes.
        MoveHero(30);
        AssertReflections(areEnabled: false);
        MoveHero(19);
        AssertReflections(areEnabled: true);
        MoveHero(30);
        AssertReflections(areEnabled: true);
        MoveHero(41);
        AssertReflections(areEnabled: false);
        MoveHero(30);
        AssertReflections(areEnabled: false);
        MoveHero(19);
        AssertReflections(areEnabled: true);

        void MoveHero(float distance)
        {
            hero.GetPosData().SetPos(new Vector3(distance, WATER_HEIGHT, 0));
            Step();
        }
    }

    [Fact]
    public void There_are_no_reflections_at_the_lowest_quality()
    {
        CreateHeroNearWater();
        AssertReflections(areEnabled: true);

        GlobalContext.performManager.SetQuality(PerformManager.LOW);
        Step();
        AssertReflections(areEnabled: false);

        GlobalContext.performManager.SetQuality(PerformManager.MID);
        Step();
        AssertReflections(areEnabled: true);
    }

    [Fact]
    public void Reflections_need_water_which_can_appear_when_the_hero_is_already_there()
    {
        CreateHeroNearWater();
        EngineObject.Destroy(mWater);
        // Scripts can't enable reflections without water either.
        EnableReflections();
        AssertReflections(areEnabled: false);

        _ = new SceneObject("pool") { Tag = "Reflection" };
        Until(() => ReflectionCamera != null);
    }

    private void CreateHeroNearWater()
    {
        CreateHero().GetPosData().SetPos(new Vector3(5, WATER_HEIGHT, 0));
        Step();
    }

    [Fact]
    public void The_reflection_of_an_object_is_drawn_where_its_mirror_image_would_be()
    {
        const float SURFACE_HEIGHT = WATER_HEIGHT + SURFACE_OFFSET;
        EnableReflections();
        CameraRecorder recorder = ReflectionCamera!.SceneObject.AddComponent<CameraRecorder>();
        Step();
        Vector3 expectedPosition = new(0, 2 * SURFACE_HEIGHT - CAMERA_HEIGHT, 0);
        Assert.True(Vector3.Distance(expectedPosition, recorder.Position) < 0.001f, $"{recorder.Position}");
        // The reflection camera has the same direction (Y) and rolls to the side (Z) like the main camera. But it looks
        // neither up nor down (X).
        Vector3 expectedAngles = mCamera.Transform.EulerAngles with { X = 0 };
        Assert.True(Vector3.Distance(expectedAngles, recorder.Angles) < 0.01f, $"{recorder.Angles}");

        Vector3 position = new(3, 3.5f, 6);
        Vector3 mirrorImage = position with { Y = 2 * SURFACE_HEIGHT - position.Y };
        Vector3 reflection = ReflectionCamera.WorldToViewport(position);
        Vector3 expected = mCamera.WorldToViewport(mirrorImage);
        Assert.True(Vector3.Distance(reflection, expected) < 0.001f, $"{reflection} instead of {expected}");

        // Objects below the surface aren't reflected, but distant ones above it are.
        Assert.True(IsDrawn(position));
        Assert.False(IsDrawn(new(3, WATER_HEIGHT, 6)));
        Assert.True(IsDrawn(new(200, 60, 400)));

        // The near plane of the reflection camera is the surface of the water.
        bool IsDrawn(Vector3 point)
        {
            Vector4 clip = Vector4.Transform(new Vector4(point, 1), ReflectionCamera!.View * ReflectionCamera!.Projection);
            return clip.Z > -clip.W && clip.Z < clip.W;
        }
    }

    /// <summary>Other water has reflections only while the hero is near. There is no hero in this test.</summary>
    [Fact]
    public void Water_with_a_ReflectionTexDrawer_has_reflections_without_a_hero()
    {
        ReflectionTexDrawer drawer = mWater.AddComponent<ReflectionTexDrawer>();
        Step();
        AssertReflections(areEnabled: true);

        drawer.EnableRlectionTex(false);
        Step();
        AssertReflections(areEnabled: false);

        drawer.EnableRlectionTex(true);
        Step();
        AssertReflections(areEnabled: true);

        drawer.Enabled = false;
        Step();
        AssertReflections(areEnabled: false);
    }

    [Fact]
    public void The_reflection_is_drawn_only_while_the_water_is_visible()
    {
        SceneObject pool = new("pool", typeof(MeshRenderer));
        pool.Transform.SetParent(mWater.Transform, keepWorld: false);
        pool.Transform.LocalPosition = new(3, 0, 8);
        MeshRenderer surface = pool.GetComponent<MeshRenderer>()!;
        surface.Mesh = Mesh.Quad;
        EnableReflections();
        CameraRecorder recorder = ReflectionCamera!.SceneObject.AddComponent<CameraRecorder>();
        Assert.True(IsReflectionDrawn());

        surface.Enabled = false;
        Assert.False(IsReflectionDrawn());
        surface.Enabled = true;
        Assert.True(IsReflectionDrawn());

        pool.SetActive(false);
        Assert.False(IsReflectionDrawn());
        pool.SetActive(true);

        // Turn the camera away from the pool, and then enlarge the pool until a part of it is in front of the camera.
        mCamera.Transform.EulerAngles = new(25, 210, 4);
        Assert.False(IsReflectionDrawn());
        pool.Transform.LocalScale = new(40, 1, 40);
        Assert.True(IsReflectionDrawn());

        bool IsReflectionDrawn() => CountDrawnFrames(recorder, frames: 1) > 0;
    }

    /// <summary>A lower resolution means that the image is blurred, so that movements in the water aren't visible.</summary>
    [Fact]
    public void At_a_lower_resolution_the_reflection_is_drawn_again_only_when_the_camera_has_moved()
    {
        EnableReflections();
        CameraRecorder recorder = ReflectionCamera!.SceneObject.AddComponent<CameraRecorder>();
        // Wait until the reflection has faded in.
        Step(30);

        mCamera.ResolutionDivisor = 4;
        Assert.Equal(0, CountDrawnFrames(recorder, frames: 5));

        mCamera.Transform.EulerAngles = new(25, 31, 4);
        Assert.Equal(1, CountDrawnFrames(recorder, frames: 5));

        mCamera.ResolutionDivisor = 1;
        Assert.Equal(5, CountDrawnFrames(recorder, frames: 5));
    }

    /// <summary>Lets frames pass, and returns in how many of them the reflection was drawn.</summary>
    private int CountDrawnFrames(CameraRecorder recorder, int frames)
    {
        int before = recorder.DrawnFrames;
        Step(frames);
        return recorder.DrawnFrames - before;
    }

    /// <summary>Stores where a camera was when it drew its last frame.</summary>
    private sealed class CameraRecorder : Behaviour
    {
        public int DrawnFrames { get; private set; }
        public Vector3 Position { get; private set; }
        public Vector3 Angles { get; private set; }

        protected override void OnBeforeRender(Camera camera)
        {
            Position = Transform.Position;
            Angles = Transform.EulerAngles;
            DrawnFrames++;
        }
    }
}
