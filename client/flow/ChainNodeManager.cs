using System.Collections;

namespace Kestrun.Game;

/// <summary>Runs the chains of steps that lead through start-up, login and changes of scene.</summary>
public sealed partial class ChainNodeManager : KxSingleton<ChainNodeManager>
{
    /// <summary>Begins the start-up chain. So far, it ends when everything up to the login is in memory.</summary>
    public void Run() => KxCoroutine.Execute(StartUp());

    private static IEnumerator StartUp()
    {
        VersionMgr versions = GlobalContext.verMgr;
        versions.LoadPublishPack();
        versions.LoadPublishInSD();
        versions.LoadCurVersionFile();
        if (!GlobalContext.resMgr.LoadABManifest())
            yield break;

        yield return LoadBundles(versions.GetInitPreloadList());
        GlobalContext.streamcfgManager.PreLoad();
        versions.UpdateResVersionInSd();
        yield return GlobalContext.streamcfgManager.DoLoad();
        yield return GlobalContext.streamcfgManager.ReLoad();
        GlobalContext.DoLoad(true);
        GlobalContext.langManager.LoadAllHint();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowLoadingWindow, 0L);
        yield return GlobalContext.resMgr.LoadExtraTextures();

        yield return new HotUpdate().Run();
        string tips = GlobalContext.langManager.GetText(MessageCode.COMMON_LOAD_RESOURCES);
        GlobalContext.progressInfo.Set(tips, 0, GlobalContext.ProgressType.LoadRes, 1);
        yield return LoadBundles(versions.GetLoginPreloadList());
        GlobalContext.resMgr.WarmUpShaders();
        GlobalContext.resMgr.WarmUpFontTexture();
    }

    private static IEnumerator LoadBundles(string[] names)
    {
        yield return KxCoroutine.Execute(
            GlobalContext.resMgr.LoadABs(names, GlobalContext.resMgr.loadABsUId, false, true, true));
    }
}
