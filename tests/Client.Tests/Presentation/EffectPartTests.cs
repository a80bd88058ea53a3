using System.Numerics;
using Engine;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Presentation;

/// <summary>What effects' templates carry.</summary>
public sealed class EffectPartTests : WorldTest
{
    [Fact]
    public void A_part_comes_later_each_time_that_its_effect_plays()
    {
        var effect = new SceneObject("effect");
        var part = new SceneObject("part");
        part.Transform.SetParent(effect.Transform);
        part.AddComponent<SfxDelay>().delayTime = 0.1f;
        part.SetActive(false);
        part.SetActive(true);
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
    public void A_part_ends_in_time()
    {
        var part = new SceneObject("part");
        part.AddComponent<SfxDestroy>().destoryTime = 0.1f;
        Step(2);
        Assert.True(part != null);
        Step(4);
        Assert.True(part == null);
    }

    [Theory]
    [InlineData(SfxFaceCamera.NormalDir.PositiveX, 1, 0, 0)]
    [InlineData(SfxFaceCamera.NormalDir.NegativeY, 0, -1, 0)]
    [InlineData(SfxFaceCamera.NormalDir.PositiveY, 0, 1, 0)]
    [InlineData(SfxFaceCamera.NormalDir.NegativeZ, 0, 0, -1)]
    public void A_side_stays_turned_to_the_camera(SfxFaceCamera.NormalDir dir, float x, float y, float z)
    {
        var eye = new SceneObject("eye", typeof(Camera)) { Tag = "MainCamera" };
        eye.Transform.Position = new(3, 4, 5);
        var part = new SceneObject("part");
        part.AddComponent<SfxFaceCamera>().normalDir = dir;
        Step();
        Assert.Equal(0, Angles.GetAngle(new(3, 4, 5), part.Transform.TransformDirection(new(x, y, z))), 0.1f);
    }

    [Fact]
    public void A_blades_band_follows_it_fades_and_doesnt_lead_to_where_it_is_used_next()
    {
        var blade = new SceneObject("blade");
        var tip = new SceneObject("tip");
        tip.Transform.SetParent(blade.Transform);
        tip.Transform.LocalPosition = new(0, 1, 0);
        SfxTrail trail = blade.AddComponent<SfxTrail>();
        (trail.baseGO, trail.tipGO, trail.lifeTime) = (blade, tip, 0.2f);
        Renderer band = blade.GetComponent<Renderer>()!;
        for (int i = 1; i <= 10; i++)
        {
            blade.Transform.Position = new(i, 0, 0);
            Step();
        }
        Assert.Equal(10, band.Bounds.Max.X);
        Assert.InRange(band.Bounds.Min.X, 3, 5);
        Assert.Equal(1, band.Bounds.Max.Y);
        Allocations.AssertNone(() =>
        {
            blade.Transform.Position += Vector3.UnitX;
            Step();
        });

        blade.SetActive(false);
        blade.Transform.Position = new(100, 0, 0);
        blade.SetActive(true);
        Step();
        Assert.Equal(100, band.Bounds.Min.X);

        // It may be switched on at any time, and for a while.
        (trail.emit, trail.emitTime) = (false, 0.2f);
        Step(10);
        trail.emit = true;
        blade.Transform.Position = new(101, 0, 0);
        Step();
        blade.Transform.Position = new(102, 0, 0);
        Step();
        Assert.Equal((101, 102), (band.Bounds.Min.X, band.Bounds.Max.X));
        trail.emit = false;
        trail.autoDestruct = true;
        Step(10);
        Assert.True(blade == null);
    }

    [Fact]
    public void One_camera_has_fog_of_its_own()
    {
        var eye = new SceneObject("eye", typeof(Camera), typeof(CameraFogSetting), typeof(SeesFog));
        Graphics.Fog = false;
        Step();
        Assert.Equal((true, false), (eye.GetComponent<SeesFog>()!.Seen, Graphics.Fog));
    }

    private sealed class SeesFog : Behaviour
    {
        public bool Seen;

        protected override void OnBeforeRender(Camera camera) => Seen = Graphics.Fog;
    }
}
