using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Keeps the objects of removed entities in a pool, so that new entities with the same model can use them again. The pool
/// is emptied at each change of scene.
/// </summary>
public sealed class CacheMgr(SceneManager? manager) : BaseMgr(manager, nameof(CacheMgr))
{
    public static bool USE_POOL = true;

    /// <summary>A position that no camera can see. Pooled objects that stay active are moved there.</summary>
    public static readonly Vector3 VISIBLE_POS = new(99999, 99999, 99999);

    private readonly Dictionary<string, Queue<SceneObject>> mEntityCacheDic = [];
    private int mCacheCount;

    public int GetCacheCount() => mCacheCount;

    /// <summary>Returns the object that has been in the pool for longest, or null if there is none for this path.</summary>
    /// <param name="id">Not used, because an object of the pool needs no loading.</param>
    public SceneObject? GetGO(string? path, long id)
    {
        if (!USE_POOL || string.IsNullOrEmpty(path))
            return null;
        if (!mEntityCacheDic.TryGetValue(path, out Queue<SceneObject>? pool))
            return null;
        while (pool.TryDequeue(out SceneObject? go))
        {
            mCacheCount--;
            // The object may have been destroyed by a change of scene, or when its asset bundle was closed.
            if (go == null)
                continue;
            // The last owner may have deactivated the object, so always activate it.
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

    /// <summary>
    /// Puts an object into the pool. An object without a path is destroyed, because it could never be found again.
    /// </summary>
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
        {
            pool = [];
            mEntityCacheDic[path] = pool;
        }
        pool.Enqueue(go);
        mCacheCount++;
        // A parameter of the game decides whether pooled objects are deactivated or only moved out of sight.
        if (GlobalContext.resMgr.IsNewLoadAssetFlag)
            go.SetActive(false);
        else
        {
            // Despite its name, VISIBLE_POS is far outside the view of every camera.
            go.Transform.LocalPosition = VISIBLE_POS;
        }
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
