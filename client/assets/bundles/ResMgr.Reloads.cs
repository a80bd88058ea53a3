using System.Collections;

namespace Kestrun.Game;

/// <content>Opens bundles again whose files were replaced by a download. That is no new use of them.</content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, ABLoadedCallback> mABCallbackDic = [];
    private readonly HashSet<string> mLoadingABSet = [];
    private readonly Queue<string> mDelayLoadABQueue = [];

    public delegate void ABLoadedCallback(string abName);

    /// <summary>Calls back when the bundle is open, or can't be opened; at once if it is open.</summary>
    public void LoadAB(string abName, ABLoadedCallback? callback, bool isDependency, bool isLoadDependencyAB)
    {
        if (callback is not null)
            mABCallbackDic[abName] = callback;
        if (IsAbLoaded(abName))
            CallBack(abName);
        else if (mLoadingABSet.Contains(abName))
            return;
        else if (mLoadingABSet.Count >= AB_MAX_LOADING_COUNT)
            mDelayLoadABQueue.Enqueue(abName);
        else
            StartRoutine(LoadABNew(abName, isLoadDependencyAB));
    }

    public IEnumerator LoadABNew(string abName, bool isLoadDependencyAB)
    {
        if (GlobalContext.verMgr.GetFileVerInfo(abName) is not { } record)
        {
            LogHelper.Error($"Can not get load info of AB:{abName}.");
            CallBack(abName);
            yield break;
        }
        mLoadingABSet.Add(abName);
        // The new file may need other bundles than the old one.
        if (isLoadDependencyAB || mNeededABs.ContainsKey(record.name))
            KxCoroutine.Execute(OpenDependencies(record.name, isSync: false));
        var opening = new Opening(record);
        yield return opening.Run();
        mLoadingABSet.Remove(abName);
        OnABLoaded(opening.Error, opening.Bundle, record.name);
        CallBack(abName);
    }

    private void StartDelayedReload()
    {
        if (mLoadingABSet.Count < AB_MAX_LOADING_COUNT && mDelayLoadABQueue.TryDequeue(out string? abName))
            LoadAB(abName, null, false, true);
    }

    private void CallBack(string abName)
    {
        if (mABCallbackDic.Remove(abName, out ABLoadedCallback? callback))
            callback(abName);
    }
}
