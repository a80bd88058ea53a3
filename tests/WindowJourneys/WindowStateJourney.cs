/*
 * Saves a window width, restarts with the settings file locked, and checks that the width comes
 * back once the file can be read.
 */
using Engine;
using Kestrun.Desktop;

namespace Kestrun.Journeys;

public sealed class WindowStateJourney : Tests.WorldTest
{
    protected override HostOptions Options =>
        new() { Window = true, IsResizable = true, Width = 568, Height = 320, Title = nameof(WindowStateJourney), DataPath = Folder };

    [WindowFact]
    public void The_size_of_the_window_is_restored_even_if_the_settings_can_only_be_read_later()
    {
        const int SAVED_WIDTH = 640;
        WindowPlace place = Screen.Place;
        Screen.Place = place with { Width = SAVED_WIDTH };
        Until(() => Screen.Width == SAVED_WIDTH);
        WindowStateSaver.Save();
        QuitAndRestart();

        using (new LockedFile(Prefs.FilePath, staysLocked: true))
        {
            WindowStateSaver.RestoreAndWatch();
            // The state is saved every second.
            Step(2, seconds: 1);
        }
        // Until the settings have been read, the present width must not be saved over them. The
        // 640 that arrives below shows that the saved value survived both seconds.
        Assert.NotEqual(SAVED_WIDTH, Screen.Width);
        Assert.True(Prefs.TryRead());

        Until(() => Screen.Width == SAVED_WIDTH);
    }
}
