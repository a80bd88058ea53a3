using Engine;

namespace Kestrun.Game;

/// <content>
/// Loads single assets by their path below the resources folder, and keeps them in a cache. A cached asset is available
/// even when its bundle is closed.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, EngineObject> mObjCaches = [];
    /// <summary>The sprites that were read from image files outside the bundles.</summary>
    private readonly Dictionary<string, EngineObject> mStreamingAssetsObjCaches = [];
    /// <summary>
    /// The assets inside a file, such as the sprites of a sheet, by the file's path without its extension.
    /// </summary>
    private readonly Dictionary<string, EngineObject[]> mLoadedSubAssetsDic = [];
    /// <summary>The cached assets that <see cref="UnloadUnusedAssets"/> removes.</summary>
    private readonly List<string> mNeedRemovePaths = [];

    /// <summary>True if sprites are first looked for in image files outside the bundles.</summary>
    public bool LoadFromStreamingAssetsFirst { get; set; }

    public int objCount => mObjCaches.Count;

    public EngineObject? GetCacheObj(string? key) => GetFromCache(mObjCaches, key);

    /// <summary>
    /// Returns a cached asset if it has the type. One file can be read as several types, such as a texture and a
    /// sprite, but the cache only holds one of them.
    /// </summary>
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

    /// <summary>True if an asset is in the cache. The path must have '/' as its separator.</summary>
    public bool IsResourceLoaded(string path) => GetCacheObj(path) != null;

    public T? LoadResource<T>(string path, bool bNeedCache, long notifyData, bool isSync) where T : EngineObject =>
        LoadResource(path, typeof(T), bNeedCache, bUseDefault: false, notifyData, isSync) as T;

    /// <summary>
    /// Returns an asset if it is in the cache, or if its bundle is open and <paramref name="isSync"/> is true. Otherwise
    /// starts to load the asset and returns null; an event reports the result to the requester.
    /// </summary>
    /// <param name="bUseDefault">Has no effect.</param>
    /// <param name="notifyData">The requester's ID; 0 if no event is needed.</param>
    public EngineObject? LoadResource(
        string? path, Type? type, bool bNeedCache, bool bUseDefault, long notifyData, bool isSync)
    {
        if (string.IsNullOrEmpty(path))
            return null;
        path = CommonHelper.StandardizePath(path);
        EngineObject? asset = GetCacheObj(path, type);
        if (asset != null)
            return asset;
        asset = LoadResourceFromStreamingAssets(path, type, subName: null);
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
            // If the asset doesn't exist and there is a requester, go on: the asynchronous load below raises the event
            // about the failure.
            if (asset != null || notifyData == 0)
                return asset;
        }
        StartRoutine(LoadResourceAsync(path, type, bNeedCache, notifyData, isSync: false));
        return null;
    }

    /// <summary>
    /// Returns a sprite from an image file outside the bundles. Returns null if there is no such file, or if
    /// <see cref="LoadFromStreamingAssetsFirst"/> is false.
    /// </summary>
    /// <param name="subName">
    /// The sprite's name if it belongs to a sheet. Its file is in a folder named after the sheet then.
    /// </param>
    public EngineObject? LoadResourceFromStreamingAssets(string path, Type? type, string? subName)
    {
        if (!LoadFromStreamingAssetsFirst || type != typeof(Sprite))
            return null;
        string key = path;
        string file = path;
        if (subName is not null && path.Contains('.'))
        {
            // The sprite "moon" of "UI/sky.png" has a file of its own there: "UI/sky/moon.png".
            string extension = path[path.IndexOf('.')..];
            key = CommonHelper.PathCombine(RemoveExtension(path), subName);
            file = key + extension;
        }
        EngineObject? cached = GetFromCache(mStreamingAssetsObjCaches, key);
        if (cached != null)
            return cached;

        string fullPath = CommonHelper.PathCombine(GlobalContext.appMgr.appSteamPath, file);
        if (!File.Exists(fullPath))
            return null;
        Sprite? sprite = CommonHelper.ReadSpriteFile(CommonHelper.GetLocalFileWWWURL(fullPath));
        if (sprite != null)
            mStreamingAssetsObjCaches[key] = sprite;
        return sprite;
    }

    /// <summary>Returns a text from the folder "Config", or null if its bundle isn't open.</summary>
    public TextAsset? LoadConfigTextAsset(string fileName)
    {
        string path = $"Config/{fileName}.txt";
        Bundle? bundle = GetABOfAsset(path);
        if (bundle == null)
            return null;
        return bundle.Read(GetAssetFullPathInsideAssetBundle(path), typeof(TextAsset)) as TextAsset;
    }

    /// <summary>
    /// Returns all text assets of the bundle that holds the given path, or null if that bundle isn't open.
    /// </summary>
    public TextAsset[]? LoadAllTextAssets(string path)
    {
        Bundle? bundle = GetABOfAsset(path);
        return bundle == null ? null : bundle.ReadAll<TextAsset>();
    }

    /// <summary>Returns all assets of a type from all open bundles, except the bundles of scenes.</summary>
    public T[] LoadAllResources<T>() where T : EngineObject =>
        [.. mResourcesABCache.Values.Where(bundle => !bundle.IsScene).SelectMany(bundle => bundle.ReadAll<T>())];

    /// <summary>
    /// Marks the cached assets that aren't in the list, or whose bundle is closed. They leave the cache when the next
    /// scene has loaded.
    /// </summary>
    public void RemoveOldObjects(List<string> assetPaths)
    {
        // This only marks the objects. UnloadUnusedAssets removes them later.
        HashSet<string> kept = [.. assetPaths.Select(CommonHelper.StandardizePath)];
        foreach (string key in mObjCaches.Keys)
        {
            bool isBundleOpen = IsAbLoaded(GetABCacheKeyByAssetPath(key));
            // Closing a bundle usually destroys its assets. So don't keep those of a closed bundle: they are read again.
            if (!kept.Contains(key) || !isBundleOpen)
                mNeedRemovePaths.Add(key);
        }
        mNeedRemovePaths.AddRange(mStreamingAssetsObjCaches.Keys.Where(key => !kept.Contains(key)));
    }

    /// <summary>Removes the marked assets from the cache, and frees all assets that aren't in use.</summary>
    public void UnloadUnusedAssets()
    {
        foreach (string key in mNeedRemovePaths)
        {
            bool wasCached = mObjCaches.Remove(key);
            int folderEnd = key.LastIndexOf('/');
            // The assets inside a file have the file's path without its extension as their folder.
            if (wasCached && folderEnd >= 0)
                mLoadedSubAssetsDic.Remove(key[..folderEnd]);
            mStreamingAssetsObjCaches.Remove(key);
        }
        mNeedRemovePaths.Clear();
        Assets.FreeUnreferenced();
    }

    /// <summary>Removes all assets of a bundle from the cache.</summary>
    private void RemoveCachedObjects(string abName)
    {
        // Entries of a dictionary can be removed while it is enumerated.
        foreach (string key in mObjCaches.Keys)
        {
            if (GetABCacheKeyByAssetPath(key) == abName)
                mObjCaches.Remove(key);
        }
        foreach ((string filePath, EngineObject[] assets) in mLoadedSubAssetsDic)
        {
            if (GetABCacheKeyByAssetPath(filePath) != abName)
                continue;
            mLoadedSubAssetsDic.Remove(filePath);
            foreach (EngineObject asset in assets)
                mObjCaches.Remove(CommonHelper.PathCombine(filePath, asset.Name));
        }
    }

    /// <summary>
    /// Returns a cached asset; null if there is none. An asset that was destroyed with its bundle is removed from the
    /// cache.
    /// </summary>
    private static EngineObject? GetFromCache(Dictionary<string, EngineObject> cache, string? key)
    {
        if (string.IsNullOrEmpty(key) || !cache.TryGetValue(key, out EngineObject? asset))
            return null;
        if (asset != null)
            return asset;
        cache.Remove(key);
        return null;
    }

    private static string RemoveExtension(string path)
    {
        int dot = path.LastIndexOf('.');
        return dot < 0 ? path : path[..dot];
    }
}
