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
        string content = Path.Combine(SourceFolder(), "..", "..", "content");
        string package = Path.Combine(AppContext.BaseDirectory, "package");
        PackResult result = ContentPacker.Pack(content, Path.Combine(package, "Linux", "Resources"));
        if (result.Problems.Count > 0)
            throw new InvalidDataException(string.Join('\n', result.Problems));

        string loose = Path.Combine(content, "package");
        foreach (string file in Directory.EnumerateFiles(loose, "*", SearchOption.AllDirectories))
        {
            string copy = Path.Combine(package, Path.GetRelativePath(loose, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy, overwrite: true);
        }
        return package;
    }

    private static string SourceFolder([CallerFilePath] string file = "") => Path.GetDirectoryName(file)!;
}
