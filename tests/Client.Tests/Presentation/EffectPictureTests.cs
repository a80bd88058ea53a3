/*
 * Renders a fixed view of the valley with one effect setup after another and compares the result
 * with a stored picture only once, at the end. Each setup is stepped for some frames, then
 * AddScreenshot copies the window into the next cell of a shared pixel array, so the order of the
 * calls decides where a picture lands. The effect manager's effects come first, then components
 * that are added to the camera and destroyed again, and finally a menu view of an entity.
 */
using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Effect;
using Kestrun.Game;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

/// <summary>Compares the effects on the whole image. Their screenshots are combined into one image.</summary>
public sealed class EffectPictureTests : PictureTest
{
    /// <summary>
    /// The test takes exactly 12 screenshots, which fill the 3 x 4 cells. A 13th would get a
    /// negative offset in AddScreenshot and throw, so raise ROWS before adding more.
    /// </summary>
    private const int COLUMNS = 3;
    private const int ROWS = 4;
    // The size of each screenshot.
    private const int WIDTH = 284;
    private const int HEIGHT = 160;

    private readonly Color32[] mCombinedImage = new Color32[COLUMNS * WIDTH * ROWS * HEIGHT];
    private int mScreenshotCount;

    /// <summary>
    /// The window has the size of one cell, so that the pixels read from the screen fit it row for
    /// row.
    /// </summary>
    protected override HostOptions Options => base.Options with { Window = true, Width = WIDTH, Height = HEIGHT };

    [WindowFact]
    public void All_effects_on_the_whole_image_look_as_before()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();
        Camera camera = Camera.Main!;
        camera.Transform.Position = new(-3.5f, 2.7f, 2.5f);
        camera.Transform.LookAt(new(-4.3f, 1.8f, -8));
        // The lamp copies the camera's rotation once, so the camera must already be in place here.
        SceneObject lamp = CreateLamp(camera);
        ComponentOwner dancer = CreateDancer();
        EffectMgr effects = Scene.effectMgr!;

        // The effects that the cover shows.
        AddScreenshot();
        effects.screenEffect!.EnableGrayScale(grayScale: 1, affectUI: false);
        AddScreenshot();
        effects.EnableBCS(brightness: 0.7f, contrast: 1.3f, saturation: 1.6f);
        AddScreenshot();
        effects.EnableHDR(exposure: 3, whitePoint: 2);
        AddScreenshot();
        effects.EnableRadialBlur(sampleDist: 0.5f, sampleStrength: 2);
        AddScreenshot();
        effects.EnableBloom(factor: 0.5f);
        AddScreenshot();
        effects.EnableWaterWave();
        AddSecondWaterWave(effects);
        effects.Clear();

        // The effects that are components of the camera.
        AddScreenshotWith<RapidBlurEffect>();
        AddScreenshotWith<RadialBlurEffect>();
        AddScreenshotWith<PostEffect>(effect =>
        {
            effect.enableBCS = true;
            effect.enableRadialBlur = true;
            effect.saturation = 0;
        });

        // Only the lamp glows now. The stone hides a part of it.
        lamp.Layer = Layers.IndexOf("Bloom");
        camera.Target = new RenderTexture(WIDTH, HEIGHT);
        AddScreenshotWith<CatlikeBloomEffect>(effect =>
        {
            effect.iterations = 5;
            effect.upSample = true;
            effect.boxSample = true;
        });
        // The texture serves only the bloom screenshot. The menu picture uses the main camera
        // without it.
        camera.Target = null;

        // This comes last because it leaves its blur, camera and window in the scene, where they
        // would show up in later screenshots.
        ShowInMenu(dancer);
        AddScreenshot();
        Pictures.Compare("effects", COLUMNS * WIDTH, ROWS * HEIGHT, mCombinedImage);

