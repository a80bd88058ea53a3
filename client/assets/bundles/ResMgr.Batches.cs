using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Bundles that are loaded ahead: many in one go, of which the end is announced by the batch's number.
/// </content>
public sealed partial class ResMgr
{
    /// <summary>A scene bundle may still be on its way from the server.</summary>
    private const int LEVEL_TRIES = 10;

    private bool mIsLoadABsing;
    private long mLoadABsUId = 1;
    private Bundle? mCurrLevelAB;
    /// <summary>The scene that is wanted; 0 once another login has begun.</summary>
    private long mLevelUId;

    /// <summary>A new number for a batch.</summary>
    public long loadABsUId => ++mLoadABsUId;

    /// <summary>The scripts by their module name, where '.' and '/' have become '_'.</summary>
    public Dictionary<string, byte[]> luaCaches { get; } = [];

    /// <summary>
    /// A routine that loads a batch after those that were asked for before. It ends with
    /// <see cref="KxEventType.OnABAllLoadComplete"/> also when some of its bundles can't be loaded.
    /// </summary>
    public IEnumerator LoadABs(string[]? abNames, long uid, bool isDependency, bool isSync, bool isLoadDependencyAB) =>
        LoadBatch(abNames, isDependency, isSync, isLoadDependencyAB,
            () => GlobalContext.eventDispatcher.Execute(KxEventType.OnABAllLoadComplete, uid));

    /// <summary>
    /// A routine that loads a scene's bundle in place of the last one. Nobody can go on without it, so the player decides
    /// how often it is tried.
    /// </summary>
    public IEnumerator LoadLevelAB(string levelName, long uid)
    {
        UnloadAB(mCurrLevelAB, unloadAllLoadedObjects: true, isDependency: false, isUnloadDependency: true);
        mCurrLevelAB = null;
        mLevelUId = uid;
        if (GetSceneABName(levelName) is { Length: > 0 } name)
        {
            yield return TryLevel(name);
            while (mCurrLevelAB == null && mLevelUId == uid)
            {
                yield return WaitForChecks();
                if (mLevelUId != uid)
                    break;
                string problem = GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_LOAD_AB, name);
                GlobalContext.progressInfo.SetError(problem);
                yield return CommonHelper.WaitForRetry(problem);
                GlobalContext.progressInfo.SetError(null);
                yield return TryLevel(name);
            }
            if (mLevelUId != uid)
                yield break;
            yield return Scenes.Prepare(levelName);
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnABAllLoadComplete, uid);
    }

    /// <summary>A routine that opens the script bundle, out of which the script host then fills the cache.</summary>
    public IEnumerator LoadLuaAB(long uid)
    {
        // While they are being written, scripts may lie about as plain files.
        string[] names = GlobalContext.verMgr.GetFileVerInfo(LUA_AB_NAME) is null ? [] : [LUA_AB_NAME];
        yield return KxCoroutine.Execute(LoadABs(names, uid, isDependency: false, isSync: true, isLoadDependencyAB: true));
    }

    public Bundle? GetLuaAB() =>
        GlobalContext.verMgr.GetFileVerInfo(LUA_AB_NAME) is { } record ? GetABByName(record.name) : null;

    public void UnloadLuaAB()
    {
        Bundle? scripts = GetLuaAB();
        if (scripts != null)
            UnloadAB(scripts.Name, unloadAllLoadedObjects: true, isDependency: false, isUnloadDependency: true);
    }

    private IEnumerator TryLevel(string name)
    {
        for (int i = 0; i < LEVEL_TRIES && mCurrLevelAB == null; i++)
        {
            if (i > 0)
                yield return Wait.RealSeconds(1);
            yield return KxCoroutine.Execute(LoadBatch([name], isDependency: false, isSync: true, isLoadDependencyAB: true, null));
            mCurrLevelAB = GetABByName(name);
            if (GlobalContext.verMgr.GetFileVerInfo(name) is null)
                yield break;
        }
    }

    private IEnumerator LoadBatch(
        string[]? abNames, bool isDependency, bool isSync, bool isLoadDependencyAB, Action? finished)
    {
        if (abNames is null)
            yield break;
        while (mIsLoadABsing)
            yield return null;
        mIsLoadABsing = true;
        try
        {
            Queue<string> waiting = ToRecordNames(abNames);
            var loading = new List<Routine?>();
            while (waiting.Count > 0 || loading.Count > 0)
            {
                while (loading.Count < AB_MAX_LOADING_COUNT && waiting.TryDequeue(out string? name))
                    if (!IsAbLoaded(name))
                        loading.Add(KxCoroutine.Execute(LoadGameAB(name, isDependency, isSync, isLoadDependencyAB)));
                yield return null;
                // However a load ends, the batch doesn't wait for it any longer.
                loading.RemoveAll(load => load is not { IsDone: false });
            }
            finished?.Invoke();
        }
        finally
        {
            mIsLoadABsing = false;
        }
    }

    private static Queue<string> ToRecordNames(string[] abNames)
    {
        var names = new Queue<string>();
        foreach (string name in abNames.Distinct())
        {
            if (GlobalContext.verMgr.GetFileVerInfo(name) is { } record)
                names.Enqueue(record.name);
            else
                LogHelper.Error($"Can not get load info of AB:{name}.");
        }
        return names;
    }
}
