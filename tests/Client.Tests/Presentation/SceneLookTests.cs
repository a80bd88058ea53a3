/*
 * Builds small scenes in a real window and judges them by the colours of pixels read back from the
 * screen. The constructor opens the shaders and points the main camera slightly downwards; each
 * test then adds quads or the dancer, advances some frames with Step, and reads the result. Time
 * adds up over the steps of a test, and changed colours and shader values stay in force, so the
 * order of the steps matters.
 */
using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

/// <summary>How a simple scene looks with water, with a mask, with a frozen image, and with the hero behind a wall.</summary>
public sealed class SceneLookTests : StageTest
{
    private const string COLOR_SHADER = "Shader/Kestrun/Common/Color.shader";

    private readonly Camera mCamera =
        new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;

    public SceneLookTests()
    {
        OpenBundles("resources_shader*");
        Step();
        // White is bright in all channels, which the limits in the tests of the water and the mask
        // rely on.
        mCamera.Background = Color.White;
        mCamera.Transform.Position = new(0, 4, 0);
        mCamera.Transform.EulerAngles = new(20, 0, 0);
    }

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    [WindowFact]
    public void Water_reflects_an_object_above_it_upside_down()
    {
        SceneObject water = CreateQuad("water", "Shader/Kestrun/Scene/Water.shader", new(0, -0.1f, 12), new(12, 12));
        water.Transform.EulerAngles = new(90, 0, 0);
        water.Tag = "Reflection";
        // Make the water a plain mirror.
        Material waterMaterial = water.GetComponent<MeshRenderer>()!.SharedMaterial!;
        waterMaterial.Set("_Waves", 0);
        waterMaterial.Set("_Clear", 0);
        waterMaterial.Set("_Clouds", 0);
        SceneObject redQuad = CreateQuad("red", COLOR_SHADER, new(1, 3, 14), new(2, 2));
        redQuad.GetComponent<MeshRenderer>()!.SharedMaterial!.Set("_TintCol", new Color(1, 0, 0));
        redQuad.Layer = Layers.IndexOf("Reflection");

        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        Step(20);

        // The water lies at a height of -0.1, so the middle of the red quad at 3 is mirrored to
        // -3.2. The quad is 2 high and its image reaches from -4.2 to -2.2, which includes -3. It
        // covers x from 0 to 2, so at -1 the water mirrors only the white background.
        Color32 reflection = ReadPixel(mCamera.WorldToViewport(new(1, -3, 14)));
        Color32 besideReflection = ReadPixel(mCamera.WorldToViewport(new(-1, -3, 14)));
        // Green tells the two apart: red has little of it, white has much.
        Assert.True(reflection.R > 180 && reflection.G < 90, $"{reflection}");
        Assert.True(besideReflection.G > 180, $"{besideReflection}");
    }

    [WindowFact]
    public void A_half_closed_mask_shows_the_middle_of_the_image_and_a_closed_one_nothing()
    {
        Scene.PlaySceneMaskEffect(fadeInTime: 1, persistTime: 1, fadeOutTime: 1);

        Step(1, 0.5f);
        Assert.True(IsBright(0.5f, 0.42f));
        Assert.False(IsBright(0.02f, 0.98f));

        // This is 1.5 s after the start, between the end of the closing at 1 s and the start of
        // the fading at 2 s.
        Step(1, 1);
        Assert.DoesNotContain(Screen.ReadPixels(), pixel => pixel.R > 40);

        // The mask ends after 1 + 1 + 1 = 3 s, and these frames lead to 3.5 s.
        Step(2, 1);
        Assert.True(IsBright(0.02f, 0.98f));

        bool IsBright(float x, float y) => ReadPixel(new(x, y, 0)).R > 200;
    }

