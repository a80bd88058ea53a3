using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Effect;
using Kestrun.Game;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

/// <summary>Effects of the scene itself and on its whole picture, as far as they show without a window.</summary>
public sealed class EffectMgrTests : StageTest
{
    private const int BLOW = 1, MARKER = 4;

    private readonly Camera mCamera = new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
    private readonly EffectMgr mEffects;

    public EffectMgrTests()
    {
        Open("resources_prefab*", "resources_shader*");
        Step();
        mEffects = Scene.effectMgr!;
        mEffects.OnAfter();
    }

    private ScreenEffect Picture => mEffects.screenEffect!;

    [Fact]
    public void Effects_of_the_scene_are_found_by_their_tag_and_hide_together()
    {
        long here = Scene.PlaySceneEffect(BLOW, new(1, 2, 3), 7, false, false);
        BaseEffect there = Scene.PlaySceneEffect2(BLOW, new(4, 5, 6), 8, false)!;
        Assert.True(here > 0 && here != there.id);
        Assert.Equal((new(4, 5, 6), GlobalContext.effectParent.Transform), (there.position, there.transform!.Parent));
        Scene.SetAllSceneEffectHide(true);
        Assert.False(there.isActive);
        Scene.SetAllSceneEffectHide(false);
        Scene.RemoveSceneEffect(BLOW, 7);
        Assert.True(there.IsPlaying());
        Scene.RemoveSceneEffect(there.id);
        Assert.True(there.IsDestory());
        Assert.Equal(0, Scene.PlaySceneEffect(12345, default, 0, false, false));
    }

    [Fact]
    public void An_effect_that_plays_goes_to_another_place_only_with_its_own_tag()
    {
        long one = Scene.PlaySceneEffect(BLOW, new(1, 2, 3), 7, true, false);
        long other = Scene.PlaySceneEffect(BLOW, new(4, 5, 6), 8, true, false);
        Assert.NotEqual(one, other);
        Assert.Equal(other, Scene.PlaySceneEffect(BLOW, new(7, 8, 9), 8, true, false));
    }

    [Fact]
    public void One_marker_shows_where_the_ground_was_tapped()
    {
        Tap(1);
        Step();
        Tap(2);
        Transform marker = Assert.Single(Markers());
        Assert.Equal(new(2, 0, 0), marker.Position);
        Scene.SendEvent(MgrEvent.OnTouchStop, []);
        Step();
        Assert.Empty(Markers());

        void Tap(float x) => Scene.SendEvent(MgrEvent.OnTouchGround, [x, 0f, 0f]);

        static List<Transform> Markers()
        {
            Transform all = GlobalContext.effectParent.Transform;
            return [.. Enumerable.Range(0, all.ChildCount).Select(all.GetChild).Where(child => child.SceneObject.ActiveSelf)];
        }
    }

    [Fact]
    public void What_a_scene_leaves_behind_serves_the_next_one()
    {
        Transform last = mEffects.PlaySceneEffect(MARKER, 0, 0, 0, 0, false, false)!.transform!;
        mEffects.Clear();
        Step();
        Assert.Equal(last, mEffects.PlaySceneEffect(MARKER, 0, 0, 0, 0, false, false)!.transform);
    }

    [Theory]
    [InlineData(0.4f, "0.05 2, 0.2 4, 0.37 2, 0.5 off")]
    [InlineData(0.19f, "0.05 4, 0.15 4, 0.3 off")]
    [InlineData(0, "0.05 4, 3 4")]
    public void A_radial_blur_swells_and_ebbs_if_there_is_time(float seconds, string expected)
    {
        mEffects.EnableRadialBlur(seconds, 0.5f, 4);
        float now = 0;
        IEnumerable<string> seen = expected.Split(", ").Select(moment =>
        {
            for (float until = float.Parse(moment.Split(' ')[0]); now < until - 0.001f; now += 0.005f)
                Step(1, 0.005f);
            float strength = Picture.GetImageEffectMaterial()!.GetFloat("_SampleStrength");
            return $"{moment.Split(' ')[0]} {(Picture.CurType == ScreenEffectType.None ? "off" : $"{MathF.Round(strength)}")}";
        });
        Assert.Equal(expected, string.Join(", ", seen));
    }

