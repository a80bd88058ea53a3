using Engine;

namespace Kestrun.Game;

/// <content>Which bundle needs which.</content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, List<string>> mAllDependencyDic = [];
    private readonly Dictionary<string, List<string>> mDirectDependencyDic = [];
    private Manifest? mABManifest;

    /// <summary>Reads the manifest, a newer one after an update.</summary>
    /// <returns>False when there should be one that can't be read.</returns>
    public bool LoadABManifest()
    {
        if (mABManifest != null)
        {
            mAllDependencyDic.Clear();
            mDirectDependencyDic.Clear();
            ReleaseManifest();
            mResourcesABCache.Remove(AB_MANIFEST_NAME);
        }
        if (GlobalContext.verMgr.GetFileVerInfo(AB_MANIFEST_NAME) is not { } record)
            return true;

        LoadABSync(record);
        Bundle? bundle = GetABByName(AB_MANIFEST_NAME);
        mABManifest = bundle == null ? null : bundle.Read(Manifest.ASSET_NAME) as Manifest;
        UnloadAB(bundle, unloadAllLoadedObjects: false, isDependency: false, isUnloadDependency: true);
        // The package may have another one.
        if (mABManifest == null && GlobalContext.verMgr.ForgetDamagedFile(record))
            return LoadABManifest();
        if (mABManifest == null)
        {
            LogHelper.Error($"The bundles' manifest can't be loaded from {record.loadPath}.");
            return false;
        }
        SettleDependencies();
        GlobalContext.onLoadResourceAB?.Invoke(record.name);
        return true;
    }

    /// <summary>The bundles that one needs. The lists are shared: nobody may change them.</summary>
    /// <param name="allDependencies">Those that these need in turn, too.</param>
    /// <returns>Without a manifest, an empty list for all and null for the direct ones.</returns>
    public List<string>? GetABDependencies(string abName, bool allDependencies)
    {
        if (mABManifest == null)
            return allDependencies ? [] : null;
        Dictionary<string, List<string>> known = allDependencies ? mAllDependencyDic : mDirectDependencyDic;
        if (!known.TryGetValue(abName, out List<string>? names))
            known[abName] = names = [.. allDependencies ? mABManifest.All(abName) : mABManifest.Direct(abName)];
        return names;
    }

    private void ReleaseManifest()
    {
        if (mABManifest != null)
            Assets.Release(mABManifest);
        mABManifest = null;
    }
}
