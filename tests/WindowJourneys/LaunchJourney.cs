/*
 * Starts the program with the options of an offline shader test, and follows it from the first
 * scene to the login scene and on to the written report. While it waits for the login scene, the
 * condition itself collects the values of the progress bar and looks at the picture once. The end
 * of the test case is learned from the log, and only then is the report read.
 */
using Engine;
using Kestrun.Desktop;

namespace Kestrun.Journeys;

public sealed class LaunchJourney : Tests.WorldTest
{
    protected override HostOptions Options =>
        new() { Window = true, Width = 568, Height = 320, Title = nameof(LaunchJourney), PackagePath = Package.Folder, DataPath = Folder };

    [WindowFact]
    public void The_start_shows_a_picture_with_progress_and_leads_to_the_report_of_a_test_case()
    {
        // The handler below only ever turns this on, and is attached before the program starts, so
        // an early message counts too.
        bool hasCaseEnded = false;
        // This message is the program's own, with its spelling.
        Log.Received += line => hasCaseEnded |= line.Text.Contains("TestShaderCase  is Compelte", StringComparison.Ordinal);
        Program.Apply(Desktop.Options.Parse(["--offline", "--case", "TestShaderCase:2|1|1004101|Kestrun/Role/KxCharacter"]));
        Assert.True(FirstScene.Open());

        var progress = new List<float>();
        int colors = 0;
        Until(() =>
        {
            if (SceneObject.FindComponent<Slider>().OrNull() is { } progressBar)
            {
                progress.Add(progressBar.Value);
                // The zero means that no picture was read yet, so the pixels are counted only at
                // the first sight of the bar.
                if (colors == 0)
                    colors = Screen.ReadPixels().Distinct().Count();
            }

            return Scenes.ActiveName == GlobalConstant.SCENE_LOGIN;
        }, "the login scene");
        // Equal to its own sorted copy means that the bar never went back. Equal neighbours are
        // allowed.
        Assert.Equal(progress.Order(), progress);
        Assert.True(progress.Distinct().Count() > 10, "the bar didn't move");
        Assert.True(colors > 5000, "the picture is missing");

        // The case enters the game by itself. It tests one shader, so the report has one line.
        Until(() => hasCaseEnded, "the end of the case");
        string reportFolder = Path.Combine(App.PersistentPath, "Logs");
        string[] report = File.ReadAllLines(Assert.Single(Directory.GetFiles(reportFolder, "*_shader.csv")));
        Assert.Equal("Path,PassCount,Time(ms),DarwCall,Score", report[0]);
        Assert.StartsWith("Kestrun/Role/KxCharacter,1,", Assert.Single(report[1..]), StringComparison.Ordinal);
    }
}
