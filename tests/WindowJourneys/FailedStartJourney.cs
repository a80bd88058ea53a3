using System.Diagnostics;
using Engine.Tests;
using Kestrun.Desktop;

namespace Kestrun.Journeys;

/// <summary>Whoever starts the game in a way that can't work is told so in one line, by the game itself.</summary>
public sealed class FailedStartJourney
{
    [Theory]
    [InlineData("--size", "10x10", "--size needs")]
    [InlineData("--server", "example.org/game", "--server needs")]
    [InlineData("--data", "/dev/null/data", "can't be made")]
    public void An_option_that_makes_no_sense_is_refused(string option, string value, string answer) =>
        Assert.Contains(answer, Start([option, value])[0]);

    [Fact]
    public void A_display_that_isnt_there_is_named()
    {
        if (!OperatingSystem.IsLinux())
            return;
        Assert.Equal("the window can't be opened: there is no display \":4711\"", Assert.Single(Start([], ":4711")));
    }

    /// <summary>
    /// Whoever has the game as a folder never ran what looks for them. A file that is no library stands for a missing one.
    /// </summary>
    [WindowFact]
    public void A_system_library_that_is_missing_is_named()
    {
        if (!OperatingSystem.IsLinux())
            return;
        CheckNamed("libgl1", "libGL.so.1");
        CheckNamed("lua-cjson lua-lpeg", "liblua5.3-cjson.so.0", "liblua5.3-lpeg.so.2");
        // Nobody wants to hear of them one after the other.
        CheckNamed("libx11-6 libgl1 liblua5.3-0 lua-cjson lua-lpeg", "libX11.so.6", "libGL.so.1", "liblua5.3.so.0");
    }

    private static void CheckNamed(string packages, params string[] libraries)
    {
        using var folder = new TestFolder();
        foreach (string library in libraries)
            folder.Write(library, "");
        var start = new ProcessStartInfo("dotnet",
            [typeof(FirstScene).Assembly.Location, "--package", Package.Folder, "--data", folder + "/data", "--offline"])
        {
            RedirectStandardError = true,
            RedirectStandardOutput = true,
            Environment = { ["LD_LIBRARY_PATH"] = folder },
        };
        using Process game = Process.Start(start)!;
        // One that misses nothing comes to the login, and would stay there.
        game.OutputDataReceived += (_, said) =>
        {
            if (said.Data?.StartsWith("InitLoad :: is done", StringComparison.Ordinal) == true)
                game.Kill();
        };
        game.BeginOutputReadLine();
        string? line;
        do
            line = game.StandardError.ReadLine();
        while (line?.Contains(packages, StringComparison.Ordinal) == false);
        game.Kill();
        Assert.NotNull(line);
    }

    /// <summary>The lines that it wrote about its failure.</summary>
    private static string[] Start(string[] arguments, string display = "")
    {
        var start = new ProcessStartInfo("dotnet", [typeof(FirstScene).Assembly.Location, .. arguments])
        {
            RedirectStandardError = true,
            Environment = { ["DISPLAY"] = display },
        };
        using Process game = Process.Start(start)!;
        string errors = game.StandardError.ReadToEnd();
        game.WaitForExit();
        Assert.InRange(game.ExitCode, 1, 2);
        return errors.Split('\n', StringSplitOptions.RemoveEmptyEntries);
    }
}
