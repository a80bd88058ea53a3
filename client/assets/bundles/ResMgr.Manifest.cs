using Engine;

namespace Kestrun.Game;

/// <content>The manifest, which lists the dependencies of each bundle.</content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, List<string>> mAllDependencyDic = [];
    private readonly Dictionary<string, List<string>> mDirectDependencyDic = [];
    private Manifest? mABManifest;

    /// <summary>Reads the manifest. Must be called again after an update has brought a new one.</summary>
    /// <returns>False if the manifest exists but can't be read.</returns>
    public bool LoadABManifest()
    {
        if (mABManifest != null)
        {
            mAllDependencyDic.Clear();
            mDirectDependencyDic.Clear();
            ReleaseManifest();
            mResourcesABCache.Remove(AB_MANIFEST_NAME);
        }
        VersionFile.FileInfoStruct? record = GlobalContext.verMgr.GetFileVerInfo(AB_MANIFEST_NAME);
        // Without a manifest, the bundles have no dependencies. That isn't an error.
        if (record is null)
            return true;

        LoadABSync(record);
        Bundle? bundle = GetABByName(AB_MANIFEST_NAME);
        mABManifest = bundle == null ? null : bundle.Read(Manifest.ASSET_NAME) as Manifest;
        UnloadAB(bundle, unloadAllLoadedObjects: false, isDependency: false, isUnloadDependency: true);
        if (mABManifest == null)
        {
            // The file may be a damaged download. In that case, try the package's copy.
            bool isReplaced = GlobalContext.verMgr.TryReplaceDamagedDownload(record);
            if (isReplaced)
                return LoadABManifest();
            LogHelper.Error($"The bundles' manifest can't be loaded from {record.loadPath}.");
            return false;
        }
        UpdateAllDependencies();
        GlobalContext.onLoadResourceAB?.Invoke(record.name);
        return true;
    }

    /// <summary>
    /// Returns the names of the bundles that a bundle depends on. Don't change the list: the next call returns it
    /// again.
    /// </summary>
    /// <param name="allDependencies">Also return the dependencies of the dependencies.</param>
    /// <returns>Without a manifest, an empty list for all dependencies, and null for the direct ones.</returns>
    public List<string>? GetABDependencies(string abName, bool allDependencies)
    {
        if (mABManifest == null)
            return allDependencies ? [] : null;
        Dictionary<string, List<string>> cache = allDependencies ? mAllDependencyDic : mDirectDependencyDic;
        if (!cache.TryGetValue(abName, out List<string>? names))
        {
            if (allDependencies)
                names = [.. mABManifest.GetAllDependencies(abName)];
            else
                names = [.. mABManifest.GetDirectDependencies(abName)];
            cache[abName] = names;
        }
        return names;
    }

    private void ReleaseManifest()
    {
        if (mABManifest != null)
            Assets.Release(mABManifest);
        mABManifest = null;
    }
}
