using Engine;
using Kestrun.Effect;
using Kestrun.Tests;

namespace Kestrun.Journeys;

/// <summary>
/// Draws one colour with the image effect of "docs/steps.md", in a very small window. The game itself would take much longer to draw.
/// </summary>
public sealed class RecipeImageEffect : Tests.WorldTest
{
    private const string CLASS = "Kestrun.Effect.OldPhotographEffect";

    protected override HostOptions Options =>
        new() { PackagePath = Stage.Package, DataPath = Folder, Window = true, Width = 64, Height = 36 };

    public static void Check()
    {
        using var test = new RecipeImageEffect();
        var stage = new Stage(isDone => test.Until(isDone, "the stage"));
        stage.OpenBundles("resources_shader*");
        Camera camera = new SceneObject("camera").AddComponent<Camera>();
        camera.Clear = ClearMode.Color;
        camera.Background = new Color(0, 1, 0);

        camera.SceneObject.AddComponent(typeof(ImageEffect).Assembly.GetType(CLASS)!);
        test.Step(3);

        // Green becomes a dark brown.
        Color32 pixel = Screen.ReadPixels()[0];
        Assert.True(pixel.R > pixel.G && pixel.G > pixel.B && pixel.B > 0, $"{pixel}");
    }
}
