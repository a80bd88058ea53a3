using System.Collections;

namespace Kestrun.Game;

/// <content>Opens bundles again whose files were replaced by a download. That is no new use of them.</content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, ABLoadedCallback> mABCallbackDic = [];
    private readonly Queue<string> mDelayLoadABQueue = [];

    public delegate void ABLoadedCallback(string abName);

    /// <summary>
    /// Opens a bundle again that was closed for its new file, and calls back when it is open or can't be opened; at once
    /// if it is open. Its uses are still counted.
    /// </summary>
    public void LoadAB(string abName, ABLoadedCallback? callback, bool isDependency, bool isLoadDependencyAB)
    {
        string name = GetFullABName(abName);
        if (callback is not null)
            mABCallbackDic[name] = _ => callback(abName);
        if (IsAbLoaded(name))
            CallBack(name);
        else if (mLoads.ContainsKey(name))
            return;
        else if (mLoads.Count >= AB_MAX_LOADING_COUNT)
            mDelayLoadABQueue.Enqueue(abName);
        else
            StartRoutine(LoadABNew(abName, isLoadDependencyAB));
    }

    /// <summary>A routine that opens those bundles again which are open, out of the files that count now.</summary>
    public IEnumerator ReopenABs(List<string> abNames)
    {
        List<string> waiting = abNames.FindAll(RemoveCacheAB);
        foreach (string name in waiting.ToArray())
            LoadAB(name, done => waiting.Remove(done), false, false);
        while (waiting.Count > 0)
            yield return null;
    }

    public IEnumerator LoadABNew(string abName, bool isLoadDependencyAB)
    {
        if (GlobalContext.verMgr.GetFileVerInfo(abName) is not { } record)
        {
            LogHelper.Error($"Can not get load info of AB:{abName}.");
            CallBack(GetFullABName(abName));
            yield break;
        }
        BundleLoad load = Begin(record.name);
        try
        {
            // The new file may need other bundles than the old one.
            if (isLoadDependencyAB || mNeededABs.ContainsKey(record.name))
                KxCoroutine.Execute(OpenDependencies(record.name, isSync: false));
            // Others may be reading something that names what lies in this one. Deciphering takes its time all the same.
            if (record.confidential)
                yield return OpenFile(record, load);
            else
                LoadABSync(record);
        }
        finally
        {
            End(record.name, load);
        }
    }

    private void StartDelayedReload()
    {
        if (mLoads.Count < AB_MAX_LOADING_COUNT && mDelayLoadABQueue.TryDequeue(out string? abName))
            LoadAB(abName, null, false, true);
    }

    private void CallBack(string abName)
    {
        if (mABCallbackDic.Remove(abName, out ABLoadedCallback? callback))
            callback(abName);
    }
}
