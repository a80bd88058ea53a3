/*
 * Opens the first scene in a window with networking off, samples the progress bar at each check
 * until the login scene is active, and then judges the samples.
 */
using Engine;
using Kestrun.Desktop;

namespace Kestrun.Journeys;

public sealed class LaunchJourney : Tests.WorldTest
{
    protected override HostOptions Options =>
        new() { Window = true, Title = nameof(LaunchJourney), PackagePath = Package.Folder, DataPath = Folder };

    [WindowFact]
    public void The_game_opens_with_a_picture_and_a_bar_that_fills_and_leads_to_the_login()
    {
        GlobalConstant.IS_NETWORK = false;
        Assert.True(FirstScene.Open());
        var seen = new List<float>();
        int colours = 0;
        // Other threads open the bundles, so the number of frames isn't known.
        Until(() =>
        {
            if (SceneObject.FindComponent<Slider>().OrNull() is { } bar)
            {
                seen.Add(bar.Value);
                // A count above 0 stops further reads, so the pixels are read only once, when a
                // bar is first found.
                if (colours == 0)
                    colours = Screen.ReadPixels().Distinct().Count();
            }

            return Scenes.ActiveName == GlobalConstant.SCENE_LOGIN;
        }, "the login scene");
        // Equal neighbours pass here, so the next check demands different values.
        Assert.Equal(seen.Order(), seen);
        Assert.True(seen.Distinct().Count() > 10, "the bar didn't move");
        Assert.True(colours > 5000, "the picture is missing");
    }
}
