using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Effect;
using Kestrun.Game;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

/// <summary>The effects that belong to a scene, and those on the whole image. These tests need no window.</summary>
public sealed class EffectMgrTests : StageTest
{
    // Rows of the table "effect".
    private const int HIT_EFFECT = 1;
    private const int MARKER_EFFECT = 4;

    /// <summary>The layers that the main camera draws in the tests with a frozen image.</summary>
    private const int WORLD_LAYERS = 6;

    private readonly Camera mCamera = new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
    private readonly EffectMgr mEffects;

    public EffectMgrTests()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        Step();
        mEffects = Scene.effectMgr!;
        mEffects.OnAfter();
    }

    private ScreenEffect ScreenEffect => mEffects.screenEffect!;

    /// <summary>The material of the cover, which shows the image of the world with the current effect.</summary>
    private Material CoverMaterial => ScreenEffect.GetImageEffectMaterial()!;

    [Fact]
    public void Scene_effects_can_be_hidden_together_and_removed_by_their_tag_or_ID()
    {
        const int TAG = 7;
        const int OTHER_TAG = 8;
        long id = Scene.PlaySceneEffect(HIT_EFFECT, new(1, 2, 3), TAG, useCache: false, isLoadLater: false);
        BaseEffect other = Scene.PlaySceneEffect2(HIT_EFFECT, new(4, 5, 6), OTHER_TAG, useCache: false)!;
        Assert.True(id > 0);
        Assert.NotEqual(id, other.id);
        Assert.Equal(new(4, 5, 6), other.position);
        Assert.Equal(GlobalContext.effectParent.Transform, other.transform!.Parent);

        Scene.SetAllSceneEffectHide(true);
        Assert.False(other.isActive);
        Scene.SetAllSceneEffectHide(false);

        // This removes only the first effect, because the other one has another tag.
        Scene.RemoveSceneEffect(HIT_EFFECT, TAG);
        Assert.True(other.IsPlaying());
        Scene.RemoveSceneEffect(other.id);
        Assert.True(other.IsDestory());
    }

    [Fact]
    public void An_unknown_effect_isnt_played() =>
        Assert.Equal(0, Scene.PlaySceneEffect(12345, default, 0, useCache: false, isLoadLater: false));

    [Fact]
    public void A_playing_effect_is_reused_only_for_the_same_tag()
    {
        long first = Play(new(1, 2, 3), tag: 7);
        long second = Play(new(4, 5, 6), tag: 8);
        Assert.NotEqual(first, second);

        Assert.Equal(second, Play(new(7, 8, 9), tag: 8));

        long Play(Vector3 position, int tag) =>
            Scene.PlaySceneEffect(HIT_EFFECT, position, tag, useCache: true, isLoadLater: false);
    }

    [Fact]
    public void One_marker_shows_where_the_player_last_tapped_the_ground()
    {
        TapGround(1);
        Step();
        TapGround(2);
        Transform marker = Assert.Single(GetVisibleEffects());
        Assert.Equal(new(2, 0, 0), marker.Position);

        Scene.SendEvent(MgrEvent.OnTouchStop, []);
        Step();
        Assert.Empty(GetVisibleEffects());

        void TapGround(float x) => Scene.SendEvent(MgrEvent.OnTouchGround, [x, 0f, 0f]);

        static List<Transform> GetVisibleEffects()
        {
            Transform container = GlobalContext.effectParent.Transform;
            List<Transform> visible = [];
            for (int i = 0; i < container.ChildCount; i++)
            {
                Transform effect = container.GetChild(i);
                if (effect.SceneObject.ActiveSelf)
                    visible.Add(effect);
            }
            return visible;
        }
    }

    [Fact]
    public void The_next_scene_reuses_the_objects_of_the_last_scenes_effects()
    {
        Transform effectObject = PlayMarker();

        mEffects.Clear();
        Step();

        Assert.Equal(effectObject, PlayMarker());

        Transform PlayMarker() =>
            mEffects.PlaySceneEffect(MARKER_EFFECT, 0, 0, 0, tagId: 0, useCache: false, isLoadLater: false)!.transform!;
    }

    [Fact]
    public void A_radial_blur_fades_in_and_out()
    {
        const float STRENGTH = 4;
        mEffects.EnableRadialBlur(seconds: 0.4f, sampleDist: 0.5f, STRENGTH);

        // The blur fades in for 0.1 seconds, stays for 0.2 seconds, and fades out for 0.1 seconds.
        PassTime(0.05f);
        AssertBlurStrength(STRENGTH / 2);
        PassTime(0.15f);
        AssertBlurStrength(STRENGTH);
        // Each step begins two frames after the end of the one before. So the middle of the last fade isn't after 0.35
        // seconds, but after 0.37.
        PassTime(0.17f);
        AssertBlurStrength(STRENGTH / 2);

        PassTime(0.13f);
        Assert.Equal(ScreenEffectType.None, ScreenEffect.CurType);
    }

    [Fact]
    public void A_radial_blur_that_is_too_short_for_both_fades_has_none()
    {
        // Each fade would take 0.1 seconds.
        mEffects.EnableRadialBlur(seconds: 0.19f, sampleDist: 0.5f, sampleStrength: 4);

        PassTime(0.05f);
        AssertBlurStrength(4);
        PassTime(0.1f);
        AssertBlurStrength(4);
        PassTime(0.15f);
        Assert.Equal(ScreenEffectType.None, ScreenEffect.CurType);
    }

    [Fact]
    public void A_radial_blur_without_a_duration_stays()
    {
        mEffects.EnableRadialBlur(seconds: 0, sampleDist: 0.5f, sampleStrength: 4);

        PassTime(0.05f);
        AssertBlurStrength(4);
        PassTime(2.95f);
        AssertBlurStrength(4);
    }

    /// <summary>Lets time pass in frames of 5 milliseconds.</summary>
    private void PassTime(float seconds)
    {
        const float FRAME_TIME = 0.005f;
        Step((int)MathF.Round(seconds / FRAME_TIME), FRAME_TIME);
    }

    private void AssertBlurStrength(float expected)
    {
        Assert.Equal(ScreenEffectType.RadialBlur, ScreenEffect.CurType);
        Assert.Equal(expected, CoverMaterial.GetFloat("_SampleStrength"), 0.5f);
    }

    [Fact]
    public void A_blur_that_fades_out_doesnt_darken_the_effect_that_has_replaced_it()
    {
        const float WHITE_SCREEN_BRIGHTNESS = 5;
        mEffects.EnableRadialBlur(seconds: 0.4f, sampleDist: 0.5f, sampleStrength: 4);
        PassTime(0.2f);

        mEffects.EnableWhiteScreen(seconds: 5);

        // The white screen is an effect that changes the brightness (BCS). It ends together with the blur. Until then, it must
        // keep its full brightness.
        Assert.Equal(ScreenEffectType.BCS, ScreenEffect.CurType);
        while (ScreenEffect.CurType != ScreenEffectType.None)
        {
            Assert.Equal(WHITE_SCREEN_BRIGHTNESS, CoverMaterial.GetFloat("_Brightness"));
            Step(1, 0.005f);
        }
    }

    /// <summary>Scripts send the number of an effect and its arguments. Their numbers have different types.</summary>
    [Fact]
    public void Scripts_request_screen_effects_by_number()
    {
        const int UNKNOWN_EFFECT = 7;
        // The first argument after the effect is its duration. A second one is the strength of the bloom. The white
        // screen is a very bright image, so it uses the effect for brightness, contrast and saturation (BCS).
        SendSceneEffect((long)EffectMgr.ScreenEffectType.WhiteScreen, 1.0, 0, 0);
        Assert.Equal(ScreenEffectType.BCS, ScreenEffect.CurType);

        Step(1, 0.5f);
        SendSceneEffect((int)EffectMgr.ScreenEffectType.Bloom, 5f, 0.25f, 0f);
        SendSceneEffect(UNKNOWN_EFFECT, 0f, 0f, 0f);
        Assert.Equal(ScreenEffectType.Bloom, ScreenEffect.CurType);

        // The duration of the white screen is over. The client then ends the current effect, whichever it is, so the
        // bloom ends before its own 5 seconds are over.
        Step(4, 0.2f);
        Assert.Equal(ScreenEffectType.None, ScreenEffect.CurType);

        SendSceneEffect((int)EffectMgr.ScreenEffectType.WaterWave, 0f, 0f, 0f);
        Assert.Equal(ScreenEffectType.WaterWave, ScreenEffect.CurType);
        SendSceneEffect((int)EffectMgr.ScreenEffectType.None, 0f, 0f, 0f);
        Assert.Equal(ScreenEffectType.None, ScreenEffect.CurType);

        void SendSceneEffect(params object?[] args) => Scene.SendEvent(MgrEvent.OnSceneEffect, args);
    }

    [Fact]
    public void Slow_motion_ends_after_its_duration_in_real_time()
    {
        // A scale of 0 is ignored.
        mEffects.EnableBulletTime(seconds: 1, scale: 0);
        Assert.Equal(1, Time.Scale);

        mEffects.EnableBulletTime(seconds: 1, scale: 0.1f);
        Step(2, 0.4f);
        Assert.Equal(0.1f, Time.Scale);
        Step(4, 0.4f);
        Assert.Equal(1, Time.Scale);
    }

    [Fact]
    public void A_change_of_scene_ends_slow_motion_unless_it_has_no_duration()
    {
        mEffects.EnableBulletTime(seconds: 1, scale: 0.1f);
        BeginChangeOfScene();
        Assert.Equal(1, Time.Scale);

        mEffects.EnableBulletTime(seconds: 0, scale: 0.5f);
        BeginChangeOfScene();
        Assert.Equal(0.5f, Time.Scale);

        void BeginChangeOfScene()
        {
            GlobalContext.tweenManager.DoChangeBefore();
            mEffects.OnBefore();
        }
    }

    [Fact]
    public void The_world_is_drawn_into_the_covers_texture_from_the_first_effect_until_the_scene_ends()
    {
        Assert.Null(mCamera.Target);

        mEffects.ScreenEffectFadeIn(seconds: 1);
        Material cover = CoverMaterial;
        Assert.Equal(ScreenEffect.GetRenderTexture(), mCamera.Target);

        // The cover stays after the effect has ended.
        Step(5, 0.4f);
        Assert.Equal(ScreenEffectType.None, ScreenEffect.CurType);
        Assert.Equal(cover.MainTexture, mCamera.Target);

        mEffects.OnBefore();
        Step();
        Assert.Null(mCamera.Target);
        Assert.Null(SceneObject.Find("image_effect_camera"));

        // The next scene gets a new cover.
        mEffects.EnableBloom(factor: 0.3f);
        Assert.Equal(mCamera.Target, CoverMaterial.MainTexture);
    }

    [Fact]
    public void The_image_becomes_brighter_while_it_fades_in()
    {
        mEffects.ScreenEffectFadeIn(seconds: 1);
        Assert.Equal(0, CoverMaterial.GetFloat("_Brightness"));

        Step(2, 0.25f);
        Assert.Equal(0.5f, CoverMaterial.GetFloat("_Brightness"), 0.01f);
    }

    [Fact]
    public void Fading_in_without_a_duration_has_no_effect()
    {
        mEffects.ScreenEffectFadeIn(seconds: 0);

        Assert.Equal(ScreenEffectType.None, ScreenEffect.CurType);
    }

    [Fact]
    public void Without_a_main_camera_there_is_no_effect()
    {
        EngineObject.DestroyNow(mCamera.SceneObject);

        mEffects.EnableWhiteScreen(seconds: 0);

        Assert.Equal(ScreenEffectType.None, ScreenEffect.CurType);
        Assert.Null(ScreenEffect.GetImageEffectMaterial());
        // These calls do nothing.
        ScreenEffect.RunFadeTween(fadeTime: 1, isFadeIn: true);
        mEffects.DisableImageEffect();
    }

    [Fact]
    public void The_world_isnt_drawn_while_its_image_is_frozen()
    {
        mCamera.CullingMask = WORLD_LAYERS;

        // The next frame is the one that is frozen.
        FreezeImage();
        AssertWorldIsDrawn();
        Step();
        AssertNothingIsDrawn();

        // This effect changes the frozen image, so the camera still has no texture into which it could draw.
        ScreenEffect.EnableGrayScale(grayScale: 1, affectUI: false);
        Assert.Null(mCamera.Target);
        mEffects.DisableImageEffect();

        ReleaseImage();
        AssertWorldIsDrawn();
    }

    [Fact]
    public void The_cover_can_show_the_moving_world_after_a_frozen_image()
    {
        mCamera.CullingMask = WORLD_LAYERS;
        FreezeImage();
        Assert.Equal(ScreenEffect.GetRenderTexture(), CoverMaterial.MainTexture);
        Step();

        mEffects.SetCustomScreenEffect(enable: true, hideMainCamera: false);
        Step();

        AssertWorldIsDrawn();
    }

    [Fact]
    public void An_image_that_is_frozen_and_released_in_the_same_frame_doesnt_hide_the_world()
    {
        mCamera.CullingMask = WORLD_LAYERS;

        FreezeImage();
        ReleaseImage();
        Step();

        Assert.Equal(WORLD_LAYERS, mCamera.CullingMask);
    }

    private void FreezeImage() => mEffects.SetCustomScreenEffect(enable: true, hideMainCamera: true);

    /// <summary>Shows the moving world again after a frozen image.</summary>
    private void ReleaseImage() => mEffects.SetCustomScreenEffect(enable: false, hideMainCamera: false);

    /// <summary>
    /// Starts an effect on the whole image. While there is one, the camera draws into a texture. The cover, a rectangle in
    /// front of another camera, shows this texture on the screen.
    /// </summary>
    private void StartImageEffect() => mEffects.EnableHDR(exposure: 2, whitePoint: 2);

    private void AssertWorldIsDrawn()
    {
        Assert.Equal(WORLD_LAYERS, mCamera.CullingMask);
        Assert.Equal(ScreenEffect.GetRenderTexture(), mCamera.Target);
    }

    private void AssertNothingIsDrawn()
    {
        Assert.Equal(0, mCamera.CullingMask);
        Assert.Null(mCamera.Target);
    }

    [Fact]
    public void If_a_glow_ends_while_the_image_is_frozen_the_world_is_drawn_completely_afterwards()
    {
        mCamera.CullingMask = WORLD_LAYERS;
        // The glow needs a camera that draws into a texture.
        StartImageEffect();
        CatlikeBloomEffect glow = mCamera.SceneObject.AddComponent<CatlikeBloomEffect>();
        Step();
        FreezeImage();
        Step();

        EngineObject.DestroyNow(glow);
        Step();
        Assert.Equal(0, mCamera.CullingMask);

        // A camera of the glow has drawn the objects in the layer "Bloom". Now the main camera draws them again.
        ReleaseImage();
        Step();
        Assert.Equal(WORLD_LAYERS | Layers.Mask("Bloom"), mCamera.CullingMask);
    }

    /// <summary>If the camera drew to the screen instead, the cover would continue to show the last frame.</summary>
    [Fact]
    public void During_an_image_effect_the_camera_still_draws_into_a_texture_after_its_KxPostEffect_was_destroyed()
    {
        KxPostEffect postEffect = mCamera.SceneObject.AddComponent<KxPostEffect>();
        Step();
        StartImageEffect();

        EngineObject.DestroyNow(postEffect);

        Assert.Equal(ScreenEffect.GetRenderTexture(), mCamera.Target);
    }

    [Fact]
    public void A_frozen_image_is_drawn_once_more_when_the_size_of_the_window_changes()
    {
        mCamera.CullingMask = WORLD_LAYERS;
        FreezeImage();
        Step();
        RenderTexture oldTexture = ScreenEffect.GetRenderTexture();
        RenderRecorder recorder = mCamera.SceneObject.AddComponent<RenderRecorder>();

        Engine.Screen.Resize(800, 600);
        Step();
        RenderTexture newTexture = ScreenEffect.GetRenderTexture();
        Assert.NotSame(oldTexture, newTexture);
        Assert.Equal(WORLD_LAYERS, recorder.LastCullingMask);
        Assert.Equal(newTexture.Width, recorder.LastWidth);
        Assert.Equal(newTexture, CoverMaterial.MainTexture);

        // After this frame, the camera draws nothing again.
        AssertNothingIsDrawn();
        Step();
        Assert.Equal(0, recorder.LastCullingMask);

        ReleaseImage();
        Assert.Equal(WORLD_LAYERS, mCamera.CullingMask);
    }

    /// <summary>Stores what the camera has drawn in the last frame.</summary>
    private sealed class RenderRecorder : Behaviour
    {
        public int LastCullingMask { get; private set; }
        public int LastWidth { get; private set; }

        protected override void OnBeforeRender(Camera camera)
        {
            LastCullingMask = camera.CullingMask;
            LastWidth = camera.PixelWidth;
        }
    }

    [Fact]
    public void At_a_low_quality_the_world_is_drawn_with_fewer_pixels()
    {
        StartImageEffect();

        // A low quality means 240 pixels per inch. The screen is assumed to have 300.
        GlobalContext.performManager.SetQuality(PerformManager.LOW);
        Assert.Equal(240 / 300f, Scene.GetResolutionRatio(), 0.01f);
        Assert.Equal(ScreenEffect.GetRenderTexture(), mCamera.Target);
        // A point in the middle of the view is still in the middle of the screen.
        Vector3 pointInFront = mCamera.Transform.Position + mCamera.Transform.Forward * 5;
        Assert.True(WindowHelper.WorldToUIPos(pointInFront).Length() < 1);

        GlobalContext.performManager.SetQuality(PerformManager.MID);
        Assert.Equal(1, Scene.GetResolutionRatio());
    }
}
