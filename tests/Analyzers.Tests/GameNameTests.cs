using System.Diagnostics;
using System.Runtime.CompilerServices;

namespace Analyzers.Tests;

public sealed class GameNameTests
{
    [Theory]
    [InlineData("Jörg's Höhen & Co", true)]
    [InlineData("Hills: Two", false)]
    // Windows has a device "con", and doesn't allow its name in front of a dot either.
    [InlineData("Con.1", false)]
    [InlineData("", false)]
    public async Task The_name_of_a_game_must_be_a_valid_folder_name_on_all_systems(string name, bool isValid)
    {
        string[] command = ["msbuild", GetProjectFolder(), "-t:CheckProduct", $"-p:Product={name}", "-nologo"];
        using Process build = Process.Start(new ProcessStartInfo("dotnet", command) { RedirectStandardOutput = true })!;

        string output = await build.StandardOutput.ReadToEndAsync();
        await build.WaitForExitAsync();

        Assert.Equal(isValid, build.ExitCode == 0);
        Assert.Equal(!isValid, output.Contains("Directory.Build.props : error"));
    }

    /// <summary>The name is in an XML file, in which a bare "&amp;" is an error.</summary>
    [Theory]
    [InlineData("Hills &amp; Co", "")]
    [InlineData("Hills & Co", "Directory.Build.props, line 2: in the game's name, write \"&amp;\" instead of \"&\".\n")]
    public async Task The_scripts_explain_how_to_write_an_ampersand_in_the_name(string name, string expectedError)
    {
        DirectoryInfo folder = Directory.CreateTempSubdirectory();
        await File.WriteAllTextAsync(Path.Combine(folder.FullName, "Directory.Build.props"), $"<Project>\n<Product>{name}</Product>\n");
        string script = $"source '{GetProjectFolder()}/../desktop/needs.sh' && need_readable_name";
        var start = new ProcessStartInfo("bash", ["-c", script]) { WorkingDirectory = folder.FullName, RedirectStandardError = true };
        using Process bash = Process.Start(start)!;

        string error = await bash.StandardError.ReadToEndAsync();
        await bash.WaitForExitAsync();
        folder.Delete(recursive: true);

        Assert.Equal(expectedError, error);
        Assert.Equal(expectedError == "", bash.ExitCode == 0);
    }

    /// <summary>Returns the folder of the engine. Any project would do, because all of them check the name.</summary>
    private static string GetProjectFolder([CallerFilePath] string path = "") =>
        Path.GetFullPath(Path.Combine(path, "../../../engine"));
}
