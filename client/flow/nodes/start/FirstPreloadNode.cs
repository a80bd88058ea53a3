using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>Loads what everything else needs: settings, the loading window, its font.</summary>
public sealed class FirstPreloadNode() : BundlesNode(NodeDefine.FirstPreload)
{
    /// <summary>
    /// A sentence in the loading scene, which comes without any bundle: nothing else can be shown without the manifest.
    /// </summary>
    private const string BROKEN_NOTICE = "bg/broken";

    protected override IEnumerator? Load(long uid)
    {
        if (GlobalContext.resMgr.LoadABManifest())
            return LoadABs(GlobalContext.verMgr.GetInitPreloadList(), uid);
        SceneObject? camera = CommonHelper.GetLoadingUICameraGO();
        Transform? notice = camera == null ? null : camera.Transform.Find(BROKEN_NOTICE);
        if (notice != null)
            notice.SceneObject.SetActive(true);
        return null;
    }

    protected override void OnLoaded()
    {
        GlobalContext.streamcfgManager.PreLoad();
        GlobalContext.platformManager.PreLoad();
        GlobalContext.verMgr.UpdateResVersionInSd();
        Done();
    }
}
