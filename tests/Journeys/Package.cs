using System.Runtime.CompilerServices;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>The sample game, packed once for all journeys.</summary>
internal static class Package
{
    private static readonly Lazy<string> mFolder = new(Pack);

    /// <summary>What players install.</summary>
    public static string Folder => Path.Combine(mFolder.Value, Publisher.PACKAGE);

    /// <summary>What installed games update from.</summary>
    public static string WebFolder => Path.Combine(mFolder.Value, Publisher.WEB);

    /// <summary>The package for players whose central server is at an address.</summary>
    public static string CopyFor(string folder, string server)
    {
        Directory.CreateDirectory(folder);
        foreach (string file in Directory.EnumerateFileSystemEntries(Folder))
            File.CreateSymbolicLink(Path.Combine(folder, Path.GetFileName(file)), file);

        string platform = Path.Combine(folder, "platform.txt");
        JObject settings = JObject.Parse(File.ReadAllText(platform));
        settings["serverKey"] = server;
        File.Delete(platform);
        File.WriteAllText(platform, settings.ToString());
        return folder;
    }

    private static string Pack()
    {
        string output = Path.Combine(AppContext.BaseDirectory, "game");
        PackResult result = Publisher.Publish(Path.Combine(SourceFolder(), "..", "..", "content"), output);
        if (result.Problems.Count > 0)
            throw new InvalidDataException(string.Join('\n', result.Problems));
        return output;
    }

    private static string SourceFolder([CallerFilePath] string file = "") => Path.GetDirectoryName(file)!;
}
