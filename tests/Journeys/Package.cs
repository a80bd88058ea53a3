using Kestrun.Packer;
using Kestrun.Tests;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>The sample game, packed once for all journeys.</summary>
internal static class Package
{
    /// <summary>Of the hollow, which an update brings while playing.</summary>
    public const string LATER_BUNDLE = "scene_hollow.assets";

    /// <summary>What players install.</summary>
    public static string Folder => Path.Combine(SamplePackage.Folder, Publisher.PACKAGE);

    /// <summary>What installed games update from.</summary>
    public static string WebFolder => Path.Combine(SamplePackage.Folder, Publisher.WEB);

    /// <summary>The package for players whose central server is at an address.</summary>
    public static string CopyWithServer(string folder, string server)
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

    /// <summary>The game to publish further versions of: its "content", and what the packer has made of it, in "game".</summary>
    /// <returns>What installed games update from.</returns>
    public static string CopyGame(string folder)
    {
        Copy(SampleContent.Folder, Path.Combine(folder, "content"));
        // Another process of the same tests may just be packing it.
        using (OutputLock.Acquire(SamplePackage.Folder))
            Copy(SamplePackage.Folder, Path.Combine(folder, "game"));
        return Path.Combine(folder, "game", Publisher.WEB);
    }

    /// <summary>
    /// The same game with one more script, and a text and a place that may come later, as a newer version that only the
    /// server has.
    /// </summary>
    /// <returns>What installed games update from.</returns>
    public static string CreateUpdate(string folder, string script)
    {
        string content = Path.Combine(folder, "content");
        string output = Path.Combine(folder, "game");
        string web = CopyGame(folder);
        File.WriteAllText(Path.Combine(content, "scripts", script), "return 1");
        Directory.CreateDirectory(Path.Combine(content, "resources/Later"));
        File.WriteAllText(Path.Combine(content, "resources/Later/later.txt"), "later");
        File.AppendAllText(Path.Combine(content, "scene/hollow.scene"), "\n");
        File.WriteAllText(Path.Combine(content, "tables/initial_package.json"),
            $$"""{ "resources_later.assets": { "grade": 1 }, "{{LATER_BUNDLE}}": { "grade": 2 } }""");
        string settings = Path.Combine(content, PublishSettings.FILE_NAME);
        JObject versions = JObject.Parse(File.ReadAllText(settings));
        versions["resVersion"] = (int)versions["resVersion"]! + 1;
        File.WriteAllText(settings, versions.ToString());
        Check(Publisher.Publish(content, output, isUpdate: true));
        return web;
    }

    private static void Check(PackResult result)
    {
        if (result.Problems.Count > 0)
            throw new InvalidDataException(string.Join('\n', result.Problems));
    }

    private static void Copy(string from, string to)
    {
        foreach (string file in Directory.EnumerateFiles(from, "*", SearchOption.AllDirectories))
        {
            if (Path.GetFileName(file) == OutputLock.FILE_NAME)
                continue;
            string copy = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
    }
}