    [Fact]
    public void A_blur_that_ebbs_takes_no_other_effect_with_it_into_the_dark()
    {
        mEffects.EnableRadialBlur(0.4f, 0.5f, 4);
        Step(40, 0.005f);
        mEffects.EnableWhiteScreen(5);
        Assert.Equal(ScreenEffectType.BCS, Picture.CurType);
        while (Picture.CurType != ScreenEffectType.None)
        {
            Assert.Equal(5, Picture.GetImageEffectMaterial()!.GetFloat("_Brightness"));
            Step(1, 0.005f);
        }
    }

    [Fact]
    public void Scripts_choose_effects_by_number_and_the_first_end_counts()
    {
        Scene.SendEvent(MgrEvent.OnSceneEffect, [1L, 1.0, 0, 0]);
        Assert.Equal(ScreenEffectType.BCS, Picture.CurType);
        Step(1, 0.5f);
        Scene.SendEvent(MgrEvent.OnSceneEffect, [3, 5f, 0.25f, 0f]);
        Scene.SendEvent(MgrEvent.OnSceneEffect, [7, 0f, 0f, 0f]);
        Assert.Equal(ScreenEffectType.Bloom, Picture.CurType);
        Step(4, 0.2f);
        Assert.Equal(ScreenEffectType.None, Picture.CurType);
        Scene.SendEvent(MgrEvent.OnSceneEffect, [4, 0f, 0f, 0f]);
        Assert.Equal(ScreenEffectType.WaterWave, Picture.CurType);
        Scene.SendEvent(MgrEvent.OnSceneEffect, [0, 0f, 0f, 0f]);
        Assert.Equal(ScreenEffectType.None, Picture.CurType);
    }

    [Fact]
    public void Time_returns_after_so_many_real_seconds_and_with_the_next_scene()
    {
        mEffects.EnableBulletTime(1, 0);
        Assert.Equal(1, Time.Scale);
        mEffects.EnableBulletTime(1, 0.1f);
        Step(2, 0.4f);
        Assert.Equal(0.1f, Time.Scale);
        Step(4, 0.4f);
        Assert.Equal(1, Time.Scale);

        mEffects.EnableBulletTime(1, 0.1f);
        GlobalContext.tweenManager.DoChangeBefore();
        mEffects.OnBefore();
        Assert.Equal(1, Time.Scale);
        // Who slows time for good has to bring it back himself.
        mEffects.EnableBulletTime(0, 0.5f);
        mEffects.OnBefore();
        Assert.Equal(0.5f, Time.Scale);
    }

    [Fact]
    public void The_world_is_drawn_for_the_cover_until_the_scene_ends()
    {
        Assert.Null(mCamera.Target);
        mEffects.ScreenEffectFadeIn(1);
        Material cover = Picture.GetImageEffectMaterial()!;
        Assert.Equal((Picture.GetRenderTexture(), 0), (mCamera.Target, cover.GetFloat("_Brightness")));
        Step(2, 0.25f);
        Assert.Equal(0.5f, cover.GetFloat("_Brightness"), 0.01f);
        Step(3, 0.4f);
        Assert.Equal((ScreenEffectType.None, cover.MainTexture), (Picture.CurType, mCamera.Target));
        mEffects.ScreenEffectFadeIn(0);
        Assert.Equal(ScreenEffectType.None, Picture.CurType);

        mEffects.OnBefore();
        Step();
        Assert.Null(mCamera.Target);
        Assert.Null(SceneObject.Find("image_effect_camera"));
        mEffects.EnableBloom(0.3f);
        Assert.Equal(mCamera.Target, Picture.GetImageEffectMaterial()!.MainTexture);
    }

    [Fact]
    public void Without_a_cover_the_world_goes_on_being_shown()
    {
        EngineObject.DestroyNow(mCamera.SceneObject);
        mEffects.EnableWhiteScreen(0);
        Assert.Equal((ScreenEffectType.None, null), (Picture.CurType, Picture.GetImageEffectMaterial()));
        Picture.RunFadeTween(1, isFadeIn: true);
        mEffects.DisableImageEffect();
    }

