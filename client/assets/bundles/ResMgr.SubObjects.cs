using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>Loads assets that lie inside another asset's file, such as the sprites of a sheet.</content>
public sealed partial class ResMgr
{
    /// <summary>
    /// Returns all assets of a type that lie inside a file. If the file's bundle isn't open, starts to load them and
    /// returns null.
    /// </summary>
    public EngineObject[]? LoadSubResources(string? path, Type type)
    {
        if (string.IsNullOrEmpty(path))
        {
            LogHelper.Warning("load resource error.");
            return null;
        }
        path = CommonHelper.StandardizePath(path);
        string folder = RemoveExtension(path);
        if (mLoadedSubAssetsDic.TryGetValue(folder, out EngineObject[]? cached))
        {
            bool areUsable = Array.TrueForAll(cached, asset => asset != null && type.IsInstanceOfType(asset));
            if (areUsable)
                return cached;
        }

        string bundleName = GetABCacheKeyByAssetPath(path);
        Bundle? bundle = GetABByName(bundleName);
        if (bundle == null)
        {
            LogHelper.Warning($"{bundleName} not found AssetBundle cache");
            // This call returns null. The routine opens the bundle, so that later calls can read the assets.
            StartRoutine(LoadSubResourcesAsync(path, type, bNeedCache: true, notifyData: 0));
        }
        else
        {
            ProfileHelper.BeginSample("ResMgr.LoadSubResources", ProfileHelper.profileLoad);
            EngineObject[] assets = bundle.ReadWithSubAssets(GetAssetFullPathInsideAssetBundle(path), type);
            ProfileHelper.EndSample();
            if (assets.Length > 0)
            {
                CacheSubAssets(assets, folder);
                mLoadedSubAssetsDic[folder] = assets;
                return assets;
            }
        }
        LogHelper.Warning($"{path} not found resource");
        return null;
    }

    public IEnumerator LoadSubResourcesAsync(string path, Type type, bool bNeedCache, long notifyData)
    {
        path = CommonHelper.StandardizePath(path);
        var data = new ResourceAsyncLoadData(path, type, bNeedCache, notifyData, bIsSubResources: true);
        return ReadAndNotify(data, isSync: false);
    }

    /// <summary>
    /// Returns one of the assets inside a file by its name. Null if there is none, or if its bundle isn't open.
    /// </summary>
    public EngineObject? LoadSubResource(string path, string subName, Type type)
    {
        path = CommonHelper.StandardizePath(path);
        // The asset "moon" of "UI/sky.png" is in the cache as "UI/sky/moon". A path without an extension is already such a
        // key.
        string key = path.Contains('.') ? CommonHelper.PathCombine(RemoveExtension(path), subName) : path;
        EngineObject? asset = LoadResourceFromStreamingAssets(path, type, subName);
        if (asset == null)
            asset = GetCacheObj(key);
        if (asset != null)
            return asset;
        // LoadSubResources puts the assets of the file into the cache.
        LoadSubResources(path, type);
        return GetCacheObj(key);
    }

    /// <summary>
    /// Finds an asset in several files that differ by a number: for "UI/icon.png" and 3 files, these are "UI/icon1.png"
    /// to "UI/icon3.png".
    /// </summary>
    /// <exception cref="ArgumentException">The path has no extension.</exception>
    public EngineObject? LoadSubResourceByPaths(string path, string subName, Type type, int pathCount)
    {
        path = CommonHelper.StandardizePath(path);
        string pathStart = RemoveExtension(path);
        if (pathStart == path)
            throw new ArgumentException($"{path} has no extension", nameof(path));
        string extension = path[pathStart.Length..];
        // The files have numbers, such as "UI/sky1.png" and "UI/sky2.png". Search the cache for all of them first, because
        // loading takes longer.
        for (int i = 1; i <= pathCount; i++)
        {
            EngineObject? cached = GetCacheObj(CommonHelper.PathCombine(pathStart + i, subName));
            if (cached != null)
                return cached;
        }
        for (int i = 1; i <= pathCount; i++)
        {
            LoadSubResources(pathStart + i + extension, type);
            EngineObject? loaded = GetCacheObj(CommonHelper.PathCombine(pathStart + i, subName));
            if (loaded != null)
                return loaded;
        }
        return null;
    }

    /// <summary>Adds assets to the cache, each under the folder and its own name.</summary>
    private void CacheSubAssets(EngineObject[] assets, string folder)
    {
        foreach (EngineObject asset in assets)
            AddCacheObj(CommonHelper.PathCombine(folder, asset.Name), asset);
    }
}
