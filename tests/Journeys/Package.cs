using Kestrun.Packer;
using Kestrun.Tests;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>The packed sample game, and copies of it for tests that change it.</summary>
internal static class Package
{
    /// <summary>The bundle of the hollow. After <see cref="CreateUpdate"/>, clients may download it while the player plays.</summary>
    public const string LATER_BUNDLE = "scene_hollow.assets";

    /// <summary>The package that players install.</summary>
    public static string Folder => Path.Combine(SamplePackage.Folder, Publisher.PACKAGE);

    /// <summary>The folder of the web server, from which installed games update.</summary>
    public static string WebFolder => Path.Combine(SamplePackage.Folder, Publisher.WEB);

    /// <summary>Creates a package that uses another web server. Its other files are links to those of the sample package.</summary>
    /// <param name="server">The address of the web server.</param>
    /// <returns>The folder.</returns>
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

    /// <summary>
    /// Replaces the full-screen images of the start by a small one. Without a window nobody sees them, but reading them at each start would
    /// take a large part of a short test.
    /// </summary>
    public static void UseSmallImages(string package)
    {
        const string LAUNCH_FOLDER = "LaunchUI";
        string launchFolder = Path.Combine(package, LAUNCH_FOLDER);
        // This removes only the link.
        Directory.Delete(launchFolder);
        Directory.CreateDirectory(launchFolder);
        foreach (string image in (string[])["loadingBg.jpg", "loginBg.jpg", $"{LAUNCH_FOLDER}/bg_launch.jpg"])
        {
            string path = Path.Combine(package, image);
            File.Delete(path);
            File.CreateSymbolicLink(path, Path.Combine(Folder, "icon.png"));
        }
    }

    /// <summary>Replaces the link to the client's bundles by a copy, so that a test can damage the package of its own client.</summary>
    /// <returns>The folder with the bundles.</returns>
    public static string CopyBundles(string package)
    {
        const string BUNDLES = "Windows";
        string bundles = Path.Combine(package, BUNDLES);
        // This removes only the link.
        Directory.Delete(bundles);
        CommonHelper.CopyDir(Path.Combine(Folder, BUNDLES), bundles, clear: false);
        return bundles;
    }

    /// <summary>
    /// Copies the game, so that a test can publish further versions: its source files to "content", and the packer's output to "game".
    /// </summary>
    /// <returns>The folder of the web server, from which installed games update.</returns>
    public static string CopyGame(string folder)
    {
        CopyFolder(SampleContent.Folder, Path.Combine(folder, "content"));
        // Another test process may be packing the game at the moment.
        using (OutputLock.Acquire(SamplePackage.Folder))
            CopyFolder(SamplePackage.Folder, Path.Combine(folder, "game"));
        return Path.Combine(folder, "game", Publisher.WEB);
    }

    /// <summary>
    /// Publishes a newer version of the game, which only the web server has. It has one more script, which clients need at once, and a text
    /// and a changed place, which they may download later.
    /// </summary>
    /// <returns>The folder of the web server.</returns>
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

        PackResult result = Publisher.Publish(content, output, isUpdate: true);
        if (result.Problems.Count > 0)
            throw new InvalidDataException(string.Join('\n', result.Problems));
        return web;
    }

    private static void CopyFolder(string source, string target)
    {
        foreach (string file in Directory.EnumerateFiles(source, "*", SearchOption.AllDirectories))
        {
            if (Path.GetFileName(file) == OutputLock.FILE_NAME)
                continue;
            string copy = Path.Combine(target, Path.GetRelativePath(source, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
    }
}
