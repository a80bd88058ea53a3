using System.Diagnostics;
using Kestrun.Packer;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Packer;

public sealed class PublisherTests : WorldTest
{
    /// <summary>The text in bundle A that <see cref="PublishVersion2"/> publishes.</summary>
    private const string TEXT_OF_VERSION_2 = "a new";

    private string Output => Path.Combine(Folder, "out");
    private string Content => Path.Combine(Folder, "content");
    private string PackageFolder => Path.Combine(Output, Publisher.PACKAGE);
    /// <summary>The files of the version that <see cref="PublishVersion2"/> publishes.</summary>
    private string UpdateFolder => Path.Combine(Output, "web/Resources/2/Windows");

    /// <summary>
    /// Creates bundles A and B. Bundle A is encrypted, and bundle B isn't in the package. On Linux and Windows, the bundles are
    /// in the folder "Windows".
    /// </summary>
    public PublisherTests()
    {
        WriteFile("package/platform.txt", """{ "channelKey": "publish" }""");
        WriteFile("package/Pictures/a.txt", "loose");
        WriteFile("resources/a/a.txt", "a");
        WriteFile("resources/b/b.txt", "b");
        WriteFile("publish.json", """{ "resVersion": 1, "confidential": ["*_a.*"], "notInPackage": ["*_b.*"] }""");
    }

    [Fact]
    public void The_package_has_all_files_except_the_bundles_that_players_download()
    {
        Publish();

        Assert.Equal("loose", File.ReadAllText(Path.Combine(PackageFolder, "Pictures/a.txt")));
        string key = File.ReadAllText(Path.Combine(Output, "cipher.key"));
        Assert.Contains(key, File.ReadAllText(Path.Combine(PackageFolder, "platform.txt")));
        // The setting "notInPackage" leaves out bundle B, which is only on the web server. "Resources" is the bundle with the
        // dependencies of all bundles.
        Assert.Equal("resources_a.assets\nResources", File.ReadAllText(Path.Combine(PackageFolder, "Windows/record.txt")));
        Assert.True(File.Exists(Path.Combine(Output, "web/Resources/1/Windows/Resources/resources_b.assets")));
    }

    [Fact]
    public void Nothing_is_written_again_if_nothing_has_changed()
    {
        Publish();
        Dictionary<string, DateTime> before = GetWriteTimes();

        Publish();

        Assert.Equal(before, GetWriteTimes());
    }

    [Fact]
    public void An_update_has_the_changed_files_and_does_not_change_the_package()
    {
        Publish();
        Dictionary<string, DateTime> before = GetWriteTimes();

        PublishVersion2();

        Assert.Equal(before.Where(IsInPackage), GetWriteTimes().Where(IsInPackage));
        VersionFile version = CommonHelper.GetVersionFile(File.ReadAllText(Path.Combine(UpdateFolder, "version.txt")))!;
        foreach (VersionFile.FileInfoStruct file in version.resources!)
            Assert.Equal(file.md5, CommonHelper.GetFileMD5(Path.Combine(UpdateFolder, file.localFilePath)));
        // Servers use the newest version that they can find.
        Assert.Equal(TEXT_OF_VERSION_2,
            PublishedVersion.OpenNewest(PackageFolder, Path.Combine(Output, Publisher.WEB)).ReadText("a/a.txt"));
        Assert.Equal("a", PublishedVersion.OpenNewest(PackageFolder, null).ReadText("a/a.txt"));
    }

    [Fact]
    public void The_next_package_has_the_files_of_the_last_update()
    {
        Publish();
        PublishVersion2();

        Publish();

        Assert.Equal(
            File.ReadAllBytes(Path.Combine(UpdateFolder, "Resources/resources_a.assets")),
            File.ReadAllBytes(Path.Combine(PackageFolder, "Windows/Resources/resources_a.assets")));
    }

