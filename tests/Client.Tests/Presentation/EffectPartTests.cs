using System.Numerics;
using Engine;

namespace Kestrun.Tests.Presentation;

/// <summary>The components in the templates of effects.</summary>
public sealed class EffectPartTests : WorldTest
{
    private const float BLADE_LENGTH = 1;

    [Fact]
    public void A_part_with_a_delay_starts_later_than_its_effect_each_time_that_the_effect_plays()
    {
        var effect = new SceneObject("effect");
        var part = new SceneObject("part");
        part.Transform.SetParent(effect.Transform);
        part.AddComponent<SfxDelay>().delayTime = 0.1f;
        // The component reads its delay when the part becomes active.
        part.SetActive(false);
        part.SetActive(true);

        // The delay takes 3 frames of 1/30 second. The second round plays the effect again.
        for (int i = 0; i < 2; i++)
        {
            Step();
            Assert.False(part.ActiveSelf);
            Step(4);
            Assert.True(part.ActiveInHierarchy);

            effect.SetActive(false);
            effect.SetActive(true);
        }
    }

    [Fact]
    public void SfxDestroy_destroys_its_object_after_its_time()
    {
        var part = new SceneObject("part");
        part.AddComponent<SfxDestroy>().destoryTime = 0.1f;

        // This time is over after 3 frames of 1/30 second.
        Step(2);
        Assert.False(part == null);

        Step(4);
        Assert.True(part == null);
    }

    [Theory]
    [InlineData(SfxFaceCamera.NormalDir.PositiveX, 1, 0, 0)]
    [InlineData(SfxFaceCamera.NormalDir.NegativeY, 0, -1, 0)]
    [InlineData(SfxFaceCamera.NormalDir.PositiveY, 0, 1, 0)]
    [InlineData(SfxFaceCamera.NormalDir.NegativeZ, 0, 0, -1)]
    public void SfxFaceCamera_turns_the_chosen_side_to_the_camera(SfxFaceCamera.NormalDir side, float x, float y, float z)
    {
        Vector3 cameraPosition = new(3, 4, 5);
        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        camera.Transform.Position = cameraPosition;
        var part = new SceneObject("part");
        part.AddComponent<SfxFaceCamera>().normalDir = side;

        Step();

        // The part is at the origin, so this is also the direction to the camera.
        Vector3 sideDirection = part.Transform.TransformDirection(new(x, y, z));
        Assert.Equal(0, Angles.GetAngle(cameraPosition, sideDirection), 0.1f);
    }

    [Fact]
    public void A_trail_shows_only_the_last_movements_of_its_blade()
    {
        (SceneObject blade, SfxTrail trail) = CreateBlade();
        trail.lifeTime = 0.2f;
        Renderer renderer = blade.GetComponent<Renderer>()!;

        // The blade moves by 1 metre in each frame. The trail shows the last 0.2 seconds, which are 6 frames.
        for (int i = 1; i <= 10; i++)
        {
            blade.Transform.Position = new(i, 0, 0);
            Step();
        }

        Assert.Equal(10, renderer.Bounds.Max.X);
        Assert.InRange(renderer.Bounds.Min.X, 3, 5);
        Assert.Equal(BLADE_LENGTH, renderer.Bounds.Max.Y);
    }

    [Fact]
    public void A_trail_of_a_moving_blade_allocates_nothing()
    {
        (SceneObject blade, SfxTrail trail) = CreateBlade();
        trail.lifeTime = 0.2f;

        Allocations.AssertNone(() =>
        {
            blade.Transform.Position += Vector3.UnitX;
            Step();
        });
    }

    [Fact]
    public void A_trail_doesnt_lead_to_the_position_where_the_blade_is_used_again()
    {
        (SceneObject blade, _) = CreateBlade();
        Renderer renderer = blade.GetComponent<Renderer>()!;
        Step(2);

        blade.SetActive(false);
        blade.Transform.Position = new(100, 0, 0);
        blade.SetActive(true);
        Step();

        // The renderer's bounds contain the whole trail.
        Assert.Equal(100, renderer.Bounds.Min.X);
    }

    [Fact]
    public void A_trail_can_be_started_and_stopped_and_then_destroys_itself()
    {
        (SceneObject blade, SfxTrail trail) = CreateBlade();
        trail.lifeTime = 0.2f;
        Renderer renderer = blade.GetComponent<Renderer>()!;
        // The time in which the trail is stopped doesn't count for its limit of 0.2 seconds (6 frames).
        trail.emit = false;
        trail.emitTime = 0.2f;
        Step(10);

        trail.emit = true;
        blade.Transform.Position = new(101, 0, 0);
        Step();
        blade.Transform.Position = new(102, 0, 0);
        Step();
        Assert.Equal(101, renderer.Bounds.Min.X);
        Assert.Equal(102, renderer.Bounds.Max.X);

        trail.emit = false;
        trail.autoDestruct = true;
        Step(10);
        Assert.True(blade == null);
    }

    /// <summary>Creates a vertical blade that leaves a trail.</summary>
    private static (SceneObject Blade, SfxTrail Trail) CreateBlade()
    {
        var blade = new SceneObject("blade");
        var tip = new SceneObject("tip");
        tip.Transform.SetParent(blade.Transform);
        tip.Transform.LocalPosition = new(0, BLADE_LENGTH, 0);
        SfxTrail trail = blade.AddComponent<SfxTrail>();
        trail.baseGO = blade;
        trail.tipGO = tip;
        return (blade, trail);
    }

    [Fact]
    public void A_camera_can_have_fog_while_fog_is_turned_off()
    {
        var camera = new SceneObject("camera", typeof(Camera), typeof(CameraFogSetting), typeof(FogRecorder));
        Graphics.Fog = false;

        Step();

        Assert.True(camera.GetComponent<FogRecorder>()!.HadFog);
        Assert.False(Graphics.Fog);
    }

    /// <summary>Stores whether there was fog when the camera drew its last frame.</summary>
    private sealed class FogRecorder : Behaviour
    {
        public bool HadFog;

        protected override void OnBeforeRender(Camera camera) => HadFog = Graphics.Fog;
    }
}
