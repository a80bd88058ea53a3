using Engine;

namespace Kestrun.Journeys;

public sealed class UpdateJourney : GameJourney
{
    protected override HostOptions Options => base.Options with { Window = true, Title = nameof(UpdateJourney) };

    protected override string CreateWebFolder(string folder) => Package.CreateUpdate(folder, "news.lua");

    [WindowFact]
    public void The_first_start_brings_what_is_new_with_a_bar_and_the_second_finds_it()
    {
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.Slow, "lua.assets"));
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.NoAnswer, Package.LATER_BUNDLE));
        var texts = new HashSet<string>();
        var filled = new List<float>();
        StartGame(() =>
        {
            if (SceneObject.Find("txt_tips").OrNull() is { } tips)
                texts.Add(tips.GetComponent<Text>()!.Value);
            if (SceneObject.FindComponent<Slider>().OrNull() is { } bar)
                filled.Add(bar.Value);
        });
        Assert.Contains(texts, text => text.Contains("K/s"));
        Assert.Equal(filled.Order(), filled);
        Assert.Contains("news", GlobalContext.resMgr.luaCaches.Keys);
        Assert.Contains(Web.RequestedPaths, path => path.EndsWith("lua.assets", StringComparison.Ordinal));
        GoWhereFilesAreMissing();
        Until(() => GlobalContext.verMgr.GetMissingABsCount() == 0, "what may come while playing");
        KxLuaHelper.Relogin();
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);

        int asked = Web.RequestedPaths.Count;
        GlobalContext.Clean();
        Step();
        StartGame();
        Assert.Contains("news", GlobalContext.resMgr.luaCaches.Keys);
        Assert.DoesNotContain(Web.RequestedPaths.Skip(asked), path => path.Contains("/Resources/"));
    }

    /// <summary>The server has taken the version back meanwhile.</summary>
    [WindowFact]
    public void Who_waits_for_files_that_have_gone_gets_what_the_server_has_now()
    {
        ExpectErrors();
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.ErrorCode, "lua.assets"));
        Assert.True(Desktop.FirstScene.Open());
        Until(() => GlobalContext.progressInfo.error is not null, "the file that can't be had");
        Web.VersionInfoOverride = $$"""{ "cdn": "{{Web.Address}}", "resource_version": 1 }""";
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Assert.DoesNotContain("news", GlobalContext.resMgr.luaCaches.Keys);
    }

    /// <summary>They come on the way, on which nobody can turn round.</summary>
    private void GoWhereFilesAreMissing()
    {
        Until(() => Web.RequestedPaths.Any(path => path.EndsWith(Package.LATER_BUNDLE, StringComparison.Ordinal)),
            "a try that gets no answer");
        LogInAndEnter();
        Assert.True(GlobalContext.verMgr.IsMissingResourceFile(Package.LATER_BUNDLE));
        Web.Faults.Clear();
        Web.Faults.Add(new Server.WebFault(Server.WebFaultKind.Slow, Package.LATER_BUNDLE));
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        Until(() => GlobalContext.chainNodeMgr.activeNodes.Contains("DownLoadScene"), "the download");
        KxLuaHelper.DoSchemeChangeScene(VALLEY, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        Assert.False(GlobalContext.verMgr.IsMissingResourceFile(Package.LATER_BUNDLE));
    }
}
