using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Counts the uses of each bundle, and closes a bundle after its last use. A use is either a direct load, or another
/// open bundle that depends on this one. Only <see cref="LoadGameAB"/> counts uses; a bundle that was opened in another
/// way closes at the first call of UnloadAB. The counts belong to the bundle's name, because an update can replace the
/// bundle itself while it is in use.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, int> mABUseCount = [];
    /// <summary>
    /// The bundles that were loaded directly. However often a bundle is loaded directly, this counts as one use.
    /// </summary>
    private readonly HashSet<string> mTopLevelABNames = [];
    /// <summary>The dependencies that each open bundle uses, by the bundle's name.</summary>
    private readonly Dictionary<string, List<string>> mHeldDependencies = [];

    /// <summary>A routine that opens a bundle after its dependencies, and counts the use.</summary>
    /// <param name="isDependency">True if another bundle needs this one; false for a direct load.</param>
    public IEnumerator LoadGameAB(string abName, bool isDependency, bool isSync, bool isLoadDependencyAB)
    {
        VersionFile.FileInfoStruct? record = GlobalContext.verMgr.GetFileVerInfo(abName);
        if (record is null)
            yield break;
        abName = record.name;
        bool wasLoading = mRunningLoads.ContainsKey(abName);
        yield return WaitForLoad(abName);
        // Don't count a direct load if another one has opened the bundle, or has tried to.
        bool isHandledByOtherLoad = wasLoading || IsAbLoaded(abName);
        if (!isDependency && isHandledByOtherLoad)
            yield break;

        if (!IsAbLoaded(abName))
        {
            bool areAllFilesHere = GlobalContext.verMgr.AllDepABsExist(abName);
            if (areAllFilesHere)
                yield return OpenWithDependencies(record, isSync, isLoadDependencyAB);
            else
            {
                // The bundle can't be used without its dependencies. Report that like a failed attempt to open it.
                OnABLoaded(error: null, bundle: null, abName);
            }
        }
        UpdateUseCount(GetABByName(abName), isDependency, abName);
        if (!isDependency)
            GlobalContext.onLoadResourceAB?.Invoke(abName);
    }

    /// <summary>Counts one more use of an open bundle.</summary>
    public void UpdateUseCount(Bundle? bundle, bool isDependency, string abName)
    {
        if (bundle == null)
            return;
        int count = mABUseCount.GetValueOrDefault(abName);
        bool isNewUse = true;
        // A second direct load isn't a new use.
        if (!isDependency)
            isNewUse = mTopLevelABNames.Add(abName);
        if (isNewUse)
            count++;
        mABUseCount[abName] = count;
    }

    /// <summary>Ends one use of a bundle, and closes the bundle if that was the last one.</summary>
    /// <param name="unloadAllLoadedObjects">Also destroy all assets that were read from it.</param>
    /// <param name="isDependency">True if the use of another bundle ends; false if a direct load ends.</param>
    /// <param name="isUnloadDependency">Also end the bundle's uses of its dependencies.</param>
    public void UnloadAB(Bundle? bundle, bool unloadAllLoadedObjects, bool isDependency, bool isUnloadDependency)
    {
        if (bundle == null)
            return;
        string name = bundle.Name;
        if (!isDependency)
            mTopLevelABNames.Remove(name);
        if (mABUseCount.TryGetValue(name, out int count) && count > 1)
        {
            // Other uses keep the bundle open.
            mABUseCount[name] = count - 1;
            return;
        }

        mABUseCount.Remove(name);
        mResourcesABCache.Remove(name);
        mTopLevelABNames.Remove(name);
        bundle.Close(unloadAllLoadedObjects);

        if (!isUnloadDependency)
            return;
        if (!mHeldDependencies.Remove(name, out List<string>? dependencies))
            return;
        foreach (string dependency in dependencies)
            UnloadAB(dependency, unloadAllLoadedObjects, isDependency: true, isUnloadDependency: true);
    }

    /// <summary>Ends one use of the bundle with this name, and closes the bundle if that was the last use.</summary>
    /// <returns>False if no such bundle is open.</returns>
    public bool UnloadAB(string abName, bool unloadAllLoadedObjects, bool isDependency, bool isUnloadDependency)
    {
        Bundle? bundle = GetABByName(abName);
        if (bundle == null)
            return false;
        UnloadAB(bundle, unloadAllLoadedObjects, isDependency, isUnloadDependency);
        return true;
    }

    /// <summary>
    /// Closes the bundles that were loaded directly, except the given ones and those that the version file always
    /// keeps. Called between two levels.
    /// </summary>
    public void UnloadABExceptKeep(List<string> keepExtraABNames)
    {
        string[] alwaysKept = GlobalContext.verMgr.mKeepGameLoadList;
        string[] kept = [.. alwaysKept.Concat(keepExtraABNames).Select(GetFullABName)];
        // A kept bundle may only be open as a dependency of a bundle that closes now. Count it as a direct load, so
        // that it stays open.
        foreach (string name in kept)
            UpdateUseCount(GetABByName(name), isDependency: false, name);
        List<string> closing = [.. mResourcesABCache.Keys.Where(mTopLevelABNames.Contains).Except(kept)];
        foreach (string name in closing)
            UnloadAB(name, unloadAllLoadedObjects: true, isDependency: false, isUnloadDependency: true);
    }

    private IEnumerator OpenWithDependencies(VersionFile.FileInfoStruct record, bool isSync, bool isLoadDependencyAB)
    {
        BundleLoad load = BeginLoad(record.name);
        try
        {
            if (isLoadDependencyAB)
                yield return UpdateDependencies(record.name, isSync);
            // Deciphering takes several frames, so a confidential file is never opened at once.
            bool canOpenAtOnce = isSync && !record.confidential;
            if (!canOpenAtOnce)
                yield return OpenBundleFile(record, load);
            else if (IsStillWanted(record.name, load))
                LoadABSync(record);
        }
        finally
        {
            EndLoad(record.name, load);
        }
    }

    /// <summary>
    /// A routine that opens a bundle's dependencies. If an update has changed the list of dependencies, the bundle
    /// stops using the old ones.
    /// </summary>
    private IEnumerator UpdateDependencies(string abName, bool isSync)
    {
        List<string> wanted = GetABDependencies(abName, allDependencies: false) ?? [];
        if (!mHeldDependencies.TryGetValue(abName, out List<string>? held))
        {
            held = [];
            mHeldDependencies[abName] = held;
        }
        foreach (string old in held.Except(wanted).ToArray())
        {
            held.Remove(old);
            UnloadAB(old, unloadAllLoadedObjects: false, isDependency: true, isUnloadDependency: true);
        }

        var openings = new List<Routine?>();
        foreach (string name in wanted.Except(held).ToArray())
            openings.Add(KxCoroutine.Execute(OpenDependency(dependentName: abName, held, name, isSync)));
        // Waiting for a routine that has ended already takes no frame.
        foreach (Routine? opening in openings)
            yield return opening;
    }

    /// <summary>A routine that opens one dependency of a bundle.</summary>
    /// <param name="dependentName">The bundle that depends on <paramref name="abName"/>.</param>
    /// <param name="held">The list of dependencies that the dependent bundle uses. This one is added to it.</param>
    private IEnumerator OpenDependency(string dependentName, List<string> held, string abName, bool isSync)
    {
        // The dependency is waiting for this bundle itself. The two would wait for each other forever.
        if (IsWaitingFor(abName, dependentName))
            yield break;
        List<string>? awaited = mRunningLoads.GetValueOrDefault(dependentName)?.AwaitedBundles;
        awaited?.Add(abName);
        yield return LoadGameAB(abName, isDependency: true, isSync, isLoadDependencyAB: true);
        awaited?.Remove(abName);
        if (!IsAbLoaded(abName))
            yield break;

        // In the meantime, the dependent bundle may have been closed, or another routine may have added the same
        // dependency. Closing a bundle removes its list, and opening it again creates a new one.
        bool isDependentOpen = mHeldDependencies.GetValueOrDefault(dependentName) == held;
        if (isDependentOpen && !held.Contains(abName))
            held.Add(abName);
        else
            UnloadAB(abName, unloadAllLoadedObjects: false, isDependency: true, isUnloadDependency: true);
    }

    /// <summary>Removes all counted uses of a bundle that couldn't be opened again.</summary>
    private void RemoveUses(string abName)
    {
        bool wasUsed = mABUseCount.Remove(abName);
        if (!wasUsed)
            return;
        mTopLevelABNames.Remove(abName);
        foreach (List<string> dependencies in mHeldDependencies.Values)
            dependencies.Remove(abName);
    }

    /// <summary>Opens and closes dependencies of the open bundles after an update has changed the manifest.</summary>
    private void UpdateAllDependencies()
    {
        foreach (string name in mHeldDependencies.Keys.ToArray())
            KxCoroutine.Execute(UpdateDependencies(name, isSync: true));
    }
}
