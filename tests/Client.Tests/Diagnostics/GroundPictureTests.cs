using Engine;
using Kestrun.Test;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Diagnostics;

/// <summary>The valley's ground with the shaders that the quality panel gives it.</summary>
public sealed class GroundPictureTests : PictureTest
{
    protected override HostOptions Options => base.Options with { Window = true, Width = 568, Height = 320 };

    [WindowFact]
    public void Ground_and_grass_look_as_their_shaders_say_whatever_they_had_before()
    {
        Open("resources_prefab*", "resources_shader*", "scene_valley");
        OpenValley();
        Camera camera = Camera.Main!;
        camera.Transform.Position = new(-6, 4, 22);
        camera.Transform.LookAt(new(-4, 0, 12));
        var map = new MapSurfaces(SceneObject.Find("map"));
        foreach (int choice in (int[])[2, 1, 0])
        {
            map.Blended.Change(SurfaceShaders.Blended, choice);
            map.LightMapped.Change(SurfaceShaders.LightMapped, choice);
            Step(2);
            Pictures.Compare($"ground{choice}");
        }
        map.Blended.Show(false);
        map.Others.Show(false);
        Step(2);
        Pictures.Compare("grass");
    }
}
