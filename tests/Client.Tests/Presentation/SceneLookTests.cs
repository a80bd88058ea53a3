using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

/// <summary>What the shaders of water and mask make of a plain scene.</summary>
public sealed class SceneLookTests : StageTest
{
    private readonly Camera mCamera =
        new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;

    public SceneLookTests()
    {
        Open("resources_shader*");
        Step();
        mCamera.Background = Color.White;
        mCamera.Transform.Position = new(0, 4, 0);
        mCamera.Transform.EulerAngles = new(20, 0, 0);
    }

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    [WindowFact]
    public void Water_shows_what_stands_above_it_upside_down()
    {
        SceneObject water = Sheet("water", "Shader/Kestrun/Scene/Water.shader", new(0, -0.1f, 12), new(90, 0, 0), new(12, 12));
        water.Tag = "Reflection";
        Material still = water.GetComponent<MeshRenderer>()!.SharedMaterial!;
        still.Set("_Waves", 0);
        still.Set("_Clear", 0);
        still.Set("_Clouds", 0);
        SceneObject post = Sheet("post", "Shader/Kestrun/Common/Color.shader", new(1, 3, 14), default, new(2, 2));
        post.GetComponent<MeshRenderer>()!.SharedMaterial!.Set("_TintCol", new Color(1, 0, 0));
        post.Layer = Layers.IndexOf("Reflection");
        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        Step(20);
        Color32 image = At(mCamera.WorldToViewport(new(1, -3, 14))), beside = At(mCamera.WorldToViewport(new(-1, -3, 14)));
        Assert.True(image.R > 180 && image.G < 90, $"{image}");
        Assert.True(beside.G > 180, $"{beside}");
    }

    [WindowFact]
    public void The_mask_closes_all_of_the_picture_and_half_closed_leaves_the_middle()
    {
        Scene.PlaySceneMaskEffect(1, 1, 1);
        Step(1, 0.5f);
        Assert.Equal((true, false), (IsBright(0.5f, 0.42f), IsBright(0.02f, 0.98f)));
        Step(1, 1);
        Assert.DoesNotContain(Screen.ReadPixels(), pixel => pixel.R > 40);
        Step(2, 1);
        Assert.True(IsBright(0.02f, 0.98f));

        bool IsBright(float x, float y) => At(new(x, y, 0)).R > 200;
    }

    [WindowFact]
    public void A_still_picture_shows_the_world_as_it_was_and_is_taken_again_in_a_window_of_another_size()
    {
        Open("resources_prefab*");
        Scene.effectMgr!.OnAfter();
        Look(new(1, 0, 0));
        Scene.effectMgr.SetCustomScreenEffect(true, true);
        Step();
        Assert.Equal(new Color32(255, 0, 0), Look(new(0, 1, 0)));
        Screen.Resize(480, 300);
        Until(() => Screen.Width == 480, "the other size");
        Assert.Equal(new Color32(0, 255, 0), Look(new(0, 0, 1)));
        Scene.effectMgr.SetCustomScreenEffect(true, false);
        Assert.Equal(new Color32(0, 0, 255), Look(new(0, 0, 1)));

        // What the window shows while the world has a colour.
        Color32 Look(Color world)
        {
            mCamera.Background = world;
            Step(2);
            return At(new(0.5f, 0.5f, 0));
        }
    }

    [WindowFact]
    public void A_wall_leaves_of_the_hero_one_plain_figure_with_a_line_around_it_and_nothing_else_does()
    {
        Open("resources_prefab*");
        SceneObject hero = ResourceHelper.LoadGoInstance("Prefab/Role/Dancer/dancer.prefab")!;
        hero.Transform.Position = new(0, 2.3f, 2.6f);
        SceneObject wall = Sheet("wall", "Shader/Kestrun/Common/Color.shader", new(0, 3.5f, 1.5f), default, new(9, 9));
        wall.GetComponent<MeshRenderer>()!.SharedMaterial!.Set("_TintCol", new Color(0, 0.4f, 0));
        Color32[] pixels = Draw("KxPlayerXray");
        KeyValuePair<Color32, int>[] colors = [.. pixels.CountBy(pixel => pixel).OrderByDescending(color => color.Value)];
        (Color32 inside, int size) = colors[1];
        Assert.True(size > 5000 && colors[2].Value < size / 10, string.Join(", ", colors.Take(5)));
        Assert.InRange(pixels.Count(pixel => pixel.R > inside.R + 50), 500, size / 4);

        // Nor is there one while the player sees enough of him.
        Graphics.SetGlobal("_HeroSeen", 1);
        Assert.Equal(Draw("KxPlayer"), Draw("KxPlayerXray"));
        Graphics.SetGlobal("_HeroSeen", 0);

        wall.SetActive(false);
        Assert.Equal(Draw("KxPlayer"), Draw("KxPlayerXray"));

        Color32[] Draw(string shader)
        {
            var look = new Material(ResourceHelper.LoadResource<Shader>($"Shader/Kestrun/Role/{shader}.shader"));
            look.Set("_RimColor", Color.White);
            var parts = new List<Renderer>();
            hero.GetInChildren(parts);
            foreach (Renderer part in parts)
                part.SharedMaterials = [look];
            Step(1, 0);
            return Screen.ReadPixels();
        }
    }

    private static SceneObject Sheet(string name, string shader, Vector3 place, Vector3 turn, Vector2 size)
    {
        SceneObject sheet = new(name);
        MeshRenderer renderer = sheet.AddComponent<MeshRenderer>();
        renderer.Mesh = Mesh.Quad;
        renderer.SharedMaterial = new Material(ResourceHelper.LoadResource<Shader>(shader));
        (sheet.Transform.Position, sheet.Transform.EulerAngles) = (place, turn);
        sheet.Transform.LocalScale = new(size, 1);
        return sheet;
    }

    private static Color32 At(Vector3 viewport) =>
        Screen.ReadPixels()[(int)(viewport.Y * Screen.Height) * Screen.Width + (int)(viewport.X * Screen.Width)];
}
