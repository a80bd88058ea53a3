using Engine;
using Kestrun.Test;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Diagnostics;

/// <summary>The valley's ground with the shaders that the quality panel gives it.</summary>
public sealed class GroundPictureTests : PictureTest
{
    protected override HostOptions Options => base.Options with { Window = true, Width = 568, Height = 320 };

    /// <summary>Nothing is compared with stored pictures, so the valley is free to change.</summary>
    [WindowFact]
    public void Ground_looks_as_its_shader_says_whatever_it_had_before()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();
        Camera camera = Camera.Main!;
        camera.Transform.Position = new(-6, 4, 22);
        camera.Transform.LookAt(new(-4, 0, 12));
        var map = new MapSurfaces(SceneObject.Find("map"));
        Color32[][] seen = [See(), .. ((int[])[0, 1, 2, 0, 1]).Select(choice =>
        {
            map.Blended.ChangeShader(SurfaceShaders.Blended, choice);
            map.LightMapped.ChangeShader(SurfaceShaders.LightMapped, choice);
            return See();
        })];
        for (int i = 1; i < 4; i++)
            Assert.True(Difference(seen[i - 1], seen[i]) > 0.3f, $"look {i} is like the one before it");
        // Banners and water move meanwhile.
        Assert.All([Difference(seen[1], seen[4]), Difference(seen[2], seen[5])], part => Assert.True(part < 0.02f));

        foreach (Surfaces surfaces in (Surfaces[])[map.LightMapped, map.Blended, map.Others])
        {
            Color32[] before = See();
            surfaces.Show(false);
            Assert.True(Difference(before, See()) > 0.02f, "hidden things are still there");
        }
    }

    private Color32[] See()
    {
        Step(2);
        return Screen.ReadPixels();
    }

    /// <summary>Which part of the picture has another colour.</summary>
    private static float Difference(Color32[] a, Color32[] b) => a.Zip(b).Count(pair => pair.First != pair.Second) / (float)a.Length;
}
