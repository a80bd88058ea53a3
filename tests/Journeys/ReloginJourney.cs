using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>Updates that are interrupted, damaged or broken.</summary>
public sealed class ReloginJourney : GameJourney
{
    /// <summary>The module of the script that only the update contains.</summary>
    private const string NEW_SCRIPT = "news";

    /// <summary>The folder with the downloaded files.</summary>
    private static string DownloadFolder => GlobalContext.appMgr.sdAbPath;

    protected override string CreateWebFolder(string folder) => Package.CreateUpdate(folder, NEW_SCRIPT + ".lua");

    [Fact]
    public void An_update_that_a_new_login_interrupts_at_any_moment_is_completed()
    {
        const int UPDATES = 10;
        int framesOfUpdate = 0;
        StartGame(() => framesOfUpdate++);
        AssertUpdated();

        var random = new Random(31);
        for (int i = 0; i < UPDATES; i++)
        {
            string downloads = DownloadFolder;
            GlobalContext.Clean();
            Step();
            Directory.Delete(downloads, recursive: true);

            int remainingFrames = random.Next(1, framesOfUpdate);
            int requestsBefore = Web.RequestedPaths.Count;
            StartGame(() =>
            {
                remainingFrames--;
                if (remainingFrames == 0)
                    GlobalContext.appMgr.Relogin(bReset: false);
            });

            AssertUpdated();
            // The deleted scripts were downloaded again.
            Assert.Contains(Web.RequestedPaths.Skip(requestsBefore), path => path.EndsWith("lua.assets", StringComparison.Ordinal));
        }
    }

    [Fact]
    public void A_damaged_download_is_replaced_when_the_player_confirms()
    {
        ExpectErrors();
        StartGame();
        AssertUpdated();
        string scripts = Path.Combine(DownloadFolder, "Lua/lua.assets");
        GlobalContext.Clean();
        Step();
        byte[] bytes = File.ReadAllBytes(scripts);
        bytes[bytes.Length / 2] ^= 1;
        File.WriteAllBytes(scripts, bytes);

        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains("lua.assets", WaitForQuestion());
        Click(SceneObject.Find("sureBtn")!);

        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN && GlobalContext.resMgr.luaCaches.ContainsKey(NEW_SCRIPT),
            "the login");
        AssertUpdated();
    }

    [Fact]
    public void If_the_newest_version_doesnt_start_the_game_tells_the_player_and_uses_the_next_one_that_is_published()
    {
        // This file on the web server says which version is the newest.
        string versionsFile = Path.Combine(Folder, "game", Packer.Publisher.WEB, "versions.json");
        string brokenVersion = (string)JObject.Parse(File.ReadAllText(versionsFile))["resVersion"]!;

        // Quit the game after its first start, and delete the downloaded version. So the next start downloads it again.
        StartGame();
        string downloads = DownloadFolder;
        string packageId = File.ReadAllText(Path.Combine(downloads, "package.txt"));
        GlobalContext.Clean();
        Step();
        Directory.Delete(downloads, recursive: true);
        Directory.CreateDirectory(downloads);
        // The client writes this file when it starts a version. Here, two starts of the newest version have failed.
        File.WriteAllText(Path.Combine(downloads, "starting.txt"), $"{brokenVersion} 2 {packageId}");

        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains("twice", WaitForQuestion());

        // Now publish another version in place of the broken one: that of the package, which doesn't have the new script. The
        // game notices it while the question is still open.
        File.Copy(Path.Combine(Package.WebFolder, "versions.json"), versionsFile, overwrite: true);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.DoesNotContain(NEW_SCRIPT, GlobalContext.resMgr.luaCaches.Keys);
    }

    [Fact]
    public void Errors_of_a_damaged_place_are_shown_one_after_another()
    {
        ExpectErrors();
        const string FIRST_MESSAGE = "install the game again";
        // The client tries ten times to open a bundle.
        const int TRIES = 10;
        string bundles = Package.CopyBundles(App.PackagePath);
        // Without updates, the client uses the bundles of the package, which this test damages.
        GlobalContext.isTestUpdate = false;
        StartGame();
        LogInAndEnter();
        File.WriteAllText(Path.Combine(bundles, "Resources", Package.LATER_BUNDLE), "no bundle");

        RequestPlaceChange(HOLLOW);

        Assert.Contains(FIRST_MESSAGE, WaitForQuestion());
        Until(() => Errors.Count(error => error.Contains("can't be opened", StringComparison.Ordinal)) >= TRIES, "the last try");
        Step(60);
        // By now there are two messages. The second one waits until the player has closed the first one.
        var questions = new List<MessagePanel>();
        CommonHelper.GetUIPopupParent()!.GetInChildren(questions, inactive: true);
        Assert.Single(questions);
        Press(Key.Enter);
        Assert.DoesNotContain(FIRST_MESSAGE, WaitForQuestion());
    }

    /// <summary>Fails if the client doesn't run the newest version, or if files of that are missing.</summary>
    private static void AssertUpdated()
    {
        Assert.Contains(NEW_SCRIPT, GlobalContext.resMgr.luaCaches.Keys);
        Assert.Equal(GlobalContext.verMgr.GetServerResVersion(), GlobalContext.verMgr.currentResVersion);
        Assert.Empty(GlobalContext.verMgr.GetCoreUpdateList());
    }
}