    [WindowFact]
    public void A_frozen_image_doesnt_change_until_the_size_of_the_window_changes()
    {
        Color red = new(1, 0, 0);
        Color green = new(0, 1, 0);
        Color blue = new(0, 0, 1);
        OpenBundles("resources_prefab*");
        Scene.effectMgr!.OnAfter();
        SetWorldColorAndReadPixel(red);

        Scene.effectMgr.SetCustomScreenEffect(enable: true, hideMainCamera: true);
        Step();
        Assert.Equal((Color32)red, SetWorldColorAndReadPixel(green));

        // The new window needs a new image, which shows the world as it is then.
        Screen.Resize(480, 300);
        // The new size may not be in force as soon as Resize returns.
        Until(() => Screen.Width == 480, "the other size");
        Assert.Equal((Color32)green, SetWorldColorAndReadPixel(blue));

        // The background is already blue here, but the screen still shows the green image. With
        // the main camera visible again, the blue world appears.
        Scene.effectMgr.SetCustomScreenEffect(enable: true, hideMainCamera: false);
        Assert.Equal((Color32)blue, SetWorldColorAndReadPixel(blue));

        Color32 SetWorldColorAndReadPixel(Color world)
        {
            mCamera.Background = world;
            Step(2);
            return ReadPixel(new(0.5f, 0.5f, 0));
        }
    }

    [WindowFact]
    public void Behind_a_wall_the_hero_is_drawn_as_an_area_of_one_colour_with_an_outline()
    {
        OpenBundles("resources_prefab*");
        SceneObject hero = ResourceHelper.LoadGoInstance("Prefab/Role/Dancer/dancer.prefab")!;
        hero.Transform.Position = new(0, 2.3f, 2.6f);
        SceneObject wall = CreateQuad("wall", COLOR_SHADER, new(0, 3.5f, 1.5f), new(9, 9));
        wall.GetComponent<MeshRenderer>()!.SharedMaterial!.Set("_TintCol", new Color(0, 0.4f, 0));

        // The most frequent colour is that of the wall, and the next one fills the hero.
        Color32[] pixels = DrawHero("KxPlayerXray");
        KeyValuePair<Color32, int>[] colors = [.. pixels.CountBy(pixel => pixel).OrderByDescending(color => color.Value)];
        (Color32 fillColor, int fillSize) = colors[1];
        int nextSize = colors[2].Value;
        // A hero with shading would spread over many colours. One large area, with the next colour
        // below a tenth of it, proves a flat fill.
        Assert.True(fillSize > 5000 && nextSize < fillSize / 10, string.Join(", ", colors.Take(5)));
        // The rim is white, so its pixels have clearly more red than the fill. The upper limit
        // makes sure that it is only a line around the hero.
        int outlineSize = pixels.Count(pixel => pixel.R > fillColor.R + 50);
        Assert.InRange(outlineSize, 500, fillSize / 4);

        // If the player sees enough of the hero, the shader draws nothing over the wall.
        Graphics.SetGlobal("_HeroSeen", 1);
        Assert.Equal(DrawHero("KxPlayer"), DrawHero("KxPlayerXray"));
        // Without this reset, the last comparison would succeed because of this value, and not
        // because the wall is gone.
        Graphics.SetGlobal("_HeroSeen", 0);

        wall.SetActive(false);
        Assert.Equal(DrawHero("KxPlayer"), DrawHero("KxPlayerXray"));

        // Gives all renderers of the hero a new material with the shader and returns the whole
        // screen. The frame takes no time, so the hero keeps its pose and two results can be
        // compared pixel by pixel.
        Color32[] DrawHero(string shader)
        {
            var material = new Material(ResourceHelper.LoadResource<Shader>($"Shader/Kestrun/Role/{shader}.shader"));
            material.Set("_RimColor", Color.White);
            var renderers = new List<Renderer>();
            hero.GetInChildren(renderers);
            foreach (Renderer renderer in renderers)
                renderer.SharedMaterials = [material];
            Step(1, 0);
            return Screen.ReadPixels();
        }
    }

    private static SceneObject CreateQuad(string name, string shader, Vector3 position, Vector2 size)
    {
        SceneObject quad = new(name);
        MeshRenderer renderer = quad.AddComponent<MeshRenderer>();
        renderer.Mesh = Mesh.Quad;
        renderer.SharedMaterial = new Material(ResourceHelper.LoadResource<Shader>(shader));
        quad.Transform.Position = position;
        quad.Transform.LocalScale = new(size, 1);
        return quad;
    }

    /// <param name="viewport">The position on the screen, from (0, 0) to (1, 1).</param>
    private static Color32 ReadPixel(Vector3 viewport)
    {
        int x = (int)(viewport.X * Screen.Width);
        int y = (int)(viewport.Y * Screen.Height);
        // The pixels are stored row by row. In a window of 640 × 360, the position (0.02, 0.98)
        // becomes x = 12 and y = 352, which is index 352 * 640 + 12 = 225292.
        return Screen.ReadPixels()[y * Screen.Width + x];
    }
}
