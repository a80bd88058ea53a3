using System.Collections;
using Engine;

namespace Kestrun.Desktop;

/// <summary>Saves a picture of the window every other second.</summary>
internal sealed class PictureSeries : Behaviour
{
    private const float PERIOD = 2;

    public static void Start(string folder)
    {
        var home = new SceneObject(nameof(PictureSeries));
        EngineObject.Persist(home);
        var series = home.AddComponent<PictureSeries>();
        series.StartRoutine(TakePictures(folder));
    }

    private static IEnumerator TakePictures(string folder)
    {
        for (int number = 1; ; number++)
        {
            yield return Wait.RealSeconds(PERIOD);
            yield return Wait.FrameEnd;
            string file = Path.Combine(folder, $"{number:D4}.png");
            if (!Screen.Capture(file))
                Log.Error($"The picture {file} can't be written.");
        }
    }
}
