using System.Diagnostics;
using Engine.Tests;
using Kestrun.Desktop;

namespace Kestrun.Journeys;

/// <summary>If the program can't start, it prints the reason in one line.</summary>
public sealed class FailedStartJourney
{
    [Theory]
    [InlineData("--size", "10x10", "--size needs")]
    [InlineData("--server", "example.org/game", "--server needs")]
    [InlineData("--data", "/dev/null/data", "can't be made")]
    public void An_invalid_option_is_refused(string option, string value, string expectedError) =>
        Assert.Contains(expectedError, GetErrors([option, value])[0]);

    [Fact]
    public void A_missing_display_is_named()
    {
        if (!OperatingSystem.IsLinux())
            return;
        string error = Assert.Single(GetErrors([], display: ":4711"));
        Assert.Equal("the window can't be opened: there is no display \":4711\"", error);
    }

    /// <summary>Players who copy the game's folder haven't installed the packages that it needs.</summary>
    [WindowFact]
    public void The_packages_of_missing_system_libraries_are_named_together()
    {
        if (!OperatingSystem.IsLinux())
            return;
        AssertNamesPackages("libgl1", "libGL.so.1");
        AssertNamesPackages("lua-cjson lua-lpeg", "liblua5.3-cjson.so.0", "liblua5.3-lpeg.so.2");
        AssertNamesPackages("libx11-6 libgl1 liblua5.3-0 lua-cjson lua-lpeg", "libX11.so.6", "libGL.so.1", "liblua5.3.so.0");
    }

    /// <summary>Starts the game with empty files in place of some libraries, and checks that it names their packages.</summary>
    private static void AssertNamesPackages(string packages, params string[] missingLibraries)
    {
        using var folder = new TestFolder();
        foreach (string library in missingLibraries)
            folder.Write(library, "");
        var start = new ProcessStartInfo("dotnet",
            [typeof(FirstScene).Assembly.Location, "--package", Package.Folder, "--data", folder + "/data", "--offline"])
        {
            RedirectStandardError = true,
            RedirectStandardOutput = true,
            Environment = { ["LD_LIBRARY_PATH"] = folder },
        };
        using Process game = Process.Start(start)!;
        // If the game starts all the same, it would run for ever. Then end it, and the test fails.
        game.OutputDataReceived += (_, output) =>
        {
            if (output.Data?.StartsWith("InitLoad :: is done", StringComparison.Ordinal) == true)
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

    /// <summary>Starts the game, which must fail, and returns the lines that it prints about that.</summary>
    private static string[] GetErrors(string[] arguments, string display = "")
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
