using Engine;

namespace Kestrun.Game;

/// <content>
/// The assets themselves, by their path below the resources root. Those that somebody wants kept are found again
/// without their bundle.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, EngineObject> mObjCaches = [];
    private readonly Dictionary<string, EngineObject> mStreamingAssetsObjCaches = [];
    /// <summary>By the path without its extension.</summary>
    private readonly Dictionary<string, EngineObject[]> mLoadedSubAssetsDic = [];
    private readonly List<string> mNeedRemovePaths = [];

    /// <summary>Sprites may come from loose pictures beside the bundles, which go before these.</summary>
    public bool LoadFromStreamingAssetsFirst { get; set; }

    public int objCount => mObjCaches.Count;

    public EngineObject? GetCacheObj(string? key) => GetLiving(mObjCaches, key);

    /// <summary>A file can become several things, such as a texture and a sprite: the other one doesn't count.</summary>
    private EngineObject? GetCacheObj(string key, Type? type)
    {
        EngineObject? asset = GetCacheObj(key);
        return type is null || type.IsInstanceOfType(asset) ? asset : null;
    }

    public bool AddCacheObj(string? key, EngineObject asset)
    {
        if (string.IsNullOrEmpty(key))
            return false;
        mObjCaches[key] = asset;
        return true;
    }

    /// <summary>The path counts as it is given.</summary>
    public bool IsResourceLoaded(string path) => GetCacheObj(path) != null;

    public T? LoadResource<T>(string path, bool bNeedCache, long notifyData, bool isSync) where T : EngineObject =>
        LoadResource(path, typeof(T), bNeedCache, false, notifyData, isSync) as T;

    /// <summary>
    /// An asset whose bundle is open. One whose bundle isn't comes later: then this gives null, and the requester hears
    /// of it.
    /// </summary>
    public EngineObject? LoadResource(
        string? path, Type? type, bool bNeedCache, bool bUseDefault, long notifyData, bool isSync)
    {
        if (string.IsNullOrEmpty(path))
            return null;
        path = CommonHelper.StandardizePath(path);
        EngineObject? asset = GetCacheObj(path, type);
        if (asset != null)
            return asset;
        asset = LoadResourceFromStreamingAssets(path, type, null);
        if (asset != null)
            return asset;

        Bundle? bundle = GetABOfAsset(path);
        if (bundle != null && isSync)
        {
            ProfileHelper.BeginSample("ResMgr.LoadResource", ProfileHelper.profileLoad);
            asset = bundle.Read(GetAssetFullPathInsideAssetBundle(path), type);
            ProfileHelper.EndSample();
            if (asset != null && bNeedCache)
                AddCacheObj(path, asset);
            // A requester that left a number has to hear that there is no such asset, as it does where the bundle is closed.
            if (asset != null || notifyData == 0)
                return asset;
        }
        StartRoutine(LoadResourceAsync(path, type, bNeedCache, notifyData, false));
        return null;
    }

    /// <summary>A sprite from a loose picture, while those go first.</summary>
    public EngineObject? LoadResourceFromStreamingAssets(string path, Type? type, string? subName)
    {
        if (!LoadFromStreamingAssetsFirst || type != typeof(Sprite))
            return null;
        string key = path;
        string file = path;
        if (subName is not null && path.Contains('.'))
        {
            key = CommonHelper.PathCombine(GetStem(path), subName);
            file = key + path[path.IndexOf('.')..];
        }
        EngineObject? known = GetLiving(mStreamingAssetsObjCaches, key);
        if (known != null)
            return known;
        string picture = CommonHelper.PathCombine(GlobalContext.appMgr.appSteamPath, file);
        Sprite? sprite = File.Exists(picture)
            ? CommonHelper.ReadSpriteFile(CommonHelper.GetLocalFileWWWURL(picture))
            : null;
        if (sprite != null)
            mStreamingAssetsObjCaches[key] = sprite;
        return sprite;
    }

    /// <summary>A text of the folder "Config"; null while its bundle isn't open.</summary>
    public TextAsset? LoadConfigTextAsset(string fileName)
    {
        string path = $"Config/{fileName}.txt";
        Bundle? bundle = GetABOfAsset(path);
        return bundle == null
            ? null
            : bundle.Read(GetAssetFullPathInsideAssetBundle(path), typeof(TextAsset)) as TextAsset;
    }

    /// <summary>Every text asset of the bundle that holds the path; null while that bundle isn't open.</summary>
    public TextAsset[]? LoadAllTextAssets(string path)
    {
        Bundle? bundle = GetABOfAsset(path);
        return bundle == null ? null : bundle.ReadAll<TextAsset>();
    }

    /// <summary>Every asset of a kind out of all open bundles but those of scenes.</summary>
    public T[] LoadAllResources<T>() where T : EngineObject =>
        [.. mResourcesABCache.Values.Where(bundle => !bundle.IsScene).SelectMany(bundle => bundle.ReadAll<T>())];

    /// <summary>Marks what isn't among these paths, to go once the next scene has loaded.</summary>
    public void RemoveOldObjects(List<string> assetPaths)
    {
        HashSet<string> kept = [.. assetPaths.Select(CommonHelper.StandardizePath)];
        mNeedRemovePaths.AddRange(mObjCaches.Keys.Where(
            key => !kept.Contains(key) || !IsAbLoaded(GetABCacheKeyByAssetPath(key))));
        mNeedRemovePaths.AddRange(mStreamingAssetsObjCaches.Keys.Where(key => !kept.Contains(key)));
    }

    /// <summary>Lets go of what is marked, and frees every asset that nobody uses.</summary>
    public void UnloadUnusedAssets()
    {
        foreach (string key in mNeedRemovePaths)
        {
            if (mObjCaches.Remove(key) && key.LastIndexOf('/') is >= 0 and var end)
                mLoadedSubAssetsDic.Remove(key[..end]);
            mStreamingAssetsObjCaches.Remove(key);
        }
        mNeedRemovePaths.Clear();
        Assets.FreeUnreferenced();
    }

    private void ForgetObjects(string abName)
    {
        foreach (string key in mObjCaches.Keys)
            if (GetABCacheKeyByAssetPath(key) == abName)
                mObjCaches.Remove(key);
        foreach ((string stem, EngineObject[] assets) in mLoadedSubAssetsDic)
        {
            if (GetABCacheKeyByAssetPath(stem) != abName)
                continue;
            mLoadedSubAssetsDic.Remove(stem);
            foreach (EngineObject asset in assets)
                mObjCaches.Remove(CommonHelper.PathCombine(stem, asset.Name));
        }
    }

    /// <summary>Closing a bundle may have destroyed it.</summary>
    private static EngineObject? GetLiving(Dictionary<string, EngineObject> cache, string? key)
    {
        if (string.IsNullOrEmpty(key) || !cache.TryGetValue(key, out EngineObject? asset))
            return null;
        if (asset != null)
            return asset;
        cache.Remove(key);
        return null;
    }

    /// <summary>The path without its last extension.</summary>
    private static string GetStem(string path) => path.LastIndexOf('.') is >= 0 and var dot ? path[..dot] : path;
}
