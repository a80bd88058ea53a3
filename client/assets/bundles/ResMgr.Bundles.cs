using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Kestrun.Game;

/// <content>The open bundles, and how one is opened.</content>
public sealed partial class ResMgr
{
    private const string CONFIDENTIAL_NEEDS_TIME = "私密文件不能采用同步的方式加载：。。。。:";

    private readonly Dictionary<string, Bundle> mResourcesABCache = [];
    /// <summary>Being opened by <see cref="LoadAB(VersionFile.FileInfoStruct)"/>.</summary>
    private readonly HashSet<string> mABsLoading = [];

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
        if (bundle == null && GlobalContext.verMgr.ForgetDamagedFile(record))
            bundle = Bundle.Open(record.loadPath);
        OnABLoaded(null, bundle, record.name);
    }

    /// <summary>A routine that opens a bundle, or waits for another one that does.</summary>
    public IEnumerator LoadAB(VersionFile.FileInfoStruct? record)
    {
        if (record is null || IsAbLoaded(record.name))
            yield break;
        if (!mABsLoading.Add(record.name))
        {
            while (mABsLoading.Contains(record.name))
                yield return null;
            yield break;
        }
        var opening = new Opening(record);
        yield return opening.Run();
        if (opening.Bundle != null && opening.Bundle.Name == "")
            opening.Bundle.Name = record.name;
        OnABLoaded(opening.Error, opening.Bundle, record.name);
    }

    /// <summary>Every attempt to open a bundle ends here.</summary>
    public void OnABLoaded(string? error, Bundle? bundle, string abName)
    {
        if (string.IsNullOrEmpty(abName))
            return;
        mABsPreloading.Remove(abName);
        mABsLoading.Remove(abName);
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

    /// <summary>One bundle file on its way, deciphered if need be.</summary>
    private sealed class Opening(VersionFile.FileInfoStruct record)
    {
        public Bundle? Bundle { get; private set; }
        public string? Error => Bundle == null ? $"The bundle can't be opened: {record.loadPath}" : null;

        public IEnumerator Run()
        {
            yield return Open();
            if (Bundle == null && GlobalContext.verMgr.ForgetDamagedFile(record))
                yield return Open();
        }

        private IEnumerator Open()
        {
            if (!record.confidential)
            {
                BundleRequest file = Bundle.OpenAsync(record.loadPath);
                yield return file;
                Bundle = file.Bundle;
                yield break;
            }

            using WebRequest read = WebRequest.Get(CommonHelper.GetLocalFileWWWURL(record.loadPath)).Send();
            yield return read;
            if (read.Error is not null)
                yield break;
            byte[] bytes = read.Bytes;
            try
            {
                CryptHelper.SimpleDecrypt(bytes);
            }
            catch (CryptographicException e)
            {
                // Whoever waits for this bundle has to hear that it won't come.
                LogHelper.Error(e.Message);
                yield break;
            }
            BundleRequest memory = Bundle.OpenAsync(bytes);
            yield return memory;
            Bundle = memory.Bundle;
        }
    }
}
