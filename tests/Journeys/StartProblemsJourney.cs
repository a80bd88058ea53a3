using Engine;
using Kestrun.Config;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

public sealed class StartProblemsJourney : GameJourney
{
    [Fact]
    public void A_data_folder_that_cant_be_written_is_named_until_the_player_has_seen_to_it()
    {
        ExpectErrors("Could not find a part of the path", "can't save anything");
        string folder = Path.GetDirectoryName(App.PersistentPath)!;
        File.WriteAllText(folder, "in its place");
        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains(folder, WaitForQuestion());
        Press(Key.Enter);
        Assert.Contains(folder, WaitForQuestion());
        File.Delete(folder);
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    [Fact]
    public void Settings_that_another_program_has_open_are_read_when_the_player_tries_again()
    {
        ExpectErrors("another program is using");
        Prefs.Set("some setting", 1);
        QuitAndRestart();

        using (new LockedFile(Prefs.FilePath, staysLocked: true))
        {
            Assert.True(Desktop.FirstScene.Open());
            Assert.Contains(Prefs.FilePath, WaitForQuestion());
        }
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        Assert.Equal(1, Prefs.GetInt("some setting"));
    }

    /// <summary>Other users may own some of it, and somebody's home has many folders.</summary>
    [Fact]
    public void What_else_lies_in_the_data_folder_is_left_alone()
    {
        string other = Path.Combine(Path.GetDirectoryName(App.PersistentPath)!, "other");
        Directory.CreateDirectory(other);
        Directory.SetLastWriteTimeUtc(other, DateTime.UnixEpoch);
        Assert.True(Desktop.FirstScene.Open());
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.Equal(DateTime.UnixEpoch, Directory.GetLastWriteTimeUtc(other));
        // Its own it closes to other users: they could learn the account's name.
        if (!OperatingSystem.IsWindows())
            Assert.False(File.GetUnixFileMode(App.PersistentPath).HasFlag(UnixFileMode.OtherRead));
    }

    [Fact]
    public void Without_its_list_of_files_the_game_asks_to_be_installed_again()
    {
        ExpectErrors("can't be");
        string files = Path.Combine(App.PackagePath, "Windows");
        Directory.Delete(files);
        CommonHelper.CopyDir(Path.Combine(Package.Folder, "Windows"), files, clear: false);
        File.WriteAllText(Path.Combine(files, "version.txt"), "");
        Assert.True(Desktop.FirstScene.Open());
        Assert.Matches("version.txt(.|\n)*install the game again", WaitForQuestion());
    }

    [Fact]
    public void A_scene_that_cannot_be_loaded_is_named_and_the_player_can_try_again()
    {
        ExpectErrors("There is no scene");
        string files = Path.Combine(App.PackagePath, "Windows");
        Directory.Delete(files);
        CommonHelper.CopyDir(Path.Combine(Package.Folder, "Windows"), files, clear: false);
        string versionFile = Path.Combine(files, "version.txt");
        string version = File.ReadAllText(versionFile);
        // The bundle of the login scene isn't loaded, because it isn't in the list of bundles for the login.
        JObject incomplete = JObject.Parse(version);
        incomplete["login_preload_list"] = new JArray();
        File.WriteAllText(versionFile, $"{incomplete}");

        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains("its scene \"login\" can't be loaded", WaitForQuestion());

        File.WriteAllText(versionFile, version);
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    [Fact]
    public void A_missing_scene_of_the_roles_is_named_and_the_player_can_log_in_again()
    {
        ExpectErrors("There is no scene");
        StartGame();
        // Without its row in this table, the client doesn't find the scene's bundle.
        SceneConfig scene = ConfigHelper.GetConfigs(ResourceDefine.SceneCfg).Cast<SceneConfig>()
            .Single(row => row.sceneName == GlobalConstant.SCENE_LEVEL_CREATE);
        scene.sceneName = "elsewhere";

        LogIn();
        Assert.Contains($"its scene \"{GlobalConstant.SCENE_LEVEL_CREATE}\" can't be loaded", WaitForQuestion());

        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.True(EventSystem.Current!.InputEnabled);
    }

    [Theory]
    [InlineData("static/md5")]
    [InlineData("static/server")]
    [InlineData("static/notice")]
    [InlineData("static/server", WebFaultKind.WrongPage)]
    public void What_the_server_doesnt_give_is_asked_for_again_when_the_player_says_so(
        string file, WebFaultKind trouble = WebFaultKind.ErrorCode)
    {
        ExpectErrors("can't be fetched", "get serverList error");
        Web.Faults.Add(new WebFault(trouble, file));
        Assert.True(Desktop.FirstScene.Open());
        for (int i = 0; i < 2; i++)
        {
            Assert.Contains("Please check your connection.", WaitForQuestion());
            SceneObject again = SceneObject.Find("sureBtn")!;
            if (i == 1)
                Web.Faults.Clear();
            Click(again);
            Until(() => again == null, "the end of the question");
        }
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    [Fact]
    public void What_the_last_login_has_waited_for_in_vain_doesnt_count_for_this_one()
    {
        ExpectErrors("can't be fetched");
        Web.Faults.Add(new WebFault(WebFaultKind.NoAnswer, "static/server"));
        Assert.True(Desktop.FirstScene.Open());
        Until(() => Asked() == 1, "the question of the last login");
        Web.Faults.Clear();
        GlobalContext.appMgr.Relogin(false);
        Until(() => Asked() == 2 && GlobalContext.appMgr.isGetServerListSuccess, "the list");
        Web.Faults.Add(new WebFault(WebFaultKind.ErrorCode, "static/server"));
        Until(() => Errors.Count(error => error.Contains("can't be fetched")) == 2, "the end of the last login's tries");
        Assert.True(GlobalContext.appMgr.isGetServerListSuccess);

        static int Asked() => Web.RequestedPaths.Count(path => path.Contains("static/server", StringComparison.Ordinal));
    }

    [Fact]
    public void A_server_that_keeps_silent_is_named_and_the_player_can_leave()
    {
        Web.Faults.Add(new WebFault(WebFaultKind.NoAnswer, "static/md5"));
        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains(new Uri(Web.Address).Authority, WaitForQuestion());
        Press(Key.Escape);
        Assert.True(App.IsQuitting);
    }

    [Theory]
    [InlineData("not json")]
    [InlineData("[1]")]
    [InlineData("""{ "cdn": "" }""")]
    [InlineData("""{ "cdn": "x", "version": 99999999999999999999999 }""")]
    [InlineData("""{ "cdn": "file://elsewhere/share" }""")]
    [InlineData("""{ "cdn": "http://127.0.0.1:1/", "custom": "file://elsewhere/share" }""")]
    [InlineData("""{ "cdn": "http://127.0.0.1:1/", "custom": "\\\\elsewhere\\share" }""")]
    public void Server_information_that_cant_be_used_is_said_on_the_screen(string text)
    {
        ExpectErrors("can't be read");
        Web.VersionInfoOverride = text;
        Assert.True(Desktop.FirstScene.Open());
        Until(() => SceneObject.Find("txt_tips").OrNull() is { } tips &&
            tips.GetComponent<Text>()!.Value.Contains("Error: "), "the error");
    }

    [Fact]
    public void While_a_store_reviews_the_game_nothing_looks_like_an_update()
    {
        ExpectErrors("Checking the MD5");
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "other": { "auditSpecial": { "channel": ["{{CHANNEL}}"] } } }""";
        int frames = 0;
        StartGame(() =>
        {
            if (GlobalContext.isAuditMode && SceneObject.Find("txt_tips").OrNull() is { ActiveInHierarchy: true } && frames++ > 0)
                Assert.False(SceneObject.Find("sl_progress")!.ActiveInHierarchy);
        });
        Assert.True(frames > 1);
    }

    [Fact]
    public void An_application_that_is_too_old_stays_said_when_the_server_list_comes_in()
    {
        // The list's checksum isn't known.
        ExpectErrors("Checking the MD5");
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "version": 99 }""";
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.appMgr.OrNull()?.isGetServerListSuccess == true &&
            GlobalContext.chainNodeMgr.activeNodes.Contains("DownLoadApp"), "the server list");
        Step(10);
        Assert.Equal(GlobalContext.langManager.GetText(MessageCode.UPDATE_NEWVERSION), GlobalContext.progressInfo.error);
    }
}
