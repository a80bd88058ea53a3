using System.Collections;

namespace Kestrun.Game;

/// <summary>Runs the chains of steps that lead through start-up, login and changes of scene.</summary>
public sealed partial class ChainNodeManager : KxSingleton<ChainNodeManager>
{
    /// <summary>Begins the start-up chain: so far, it brings the package's bundles into memory.</summary>
    public void Run() => KxCoroutine.Execute(LoadPackage());

    private static IEnumerator LoadPackage()
    {
        yield return LoadBundlesOf("Config/config.txt");
        yield return GlobalContext.streamcfgManager.DoLoad();
        GlobalContext.DoLoad(true);
        yield return LoadBundlesOf($"Config/Msg/{GlobalConstant.LANG_ID}/main.txt", "Loading/reswindow.prefab");
        GlobalContext.langManager.DoLoad();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowLoadingWindow, 0L);

        string tips = GlobalContext.langManager.GetText(MessageCode.COMMON_LOAD_RESOURCES);
        yield return GlobalContext.resMgr.LoadBundles(GlobalContext.resMgr.GetPackageBundles(), next =>
        {
            ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
            info.Set(tips, info.progress, GlobalContext.ProgressType.LoadRes, next);
        });
    }

    private static IEnumerator LoadBundlesOf(params string[] paths) =>
        GlobalContext.resMgr.LoadBundles(Array.ConvertAll(paths, ResMgr.GetABCacheKeyByAssetPath), _ => { });
}
