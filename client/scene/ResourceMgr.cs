using System.Collections;
using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Loads the models of entities, a limited number in each frame, and notifies the entities of the result. While the frame
/// rate is low, it delays all models except the hero's.
/// </summary>
public sealed class ResourceMgr(SceneManager? manager) : BaseMgr(manager, nameof(ResourceMgr))
{
    /// <summary>The maximum number of frames for which a low frame rate delays models.</summary>
    private const int MAX_DELAY_FRAMES = 10;

    private readonly List<EntityGameObjectLoadData> mEntityGameObjectPathList = [];
    private readonly List<EntityGameObjectLoadData> mLoading = [];
    /// <summary>Counts the frames with a low frame rate while models are waiting. Starts again at 0 after a fast frame.</summary>
    private int mLowFpsFrames;

    public override void OnInit()
    {
        events.Listen(KxEventType.OnEntityObjRemove, RemoveEntityGameObjectTask);
        events.Listen(KxEventType.OnResourceLoaded, OnResourceLoaded);
        events.Listen(KxEventType.OnResourceLoadedError, OnResourceLoadedError);
    }

    /// <summary>Cancels all loads, including those that have started.</summary>
    public override void OnUninit()
    {
        mEntityGameObjectPathList.Clear();
        mLoading.ForEach(load => load.finishedCallback = null);
    }

    public override void OnLoop()
    {
        if (mEntityGameObjectPathList.Count == 0)
            return;
        mLowFpsFrames = GlobalContext.performManager.IsLowFps() ? mLowFpsFrames + 1 : 0;
        bool areModelsDelayed = mLowFpsFrames is >= 1 and <= MAX_DELAY_FRAMES;

        // Count the loads at the start of the list that can start in this frame. The hero's models are never delayed.
        int maxCount = Math.Min(GlobalContext.resMgr.maxLoadAssetCount, mEntityGameObjectPathList.Count);
        int count = 0;
        while (count < maxCount && (!areModelsDelayed || mEntityGameObjectPathList[count].isMainPlayer))
            count++;
        if (count == 0)
            return;

        // Remove the loads from the list before they start, because a finished load may add others to the list.
        List<EntityGameObjectLoadData> starting = mEntityGameObjectPathList.GetRange(0, count);
        mEntityGameObjectPathList.RemoveRange(0, count);
        foreach (EntityGameObjectLoadData load in starting)
            KxCoroutine.Execute(LoadModel(load));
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
    /// Cancels the loads of a removed entity. Its components may already belong to another entity, which must not receive
    /// these models.
    /// </summary>
    /// <param name="resourcePath">Not used, because all loads of the entity are cancelled.</param>
    public void RemoveEntityGameObjectTask(long entityID, string resourcePath)
    {
        mEntityGameObjectPathList.RemoveAll(load => load.notifyData == entityID);
        foreach (EntityGameObjectLoadData load in mLoading)
            if (load.notifyData == entityID)
                load.finishedCallback = null;
    }

    private IEnumerator LoadModel(EntityGameObjectLoadData load)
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
