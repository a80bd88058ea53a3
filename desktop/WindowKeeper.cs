using System.Collections;
using Engine;

namespace Kestrun.Desktop;

/// <summary>
/// The window comes back as the player left it: as large, at the same place, maximised or over the whole screen. It looks
/// now and then, for nobody knows when the game ends.
/// </summary>
internal sealed class WindowKeeper : Behaviour
{
    private const float PERIOD = 1;
    // Among the player's preferences.
    private const string FULL_SCREEN = "full_screen";
    private const string MAXIMISED = "window_maximised";
    private const string LEFT = "window_left";
    private const string TOP = "window_top";
    private const string WIDTH = "window_width";
    private const string HEIGHT = "window_height";

    /// <summary>Brings the window back, and looks after it from now on.</summary>
    public static void Start()
    {
        var last = new WindowPlace(Prefs.GetInt(LEFT), Prefs.GetInt(TOP), Prefs.GetInt(WIDTH), Prefs.GetInt(HEIGHT));
        if (last is { Width: > 0, Height: > 0 })
            Screen.Place = last;
        else
            Screen.Enlarge();
        Screen.IsMaximised = Prefs.GetInt(MAXIMISED) == 1;
        Screen.FullScreen = Prefs.GetInt(FULL_SCREEN) == 1;
        var home = new SceneObject(nameof(WindowKeeper));
        Persist(home);
        var keeper = home.AddComponent<WindowKeeper>();
        keeper.StartRoutine(Watch());
    }

    private static IEnumerator Watch()
    {
        while (true)
        {
            yield return Wait.RealSeconds(PERIOD);
            Remember();
        }
    }

    /// <summary>While it covers the screen, or lies in the task bar, what it was before stays.</summary>
    public static void Remember()
    {
        if (Screen.IsMinimised)
            return;
        Prefs.Set(FULL_SCREEN, Screen.FullScreen ? 1 : 0);
        if (Screen.FullScreen)
            return;
        Prefs.Set(MAXIMISED, Screen.IsMaximised ? 1 : 0);
        if (Screen.IsMaximised)
            return;
        WindowPlace now = Screen.Place;
        Prefs.Set(LEFT, now.Left);
        Prefs.Set(TOP, now.Top);
        Prefs.Set(WIDTH, now.Width);
        Prefs.Set(HEIGHT, now.Height);
    }
}
