using Engine;

namespace Kestrun.Journeys;

public sealed class UpdateJourney : GameJourney
{
    /// <summary>The module of the script that only the update contains.</summary>
    private const string NEW_SCRIPT = "news";

    protected override HostOptions Options => base.Options with { Window = true, Title = nameof(UpdateJourney) };

    protected override string CreateWebFolder(string folder) => Package.CreateUpdate(folder, NEW_SCRIPT + ".lua");

    [WindowFact]
    public void The_first_start_downloads_an_update_with_a_progress_bar_and_the_second_has_it()
    {
        // The scripts arrive slowly, so that the player can see the progress. The bundle of the hollow doesn't arrive at all, because
        // the game may download it later.
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.Slow, "lua.assets"));
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.NoAnswer, Package.LATER_BUNDLE));
        var texts = new HashSet<string>();
        var progress = new List<float>();
        StartGame(() =>
        {
            if (SceneObject.Find("txt_tips").OrNull() is { } tips)
                texts.Add(tips.GetComponent<Text>()!.Value);
            if (SceneObject.FindComponent<Slider>().OrNull() is { } progressBar)
                progress.Add(progressBar.Value);
        });
        // The player reads the speed of the download.
        Assert.Contains(texts, text => text.Contains("K/s"));
        Assert.Equal(progress.Order(), progress);
        Assert.Contains(NEW_SCRIPT, GlobalContext.resMgr.luaCaches.Keys);
        Assert.Contains(Web.RequestedPaths, path => path.EndsWith("lua.assets", StringComparison.Ordinal));

        EnterPlaceWithMissingFiles();
        Until(() => GlobalContext.verMgr.GetMissingABsCount() == 0, "the files that may come later");
        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        // The second start downloads nothing.
        int requestsBefore = Web.RequestedPaths.Count;
        GlobalContext.Clean();
        Step();
        StartGame();
        Assert.Contains(NEW_SCRIPT, GlobalContext.resMgr.luaCaches.Keys);
        Assert.DoesNotContain(Web.RequestedPaths.Skip(requestsBefore), path => path.Contains("/Resources/"));
    }

    [WindowFact]
    public void If_the_server_withdraws_a_version_during_its_download_the_game_starts_with_the_old_one()
    {
        ExpectErrors();
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.ErrorCode, "lua.assets"));
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.progressInfo.error is not null, "the error of the download");

        // From now on, the server offers version 1, which is the one in the package.
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "resource_version": 1 }""";

        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.DoesNotContain(NEW_SCRIPT, GlobalContext.resMgr.luaCaches.Keys);
    }

    /// <summary>
    /// Enters the hollow, whose bundle isn't there yet. The client downloads it on the way. A request for another place doesn't stop that.
    /// </summary>
    private void EnterPlaceWithMissingFiles()
    {
        Until(() => Web.RequestedPaths.Any(path => path.EndsWith(Package.LATER_BUNDLE, StringComparison.Ordinal)),
            "the first request, which gets no answer");
        LogInAndEnter();
        Assert.True(GlobalContext.verMgr.IsMissingResourceFile(Package.LATER_BUNDLE));
        Web.Faults.Clear();
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.Slow, Package.LATER_BUNDLE));

        RequestPlaceChange(HOLLOW);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("DownLoadScene"), "the download");
        RequestPlaceChange(VALLEY);

        WaitForPlace(HOLLOW);
        Assert.False(GlobalContext.verMgr.IsMissingResourceFile(Package.LATER_BUNDLE));
    }
}
