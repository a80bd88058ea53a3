using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class SceneMaskTests : StageTest
{
    private readonly Camera mCamera =
        new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;

    public SceneMaskTests()
    {
        Open("resources_shader*");
        Step();
    }

    private static SceneObject Sheet => SceneObject.Find("scene_mask_quad")!;

    /// <summary>How far it is open, how much of it is seen, and whether there is any.</summary>
    private static string Look
    {
        get
        {
            Material material = Sheet.GetComponent<MeshRenderer>()!.SharedMaterial!;
            return $"{material.GetFloat("_Radius"):F1} {material.GetFloat("_Alpha"):F1} {Sheet.ActiveInHierarchy}";
        }
    }

    [Fact]
    public void The_picture_closes_stays_closed_and_opens()
    {
        mCamera.FieldOfView = 60;
        mCamera.Aspect = 16 / 9f;
        Scene.PlaySceneMaskEffect(1, 2, 1);
        Assert.Equal("2.0528 1.1547", $"{Sheet.Transform.LocalScale.X:F4} {Sheet.Transform.LocalScale.Y:F4}");
        List<string> seen = [];
        foreach (float seconds in (float[])[0.5f, 1.5f, 1.5f, 0.6f])
        {
            Step(1, seconds);
            seen.Add(Look);
        }
        Assert.Equal(["0.5 1.0 True", "0.0 1.0 True", "0.0 0.5 True", "0.0 0.5 False"], seen);
    }

    [Fact]
    public void It_covers_the_picture_also_when_the_window_or_the_view_gets_wider_meanwhile()
    {
        mCamera.FieldOfView = 60;
        Scene.PlaySceneMaskEffect(0, 2, 1);
        Engine.Screen.Resize(1600, 400);
        mCamera.FieldOfView = 90;
        Step(2);
        Assert.Equal("8.0 2.0", $"{Sheet.Transform.LocalScale.X:F1} {Sheet.Transform.LocalScale.Y:F1}");
    }

    [Fact]
    public void One_that_closes_between_two_frames_is_seen_to_open()
    {
        Scene.PlaySceneMaskEffect(0, 0, 1);
        Step(1, 0.5f);
        Assert.Equal("0.0 0.5 True", Look);
    }

    [Fact]
    public void A_place_that_is_left_closed_stays_so_until_the_next_one_is_there()
    {
        Scene.PlaySceneMaskEffect(0, 5, 0);
        Step(2);
        Scene.DoChangeBefore();
        Step(30, 1);
        Assert.Equal("0.0 1.0 True", Look);
        // Its camera may live on.
        Scene.DoChangeAfter();
        Assert.False(Sheet.ActiveInHierarchy);
        Scene.PlaySceneMaskEffect(0, 1, 0);
        Assert.Equal("1.0 1.0 True", Look);
        Step(3, 1);
        Assert.False(Sheet.ActiveInHierarchy);
    }
}
