using System.Diagnostics;
using Engine;
using Engine.Tests;
using Kestrun.Desktop;
using Xunit;

namespace Kestrun.Journeys;

public sealed class LaunchJourney : WorldTest
{
    private static readonly TimeSpan mPatience = TimeSpan.FromSeconds(60);
    private static readonly string mData = Directory.CreateTempSubdirectory("kestrun-journey").FullName;

    protected override HostOptions Options =>
        new() { Window = true, Title = nameof(LaunchJourney), PackagePath = Package.Folder, DataPath = mData };

    [WindowFact]
    public void The_game_opens_with_a_picture_and_a_bar_that_fills_and_leads_to_the_login()
    {
        GlobalConstant.IS_NETWORK = false;
        Assert.True(FirstScene.Open());
        var seen = new List<float>();
        int colours = 0;
        // Other threads open the bundles, so the number of frames isn't known.
        for (long start = Stopwatch.GetTimestamp(); Scenes.ActiveName != GlobalConstant.SCENE_LOGIN;)
        {
            Assert.True(Stopwatch.GetElapsedTime(start) < mPatience, $"still in the scene {Scenes.ActiveName}");
            Step();
            if (SceneObject.FindComponent<Slider>().OrNull() is not { } bar)
                continue;
            seen.Add(bar.Value);
            if (colours == 0)
                colours = Screen.ReadPixels().Distinct().Count();
        }
        Assert.Equal(seen.Order(), seen);
        Assert.True(seen.Distinct().Count() > 10, "the bar didn't move");
        Assert.True(colours > 5000, "the picture is missing");
    }

    public override void Dispose()
    {
        GlobalConstant.IS_NETWORK = true;
        base.Dispose();
        Directory.Delete(mData, recursive: true);
    }
}
