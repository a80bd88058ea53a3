using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Counts what uses a bundle, and closes it after the last one. Bundles that weren't opened by
/// <see cref="LoadGameAB"/> aren't counted: they close when first asked to. All of it goes by the bundle's name, for an
/// update can replace the bundle itself while it is in use.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, int> mABUseCount = [];
    /// <summary>
    /// Loaded for their own sake, not because another one needs them. Count once however often asked for.
    /// </summary>
    private readonly HashSet<string> mTopLevelABNames = [];
    /// <summary>The uses that a bundle has of others.</summary>
    private readonly Dictionary<string, List<string>> mNeededABs = [];

    /// <summary>A routine that opens a bundle after those that it needs, and counts the use.</summary>
    public IEnumerator LoadGameAB(string abName, bool isDependency, bool isSync, bool isLoadDependencyAB)
    {
        if (GlobalContext.verMgr.GetFileVerInfo(abName) is not { } record)
            yield break;
        abName = record.name;
        bool isUnderWay = mLoads.ContainsKey(abName);
        yield return WaitForLoad(abName);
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
        int count = mABUseCount.GetValueOrDefault(abName);
        bool isNew = isDependency || mTopLevelABNames.Add(abName);
        mABUseCount[abName] = isNew ? count + 1 : count;
    }

    /// <summary>Ends one use; the last one closes the bundle.</summary>
    /// <param name="unloadAllLoadedObjects">Close it with every asset that was read from it.</param>
    /// <param name="isUnloadDependency">End its uses of others too.</param>
    public void UnloadAB(Bundle? bundle, bool unloadAllLoadedObjects, bool isDependency, bool isUnloadDependency)
    {
        if (bundle == null)
            return;
        string name = bundle.Name;
        // Where others still need it, only they keep it open from now on.
        if (!isDependency)
            mTopLevelABNames.Remove(name);
        if (mABUseCount.TryGetValue(name, out int count) && count > 1)
        {
            mABUseCount[name] = count - 1;
            return;
        }
        mABUseCount.Remove(name);
        mResourcesABCache.Remove(name);
        mTopLevelABNames.Remove(name);
        bundle.Close(unloadAllLoadedObjects);
        if (!isUnloadDependency || !mNeededABs.Remove(name, out List<string>? needed))
            return;
        foreach (string dependency in needed)
            UnloadAB(dependency, unloadAllLoadedObjects, isDependency: true, true);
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
        string[] kept = [.. always.Concat(keepExtraABNames).Select(GetFullABName)];
        // Some may be open only because others needed them, which go now.
        foreach (string name in kept)
            UpdateUseCount(GetABByName(name), isDependency: false, name);
        List<string> closing = [.. mResourcesABCache.Keys.Where(mTopLevelABNames.Contains).Except(kept)];
        foreach (string name in closing)
            UnloadAB(name, unloadAllLoadedObjects: true, isDependency: false, isUnloadDependency: true);
    }

    private IEnumerator Open(VersionFile.FileInfoStruct record, bool isSync, bool isLoadDependencyAB)
    {
        BundleLoad load = Begin(record.name);
        try
        {
            if (isLoadDependencyAB)
                yield return OpenDependencies(record.name, isSync);
            // Deciphering takes its time.
            if (!isSync || record.confidential)
                yield return OpenFile(record, load);
            // Another login may have cleared all while this one waited.
            else if (mLoads.GetValueOrDefault(record.name) == load)
                LoadABSync(record);
        }
        finally
        {
            End(record.name, load);
        }
    }

    /// <summary>Opens what a bundle needs, and ends its use of what it needed before an update.</summary>
    private IEnumerator OpenDependencies(string abName, bool isSync)
    {
        List<string> wanted = GetABDependencies(abName, false) ?? [];
        if (!mNeededABs.TryGetValue(abName, out List<string>? needed))
            mNeededABs[abName] = needed = [];
        foreach (string old in needed.Except(wanted).ToArray())
        {
            needed.Remove(old);
            UnloadAB(old, unloadAllLoadedObjects: false, isDependency: true, isUnloadDependency: true);
        }
        Routine?[] opening = [.. wanted.Except(needed).ToArray().Select(
            name => KxCoroutine.Execute(OpenDependency(abName, needed, name, isSync)))];
        // What could be opened at once costs no frame here. But somebody else's load may be under way.
        foreach (Routine? one in opening)
            yield return one;
    }

    /// <param name="needed">Gets it, if it can be opened and whoever needs it hasn't been closed meanwhile.</param>
    private IEnumerator OpenDependency(string user, List<string> needed, string abName, bool isSync)
    {
        // Two that need each other would wait for ever.
        if (IsWaitingFor(abName, user))
            yield break;
        List<string>? awaited = mLoads.GetValueOrDefault(user)?.Awaited;
        awaited?.Add(abName);
        yield return LoadGameAB(abName, true, isSync, true);
        awaited?.Remove(abName);
        if (!IsAbLoaded(abName))
            yield break;
        if (mNeededABs.GetValueOrDefault(user) == needed && !needed.Contains(abName))
            needed.Add(abName);
        else
            UnloadAB(abName, unloadAllLoadedObjects: false, isDependency: true, isUnloadDependency: true);
    }

    /// <summary>It can't be opened again: whoever used it has it no more.</summary>
    private void ForgetUses(string abName)
    {
        if (!mABUseCount.Remove(abName))
            return;
        mTopLevelABNames.Remove(abName);
        foreach (List<string> needed in mNeededABs.Values)
            needed.Remove(abName);
    }

    /// <summary>An update has changed which bundles need which, while some are open.</summary>
    private void SettleDependencies()
    {
        foreach (string name in mNeededABs.Keys.ToArray())
            KxCoroutine.Execute(OpenDependencies(name, isSync: true));
    }
}
