using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Effect;
using Kestrun.Game;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

/// <summary>What the whole picture can go through, on one sheet.</summary>
public sealed class EffectPictureTests : PictureTest
{
    private const int COLUMNS = 3, ROWS = 4, WIDTH = 284, HEIGHT = 160;

    private readonly Color32[] mSheet = new Color32[COLUMNS * WIDTH * ROWS * HEIGHT];
    private int mCount;

    protected override HostOptions Options => base.Options with { Window = true, Width = WIDTH, Height = HEIGHT };

    [WindowFact]
    public void The_valley_fades_glows_ripples_and_blurs()
    {
        Open("resources_prefab*", "resources_shader*", "scene_valley");
        OpenValley();
        Camera camera = Camera.Main!;
        camera.Transform.Position = new(-3.5f, 2.7f, 2.5f);
        camera.Transform.LookAt(new(-4.3f, 1.8f, -8));
        SceneObject lamp = PlaceLamp(camera);
        Being dancer = PlaceDancer();
        EffectMgr effects = Scene.effectMgr!;

        Take();
        effects.screenEffect!.EnableGrayScale(1, false);
        Take();
        effects.EnableBCS(0.7f, 1.3f, 1.6f);
        Take();
        effects.EnableHDR(3, 2);
        Take();
        effects.EnableRadialBlur(0.5f, 2);
        Take();
        effects.EnableBloom(0.5f);
        Take();
        effects.EnableWaterWave();
        // The second ring is seen too, long after the first has left the picture.
        Step(60);
        Color32[] plain = Screen.ReadPixels();
        effects.EnableWaterWave();
        Take(frames: 15);
        int moved = Screen.ReadPixels().Zip(plain).Count(pixels => Math.Abs(pixels.First.G - pixels.Second.G) > 12);
        Assert.True(moved > plain.Length / 50, $"only {moved} pixels have moved");
        effects.Clear();
        With<RapidBlurEffect>();
        With<RadialBlurEffect>();
        With<PostEffect>(both => (both.enableBCS, both.enableRadialBlur, both.saturation) = (true, true, 0));

        // Only the lamp glows now, as far as the stone doesn't hide it.
        lamp.Layer = Layers.IndexOf("Bloom");
        camera.Target = new RenderTexture(WIDTH, HEIGHT);
        With<CatlikeBloomEffect>(glow => (glow.iterations, glow.upSample, glow.boxSample) = (5, true, true));
        camera.Target = null;

        ShowOff(dancer);
        Take();
        Pictures.Compare("effects", COLUMNS * WIDTH, ROWS * HEIGHT, mSheet);

        void With<T>(Action<T>? prepare = null) where T : Behaviour
        {
            T effect = camera.SceneObject.AddComponent<T>();
            prepare?.Invoke(effect);
            Take();
            EngineObject.DestroyNow(effect);
        }
    }

    /// <summary>The next place on the sheet, row by row from above.</summary>
    private void Take(int frames = 3)
    {
        Step(frames);
        Color32[] picture = Screen.ReadPixels();
        int left = mCount % COLUMNS * WIDTH, bottom = (ROWS - 1 - mCount / COLUMNS) * HEIGHT;
        for (int y = 0; y < HEIGHT; y++)
            picture.AsSpan(y * WIDTH, WIDTH).CopyTo(mSheet.AsSpan((bottom + y) * COLUMNS * WIDTH + left));
        mCount++;
    }

    private static SceneObject PlaceLamp(Camera camera)
    {
        var lamp = new SceneObject("lamp");
        lamp.Transform.Position = new(-5.6f, 1.4f, -7);
        lamp.Transform.Rotation = camera.Transform.Rotation;
        lamp.Transform.LocalScale = new(0.7f);
        MeshRenderer sheet = lamp.AddComponent<MeshRenderer>();
        sheet.Mesh = Mesh.Quad;
        sheet.SharedMaterial = new Material(Shader.Find("Engine/Unlit")) { Color = new(1, 0.9f, 0.6f) };
        return lamp;
    }

    private Being PlaceDancer()
    {
        Being dancer = Being.Make(Scene, 1, new PlayerModel());
        KxMaterial looks = Begin(new KxMaterial(), dancer.Listener);
        dancer.Become(1, new(500, 0, 500));
        looks.SetMaterialEffect(KxMaterial.EffectType.UIPlayer, 0.4f, 60f, 1f);
        return dancer;
    }

    /// <summary>As a menu shows somebody: glowing, before the blurred world.</summary>
    private static void ShowOff(Being figure)
    {
        Camera.Main!.SceneObject.AddComponent<RapidBlurEffect>();
        Camera camera = new SceneObject("look").AddComponent<Camera>();
        (camera.Target, camera.Background, camera.FieldOfView) = (new RenderTexture(110, 150), default, 30);
        (camera.Depth, camera.Far) = (-1, 20);
        camera.Transform.Position = figure.Model.position + new Vector3(0.3f, 1.1f, 4);
        camera.Transform.LookAt(figure.Model.position + new Vector3(0, 0.9f, 0));
        camera.SceneObject.AddComponent<KxPostEffect>().EnableBloom(true);

        var window = new SceneObject("window", typeof(Canvas));
        RawImage picture = new SceneObject("picture").AddComponent<RawImage>();
        picture.Transform.SetParent(window.Transform, keepWorld: false);
        ((RectTransform)picture.Transform).SizeDelta = new(110, 150);
        picture.Texture = camera.Target;
    }
}
