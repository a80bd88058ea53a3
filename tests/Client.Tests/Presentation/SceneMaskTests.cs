using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class SceneMaskTests : StageTest
{
    private readonly Camera mCamera =
        new SceneObject("Main Camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;

    public SceneMaskTests()
    {
        OpenBundles("resources_shader*");
        Step();
    }

    /// <summary>The rectangle in front of the camera that shows the mask.</summary>
    private static SceneObject Quad => SceneObject.Find("scene_mask_quad")!;

    /// <param name="radius">1 if the whole image is visible through the circle in the mask, 0 if the mask is closed.</param>
    /// <param name="alpha">1 for an opaque mask, 0 for an invisible one.</param>
    private static void AssertMask(float radius, float alpha)
    {
        Material material = Quad.GetComponent<MeshRenderer>()!.SharedMaterial!;
        Assert.True(Quad.ActiveInHierarchy);
        Assert.Equal(radius, material.GetFloat("_Radius"), 0.05f);
        Assert.Equal(alpha, material.GetFloat("_Alpha"), 0.05f);
    }

    private static void AssertQuadSize(float width, float height, float tolerance)
    {
        Vector3 scale = Quad.Transform.LocalScale;
        Assert.Equal(width, scale.X, tolerance);
        Assert.Equal(height, scale.Y, tolerance);
    }

    [Fact]
    public void The_mask_closes_stays_closed_and_fades_out()
    {
        Scene.PlaySceneMaskEffect(fadeInTime: 1, persistTime: 2, fadeOutTime: 1);

        // After half of the first second, the mask is half closed.
        Step(1, 0.5f);
        AssertMask(radius: 0.5f, alpha: 1);

        // After 2 seconds it is closed.
        Step(1, 1.5f);
        AssertMask(radius: 0, alpha: 1);

        // After 3.5 seconds it has half faded out.
        Step(1, 1.5f);
        AssertMask(radius: 0, alpha: 0.5f);

        // After 4.1 seconds it is gone.
        Step(1, 0.6f);
        Assert.False(Quad.ActiveInHierarchy);
    }

    [Fact]
    public void The_mask_covers_the_whole_view_of_the_camera()
    {
        const float ASPECT = 16 / 9f;
        mCamera.FieldOfView = 60;
        mCamera.Aspect = ASPECT;

        Scene.PlaySceneMaskEffect(fadeInTime: 1, persistTime: 2, fadeOutTime: 1);

        // The quad is one metre in front of the camera.
        float height = 2 * MathF.Tan(float.DegreesToRadians(60) / 2);
        AssertQuadSize(height * ASPECT, height, tolerance: 0.0001f);
    }

    [Fact]
    public void The_mask_grows_with_the_window_and_with_the_view()
    {
        mCamera.FieldOfView = 60;
        Scene.PlaySceneMaskEffect(fadeInTime: 0, persistTime: 2, fadeOutTime: 1);

        Engine.Screen.Resize(1600, 400);
        mCamera.FieldOfView = 90;
        Step(2);

        // With this angle, the view is 2 metres high at a distance of 1 metre. The window is 4 times as wide as high.
        AssertQuadSize(width: 8, height: 2, tolerance: 0.05f);
    }

    [Fact]
    public void A_mask_that_closes_at_once_still_fades_out()
    {
        Scene.PlaySceneMaskEffect(fadeInTime: 0, persistTime: 0, fadeOutTime: 1);

        Step(1, 0.5f);

        AssertMask(radius: 0, alpha: 0.5f);
    }

    [Fact]
    public void A_mask_stays_closed_from_the_end_of_a_scene_until_the_next_one_is_ready()
    {
        Scene.PlaySceneMaskEffect(fadeInTime: 0, persistTime: 5, fadeOutTime: 0);
        Step(2);

        Scene.DoChangeBefore();
        Step(30, 1);
        AssertMask(radius: 0, alpha: 1);

        // The mask is hidden. Its object still exists, because it belongs to the camera of the last scene.
        Scene.DoChangeAfter();
        Assert.False(Quad.ActiveInHierarchy);

        // The mask can be used again. It is still open until the next frame.
        Scene.PlaySceneMaskEffect(fadeInTime: 0, persistTime: 1, fadeOutTime: 0);
        AssertMask(radius: 1, alpha: 1);
        Step(3, 1);
        Assert.False(Quad.ActiveInHierarchy);
    }
}
