using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Effect;
using Kestrun.Game;

namespace Kestrun.Tests.Presentation;

public sealed class MirrorTests : EntityDataTest
{
    private readonly Camera mCamera = new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
    private readonly SceneObject mWater = new("water") { Tag = "Reflection" };

    public MirrorTests()
    {
        GameLayers.Define();
        mWater.Transform.Position = new(0, 2, 0);
        mCamera.Transform.Position = new(0, 5, 0);
        mCamera.Transform.EulerAngles = new(25, 30, 4);
        Step();
    }

    private static Camera? Reflection => SceneObject.Find("reflection_camera").OrNull()?.GetComponent<Camera>();

    [Fact]
    public void Water_mirrors_while_the_hero_is_near()
    {
        HeroData hero = CreateHero();
        string seen = "";
        foreach (float distance in (float[])[30, 19, 30, 41, 30, 19])
        {
            hero.GetPosData().SetPos(new Vector3(distance, 2, 0));
            Step();
            seen += Reflection == null ? "-" : "+";
        }
        Assert.Equal("-++--+", seen);

        GlobalContext.performManager.SetQuality(PerformManager.LOW);
        Step();
        Assert.True(Reflection == null);

        GlobalContext.performManager.SetQuality(PerformManager.MID);
        Step();
        Assert.False(Reflection == null);

        // Scripts can want it without a hero near, but not without water.
        EngineObject.Destroy(mWater);
        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        Step();
        Assert.True(Reflection == null);

        // Some comes only when the hero is there.
        _ = new SceneObject("pool") { Tag = "Reflection" };
        Until(() => Reflection != null);
    }

    [Fact]
    public void What_is_mirrored_lies_in_the_picture_where_its_image_lies_in_the_water()
    {
        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        Step();
        Pose pose = Reflection!.SceneObject.AddComponent<Pose>();
        Step();
        Assert.True(Vector3.Distance(new(0, -0.8f, 0), pose.Place) < 0.001f, $"{pose.Place}");
        Assert.True(Vector3.Distance(new(0, 30, 4), pose.Angles) < 0.01f, $"{pose.Angles}");

        Vector3 thing = new(3, 3.5f, 6), image = new(3, 2.1f * 2 - 3.5f, 6);
        Vector3 seen = Reflection.WorldToViewport(thing), expected = mCamera.WorldToViewport(image);
        Assert.True(Vector3.Distance(seen, expected) < 0.001f, $"{seen} in place of {expected}");
        Assert.Equal((true, false), (IsDrawn(thing), IsDrawn(new(3, 2, 6))));
        // The water itself is where the view begins, and all that lies far beyond it is still in it.
        Assert.True(IsDrawn(new(200, 60, 400)));

        bool IsDrawn(Vector3 place)
        {
            Vector4 clip = Vector4.Transform(new Vector4(place, 1), Reflection!.View * Reflection!.Projection);
            return clip.Z > -clip.W && clip.Z < clip.W;
        }
    }

    [Fact]
    public void Water_with_a_drawer_mirrors_without_a_hero_while_that_is_on()
    {
        ReflectionTexDrawer drawer = mWater.AddComponent<ReflectionTexDrawer>();
        string seen = "";
        Look();
        drawer.EnableRlectionTex(false);
        Look();
        drawer.EnableRlectionTex(true);
        Look();
        drawer.Enabled = false;
        Look();
        Assert.Equal("+-+-", seen);

        void Look()
        {
            Step();
            seen += Reflection == null ? "-" : "+";
        }
    }

    [Fact]
    public void Only_water_that_is_seen_mirrors()
    {
        SceneObject pool = new("pool", typeof(MeshRenderer));
        pool.Transform.SetParent(mWater.Transform, keepWorld: false);
        pool.Transform.LocalPosition = new(3, 0, 8);
        MeshRenderer surface = pool.GetComponent<MeshRenderer>()!;
        surface.Mesh = Mesh.Quad;
        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        Step();
        Pose pose = Reflection!.SceneObject.AddComponent<Pose>();
        Assert.True(IsMirrored());
        surface.Enabled = false;
        Assert.False(IsMirrored());
        surface.Enabled = true;
        Assert.True(IsMirrored());
        pool.SetActive(false);
        Assert.False(IsMirrored());
        pool.SetActive(true);

        // It lies behind the camera, and then also before it.
        mCamera.Transform.EulerAngles = new(25, 210, 4);
        Assert.False(IsMirrored());
        pool.Transform.LocalScale = new(40, 1, 40);
        Assert.True(IsMirrored());

        bool IsMirrored()
        {
            int before = pose.Pictures;
            Step();
            return pose.Pictures > before;
        }
    }

    [Fact]
    public void Behind_a_blurred_view_the_water_keeps_its_picture_until_the_view_turns()
    {
        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        Step();
        Pose pose = Reflection!.SceneObject.AddComponent<Pose>();
        Step(30);
        mCamera.ResolutionDivisor = 4;
        Assert.Equal(0, PicturesIn(5));
        mCamera.Transform.EulerAngles = new(25, 31, 4);
        Assert.Equal(1, PicturesIn(5));
        mCamera.ResolutionDivisor = 1;
        Assert.Equal(5, PicturesIn(5));

        int PicturesIn(int frames)
        {
            int before = pose.Pictures;
            Step(frames);
            return pose.Pictures - before;
        }
    }

    private sealed class Pose : Behaviour
    {
        public int Pictures { get; private set; }
        public Vector3 Place { get; private set; }
        public Vector3 Angles { get; private set; }

        protected override void OnBeforeRender(Camera camera) =>
            (Place, Angles, Pictures) = (Transform.Position, Transform.EulerAngles, Pictures + 1);
    }
}
