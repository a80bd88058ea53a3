using System.Diagnostics;
using Kestrun.Packer;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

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
            "resources_a.assets\nResources", File.ReadAllText(Path.Combine(Output, "package/Windows/record.txt")));
        Assert.True(File.Exists(Path.Combine(Output, "web/Resources/1/Windows/Resources/resources_b.assets")));
        string key = File.ReadAllText(Path.Combine(Output, "cipher.key"));
        Assert.Contains(key, File.ReadAllText(Path.Combine(Output, "package/platform.txt")));

        Dictionary<string, DateTime> before = Times();
        Publish();
        Assert.Equal(before, Times());

        Put("resources/a/a.txt", "a new");
        Put("publish.json", """{ "resVersion": 2, "confidential": ["*_a.*"] }""");
        Publish(isUpdate: true);
        Assert.Equal(before.Where(IsPackage), Times().Where(IsPackage));
        string update = Path.Combine(Output, "web/Resources/2/Windows");
        VersionFile version = CommonHelper.GetVersionFile(File.ReadAllText(Path.Combine(update, "version.txt")))!;
        foreach (VersionFile.FileInfoStruct file in version.resources!)
            Assert.Equal(file.md5, CommonHelper.GetFileMD5(Path.Combine(update, file.localFilePath)));
        // Servers play the newest version that there is.
        string package = Path.Combine(Output, Publisher.PACKAGE);
        Assert.Equal("a new", PublishedVersion.OpenNewest(package, Path.Combine(Output, Publisher.WEB)).ReadText("a/a.txt"));
        Assert.Equal("a", PublishedVersion.OpenNewest(package, null).ReadText("a/a.txt"));

        // The package was left behind; now it catches up.
        Publish();
        Assert.Equal(
            File.ReadAllBytes(Path.Combine(update, "Resources/resources_a.assets")),
            File.ReadAllBytes(Path.Combine(Output, "package/Windows/Resources/resources_a.assets")));
    }

    [Theory]
    [InlineData("cipher.key", null, "is missing. Write there what")]
    [InlineData("cipher.key", "0123", "Otherwise it is the wrong one. Write there what")]
    [InlineData("update.key", null, "is missing. Put the right one back")]
    [InlineData("update.key", "0123", "this is no key")]
    public void An_update_that_installed_games_could_not_use_is_refused(string key, string? text, string problem)
    {
        Publish();
        string file = Path.Combine(Output, key);
        File.Delete(file);
        if (text is not null)
            File.WriteAllText(file, text);
        Put("publish.json", """{ "resVersion": 2 }""");
        Dictionary<string, DateTime> before = Times();
        Assert.Contains(problem, ProblemOf(isUpdate: true));
        Assert.Equal(before, Times());

        // A new package makes do with new keys, but those who have the old one must get it.
        if (text is null)
            Assert.Contains("has other keys", Assert.Single(Publish()).Text);
    }

    [Theory]
    [InlineData("cipher.key")]
    [InlineData("update.key")]
    public void A_lost_key_that_is_put_back_serves_again_once_the_package_has_it(string key)
    {
        Publish();
        string file = Path.Combine(Output, key), copy = File.ReadAllText(file);
        File.Delete(file);
        Publish();
        File.WriteAllText(file, copy);
        Put("publish.json", """{ "resVersion": 2 }""");
        Assert.Contains("pack once without --update", ProblemOf(isUpdate: true));
        Publish();
        Put("publish.json", """{ "resVersion": 3 }""");
        Assert.Empty(Publish(isUpdate: true));
    }

    /// <summary>As "./play" does for whoever has the folder from somebody else.</summary>
    [Theory]
    [InlineData("http://127.0.0.1:8010/", 0)]
    [InlineData("https://game.example.org/", 1)]
    public void Only_who_has_players_elsewhere_is_warned_of_new_keys(string address, int warnings)
    {
        Put("publish.json", $$"""{ "address": "{{address}}" }""");
        Publish();
        File.Delete(Path.Combine(Output, "cipher.key"));
        Assert.Equal(warnings, Publish().Count);
    }

    [Fact]
    public void A_channel_that_the_desktop_has_no_way_to_is_warned_of()
    {
        Put("package/platform.txt", """{ "channelKey": "north" }""");
        Assert.Contains("only with a key that contains \"publish\"", Assert.Single(Publish()).Text);
    }

    [Fact]
    public void A_number_that_is_out_means_the_same_content_for_everybody()
    {
        Publish();
        Assert.Empty(Publish(isUpdate: true));
        Put("resources/a/a.txt", "other");
        Assert.Contains("raise \"resVersion\" to 2", ProblemOf(isUpdate: true));
        // Whoever builds the game plays it at once.
        Assert.Empty(Publish());
        Put("publish.json", """{ "resVersion": 2, "confidential": ["*_a.*"] }""");
        Publish(isUpdate: true);
        Put("resources/a/a.txt", "a third one");
        Assert.Contains("raise \"resVersion\" to 3", ProblemOf(isUpdate: true));

        // Also after it was taken back.
        Put("resources/a/a.txt", "other");
        Put("publish.json", """{ "resVersion": 1, "confidential": ["*_a.*"], "notInPackage": ["*_b.*"] }""");
        Assert.Contains("reaches everybody as version 3", Assert.Single(Publish(isUpdate: true)).Text);
        Put("resources/a/a.txt", "a third one");
        Put("publish.json", """{ "resVersion": 2, "confidential": ["*_a.*"] }""");
        Assert.Contains("raise \"resVersion\" to 3", ProblemOf(isUpdate: true));
        // What was refused still counts as new when it goes out.
        Put("publish.json", """{ "resVersion": 3, "confidential": ["*_a.*"] }""");
        Assert.Equal(["resources_a.assets"], Publisher.Publish(Path.Combine(Folder, "content"), Output, isUpdate: true).Written);
    }

    [Fact]
    public void Bundles_that_come_too_late_for_the_first_windows_are_named()
    {
        Put("resources/c/c.prefab", """{ "from": "b/b.prefab" }""");
        Put("resources/b/b.prefab", "{}");
        Put("tables/initial_package.json", """{ "resources_a.assets": { "grade": 1 } }""");
        Put("publish.json", """{ "init": ["*_c.*"], "login": ["*_a.*"], "notInPackage": ["*_a.*", "*_b.*"] }""");
        Assert.Equal(
        [
            "\"notInPackage\" leaves out resources_b.assets, without which the game can't even begin to fetch it",
            "resources_a.assets may come while playing, by the table \"initial_package\", but the login needs it",
        ], Publish().Select(warning => warning.Text));
    }

    [Fact]
    public void Any_web_server_can_tell_of_a_version_once_all_of_it_is_there()
    {
        Put("central/server.json", """
            [{ "id": "1", "name": { "en": "One" }, "state": "smooth", "loginServer": "game.example.org", "loginServerPort": 8001,
               "logicServer": "game.example.org", "logicServerPort": 8888 }]
            """);
        Put("central/info.json", """{ "other": { "downloadAllUpdateRes": 1 } }""");
        Put("publish.json", """{ "resVersion": 4, "address": "https://game.example.org" }""");
        Publish();
        string web = Path.Combine(Output, Publisher.WEB);
        string servers = Path.Combine(web, "static/server/publish.json");
        JObject info = JObject.Parse(File.ReadAllText(Path.Combine(web, "static/md5/publish.json")));
        Assert.Equal(("https://game.example.org/", 4), ((string)info["cdn"]!, (int)info["resource_version"]!));
        Assert.Equal(1, (int)info["other"]!["downloadAllUpdateRes"]!);
        Assert.Equal(CommonHelper.GetFileMD5(servers), (string)info["server"]!, ignoreCase: true);
        string notice = Path.Combine(web, "static/notice/login/publish.json");
        Assert.Equal(CommonHelper.GetFileMD5(notice), (string)info["notice"]!, ignoreCase: true);
        JObject platform = JObject.Parse(File.ReadAllText(Path.Combine(Output, "package/platform.txt")));
        Assert.Equal("https://game.example.org/", (string)platform["serverKey"]!);

        Put("central/server.json", """[{ "id": "1", "name": { "en": "One" }, "state": "smooth" }]""");
        Assert.Contains("loginServer", ProblemOf(isUpdate: false));
    }

    /// <summary>Each of them would let something be missing from the first window, or keep games from beginning.</summary>
    [Theory]
    [InlineData("central/server.json", "[\n1]", "line 2: id: wants a text in quotes")]
    [InlineData("central/server.json", """[{ "id": 1 }]""", "line 1: id: wants a text in quotes, not 1")]
    [InlineData("central/server.json", """[{ "id": "1", "name": {} }]""",
        "line 1: name: wants a text for each language, in braces, not {}")]
    [InlineData("central/server.json", """[{ "id": "1", "name": { "en": "One" },""" + "\n" + """ "state": "smoth" }]""",
        "line 2: state: wants \"smooth\", \"busy\", \"full\" or \"closed\", not \"smoth\"")]
    [InlineData("central/server.json", """[{ "id": "1", "name": { "en": "One" }, "state": "busy", "loginServer": "http://127.0.0.1" }]""",
        "line 1: loginServer: wants \"game.example.org\" or the like, not \"http://127.0.0.1\"")]
    [InlineData("central/server.json",
        """[{ "id": "1", "name": { "en": "One" }, "state": "busy", "loginServer": "127.0.0.1", "loginServerPort": "8001" }]""",
        "line 1: loginServerPort: wants a whole number from 1 to 65535, not \"8001\"")]
    [InlineData("central/server.json", "{}", "line 1: wants to be a list of servers, in brackets")]
    [InlineData("central/server.json", "[\n[ ]", "line 2: another bracket has to be closed before this one")]
    [InlineData("central/notice.json", """{ "titel": {} }""", "line 1: title: wants a text for each language, in braces")]
    [InlineData("central/info.json", """{ "custom": "reports.example.org" }""",
        "line 1: custom: wants something like https://game.example.org/, not reports.example.org")]
    [InlineData("package/platform.txt", "{\n \"a\": \"\0\" }", "line 2: isn't saved as UTF-8")]
    public void What_games_ask_for_first_is_refused_where_they_would_not_understand_it(string file, string text, string problem)
    {
        Put(file, text);
        PackProblem told = Assert.Single(Publisher.Publish(Path.Combine(Folder, "content"), Output).Problems);
        Assert.Equal((Path.GetFileName(file), problem), (Path.GetFileName(told.File), $"{told.Place}: {told.Text}"));
    }

    [Theory]
    [InlineData("publish.json", """{ "resVersions": 1 }""", "resVersions: there is no such setting; perhaps \"resVersion\" is meant")]
    [InlineData("publish.json", """{ "game": null }""", "game: null stands for nothing here; leave it out")]
    [InlineData("publish.json", """{ "address": null }""", "address: null stands for nothing here; leave it out")]
    [InlineData("publish.json", """{ "init": [null] }""", "init[0]: null stands for nothing here; leave it out")]
    [InlineData("tables/initial_package.json", """{ "a": null }""", "a: null stands for nothing here; leave it out")]
    [InlineData("tables/initial_package.json", """{ "a": { "grade": "soon" } }""", "a.grade: \"soon\" isn't a whole number")]
    public void Settings_that_nobody_understands_are_refused(string file, string text, string problem)
    {
        Put(file, text);
        PackProblem told = Assert.Single(Publisher.Publish(Path.Combine(Folder, "content"), Output).Problems);
        Assert.Equal((Path.GetFileName(file), "line 1", problem), (Path.GetFileName(told.File), told.Place, told.Text));
    }

    /// <summary>Scripts that should have been enciphered would go out as they are.</summary>
    [Fact]
    public void Names_that_match_no_bundle_are_refused_before_anything_goes_out()
    {
        Put("tables/initial_package.json", """{ "resources_c.assets": { "grade": 1 } }""");
        Put("publish.json", """{ "confidential": ["*_a.*", "resources_a.asset"] }""");
        Assert.Equal(
        [
            ("publish.json", "no bundle is called \"resources_a.asset\"; perhaps \"resources_a.assets\" is meant"),
            ("initial_package.json", "no bundle is called \"resources_c.assets\"; perhaps \"resources_a.assets\" is meant"),
        ], Publisher.Publish(Path.Combine(Folder, "content"), Output).Problems
            .Select(problem => (Path.GetFileName(problem.File), problem.Text)));
        Assert.False(Directory.Exists(Path.Combine(Output, Publisher.PACKAGE)));
    }

    /// <summary>Each would take the other's unfinished files for its own.</summary>
    [Fact]
    public void Of_two_packers_at_once_the_second_waits_for_the_first()
    {
        Publish();
        Put("resources/a/a.txt", "a new");
        string list = Path.Combine(Output, "package/Windows/version.txt"), before = File.ReadAllText(list);
        string[] command = [typeof(Publisher).Assembly.Location, "--keys", Output, Path.Combine(Folder, "content"), Output];
        using var second = new Process { StartInfo = new("dotnet", command) { RedirectStandardError = true } };
        using (new FileStream(Path.Combine(Output, "lock"), FileMode.Open, FileAccess.ReadWrite, FileShare.None))
        {
            second.Start();
            Assert.Contains("goes on after it", second.StandardError.ReadLine());
            Assert.Equal(before, File.ReadAllText(list));
        }
        Assert.True(second.WaitForExit(Poll.TIMEOUT));
        Assert.Equal(0, second.ExitCode);
        Assert.NotEqual(before, File.ReadAllText(list));
    }

    /// <returns>What it warns of.</returns>
    private IReadOnlyList<PackProblem> Publish(bool isUpdate = false)
    {
        PackResult result = Publisher.Publish(Path.Combine(Folder, "content"), Output, isUpdate);
        Assert.Empty(result.Problems);
        return result.Warnings;
    }

    private string ProblemOf(bool isUpdate) =>
        Assert.Single(Publisher.Publish(Path.Combine(Folder, "content"), Output, isUpdate).Problems).Text;

    private static bool IsPackage(KeyValuePair<string, DateTime> file) => file.Key.StartsWith(Publisher.PACKAGE);

    private Dictionary<string, DateTime> Times() =>
        CommonHelper.GetAllFileFullPaths(Output)
            .ToDictionary(file => Path.GetRelativePath(Output, file), File.GetLastWriteTimeUtc);

    private void Put(string path, string text) => Folder.Write(Path.Combine("content", path), text);
}