    [Fact]
    public void A_still_picture_is_no_longer_drawn_and_the_world_comes_back()
    {
        mCamera.CullingMask = 6;
        mEffects.SetCustomScreenEffect(true, true);
        Assert.Equal((6, Picture.GetRenderTexture()), (mCamera.CullingMask, mCamera.Target));
        Step();
        Assert.Equal((0, null), (mCamera.CullingMask, mCamera.Target));
        Picture.EnableGrayScale(1, false);
        Assert.Null(mCamera.Target);
        mEffects.DisableImageEffect();
        mEffects.SetCustomScreenEffect(false, false);
        Assert.Equal((6, Picture.GetRenderTexture()), (mCamera.CullingMask, mCamera.Target));

        // The cover shows the first one too, and lets the world in again.
        mEffects.OnBefore();
        mEffects.SetCustomScreenEffect(true, true);
        Assert.Equal(Picture.GetRenderTexture(), Picture.GetImageEffectMaterial()!.MainTexture);
        Step();
        mEffects.SetCustomScreenEffect(true, false);
        Step();
        Assert.Equal((6, Picture.GetRenderTexture()), (mCamera.CullingMask, mCamera.Target));

        // Back within a frame: nothing was hidden yet.
        mEffects.SetCustomScreenEffect(true, true);
        mEffects.SetCustomScreenEffect(false, false);
        Step();
        Assert.Equal(6, mCamera.CullingMask);
    }

    /// <summary>With all that there was to see before, and what glowed.</summary>
    [Fact]
    public void Glow_that_ends_behind_a_still_picture_leaves_the_world_to_come_back()
    {
        mCamera.CullingMask = 6;
        mEffects.EnableHDR(2, 2);
        CatlikeBloomEffect glow = mCamera.SceneObject.AddComponent<CatlikeBloomEffect>();
        Step();
        mEffects.SetCustomScreenEffect(true, true);
        Step();
        EngineObject.DestroyNow(glow);
        Step();
        Assert.Equal(0, mCamera.CullingMask);
        mEffects.SetCustomScreenEffect(false, false);
        Step();
        Assert.Equal(6 | Layers.Mask("Bloom"), mCamera.CullingMask);
    }

    /// <summary>The cover would go on showing the last picture.</summary>
    [Fact]
    public void An_effect_that_begins_as_a_stack_of_others_leaves_the_camera_shows_the_world()
    {
        KxPostEffect stack = mCamera.SceneObject.AddComponent<KxPostEffect>();
        Step();
        mEffects.EnableHDR(2, 2);
        EngineObject.DestroyNow(stack);
        Assert.Equal(Picture.GetRenderTexture(), mCamera.Target);
    }

    [Fact]
    public void A_still_picture_is_taken_again_in_a_window_of_another_size()
    {
        mCamera.CullingMask = 6;
        mEffects.SetCustomScreenEffect(true, true);
        Step();
        RenderTexture old = Picture.GetRenderTexture();
        int drawnInto = 0;
        mCamera.SceneObject.AddComponent<Watcher>().Seen = camera =>
            drawnInto = camera.CullingMask == 6 ? camera.PixelWidth : 0;
        Engine.Screen.Resize(800, 600);
        Step();
        Assert.NotSame(old, Picture.GetRenderTexture());
        Assert.Equal((Picture.GetRenderTexture().Width, 0, null), (drawnInto, mCamera.CullingMask, mCamera.Target));
        Assert.Equal(Picture.GetRenderTexture(), Picture.GetImageEffectMaterial()!.MainTexture);
        Step();
        Assert.Equal(0, drawnInto);
        mEffects.SetCustomScreenEffect(false, false);
        Assert.Equal(6, mCamera.CullingMask);
    }

    private sealed class Watcher : Behaviour
    {
        public Action<Camera>? Seen;

        protected override void OnBeforeRender(Camera camera) => Seen?.Invoke(camera);
    }

    [Fact]
    public void A_simpler_picture_of_the_world_has_fewer_pixels()
    {
        mEffects.EnableHDR(2, 2);
        GlobalContext.performManager.SetQuality(PerformManager.LOW);
        Assert.Equal(0.8f, Scene.GetResolutionRatio(), 0.01f);
        Assert.Equal(Picture.GetRenderTexture(), mCamera.Target);
        // What stands in the middle of the world stands in the middle of the screen.
        Assert.True(WindowHelper.WorldToUIPos(mCamera.Transform.Position + mCamera.Transform.Forward * 5).Length() < 1);
        GlobalContext.performManager.SetQuality(PerformManager.MID);
        Assert.Equal(1, Scene.GetResolutionRatio());
    }
}
