using System.Diagnostics;
using System.Runtime.CompilerServices;
using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests;

/// <summary>The packed sample game. It is packed once for all tests of a project, and the tests' servers use it, too.</summary>
internal static class SamplePackage
{
    private static Lazy<string> mFolder = new(Pack);

    /// <summary>The packer's output: the package that players install, and the files for the updates of installed games.</summary>
    public static string Folder => mFolder.Value;

    /// <summary>Uses another packed game in place of the sample game.</summary>
    /// <param name="folder">The packer's output.</param>
    public static void UseOther(string folder) => mFolder = new(folder);

    /// <summary>Makes the servers in this process use the packed sample game.</summary>
    [ModuleInitializer]
    internal static void SetVersionForServers() => PublishedVersion.SetCurrent(() =>
        PublishedVersion.OpenNewest(Path.Combine(Folder, Publisher.PACKAGE), Path.Combine(Folder, Publisher.WEB)));

    /// <summary>Runs the packer in a process of its own, because it needs the engine's world, which a test may be using.</summary>
    private static string Pack()
    {
        string output = Path.Combine(AppContext.BaseDirectory, "game");
        string packerProgram = typeof(Publisher).Assembly.Location;
        var start = new ProcessStartInfo("dotnet", [packerProgram, "--keys", output, SampleContent.Folder, output])
        {
            RedirectStandardError = true,
            RedirectStandardOutput = true,
        };
        using Process packer = Process.Start(start)!;
        Task<string> standardOutput = packer.StandardOutput.ReadToEndAsync();
        string messages = packer.StandardError.ReadToEnd() + standardOutput.Result;
        packer.WaitForExit();
        return packer.ExitCode == 0 ? output : throw new InvalidDataException(messages);
    }
}
