using System.Collections;
using Engine;

namespace Kestrun.Desktop;

/// <summary>Saves an image of the window every two seconds.</summary>
internal sealed class ScreenshotSeries : Behaviour
{
    private const float INTERVAL = 2;

    public static void Start(string folder)
    {
        var home = new SceneObject(nameof(ScreenshotSeries));
        EngineObject.Persist(home);
        var series = home.AddComponent<ScreenshotSeries>();
        series.StartRoutine(SaveScreenshots(folder));
    }

    private static IEnumerator SaveScreenshots(string folder)
    {
        for (int number = 1; ; number++)
        {
            yield return Wait.RealSeconds(INTERVAL);
            yield return Wait.FrameEnd;
            string file = Path.Combine(folder, $"{number:D4}.png");
            if (!Screen.Capture(file))
                Log.Error($"The screenshot {file} can't be saved.");
        }
    }
}