    [Theory]
    [InlineData("cipher.key", null, "is missing. Copy the correct key")]
    [InlineData("cipher.key", "0123", "Otherwise this is the wrong key. Copy the correct key")]
    [InlineData("update.key", null, "is missing. Restore the correct key")]
    [InlineData("update.key", "0123", "this isn't a valid key")]
    public void An_update_with_other_keys_than_installed_games_have_is_refused(string keyFile, string? newKey, string problem)
    {
        Publish();
        string file = Path.Combine(Output, keyFile);
        File.Delete(file);
        if (newKey is not null)
            File.WriteAllText(file, newKey);
        WriteFile("publish.json", """{ "resVersion": 2 }""");
        Dictionary<string, DateTime> before = GetWriteTimes();

        Assert.Contains(problem, GetPublishProblem(isUpdate: true));
        Assert.Equal(before, GetWriteTimes());

        // A new package can have new keys, but installed games can't use its version as an update.
        if (newKey is null)
            Assert.Contains("had other keys", Assert.Single(Publish()).Text);
    }

    [Theory]
    [InlineData("cipher.key")]
    [InlineData("update.key")]
    public void A_restored_key_can_be_used_for_updates_once_the_package_has_it(string keyFile)
    {
        Publish();
        string file = Path.Combine(Output, keyFile);
        string lostKey = File.ReadAllText(file);
        File.Delete(file);
        // This creates a new key, which the package gets.
        Publish();

        File.WriteAllText(file, lostKey);
        WriteFile("publish.json", """{ "resVersion": 2 }""");
        Assert.Contains("pack once without --update", GetPublishProblem(isUpdate: true));

        Publish();
        WriteFile("publish.json", """{ "resVersion": 3 }""");
        Assert.Empty(Publish(isUpdate: true));
    }

    /// <summary>"./play" creates new keys if the folder was copied from another computer without them.</summary>
    [Theory]
    [InlineData("http://127.0.0.1:8010/", false)]
    [InlineData("https://game.example.org/", true)]
    public void New_keys_only_cause_a_warning_if_games_on_other_computers_use_the_address(string address, bool causesWarning)
    {
        WriteFile("publish.json", $$"""{ "address": "{{address}}" }""");
        Publish();
        File.Delete(Path.Combine(Output, "cipher.key"));

        IReadOnlyList<PackProblem> warnings = Publish();

        Assert.Equal(causesWarning ? 1 : 0, warnings.Count);
    }

    [Fact]
    public void A_channel_that_does_not_work_on_desktop_computers_causes_a_warning()
    {
        WriteFile("package/platform.txt", """{ "channelKey": "north" }""");

        Assert.Contains("if it contains \"publish\"", Assert.Single(Publish()).Text);
    }

    [Fact]
    public void Changed_content_needs_a_new_version_number()
    {
        Publish();
        Assert.Empty(Publish(isUpdate: true));
        WriteFile("resources/a/a.txt", "second text");
        Assert.Contains("Raise \"resVersion\" to 2", GetPublishProblem(isUpdate: true));
        // A new package isn't an update, so developers needn't change the number to play.
        Assert.Empty(Publish());

        SetVersion(2);
        Publish(isUpdate: true);
        WriteFile("resources/a/a.txt", "third text");
        Assert.Contains("Raise \"resVersion\" to 3", GetPublishProblem(isUpdate: true));
    }

    /// <summary>"./play" packs the changed content under the published number, also in the folder for the web server.</summary>
    [Fact]
    public void A_new_package_does_not_change_which_content_was_published_under_a_number()
    {
        Publish();
        PublishVersion2();
        WriteFile("resources/a/a.txt", "changed text");

        Publish();

        Assert.Equal("changed text",
            PublishedVersion.OpenNewest(PackageFolder, Path.Combine(Output, Publisher.WEB)).ReadText("a/a.txt"));
        Assert.Contains("Raise \"resVersion\" to 3", GetPublishProblem(isUpdate: true));

        // Version 2 can be published again with its old content, which replaces the changed one.
        PublishVersion2();
        Assert.Equal(TEXT_OF_VERSION_2,
            PublishedVersion.OpenNewest(PackageFolder, Path.Combine(Output, Publisher.WEB)).ReadText("a/a.txt"));
    }

