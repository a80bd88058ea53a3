using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Keeps the objects of entities that went, for the next ones that look the same. Each scene begins empty.
/// </summary>
public sealed class CacheMgr(SceneManager? manager) : BaseMgr(manager, nameof(CacheMgr))
{
    public static bool USE_POOL = true;

    /// <summary>Out of everyone's sight.</summary>
    public static readonly Vector3 VISIBLE_POS = new(99999, 99999, 99999);

    private readonly Dictionary<string, Queue<SceneObject>> mEntityCacheDic = [];
    private int mCacheCount;

    public int GetCacheCount() => mCacheCount;

    /// <summary>The one that has waited longest; null when there is none.</summary>
    public SceneObject? GetGO(string? path, long id)
    {
        if (!USE_POOL || string.IsNullOrEmpty(path) ||
            !mEntityCacheDic.TryGetValue(path, out Queue<SceneObject>? pool))
            return null;
        while (pool.TryDequeue(out SceneObject? go))
        {
            mCacheCount--;
            // Closing a bundle with its objects, or a change of scene, may have destroyed it.
            if (go == null)
                continue;
            // Also where they rest active: its last owner may have switched it off.
            go.SetActive(true);
            return go;
        }
        return null;
    }

    public SceneObject? GetOrLoadGO(string path, long id)
    {
        SceneObject? go = GetGO(path, id);
        return go == null ? ResourceHelper.LoadGoInstance(path, id) : go;
    }

    /// <summary>Takes an object back. Without a path nobody could find it again, so it is destroyed.</summary>
    public void CacheGO(string? path, SceneObject? go)
    {
        if (go == null)
            return;
        if (!USE_POOL || string.IsNullOrEmpty(path))
        {
            EngineObject.Destroy(go);
            return;
        }
        if (!mEntityCacheDic.TryGetValue(path, out Queue<SceneObject>? pool))
            mEntityCacheDic[path] = pool = [];
        pool.Enqueue(go);
        mCacheCount++;
        if (GlobalContext.resMgr.IsNewLoadAssetFlag)
            go.SetActive(false);
        else
            go.Transform.LocalPosition = VISIBLE_POS;
        GlobalContext.AssignPoolRoot(go.Transform);
    }

    public void ClearEntityCache()
    {
        foreach (SceneObject go in mEntityCacheDic.Values.SelectMany(pool => pool))
            EngineObject.Destroy(go);
        mEntityCacheDic.Clear();
        mCacheCount = 0;
    }

    public override void OnUninit() => ClearEntityCache();
    public override void OnBefore() => ClearEntityCache();
}