        void AddScreenshotWith<T>(Action<T>? prepare = null) where T : Behaviour
        {
            T effect = camera.SceneObject.AddComponent<T>();
            prepare?.Invoke(effect);
            AddScreenshot();
            // Removed at once, so that the next screenshot doesn't contain this effect too.
            EngineObject.DestroyNow(effect);
        }
    }

    /// <summary>Checks that a second wave is visible after the first one has left the image.</summary>
    private void AddSecondWaterWave(EffectMgr effects)
    {
        // The first wave needs this time to leave the image. The pixels read afterwards are the
        // baseline, with the manager's other effects still in place.
        Step(60);
        Color32[] withoutWave = Screen.ReadPixels();

        effects.EnableWaterWave();
        AddScreenshot(frames: 15);

        // At least 2 % of the pixels must have changed clearly.
        int changed = Screen.ReadPixels().Zip(withoutWave).Count(pixels => Math.Abs(pixels.First.G - pixels.Second.G) > 12);
        // With 284 x 160 = 45440 pixels the limit is 908, so at least 909 must differ by more than
        // 12 in their green value.
        Assert.True(changed > withoutWave.Length / 50, $"only {changed} pixels have changed");
    }

    /// <summary>Adds a screenshot to the combined image, row by row from the top.</summary>
    private void AddScreenshot(int frames = 3)
    {
        Step(frames);
        Color32[] screenshot = Screen.ReadPixels();
        int left = mScreenshotCount % COLUMNS * WIDTH;
        // Row 0 of the array is the bottom of the image, so the first screenshots get the highest
        // offsets. For example, the fifth one (count 4) has left = 1 * 284 = 284 and bottom = (3 -
        // 1) * 160 = 320.
        int bottom = (ROWS - 1 - mScreenshotCount / COLUMNS) * HEIGHT;
        for (int y = 0; y < HEIGHT; y++)
            screenshot.AsSpan(y * WIDTH, WIDTH).CopyTo(mCombinedImage.AsSpan((bottom + y) * COLUMNS * WIDTH + left));
        mScreenshotCount++;
    }

    private static SceneObject CreateLamp(Camera camera)
    {
        var lamp = new SceneObject("lamp");
        lamp.Transform.Position = new(-5.6f, 1.4f, -7);
        lamp.Transform.Rotation = camera.Transform.Rotation;
        lamp.Transform.LocalScale = new(0.7f);
        MeshRenderer renderer = lamp.AddComponent<MeshRenderer>();
        renderer.Mesh = Mesh.Quad;
        renderer.SharedMaterial = new Material(Shader.Find("Engine/Unlit")) { Color = new(1, 0.9f, 0.6f) };
        return lamp;
    }

    private ComponentOwner CreateDancer()
    {
        ComponentOwner dancer = ComponentOwner.CreateOwner(Scene, 1, new PlayerModel());
        KxMaterial material = CreateComponent(new KxMaterial(), dancer.Listener);
        // This is about 700 units from the main camera, far away from the view that the other
        // screenshots show.
        dancer.SetModel(1, new(500, 0, 500));
        material.SetMaterialEffect(KxMaterial.EffectType.UIPlayer, 0.4f, 60f, 1f);
        return dancer;
    }

    /// <summary>Shows an entity as a menu does: with a glow, in front of the blurred world.</summary>
    private static void ShowInMenu(ComponentOwner entity)
    {
        Camera.Main!.SceneObject.AddComponent<RapidBlurEffect>();
        Camera camera = new SceneObject("menu camera").AddComponent<Camera>();
        camera.Target = new RenderTexture(110, 150);
        camera.Background = default;
        camera.FieldOfView = 30;
        camera.Depth = -1;
        // The entity is about 4 units away, so it is well within this range, while the distant
        // valley is cut off.
        camera.Far = 20;
        camera.Transform.Position = entity.Model.position + new Vector3(0.3f, 1.1f, 4);
        camera.Transform.LookAt(entity.Model.position + new Vector3(0, 0.9f, 0));
        camera.SceneObject.AddComponent<KxPostEffect>().EnableBloom(true);

        var window = new SceneObject("window", typeof(Canvas));
        RawImage image = new SceneObject("image").AddComponent<RawImage>();
        image.Transform.SetParent(window.Transform, keepWorld: false);
        ((RectTransform)image.Transform).SizeDelta = new(110, 150);
        // The image has the same size as the texture, 110 x 150. Change both together, or the
        // entity looks stretched.
        image.Texture = camera.Target;
    }
}
