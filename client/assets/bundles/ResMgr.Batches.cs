using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Loads batches of bundles before they are needed. Each batch has an ID, and an event with this ID reports its end.
/// </content>
public sealed partial class ResMgr
{
    /// <summary>
    /// How often the game tries to load a level's bundle before it asks the player. The bundle may still be
    /// downloading.
    /// </summary>
    private const int MAX_LEVEL_LOAD_TRIES = 10;

    private bool mIsLoadABsing;
    private long mLoadABsUId = 1;
    private Bundle? mCurrLevelAB;
    /// <summary>The ID of the latest call of <see cref="LoadLevelAB"/>; 0 after a new login has begun.</summary>
    private long mWantedLevelUId;

    /// <summary>A new ID for a batch: each read of this property returns the next number.</summary>
    public long loadABsUId => ++mLoadABsUId;

    /// <summary>The scripts' contents by module name, in which '_' replaces each '.' and '/'.</summary>
    public Dictionary<string, byte[]> luaCaches { get; } = [];

    /// <summary>
    /// A routine that loads a batch of bundles, after all earlier batches. At the end it raises
    /// <see cref="KxEventType.OnABAllLoadComplete"/>, even if some of the bundles couldn't be loaded.
    /// </summary>
    public IEnumerator LoadABs(string[]? abNames, long uid, bool isDependency, bool isSync, bool isLoadDependencyAB) =>
        LoadBatch(abNames, isDependency, isSync, isLoadDependencyAB,
            () => GlobalContext.eventDispatcher.Execute(KxEventType.OnABAllLoadComplete, uid));

    /// <summary>
    /// A routine that closes the current level's bundle and loads the bundle of another level. The game can't go on
    /// without this bundle. If the bundle can't be loaded, the player is asked to try again, until that succeeds or a
    /// new login begins.
    /// </summary>
    public IEnumerator LoadLevelAB(string levelName, long uid)
    {
        UnloadAB(mCurrLevelAB, unloadAllLoadedObjects: true, isDependency: false, isUnloadDependency: true);
        mCurrLevelAB = null;
        mWantedLevelUId = uid;

        string? name = GetSceneABName(levelName);
        if (!string.IsNullOrEmpty(name))
        {
            yield return LoadLevelBundle(name);
            while (mCurrLevelAB == null && IsLevelWanted())
            {
                yield return WaitForFileChecks();
                if (!IsLevelWanted())
                    yield break;
                yield return AskForRetry(name);
                yield return LoadLevelBundle(name);
            }
            if (!IsLevelWanted())
                yield break;
            yield return Scenes.Prepare(levelName);
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnABAllLoadComplete, uid);

        // False if a new login, or a later call of this method, has replaced this one.
        bool IsLevelWanted() => mWantedLevelUId == uid;
    }

    /// <summary>A routine that tells the player about a bundle that can't be loaded, and waits for an answer.</summary>
    private static IEnumerator AskForRetry(string abName)
    {
        string problem = GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_LOAD_AB, abName);
        GlobalContext.progressInfo.SetError(problem);
        yield return CommonHelper.WaitForRetry(problem);
        GlobalContext.progressInfo.SetError(null);
    }

    /// <summary>
    /// A routine that opens the script bundle. The script host then copies the scripts into the cache.
    /// </summary>
    public IEnumerator LoadLuaAB(long uid)
    {
        // During development, the scripts may be plain files, and then there is no script bundle.
        bool hasScriptBundle = GlobalContext.verMgr.GetFileVerInfo(LUA_AB_NAME) is not null;
        string[] names = hasScriptBundle ? [LUA_AB_NAME] : [];
        yield return KxCoroutine.Execute(LoadABs(names, uid, isDependency: false, isSync: true, isLoadDependencyAB: true));
    }

    public Bundle? GetLuaAB()
    {
        VersionFile.FileInfoStruct? record = GlobalContext.verMgr.GetFileVerInfo(LUA_AB_NAME);
        return record is null ? null : GetABByName(record.name);
    }

    public void UnloadLuaAB()
    {
        Bundle? scripts = GetLuaAB();
        if (scripts != null)
            UnloadAB(scripts.Name, unloadAllLoadedObjects: true, isDependency: false, isUnloadDependency: true);
    }

    /// <summary>Tries to load a level's bundle, several times with a pause of a second.</summary>
    private IEnumerator LoadLevelBundle(string name)
    {
        for (int i = 0; i < MAX_LEVEL_LOAD_TRIES && mCurrLevelAB == null; i++)
        {
            if (i > 0)
                yield return Wait.RealSeconds(1);
            yield return KxCoroutine.Execute(
                LoadBatch([name], isDependency: false, isSync: true, isLoadDependencyAB: true, finished: null));
            mCurrLevelAB = GetABByName(name);
            bool doesBundleExist = GlobalContext.verMgr.GetFileVerInfo(name) is not null;
            if (!doesBundleExist)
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
            Queue<string> waiting = GetKnownBundleNames(abNames);
            var loading = new List<Routine?>();
            while (waiting.Count > 0 || loading.Count > 0)
            {
                while (waiting.Count > 0 && loading.Count < AB_MAX_LOADING_COUNT)
                {
                    string name = waiting.Dequeue();
                    if (!IsAbLoaded(name))
                        loading.Add(KxCoroutine.Execute(LoadGameAB(name, isDependency, isSync, isLoadDependencyAB)));
                }
                yield return null;
                // A load that has failed counts as done, too.
                loading.RemoveAll(load => load is null || load.IsDone);
            }
            finished?.Invoke();
        }
        finally
        {
            mIsLoadABsing = false;
        }
    }

    /// <summary>
    /// Returns the full names of the bundles, and logs an error for each one that this version doesn't have.
    /// </summary>
    private static Queue<string> GetKnownBundleNames(string[] abNames)
    {
        var names = new Queue<string>();
        foreach (string name in abNames.Distinct())
        {
            VersionFile.FileInfoStruct? record = GlobalContext.verMgr.GetFileVerInfo(name);
            if (record is null)
                LogHelper.Error($"Can not get load info of AB:{name}.");
            else
                names.Enqueue(record.name);
        }
        return names;
    }
}
