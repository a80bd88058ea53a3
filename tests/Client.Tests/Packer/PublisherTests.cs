using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests.Packer;

public sealed class PublisherTests : WorldTest
{
    private string Output => Path.Combine(Folder, "out");

    public PublisherTests()
    {
        Put("package/platform.txt", """{ "channelKey": "publish" }""");
        Put("package/Pictures/a.txt", "loose");
        Put("resources/a/a.txt", "a");
        Put("resources/b/b.txt", "b");
        Put("publish.json", """{ "resVersion": 1, "confidential": ["*_a.*"], "notInPackage": ["*_b.*"] }""");
    }

    [Fact]
    public void Only_what_changed_is_written_and_an_update_leaves_the_package_alone()
    {
        Publish();
        Assert.Equal("loose", File.ReadAllText(Path.Combine(Output, "package/Pictures/a.txt")));
        Assert.Equal(
            "resources_a.assets\nResources", File.ReadAllText(Path.Combine(Output, "package/Linux/record.txt")));
        Assert.True(File.Exists(Path.Combine(Output, "web/Resources/1/Linux/Resources/resources_b.assets")));
        string key = File.ReadAllText(Path.Combine(Output, "cipher.key"));
        Assert.Contains(key, File.ReadAllText(Path.Combine(Output, "package/platform.txt")));

        Dictionary<string, DateTime> before = Times();
        Publish();
        Assert.Equal(before, Times());

        Put("resources/a/a.txt", "a new");
        Put("publish.json", """{ "resVersion": 2, "confidential": ["*_a.*"] }""");
        Publish(isUpdate: true);
        Assert.Equal(before.Where(IsPackage), Times().Where(IsPackage));
        string update = Path.Combine(Output, "web/Resources/2/Linux");
        VersionFile version = CommonHelper.GetVersionFile(File.ReadAllText(Path.Combine(update, "version.txt")))!;
        foreach (VersionFile.FileInfoStruct file in version.resources!)
            Assert.Equal(file.md5, CommonHelper.GetFileMD5(Path.Combine(update, file.localFilePath)));
        // Servers play the newest version that there is.
        string package = Path.Combine(Output, Publisher.PACKAGE);
        Assert.Equal("a new", Published.Open(package, Path.Combine(Output, Publisher.WEB)).ReadText("a/a.txt"));
        Assert.Equal("a", Published.Open(package, null).ReadText("a/a.txt"));

        // The package was left behind; now it catches up.
        Publish();
        Assert.Equal(
            File.ReadAllBytes(Path.Combine(update, "Resources/resources_a.assets")),
            File.ReadAllBytes(Path.Combine(Output, "package/Linux/Resources/resources_a.assets")));
    }

    [Fact]
    public void Settings_that_nobody_understands_are_refused()
    {
        Put("publish.json", """{ "resVersions": 1 }""");
        PackProblem problem = Assert.Single(Publisher.Publish(Path.Combine(Folder, "content"), Output).Problems);
        Assert.Contains("resVersions", problem.Text);
    }

    public override void Dispose()
    {
        base.Dispose();
    }

    private void Publish(bool isUpdate = false) =>
        Assert.Empty(Publisher.Publish(Path.Combine(Folder, "content"), Output, isUpdate).Problems);

    private static bool IsPackage(KeyValuePair<string, DateTime> file) => file.Key.StartsWith(Publisher.PACKAGE);

    private Dictionary<string, DateTime> Times() =>
        CommonHelper.GetAllFileFullPaths(Output).Where(file => Path.GetFileName(file)[0] != '.')
            .ToDictionary(file => Path.GetRelativePath(Output, file), File.GetLastWriteTimeUtc);

    private void Put(string path, string text) => Folder.Write(Path.Combine("content", path), text);
}
