using System.Diagnostics;
using System.Runtime.CompilerServices;

namespace Analyzers.Tests;

public sealed class GameNameTests
{
    [Theory]
    [InlineData("Jörg's Höhen & Co", true)]
    [InlineData("Hills: Two", false)]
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

    /// <summary>Returns the folder of the engine. Any project would do, because all of them check the name.</summary>
    private static string GetProjectFolder([CallerFilePath] string path = "") =>
        Path.GetFullPath(Path.Combine(path, "../../../engine"));
}