    [Fact]
    public void The_number_of_a_withdrawn_version_can_not_get_other_content()
    {
        SetVersion(1);
        Publish();
        SetVersion(2);
        Publish(isUpdate: true);

        // Withdraw version 2 by publishing version 1 again.
        SetVersion(1);
        Assert.Contains("raise \"resVersion\" to 3", Assert.Single(Publish(isUpdate: true)).Text);

        WriteFile("resources/a/a.txt", "other text");
        SetVersion(2);
        Assert.Contains("Raise \"resVersion\" to 3", GetPublishProblem(isUpdate: true));

        // The refused update has packed the bundle, but the bundle still counts as changed when it is published.
        SetVersion(3);
        Assert.Equal(["resources_a.assets"], Publisher.Publish(Content, Output, isUpdate: true).Written);
    }

    [Fact]
    public void Bundles_that_are_downloaded_after_the_game_needs_them_cause_warnings()
    {
        // The game needs bundle C ("init") as soon as it starts. So it also needs bundle B, to which bundle C refers.
        WriteFile("resources/c/c.prefab", """{ "from": "b/b.prefab" }""");
        WriteFile("resources/b/b.prefab", "{}");
        // The game needs bundle A for the login. But bundles with a grade are only downloaded while the player is playing.
        WriteFile("tables/initial_package.json", """{ "resources_a.assets": { "grade": 1 } }""");
        WriteFile("publish.json", """{ "init": ["*_c.*"], "login": ["*_a.*"], "notInPackage": ["*_a.*", "*_b.*"] }""");

        Assert.Equal(
        [
            "\"notInPackage\" leaves out resources_b.assets, but the game needs this bundle before it can download anything",
            "resources_a.assets is needed for the login, but the table \"initial_package\" allows the game to download it later",
        ], Publish().Select(warning => warning.Text));
    }

    [Fact]
    public void The_files_for_the_central_web_server_describe_the_version()
    {
        WriteFile("central/server.json", """
            [{ "id": "1", "name": { "en": "One" }, "state": "smooth", "loginServer": "game.example.org", "loginServerPort": 8001,
               "logicServer": "game.example.org", "logicServerPort": 8888 }]
            """);
        WriteFile("central/info.json", """{ "other": { "downloadAllUpdateRes": 1 } }""");
        WriteFile("publish.json", """{ "resVersion": 4, "address": "https://game.example.org" }""");

        Publish();

        // The packer adds the slash at the end of the address.
        string web = Path.Combine(Output, Publisher.WEB);
        JObject info = JObject.Parse(File.ReadAllText(Path.Combine(web, "static/md5/publish.json")));
        Assert.Equal("https://game.example.org/", (string)info["cdn"]!);
        Assert.Equal(4, (int)info["resource_version"]!);
        Assert.Equal(1, (int)info["other"]!["downloadAllUpdateRes"]!);
        // The file also has the hashes of the list of servers and of the notice, which is empty here.
        string servers = Path.Combine(web, "static/server/publish.json");
        Assert.Equal(CommonHelper.GetFileMD5(servers), (string)info["server"]!, ignoreCase: true);
        string notice = Path.Combine(web, "static/notice/login/publish.json");
        Assert.Equal(CommonHelper.GetFileMD5(notice), (string)info["notice"]!, ignoreCase: true);

        // The package knows the address of the web server.
        JObject platform = JObject.Parse(File.ReadAllText(Path.Combine(Output, "package/platform.txt")));
        Assert.Equal("https://game.example.org/", (string)platform["serverKey"]!);
    }

    [Fact]
    public void A_game_server_without_an_address_is_refused()
    {
        WriteFile("central/server.json", """[{ "id": "1", "name": { "en": "One" }, "state": "smooth" }]""");

        Assert.Contains("loginServer", GetPublishProblem(isUpdate: false));
    }

