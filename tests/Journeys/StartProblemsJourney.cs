using Engine;
using Kestrun.Config;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>What the player reads when the game can't start, and how it goes on.</summary>
public sealed class StartProblemsJourney : GameJourney
{
    [Fact]
    public void If_the_game_cant_write_its_data_folder_it_names_the_folder_and_the_player_can_try_again()
    {
        ExpectErrors("Could not find a part of the path", "can't save anything");
        string folder = Path.GetDirectoryName(App.PersistentPath)!;
        File.WriteAllText(folder, "a file in place of the folder");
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

    /// <summary>The data folder can be in a home folder, which holds many other folders, also of other users.</summary>
    [Fact]
    public void The_game_changes_only_its_own_part_of_the_data_folder()
    {
        string other = Path.Combine(Path.GetDirectoryName(App.PersistentPath)!, "other");
        Directory.CreateDirectory(other);
        Directory.SetLastWriteTimeUtc(other, DateTime.UnixEpoch);

        Assert.True(Desktop.FirstScene.Open());
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        Assert.Equal(DateTime.UnixEpoch, Directory.GetLastWriteTimeUtc(other));
        // Other users can't read the game's own files, which contain the name of the account.
        if (!OperatingSystem.IsWindows())
            Assert.False(File.GetUnixFileMode(App.PersistentPath).HasFlag(UnixFileMode.OtherRead));
    }

    [Fact]
    public void Without_its_list_of_files_the_game_asks_the_player_to_install_it_again()
    {
        ExpectErrors("can't be");
        string bundles = Package.CopyBundles(App.PackagePath);
        // This file contains the list.
        File.WriteAllText(Path.Combine(bundles, "version.txt"), "");

        Assert.True(Desktop.FirstScene.Open());

        Assert.Matches("version.txt(.|\n)*install the game again", WaitForQuestion());
    }

    [Fact]
    public void A_scene_that_cannot_be_loaded_is_named_and_the_player_can_try_again()
    {
        ExpectErrors("There is no scene");
        string versionFile = Path.Combine(Package.CopyBundles(App.PackagePath), "version.txt");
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
    public void A_file_that_the_web_server_doesnt_deliver_is_requested_again_when_the_player_confirms(
        string file, WebFaultKind fault = WebFaultKind.ErrorCode)
    {
        ExpectErrors("can't be fetched", "get serverList error");
        Web.Faults.Add(new WebFault(fault, file));
        Assert.True(Desktop.FirstScene.Open());

        foreach (bool isRepaired in (bool[])[false, true])
        {
            Assert.Contains("Please check your connection.", WaitForQuestion());
            SceneObject confirmButton = SceneObject.Find("sureBtn")!;
            if (isRepaired)
                Web.Faults.Clear();
            Click(confirmButton);
            Until(() => confirmButton == null, "the end of the question");
        }
        WaitForScene(GlobalConstant.SCENE_LOGIN);
    }

    [Fact]
    public void A_login_goes_on_even_if_a_request_of_the_previous_login_fails_only_now()
    {
        // The client tries twice to download the server list. Each failed try logs this error.
        const string TRY_ERROR = "can't be fetched";
        const int TRY_COUNT = 2;
        ExpectErrors(TRY_ERROR);
        // The server doesn't answer the first login, which still waits when the next one begins.
        Web.Faults.Add(new WebFault(WebFaultKind.NoAnswer, "static/server"));
        Assert.True(Desktop.FirstScene.Open());
        Until(() => CountListRequests() == 1, "the request of the last login");

        Web.Faults.Clear();
        GlobalContext.appMgr.Relogin(bReset: false);
        Until(() => CountListRequests() == 2 && GlobalContext.appMgr.isGetServerListSuccess, "the server list");

        // The first login sends its request again after a while. From now on it only gets errors, so both of its tries
        // fail.
        Web.Faults.Add(new WebFault(WebFaultKind.ErrorCode, "static/server"));
        Until(() => Errors.Count(error => error.Contains(TRY_ERROR)) == TRY_COUNT, "the end of the last login's tries");

        Assert.True(GlobalContext.appMgr.isGetServerListSuccess);

        static int CountListRequests() => Web.RequestedPaths.Count(path => path.Contains("static/server", StringComparison.Ordinal));
    }

    [Fact]
    public void The_game_names_a_server_that_doesnt_answer_and_the_player_can_quit()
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
    public void Invalid_version_information_from_the_server_is_reported_on_the_screen(string versionInfo)
    {
        ExpectErrors("can't be read");
        Web.VersionInfoOverride = versionInfo;

        Assert.True(Desktop.FirstScene.Open());

        Until(() => SceneObject.Find("txt_tips").OrNull() is { } tips &&
            tips.GetComponent<Text>()!.Value.Contains("Error: "), "the error");
    }

    /// <summary>Some stores don't allow a game that downloads new versions by itself, and review it before they publish it.</summary>
    [Fact]
    public void During_the_review_of_a_store_the_game_shows_no_progress_of_an_update()
    {
        // The version information contains no checksum of the server list.
        ExpectErrors("Checking the MD5");
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "other": { "auditSpecial": { "channel": ["{{CHANNEL}}"] } } }""";
        int reviewFrames = 0;

        StartGame(() =>
        {
            bool isReview = GlobalContext.isAuditMode && SceneObject.Find("txt_tips").OrNull() is { ActiveInHierarchy: true };
            if (!isReview)
                return;
            reviewFrames++;
            // The progress bar disappears with the next frame.
            if (reviewFrames > 1)
                Assert.False(SceneObject.Find("sl_progress")!.ActiveInHierarchy);
        });

        Assert.True(reviewFrames > 1);
    }

    [Fact]
    public void The_message_about_a_new_version_of_the_program_stays_when_the_server_list_arrives()
    {
        // The version information contains no checksum of the server list.
        ExpectErrors("Checking the MD5");
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "version": 99 }""";
        Assert.True(Desktop.FirstScene.Open());

        Until(() => GlobalContext.appMgr.OrNull()?.isGetServerListSuccess == true &&
            GlobalContext.chainNodeMgr.activeNodes.Contains("DownLoadApp"), "the server list");
        Step(10);

        Assert.Equal(GlobalContext.langManager.GetText(MessageCode.UPDATE_NEWVERSION), GlobalContext.progressInfo.error);
    }
}
