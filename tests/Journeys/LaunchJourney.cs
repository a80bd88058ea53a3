using Engine;
using Engine.Tests;
using Kestrun.Desktop;
using Xunit;

namespace Kestrun.Journeys;

public sealed class LaunchJourney : WorldTest
{
    private static readonly string mData = Directory.CreateTempSubdirectory("kestrun-journey").FullName;

    protected override HostOptions Options =>
        new() { Window = true, Title = nameof(LaunchJourney), PackagePath = Package.Folder, DataPath = mData };

    [WindowFact]
    public void The_loading_scene_shows_its_picture_and_a_bar_that_fills()
    {
        Assert.True(FirstScene.Open());
        var seen = new List<float>();
        // Other threads open the bundles, so the number of frames isn't known.
        SpinWait.SpinUntil(() =>
        {
            Step();
            if (SceneObject.FindComponent<Slider>() is { } bar)
                seen.Add(bar.Value);
            return seen.Count > 0 && seen[^1] > 0.95f;
        }, TimeSpan.FromSeconds(30));
        Assert.True(seen[^1] > 0.95f, $"the bar stands at {seen[^1]}");
        Assert.Equal(seen.Order(), seen);
        Assert.True(seen.Distinct().Count() > 10);

        Color32[] pixels = Screen.ReadPixels();
        Assert.True(pixels.Distinct().Count() > 5000, "the picture is missing");
    }

    public override void Dispose()
    {
        base.Dispose();
        Directory.Delete(mData, recursive: true);
    }
}
