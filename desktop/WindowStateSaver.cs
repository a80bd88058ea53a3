using System.Collections;
using Engine;

namespace Kestrun.Desktop;

/// <summary>
/// Restores the window as the player left it: its size and position, and whether it was maximised or in full screen. It
/// saves this state every second, because the game may end at any time.
/// </summary>
internal sealed class WindowStateSaver : Behaviour
{
    /// <summary>The time between two savings, in seconds.</summary>
    private const float INTERVAL = 1;
    // The keys in the player's preferences.
    private const string FULL_SCREEN = "full_screen";
    private const string MAXIMISED = "window_maximised";
    private const string LEFT = "window_left";
    private const string TOP = "window_top";
    private const string WIDTH = "window_width";
    private const string HEIGHT = "window_height";

    private static WindowPlace SavedPlace =>
        new(Prefs.GetInt(LEFT), Prefs.GetInt(TOP), Prefs.GetInt(WIDTH), Prefs.GetInt(HEIGHT));
    private static bool HasSavedPlace => SavedPlace is { Width: > 0, Height: > 0 };

    /// <summary>Restores the window and begins to save its state regularly.</summary>
    public static void RestoreAndWatch()
    {
        if (!HasSavedPlace)
            Screen.EnlargeByDisplayScale();
        Restore();

        var sceneObject = new SceneObject(nameof(WindowStateSaver));
        Persist(sceneObject);
        var component = sceneObject.AddComponent<WindowStateSaver>();
        component.StartRoutine(SaveRegularly());
    }

    private static void Restore()
    {
        if (HasSavedPlace)
            Screen.Place = SavedPlace;
        Screen.IsMaximised = Prefs.GetInt(MAXIMISED) == 1;
        Screen.FullScreen = Prefs.GetInt(FULL_SCREEN) == 1;
    }

    private static IEnumerator SaveRegularly()
    {
        if (Prefs.IsFileInUse)
        {
            // The saved state is still unknown. The loading scene asks the player to try again.
            while (Prefs.IsFileInUse)
                yield return null;
            Restore();
        }
        while (true)
        {
            yield return Wait.RealSeconds(INTERVAL);
            Save();
        }
    }

    /// <summary>
    /// Saves the window's state. Size and position are only saved while the window is neither minimised, maximised nor
    /// in full screen, so that it can return to them. Nothing is saved while the last saved state can't be read.
    /// </summary>
    public static void Save()
    {
        if (Screen.IsMinimised || Prefs.IsFileInUse)
            return;
        Prefs.Set(FULL_SCREEN, Screen.FullScreen ? 1 : 0);
        if (Screen.FullScreen)
            return;
        Prefs.Set(MAXIMISED, Screen.IsMaximised ? 1 : 0);
        if (Screen.IsMaximised)
            return;
        WindowPlace place = Screen.Place;
        Prefs.Set(LEFT, place.Left);
        Prefs.Set(TOP, place.Top);
        Prefs.Set(WIDTH, place.Width);
        Prefs.Set(HEIGHT, place.Height);
    }
}
