using System.Collections;
using Engine;

namespace Kestrun.Desktop;

/// <summary>Saves an image of the window every two seconds.</summary>
internal sealed class ScreenshotSeries : Behaviour
{
    /// <summary>The time between two images, in seconds.</summary>
    private const float INTERVAL = 2;

    public static void Start(string folder)
    {
        var sceneObject = new SceneObject(nameof(ScreenshotSeries));
        EngineObject.Persist(sceneObject);
        var component = sceneObject.AddComponent<ScreenshotSeries>();
        component.StartRoutine(SaveScreenshots(folder));
    }

    private static IEnumerator SaveScreenshots(string folder)
    {
        int number = 1;
        while (true)
        {
            yield return Wait.RealSeconds(INTERVAL);
            yield return Wait.FrameEnd;
            string file = Path.Combine(folder, $"{number:D4}.png");
            bool isSaved = Screen.Capture(file);
            if (!isSaved)
                Log.Error($"The screenshot {file} can't be saved.");
            number++;
        }
    }
}
