/*
 * Loads the first bundles if the file list and the manifest can both be read; otherwise tries a
 * restart without the update, and shows a notice only if that is refused.
 */
using System.Collections;
using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Loads what all further steps need: settings, the loading window and its font.</summary>
public sealed class FirstPreloadNode() : BundlesNode(NodeDefine.FirstPreload)
{
    private const string BROKEN_LIST_TEXT = "The game's list of files, \"{0}\", can't be read.\nPlease install the game again.";

    protected override IEnumerator? GetLoadRoutine(long uid)
    {
        bool hasFileList = GlobalContext.verMgr.HasFileList;
        // Without a file list the manifest isn't tried, so false covers both failures.
        bool hasManifest = hasFileList && GlobalContext.resMgr.LoadABManifest();
        if (hasManifest)
            return LoadABs(GlobalContext.verMgr.GetInitPreloadList(), uid);

        bool isRestarting = GlobalContext.verMgr.TryRestartWithoutUpdate();
        if (!isRestarting)
        {
            // If the file list is there, the manifest must have failed, so the notice names that.
            string brokenFile = hasFileList ? ResMgr.AB_MANIFEST_NAME : VersionMgr.VERSION_FILE_NAME;
            StartNotice.Show(string.Format(BROKEN_LIST_TEXT, brokenFile));
        }

        return null;
    }

    protected override void OnLoaded()
    {
        GlobalContext.streamcfgManager.PreLoad();
        GlobalContext.platformManager.PreLoad();
        GlobalContext.verMgr.UpdateResVersionInSd();
        // Comes last, so that the step isn't done before the calls above return.
        Done();
    }
}
