using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Counts who uses a bundle, and closes it after the last one. Bundles that weren't opened by
/// <see cref="LoadGameAB"/> aren't counted: they close when first asked to.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<Bundle, int> mABUseCount = [];
    /// <summary>
    /// Loaded for their own sake, not because another one needs them. Count once however often asked for.
    /// </summary>
    private readonly HashSet<string> mTopLevelABNames = [];
    private readonly HashSet<string> mGameABsLoading = [];

    /// <summary>A routine that opens a bundle after those that it needs, and counts the use.</summary>
    public IEnumerator LoadGameAB(string abName, bool isDependency, bool isSync, bool isLoadDependencyAB)
    {
        if (GlobalContext.verMgr.GetFileVerInfo(abName) is not { } record)
            yield break;
        abName = record.name;
        bool isUnderWay = mGameABsLoading.Contains(abName);
        while (mGameABsLoading.Contains(abName))
            yield return null;
        // For its own sake it counts once, for whoever came first.
        if (!isDependency && (isUnderWay || IsAbLoaded(abName)))
            yield break;

        if (!IsAbLoaded(abName))
        {
            if (GlobalContext.verMgr.AllDepABsExist(abName))
                yield return Open(record, isSync, isLoadDependencyAB);
            else
                OnABLoaded(null, null, abName);
        }
        UpdateUseCount(GetABByName(abName), isDependency, abName);
        if (!isDependency)
            GlobalContext.onLoadResourceAB?.Invoke(abName);
    }

    public void UpdateUseCount(Bundle? bundle, bool isDependency, string abName)
    {
        if (bundle == null)
            return;
        int count = mABUseCount.GetValueOrDefault(bundle);
        bool isNew = isDependency || mTopLevelABNames.Add(abName);
        mABUseCount[bundle] = isNew ? count + 1 : count;
    }

    /// <summary>Ends one use; the last one closes the bundle.</summary>
    /// <param name="unloadAllLoadedObjects">Close it with every asset that was read from it.</param>
    /// <param name="isUnloadDependency">End its uses of others too.</param>
    public void UnloadAB(Bundle? bundle, bool unloadAllLoadedObjects, bool isDependency, bool isUnloadDependency)
    {
        if (bundle == null)
            return;
        if (mABUseCount.TryGetValue(bundle, out int count) && count > 1)
        {
            mABUseCount[bundle] = count - 1;
            return;
        }
        string name = bundle.Name;
        mABUseCount.Remove(bundle);
        mResourcesABCache.Remove(name);
        if (!isDependency)
            mTopLevelABNames.Remove(name);
        bundle.Close(unloadAllLoadedObjects);
        if (!isUnloadDependency)
            return;
        foreach (string dependency in GetABDependencies(name, false) ?? [])
            UnloadAB(dependency, unloadAllLoadedObjects, isDependency, true);
    }

    /// <returns>False when no such bundle is open.</returns>
    public bool UnloadAB(string abName, bool unloadAllLoadedObjects, bool isDependency, bool isUnloadDependency)
    {
        Bundle? bundle = GetABByName(abName);
        if (bundle == null)
            return false;
        UnloadAB(bundle, unloadAllLoadedObjects, isDependency, isUnloadDependency);
        return true;
    }

    /// <summary>Between two levels: closes what was loaded for its own sake and isn't wanted any more.</summary>
    public void UnloadABExceptKeep(List<string> keepExtraABNames)
    {
        string[] always = GlobalContext.verMgr.mKeepGameLoadList;
        IEnumerable<string> kept = always.Concat(keepExtraABNames).Select(GetFullABName);
        List<string> closing = [.. mResourcesABCache.Keys.Where(mTopLevelABNames.Contains).Except(kept)];
        foreach (string name in closing)
            UnloadAB(name, true, false, true);
    }

    private IEnumerator Open(VersionFile.FileInfoStruct record, bool isSync, bool isLoadDependencyAB)
    {
        mGameABsLoading.Add(record.name);
        try
        {
            if (isLoadDependencyAB)
                yield return OpenDependencies(record.name, isSync);
            // Deciphering takes its time.
            if (isSync && !record.confidential)
                LoadABSync(record);
            else
                yield return KxCoroutine.Execute(LoadAB(record));
        }
        finally
        {
            mGameABsLoading.Remove(record.name);
        }
    }

    private IEnumerator OpenDependencies(string abName, bool isSync)
    {
        var running = new List<string>();
        foreach (string name in GetABDependencies(abName, false) ?? [])
        {
            KxCoroutine.Execute(LoadGameAB(name, true, isSync, true));
            if (!isSync && mGameABsLoading.Contains(name))
                running.Add(name);
        }
        while (running.RemoveAll(name => !mGameABsLoading.Contains(name)) >= 0 && running.Count > 0)
            yield return null;
    }
}
