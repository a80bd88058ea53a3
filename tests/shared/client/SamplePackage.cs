using Kestrun.Packer;

namespace Kestrun.Tests;

/// <summary>The sample game, packed once for all tests of a project.</summary>
internal static class SamplePackage
{
    private static readonly Lazy<string> mFolder = new(Pack);

    /// <summary>What the packer writes: the package that players install, and what installed games update from.</summary>
    public static string Folder => mFolder.Value;

    private static string Pack()
    {
        string output = Path.Combine(AppContext.BaseDirectory, "game");
        PackResult result = Publisher.Publish(SampleContent.Folder, output);
        return result.Problems.Count == 0 ? output : throw new InvalidDataException(string.Join('\n', result.Problems));
    }
}
