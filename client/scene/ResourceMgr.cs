using System.Collections;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Loads the templates of entities, a few in each frame and fewer while the game is slow, and tells the entities how it
/// went.
/// </summary>
public sealed class ResourceMgr(SceneManager? manager) : BaseMgr(manager, nameof(ResourceMgr))
{
    /// <summary>So long does a slow spell hold back all but the hero.</summary>
    private const int HELD_BACK_FRAMES = 10;

    private readonly List<EntityGameObjectLoadData> mEntityGameObjectPathList = [];
    private readonly List<EntityGameObjectLoadData> mLoading = [];
    private int mCountFrame;

    public override void OnInit()
    {
        events.Listen(KxEventType.OnEntityObjRemove, RemoveEntityGameObjectTask);
        events.Listen(KxEventType.OnResourceLoaded, OnResourceLoaded);
        events.Listen(KxEventType.OnResourceLoadedError, OnResourceLoadedError);
    }

    /// <summary>Whoever waits goes too.</summary>
    public override void OnUninit()
    {
        mEntityGameObjectPathList.Clear();
        mLoading.ForEach(load => load.finishedCallback = null);
    }

    public override void OnLoop()
    {
        if (mEntityGameObjectPathList.Count == 0)
            return;
        mCountFrame = GlobalContext.performManager.IsLowFps() ? mCountFrame + 1 : 0;
        bool isHeldBack = mCountFrame is >= 1 and <= HELD_BACK_FRAMES;
        int most = Math.Min(GlobalContext.resMgr.maxLoadAssetCount, mEntityGameObjectPathList.Count);
        int count = 0;
        while (count < most && (!isHeldBack || mEntityGameObjectPathList[count].isMainPlayer))
            count++;
        if (count == 0)
            return;
        // What a finished load brings about may ask for others.
        List<EntityGameObjectLoadData> starting = mEntityGameObjectPathList.GetRange(0, count);
        mEntityGameObjectPathList.RemoveRange(0, count);
        foreach (EntityGameObjectLoadData load in starting)
            KxCoroutine.Execute(Load(load));
    }

    public void PutEntityGameObjectLoadDataTask(
        string? path, bool isSync, TwoDelegate<EngineObject?, bool>? callback, long notifyData, bool isNeedCache)
    {
        if (!string.IsNullOrEmpty(path))
            mEntityGameObjectPathList.Add(
                new(path, isSync, callback, notifyData, isNeedCache, SceneHelper.IsHero(notifyData)));
    }

    public void OnResourceLoaded(long entityID, string resourcePath) =>
        sceneMgr.OrNull()?.GetObjectById<IResourceRequester>(entityID)?.LoadComplete(resourcePath);

    public void OnResourceLoadedError(long entityID, string resourcePath) =>
        sceneMgr.OrNull()?.GetObjectById<IResourceRequester>(entityID)?.LoadError(resourcePath);

    /// <summary>
    /// The entity went: nobody waits for its templates. Its components may serve another one already, which must not get
    /// them.
    /// </summary>
    public void RemoveEntityGameObjectTask(long entityID, string resourcePath)
    {
        mEntityGameObjectPathList.RemoveAll(load => load.notifyData == entityID);
        foreach (EntityGameObjectLoadData load in mLoading)
            if (load.notifyData == entityID)
                load.finishedCallback = null;
    }

    private IEnumerator Load(EntityGameObjectLoadData load)
    {
        mLoading.Add(load);
        try
        {
            yield return GlobalContext.resMgr.LoadEntityGameObject(load);
        }
        finally
        {
            mLoading.Remove(load);
        }
    }
}
