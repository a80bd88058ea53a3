using Engine;

namespace Kestrun.Game;

/// <content>The open bundles, and how a single bundle is opened.</content>
public sealed partial class ResMgr
{
    /// <summary>The text "Confidential files can't be loaded synchronously". The file's name follows it.</summary>
    private const string CONFIDENTIAL_SYNC_LOAD_ERROR = "私密文件不能采用同步的方式加载：。。。。:";

    private readonly Dictionary<string, Bundle> mResourcesABCache = [];

    public int abCount => mResourcesABCache.Count;

    public bool IsAbLoaded(string abName) => mResourcesABCache.ContainsKey(GetFullABName(abName));

    public Bundle? GetABByName(string abName) => mResourcesABCache.GetValueOrDefault(GetFullABName(abName));

    /// <summary>Returns the bundle that holds an asset, or null if that bundle isn't open.</summary>
    public Bundle? GetABOfAsset(string assetPath) => GetABByName(GetABCacheKeyByAssetPath(assetPath));

    /// <summary>
    /// Closes a bundle whose file has been replaced. The bundle's uses still count, so the caller has to open the
    /// bundle again from the new file. Assets from the old file stay alive where they are in use, but leave the cache.
    /// </summary>
    /// <returns>False if no such bundle is open.</returns>
    public bool RemoveCacheAB(string abName)
    {
        Bundle? bundle = GetABByName(abName);
        if (bundle == null)
            return false;
        string fullName = GetFullABName(abName);
        mResourcesABCache.Remove(fullName);
        RemoveCachedObjects(fullName);
        bundle.Close(withObjects: false);
        return true;
    }

    public void LoadABSync(VersionFile.FileInfoStruct? record)
    {
        if (record is null || IsAbLoaded(record.name))
            return;
        if (record.confidential)
        {
            string error = CONFIDENTIAL_SYNC_LOAD_ERROR + record.name;
            LogHelper.Error(error);
            OnABLoaded(error, bundle: null, record.name);
            return;
        }

        Bundle? bundle = Bundle.Open(record.loadPath);
        if (bundle == null)
        {
            bool isReplaced = TryReplaceDamagedFile(record);
            if (isReplaced)
                bundle = Bundle.Open(record.loadPath);
        }
        if (bundle == null)
            StartFileCheck(record);
        OnABLoaded(error: null, bundle, record.name);
    }

    /// <summary>Handles the result of each attempt to open a bundle.</summary>
    /// <param name="bundle">Null if it couldn't be opened.</param>
    public void OnABLoaded(string? error, Bundle? bundle, string abName)
    {
        if (string.IsNullOrEmpty(abName))
            return;
        if (error is null && bundle != null)
        {
            // A bundle that is opened from memory can be opened twice. Keep the first one, because a read from it may
            // be running.
            Bundle? first = mResourcesABCache.GetValueOrDefault(abName);
            if (first == null)
                mResourcesABCache[abName] = bundle;
            else if (first != bundle)
                bundle.Close(withObjects: true);
            return;
        }

        // While files are still to be downloaded, a missing bundle is normal.
        bool areAllFilesHere = GlobalContext.verMgr.GetMissingABsCount() == 0;
        if (GlobalContext.platformManager.IsDefaultChannel() && areAllFilesHere)
        {
            string text = GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_LOAD_AB, abName);
            LogHelper.Warning($"{text}. {error}");
        }
        mResourcesABCache.Remove(abName);
        RemoveUses(abName);
    }
}