    /// <summary>With these files, games wouldn't start, or their login window would be incomplete.</summary>
    [Theory]
    [InlineData("central/server.json", "[\n1]", "line 2: id: is missing; it must be a text in quotes")]
    [InlineData("central/server.json", """[{ "id": 1 }]""", "line 1: id: must be a text in quotes, not 1")]
    [InlineData("central/server.json", """[{ "id": "1", "name": {} }]""",
        "line 1: name: must be a text for each language, such as { \"en\": \"Hello\" }, not {}")]
    [InlineData("central/server.json", """[{ "id": "1", "name": { "en": "One" },""" + "\n" + """ "state": "smoth" }]""",
        "line 2: state: must be \"smooth\", \"busy\", \"full\" or \"closed\", not \"smoth\"")]
    [InlineData("central/server.json", """[{ "id": "1", "name": { "en": "One" }, "state": "busy", "loginServer": "http://127.0.0.1" }]""",
        "line 1: loginServer: must be the name of a computer, such as \"game.example.org\", or its IP address, not \"http://127.0.0.1\"")]
    [InlineData("central/server.json",
        """[{ "id": "1", "name": { "en": "One" }, "state": "busy", "loginServer": "127.0.0.1", "loginServerPort": "8001" }]""",
        "line 1: loginServerPort: must be a whole number from 1 to 65535, not \"8001\"")]
    [InlineData("central/server.json", "{}", "line 1: must be a list of servers, in brackets")]
    [InlineData("central/server.json", "[\n[ ]", "line 2: another bracket must be closed before this one")]
    [InlineData("central/notice.json", """{ "titel": {} }""",
        "line 1: title: is missing; it must be a text for each language, such as { \"en\": \"Hello\" }")]
    [InlineData("central/info.json", """{ "custom": "reports.example.org" }""",
        "line 1: custom: must be a web address such as https://game.example.org/, not reports.example.org")]
    [InlineData("package/platform.txt", "{\n \"a\": \"\0\" }", "line 2: isn't saved as UTF-8")]
    public void Malformed_files_for_the_central_web_server_are_refused(string file, string text, string expectedProblem)
    {
        WriteFile(file, text);

        PackProblem problem = Assert.Single(Publisher.Publish(Content, Output).Problems);

        Assert.Equal(Path.GetFileName(file), Path.GetFileName(problem.File));
        Assert.Equal(expectedProblem, $"{problem.Place}: {problem.Text}");
    }

    [Theory]
    [InlineData("publish.json", """{ "resVersions": 1 }""", "resVersions: unknown setting; did you mean \"resVersion\"?")]
    [InlineData("publish.json", """{ "game": null }""", "game: can't be null; leave it out")]
    [InlineData("publish.json", """{ "address": null }""", "address: can't be null; leave it out")]
    [InlineData("publish.json", """{ "init": [null] }""", "init[0]: can't be null; leave it out")]
    [InlineData("tables/initial_package.json", """{ "a": null }""", "a: can't be null; leave it out")]
    [InlineData("tables/initial_package.json", """{ "a": { "grade": "soon" } }""", "a.grade: \"soon\" isn't a whole number")]
    public void Unknown_and_wrong_settings_are_refused(string file, string text, string expectedProblem)
    {
        WriteFile(file, text);

        PackProblem problem = Assert.Single(Publisher.Publish(Content, Output).Problems);

        Assert.Equal(Path.GetFileName(file), Path.GetFileName(problem.File));
        Assert.Equal("line 1", problem.Place);
        Assert.Equal(expectedProblem, problem.Text);
    }

    /// <summary>With a misspelt name, confidential scripts would be published without encryption.</summary>
    [Fact]
    public void Settings_for_bundles_that_do_not_exist_are_refused_before_anything_is_published()
    {
        WriteFile("tables/initial_package.json", """{ "resources_c.assets": { "grade": 1 } }""");
        WriteFile("publish.json", """{ "confidential": ["*_a.*", "resources_a.asset"] }""");

        Assert.Equal(
        [
            ("publish.json", "there is no bundle \"resources_a.asset\"; did you mean \"resources_a.assets\"?"),
            ("initial_package.json", "there is no bundle \"resources_c.assets\"; did you mean \"resources_a.assets\"?"),
        ], Publisher.Publish(Content, Output).Problems
            .Select(problem => (Path.GetFileName(problem.File), problem.Text)));
        Assert.False(Directory.Exists(Path.Combine(Output, Publisher.PACKAGE)));
    }

