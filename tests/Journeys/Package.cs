using System.Runtime.CompilerServices;
using Kestrun.Packer;

namespace Kestrun.Journeys;

/// <summary>The sample game, packed once for all journeys.</summary>
internal static class Package
{
    private static readonly Lazy<string> mFolder = new(Pack);

    public static string Folder => mFolder.Value;

    private static string Pack()
    {
        string output = Path.Combine(AppContext.BaseDirectory, "game");
        PackResult result = Publisher.Publish(Path.Combine(SourceFolder(), "..", "..", "content"), output);
        if (result.Problems.Count > 0)
            throw new InvalidDataException(string.Join('\n', result.Problems));
        return Path.Combine(output, Publisher.PACKAGE);
    }

    private static string SourceFolder([CallerFilePath] string file = "") => Path.GetDirectoryName(file)!;
}
