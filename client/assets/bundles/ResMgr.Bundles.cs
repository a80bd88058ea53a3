using Engine;

namespace Kestrun.Game;

/// <content>The open bundles, and how one is opened.</content>
public sealed partial class ResMgr
{
    private const string CONFIDENTIAL_NEEDS_TIME = "私密文件不能采用同步的方式加载：。。。。:";

    private readonly Dictionary<string, Bundle> mResourcesABCache = [];

    public int abCount => mResourcesABCache.Count;

    public bool IsAbLoaded(string abName) => mResourcesABCache.ContainsKey(GetFullABName(abName));

    public Bundle? GetABByName(string abName) => mResourcesABCache.GetValueOrDefault(GetFullABName(abName));

    /// <summary>The open bundle in which an asset lies; null while it isn't open.</summary>
    public Bundle? GetABOfAsset(string assetPath) => GetABByName(GetABCacheKeyByAssetPath(assetPath));

    /// <summary>
    /// Closes a bundle whose file was replaced, to be opened again by whoever replaced it: it counts as in use as before.
    /// Assets that were read from it live on where they are in use, but nobody else gets them any more.
    /// </summary>
    public bool RemoveCacheAB(string abName)
    {
        Bundle? bundle = GetABByName(abName);
        if (bundle == null)
            return false;
        mResourcesABCache.Remove(GetFullABName(abName));
        ForgetObjects(GetFullABName(abName));
        bundle.Close(withObjects: false);
        return true;
    }

    public void LoadABSync(VersionFile.FileInfoStruct? record)
    {
        if (record is null || IsAbLoaded(record.name))
            return;
        if (record.confidential)
        {
            string error = CONFIDENTIAL_NEEDS_TIME + record.name;
            LogHelper.Error(error);
            OnABLoaded(error, null, record.name);
            return;
        }
        Bundle? bundle = Bundle.Open(record.loadPath);
        if (bundle == null && HasOtherPlace(record))
            bundle = Bundle.Open(record.loadPath);
        if (bundle == null)
            CheckFile(record);
        OnABLoaded(null, bundle, record.name);
    }

    /// <summary>Every attempt to open a bundle ends here.</summary>
    public void OnABLoaded(string? error, Bundle? bundle, string abName)
    {
        if (string.IsNullOrEmpty(abName))
            return;
        if (error is null && bundle != null)
        {
            // Out of memory, a bundle can open twice. Somebody may be reading from the first one.
            Bundle? first = mResourcesABCache.GetValueOrDefault(abName);
            if (first == null)
                mResourcesABCache[abName] = bundle;
            else if (first != bundle)
                bundle.Close(withObjects: true);
            return;
        }
        // While files are missing, not finding one is no news.
        if (GlobalContext.platformManager.IsDefaultChannel() && GlobalContext.verMgr.GetMissingABsCount() == 0)
        {
            string text = GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_LOAD_AB, abName);
            LogHelper.Warning($"{text}. {error}");
        }
        mResourcesABCache.Remove(abName);
        ForgetUses(abName);
    }
}
