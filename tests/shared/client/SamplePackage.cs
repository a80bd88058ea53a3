using System.Diagnostics;
using System.Runtime.CompilerServices;
using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests;

/// <summary>The sample game, packed once for all tests of a project. The servers in these play it too.</summary>
internal static class SamplePackage
{
    private static readonly Lazy<string> mFolder = new(Pack);

    /// <summary>What the packer writes: the package that players install, and what installed games update from.</summary>
    public static string Folder => mFolder.Value;

    [ModuleInitializer]
    internal static void Choose() => PublishedVersion.SetCurrent(() =>
        PublishedVersion.OpenNewest(Path.Combine(Folder, Publisher.PACKAGE), Path.Combine(Folder, Publisher.WEB)));

    /// <summary>In a process of its own, for the packer reads everything in the engine's world, and a test may be using that.</summary>
    private static string Pack()
    {
        string output = Path.Combine(AppContext.BaseDirectory, "game");
        var start = new ProcessStartInfo("dotnet", [typeof(Publisher).Assembly.Location, "--keys", output, SampleContent.Folder, output])
        {
            RedirectStandardError = true,
            RedirectStandardOutput = true,
        };
        using Process packer = Process.Start(start)!;
        Task<string> lines = packer.StandardOutput.ReadToEndAsync();
        string problems = packer.StandardError.ReadToEnd() + lines.Result;
        packer.WaitForExit();
        return packer.ExitCode == 0 ? output : throw new InvalidDataException(problems);
    }
}
