using System.Collections;
using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Loads what everything else needs: settings, the loading window, its font.</summary>
public sealed class FirstPreloadNode() : BundlesNode(NodeDefine.FirstPreload)
{
    private const string BROKEN = "The game's list of files, \"{0}\", can't be read.\nPlease install the game again.";

    protected override IEnumerator? Load(long uid)
    {
        bool hasVersion = GlobalContext.verMgr.HasFiles;
        if (hasVersion && GlobalContext.resMgr.LoadABManifest())
            return LoadABs(GlobalContext.verMgr.GetInitPreloadList(), uid);
        if (!GlobalContext.verMgr.TryAnotherStart())
            StartNotice.Show(string.Format(BROKEN, hasVersion ? ResMgr.AB_MANIFEST_NAME : VersionMgr.VERSION_FILE_NAME));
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