    [Fact]
    public void The_login_scene_must_be_loaded_before_the_login()
    {
        WriteRequiredFiles();
        WriteFile("publish.json", "{\n  \"login\": []\n}");

        PackProblem problem = Assert.Single(Publisher.Publish(Content, Output).Problems);

        Assert.EndsWith(
            "publish.json (line 2): login: must contain \"scene_login.assets\", " +
                "because the game can't open the login scene without it", $"{problem}");
    }

    /// <summary>Otherwise each packer would use unfinished files of the other one.</summary>
    [Fact]
    public void A_second_packer_waits_until_the_first_one_has_finished()
    {
        WriteRequiredFiles();
        Publish();
        WriteFile("resources/a/a.txt", "a new");
        string versionFile = Path.Combine(Output, "package/Windows/version.txt");
        string before = File.ReadAllText(versionFile);
        string[] command = [typeof(Publisher).Assembly.Location, "--keys", Output, Content, Output];
        using var packer = new Process { StartInfo = new("dotnet", command) { RedirectStandardError = true } };

        // This stands for the first packer, which holds the lock.
        using (new FileStream(Path.Combine(Output, OutputLock.FILE_NAME), FileMode.Open, FileAccess.ReadWrite, FileShare.None))
        {
            packer.Start();
            Assert.Contains("Waiting until it has finished", packer.StandardError.ReadLine());
            Assert.Equal(before, File.ReadAllText(versionFile));
        }

        Assert.True(packer.WaitForExit(Poll.TIMEOUT));
        Assert.Equal(0, packer.ExitCode);
        Assert.NotEqual(before, File.ReadAllText(versionFile));
    }

    /// <summary>Publishes the content, which must succeed, and returns the warnings.</summary>
    private IReadOnlyList<PackProblem> Publish(bool isUpdate = false)
    {
        PackResult result = Publisher.Publish(Content, Output, isUpdate);
        Assert.Empty(result.Problems);
        return result.Warnings;
    }

    /// <summary>Changes bundle A, and publishes it as version 2.</summary>
    private void PublishVersion2()
    {
        WriteFile("resources/a/a.txt", TEXT_OF_VERSION_2);
        SetVersion(2);
        Publish(isUpdate: true);
    }

    /// <summary>Sets the number of the version to publish. Bundle A stays encrypted, and the package has all bundles.</summary>
    private void SetVersion(int number) =>
        WriteFile("publish.json", $$"""{ "resVersion": {{number}}, "confidential": ["*_a.*"] }""");

    /// <summary>Publishes the content, which must fail, and returns the only problem.</summary>
    private string GetPublishProblem(bool isUpdate) => Assert.Single(Publisher.Publish(Content, Output, isUpdate).Problems).Text;

    private static bool IsInPackage(KeyValuePair<string, DateTime> file) => file.Key.StartsWith(Publisher.PACKAGE);

    /// <summary>Returns the time at which each file in the output folder was last written.</summary>
    private Dictionary<string, DateTime> GetWriteTimes() =>
        CommonHelper.GetAllFileFullPaths(Output)
            .ToDictionary(file => Path.GetRelativePath(Output, file), File.GetLastWriteTimeUtc);

    /// <summary>Writes the files without which the packer's program refuses a game.</summary>
    private void WriteRequiredFiles()
    {
        WriteFile("scripts/Main.lua", "return 1");
        WriteFile("publish.json", """{ "login": ["scene_login.assets"] }""");
        WriteScene("loading", nameof(LoadingScript));
        WriteScene("login", nameof(LoginScript));
        WriteScene("LevelsACreate", nameof(RoleScript));

        void WriteScene(string name, string script) => WriteFile($"scene/{name}.scene",
            $$"""{ "children": [ { "name": "start", "components": [ { "type": "{{script}}" } ] } ] }""");
    }

    /// <summary>Writes a file of the content.</summary>
    private void WriteFile(string path, string text) => Folder.Write(Path.Combine("content", path), text);
}
