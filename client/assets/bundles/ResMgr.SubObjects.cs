using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>Assets that lie within others, such as the sprites of a sheet.</content>
public sealed partial class ResMgr
{
    /// <summary>All of one kind within an asset; null, and on their way, while its bundle isn't open.</summary>
    public EngineObject[]? LoadSubResources(string? path, Type type)
    {
        if (string.IsNullOrEmpty(path))
        {
            LogHelper.Warning("load resource error.");
            return null;
        }
        path = CommonHelper.StandardizePath(path);
        string stem = GetStem(path);
        if (mLoadedSubAssetsDic.TryGetValue(stem, out EngineObject[]? known) &&
            Array.TrueForAll(known, asset => asset != null && type.IsInstanceOfType(asset)))
            return known;

        string name = GetABCacheKeyByAssetPath(path);
        Bundle? bundle = GetABByName(name);
        if (bundle == null)
        {
            LogHelper.Warning($"{name} not found AssetBundle cache");
            StartRoutine(LoadSubResourcesAsync(path, type, true, 0));
        }
        else
        {
            ProfileHelper.BeginSample("ResMgr.LoadSubResources", ProfileHelper.profileLoad);
            EngineObject[] assets = bundle.ReadWithSubs(GetAssetFullPathInsideAssetBundle(path), type);
            ProfileHelper.EndSample();
            if (assets.Length > 0)
            {
                CacheAll(assets, stem);
                return mLoadedSubAssetsDic[stem] = assets;
            }
        }
        LogHelper.Warning($"{path} not found resource");
        return null;
    }

    public IEnumerator LoadSubResourcesAsync(string path, Type type, bool bNeedCache, long notifyData) =>
        Load(new(CommonHelper.StandardizePath(path), type, bNeedCache, notifyData, bIsSubResources: true), false);

    /// <summary>One of them by its name.</summary>
    public EngineObject? LoadSubResource(string path, string subName, Type type)
    {
        path = CommonHelper.StandardizePath(path);
        string key = path.Contains('.') ? CommonHelper.PathCombine(GetStem(path), subName) : path;
        EngineObject? asset = LoadResourceFromStreamingAssets(path, type, subName);
        if (asset == null)
            asset = GetCacheObj(key);
        if (asset != null)
            return asset;
        LoadSubResources(path, type);
        return GetCacheObj(key);
    }

    /// <summary>One out of several sheets that differ in the number at the end of their name.</summary>
    /// <exception cref="ArgumentException">The path has no extension.</exception>
    public EngineObject? LoadSubResourceByPaths(string path, string subName, Type type, int pathCount)
    {
        path = CommonHelper.StandardizePath(path);
        string stem = GetStem(path);
        if (stem == path)
            throw new ArgumentException($"{path} has no extension", nameof(path));
        string extension = path[stem.Length..];
        for (int i = 1; i <= pathCount; i++)
        {
            EngineObject? known = GetCacheObj(CommonHelper.PathCombine(stem + i, subName));
            if (known != null)
                return known;
        }
        for (int i = 1; i <= pathCount; i++)
        {
            LoadSubResources(stem + i + extension, type);
            EngineObject? found = GetCacheObj(CommonHelper.PathCombine(stem + i, subName));
            if (found != null)
                return found;
        }
        return null;
    }

    private void CacheAll(EngineObject[] assets, string folder)
    {
        foreach (EngineObject asset in assets)
            AddCacheObj(CommonHelper.PathCombine(folder, asset.Name), asset);
    }
}
