using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>Updates that come to an end, whatever comes between.</summary>
public sealed class ReloginJourney : GameJourney
{
    private const int TIMES = 10;

    private static string Copy => GlobalContext.appMgr.sdAbPath;

    protected override string CreateWebFolder(string folder) => Package.CreateUpdate(folder, "news.lua");

    [Fact]
    public void Another_login_at_any_moment_of_an_update_ends_with_the_new_version()
    {
        int frames = 0;
        StartGame(() => frames++);
        CheckNews();
        var random = new Random(31);
        for (int i = 0; i < TIMES; i++)
        {
            string copy = Copy;
            GlobalContext.Clean();
            Step();
            Directory.Delete(copy, recursive: true);

            int left = random.Next(1, frames);
            int asked = Web.RequestedPaths.Count;
            StartGame(() =>
            {
                if (--left == 0)
                    GlobalContext.appMgr.Relogin(false);
            });
            CheckNews();
            Assert.Contains(Web.RequestedPaths.Skip(asked), path => path.EndsWith("lua.assets", StringComparison.Ordinal));
        }
    }

    [Fact]
    public void A_download_that_the_disk_has_damaged_is_fetched_again_when_the_player_wants_it()
    {
        ExpectErrors();
        StartGame();
        CheckNews();
        string scripts = Path.Combine(Copy, "Lua/lua.assets");
        GlobalContext.Clean();
        Step();
        byte[] bytes = File.ReadAllBytes(scripts);
        bytes[bytes.Length / 2] ^= 1;
        File.WriteAllBytes(scripts, bytes);

        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains("lua.assets", WaitForQuestion());
        Click(SceneObject.Find("sureBtn")!);
        Until(() => Scenes.ActiveName == GlobalConstant.SCENE_LOGIN && GlobalContext.resMgr.luaCaches.ContainsKey("news"),
            "the login");
        CheckNews();
    }

    [Fact]
    public void While_the_newest_version_cant_start_the_player_reads_so_and_another_one_comes_by_itself()
    {
        string versions = Path.Combine(Folder, "game", Packer.Publisher.WEB, "versions.json"), news = File.ReadAllText(versions);
        string copy = Path.Combine(App.PersistentPath, "StreamingAssets/Windows");
        Directory.CreateDirectory(copy);
        // As it lies there after that version hung twice.
        File.WriteAllText(Path.Combine(copy, "starting.txt"), $"{JObject.Parse(news)["resVersion"]} 2");
        Assert.True(Desktop.FirstScene.Open());
        Assert.Contains("didn't start", WaitForQuestion());
        File.Copy(Path.Combine(Package.WebFolder, "versions.json"), versions, overwrite: true);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.DoesNotContain("news", GlobalContext.resMgr.luaCaches.Keys);
    }

    [Fact]
    public void Of_a_damaged_place_the_player_hears_one_thing_after_the_other()
    {
        ExpectErrors();
        string files = Path.Combine(App.PackagePath, "Windows");
        Directory.Delete(files);
        CommonHelper.CopyDir(Path.Combine(Package.Folder, "Windows"), files, clear: false);
        GlobalContext.isTestUpdate = false;
        StartGame();
        LogInAndEnter();
        File.WriteAllText(Path.Combine(files, "Resources", Package.LATER_BUNDLE), "no bundle");
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        Assert.Contains("install the game again", WaitForQuestion());
        Until(() => Errors.Count(error => error.Contains("can't be opened", StringComparison.Ordinal)) >= 10, "the last try");
        Step(60);
        var questions = new List<MessagePanel>();
        CommonHelper.GetUIPopupParent()!.GetInChildren(questions, inactive: true);
        Assert.Single(questions);
        Press(Key.Enter);
        Assert.DoesNotContain("install the game again", WaitForQuestion());
    }

    private static void CheckNews()
    {
        Assert.Contains("news", GlobalContext.resMgr.luaCaches.Keys);
        Assert.Equal(GlobalContext.verMgr.GetServerResVersion(), GlobalContext.verMgr.currentResVersion);
        Assert.Empty(GlobalContext.verMgr.GetCoreUpdateList());
    }
}
