using Engine;
using Kestrun.Test;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Tests how the quality panel changes the shaders of the ground, in the sample game's valley.</summary>
public sealed class GroundPictureTests : PictureTest
{
    /// <summary>Indices of the shaders that the panel offers.</summary>
    private const int PLAIN = 0, WITH_BUMPS = 1, WITH_RAIN = 2;
    /// <summary>Banners and water move, so a small part of the pixels always changes.</summary>
    private const float MAX_CHANGE_BY_MOTION = 0.02f;

    protected override HostOptions Options => base.Options with { Window = true, Width = 568, Height = 320 };

    /// <summary>
    /// The images are only compared with each other and not with stored ones, so that the valley can be changed without
    /// changing this test.
    /// </summary>
    [WindowFact]
    public void Each_shader_looks_different_and_does_not_depend_on_the_shader_before_it()
    {
        MapSurfaces map = LoadSurfaces();
        Color32[] original = DrawFrame();

        Color32[] plain = DrawWithShaders(map, PLAIN);
        Color32[] withBumps = DrawWithShaders(map, WITH_BUMPS);
        Color32[] withRain = DrawWithShaders(map, WITH_RAIN);
        AssertIsDifferent(original, plain);
        AssertIsDifferent(plain, withBumps);
        AssertIsDifferent(withBumps, withRain);

        AssertIsSame(plain, DrawWithShaders(map, PLAIN));
        AssertIsSame(withBumps, DrawWithShaders(map, WITH_BUMPS));
    }

    [WindowFact]
    public void Each_group_of_surfaces_can_be_hidden()
    {
        MapSurfaces map = LoadSurfaces();
        foreach (Surfaces surfaces in (Surfaces[])[map.LightMapped, map.Blended, map.Others])
        {
            Color32[] before = DrawFrame();
            surfaces.Show(false);
            Assert.True(GetChangedPart(before, DrawFrame()) > MAX_CHANGE_BY_MOTION, "the hidden surfaces are still visible");
        }
    }

    /// <summary>Loads the valley, and places the camera so that it shows all groups of surfaces.</summary>
    private MapSurfaces LoadSurfaces()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();
        Camera camera = Camera.Main!;
        camera.Transform.Position = new(-6, 4, 22);
        camera.Transform.LookAt(new(-4, 0, 12));
        return new MapSurfaces(SceneObject.Find("map"));
    }

    private Color32[] DrawWithShaders(MapSurfaces map, int choice)
    {
        map.Blended.ChangeShader(SurfaceShaders.Blended, choice);
        map.LightMapped.ChangeShader(SurfaceShaders.LightMapped, choice);
        return DrawFrame();
    }

    private Color32[] DrawFrame()
    {
        Step(2);
        return Screen.ReadPixels();
    }

    private static void AssertIsDifferent(Color32[] a, Color32[] b) =>
        Assert.True(GetChangedPart(a, b) > 0.3f, "two shaders look the same");

    private static void AssertIsSame(Color32[] a, Color32[] b) =>
        Assert.True(GetChangedPart(a, b) < MAX_CHANGE_BY_MOTION, "a shader looks different at its second use");

    /// <summary>Returns the part of the pixels that have different colours, from 0 to 1.</summary>
    private static float GetChangedPart(Color32[] a, Color32[] b) =>
        a.Zip(b).Count(pair => pair.First != pair.Second) / (float)a.Length;
}
