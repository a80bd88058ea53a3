using Engine;
using Kestrun.Desktop;

namespace Kestrun.Journeys;

public sealed class LaunchJourney : Tests.WorldTest
{
    protected override HostOptions Options =>
        new() { Window = true, Width = 568, Height = 320, Title = nameof(LaunchJourney), PackagePath = Package.Folder, DataPath = Folder };

    [WindowFact]
    public void The_game_opens_with_a_picture_and_a_bar_that_fills_and_goes_on_to_the_report_of_a_test_case()
    {
        bool hasEnded = false;
        Log.Received += line => hasEnded |= line.Text.Contains("TestShaderCase  is Compelte", StringComparison.Ordinal);
        Program.Apply(Desktop.Options.Parse(["--offline", "--case", "TestShaderCase:2|1|1004101|Kestrun/Role/KxCharacter"]));
        Assert.True(FirstScene.Open());
        var seen = new List<float>();
        int colours = 0;
        // Other threads open the bundles, so the number of frames isn't known.
        Until(() =>
        {
            if (SceneObject.FindComponent<Slider>().OrNull() is { } bar)
            {
                seen.Add(bar.Value);
                if (colours == 0)
                    colours = Screen.ReadPixels().Distinct().Count();
            }

            return Scenes.ActiveName == GlobalConstant.SCENE_LOGIN;
        }, "the login scene");
        Assert.Equal(seen.Order(), seen);
        Assert.True(seen.Distinct().Count() > 10, "the bar didn't move");
        Assert.True(colours > 5000, "the picture is missing");

        // The case goes into the game by itself, and ends with its only shader.
        string reports = Path.Combine(App.PersistentPath, "Logs");
        Until(() => hasEnded, "the end of the case");
        string[] report = File.ReadAllLines(Assert.Single(Directory.GetFiles(reports, "*_shader.csv")));
        Assert.Equal("Path,PassCount,Time(ms),DarwCall,Score", report[0]);
        Assert.StartsWith("Kestrun/Role/KxCharacter,1,", Assert.Single(report[1..]), StringComparison.Ordinal);
    }
}
