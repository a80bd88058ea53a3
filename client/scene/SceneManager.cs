using Engine;

namespace Kestrun.Game;

/// <summary>The scene hub: owns the managers that a scene needs, and steps them in their order.</summary>
public sealed class SceneManager : FrameSingleton<SceneManager>
{
    private readonly List<BaseMgr> mSceneMgrs = [];
    private CacheMgr? mCacheMgr;
    private ResourceMgr? mResourceMgr;

    /// <summary>The server sends entities' attributes only when asked.</summary>
    public bool oldAsynMode { get; set; }

    /// <summary>Creates the managers of the game's scenes.</summary>
    public void DoLoad()
    {
        DoClean();
        mSceneMgrs.Add(mCacheMgr = new CacheMgr(this));
        mSceneMgrs.Add(mResourceMgr = new ResourceMgr(this));
        foreach (BaseMgr manager in mSceneMgrs)
            manager.OnInit();
    }

    public override void Loop()
    {
        foreach (BaseMgr manager in mSceneMgrs)
            manager.OnLoop();
    }

    public override void DoChangeBefore() => mSceneMgrs.ForEach(manager => manager.OnBefore());
    public override void DoChangeAfter() => mSceneMgrs.ForEach(manager => manager.OnAfter());

    public override void DoClean()
    {
        for (int i = mSceneMgrs.Count - 1; i >= 0; i--)
            mSceneMgrs[i].OnUninit();
        mSceneMgrs.Clear();
        mCacheMgr = null;
        mResourceMgr = null;
    }

    /// <summary>There are no entities yet.</summary>
    public T? GetObjectById<T>(long id) where T : class => null;

    public SceneObject? GetGO(string path, long id) => mCacheMgr?.GetGO(path, id);
    public SceneObject? GetOrLoadGO(string path, long id) => mCacheMgr?.GetOrLoadGO(path, id);

    public void CacheGO(string path, SceneObject? go)
    {
        if (mCacheMgr is null)
            EngineObject.Destroy(go);
        else
            mCacheMgr.CacheGO(path, go);
    }

    public void PutLoadEntityGameObjectTask(
        string path, bool isSync, TwoDelegate<EngineObject?, bool>? callback, long notifyData, bool isNeedCache) =>
        mResourceMgr?.PutEntityGameObjectLoadDataTask(path, isSync, callback, notifyData, isNeedCache);

    /// <summary>The picture's width to the screen's. The world is drawn at the screen's own resolution so far.</summary>
    public float GetResolutionRatio() => 1;

    /// <summary>A record of the scripts. The scene has no use for any yet.</summary>
    public void RecvLuaData(int dataId, KxKeyValue keyValue) { }

    public void StartRecord() { }
    public void StopRecord(bool bCancel) { }
    public void PlayVoice(string shareId, bool playNow) { }
    public void StopVoice() { }
    public void ChangeVoiceMode(int mode) { }
}
