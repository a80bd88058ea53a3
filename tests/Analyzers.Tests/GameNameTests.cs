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
    public async Task A_game_is_called_as_folders_can_be_everywhere(string name, bool canBe)
    {
        var start = new ProcessStartInfo("dotnet", ["msbuild", Engine(), "-t:CheckProduct", $"-p:Product={name}", "-nologo"])
        {
            RedirectStandardOutput = true,
        };
        using Process build = Process.Start(start)!;
        string told = await build.StandardOutput.ReadToEndAsync();
        await build.WaitForExitAsync();
        Assert.Equal((canBe, !canBe), (build.ExitCode == 0, told.Contains("Directory.Build.props : error")));
    }

    private static string Engine([CallerFilePath] string path = "") => Path.GetFullPath(Path.Combine(path, "../../../engine"));
}
