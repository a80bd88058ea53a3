using System.Collections;

namespace Kestrun.Game;

/// <content>
/// Opens bundles again after a download has replaced their files. The bundles stay in use meanwhile, so this counts no
/// new uses.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, ABLoadedCallback> mABCallbackDic = [];
    /// <summary>The bundles that wait because too many others are loading.</summary>
    private readonly Queue<string> mDelayLoadABQueue = [];

    public delegate void ABLoadedCallback(string abName);

    /// <summary>
    /// Opens a bundle that was closed with <see cref="RemoveCacheAB"/>. The callback runs when the bundle is open or
    /// has failed to open, and immediately if it is open already.
    /// </summary>
    /// <param name="callback">Replaces an earlier callback that still waits for the same bundle.</param>
    /// <param name="isDependency">Has no effect, because the bundle's uses were counted when it was first opened.</param>
    public void LoadAB(string abName, ABLoadedCallback? callback, bool isDependency, bool isLoadDependencyAB)
    {
        string fullName = GetFullABName(abName);
        if (callback is not null)
            mABCallbackDic[fullName] = _ => callback(abName);
        if (IsAbLoaded(fullName))
        {
            InvokeLoadedCallback(fullName);
            return;
        }
        // The load that is running invokes the callback at its end.
        if (mRunningLoads.ContainsKey(fullName))
            return;
        if (mRunningLoads.Count >= AB_MAX_LOADING_COUNT)
            mDelayLoadABQueue.Enqueue(abName);
        else
            StartRoutine(LoadABNew(abName, isLoadDependencyAB));
    }

    /// <summary>
    /// A routine that closes those of the given bundles that are open, and opens them again from their new files.
    /// </summary>
    public IEnumerator ReopenABs(List<string> abNames)
    {
        var waiting = new List<string>();
        foreach (string name in abNames)
        {
            bool wasOpen = RemoveCacheAB(name);
            if (wasOpen)
                waiting.Add(name);
        }
        foreach (string name in waiting.ToArray())
            LoadAB(name, loadedName => waiting.Remove(loadedName), isDependency: false, isLoadDependencyAB: false);
        while (waiting.Count > 0)
            yield return null;
    }

    public IEnumerator LoadABNew(string abName, bool isLoadDependencyAB)
    {
        VersionFile.FileInfoStruct? record = GlobalContext.verMgr.GetFileVerInfo(abName);
        if (record is null)
        {
            LogHelper.Error($"Can not get load info of AB:{abName}.");
            InvokeLoadedCallback(GetFullABName(abName));
            yield break;
        }
        BundleLoad load = BeginLoad(record.name);
        try
        {
            // The new file may have other dependencies than the old one.
            bool hasDependencies = mHeldDependencies.ContainsKey(record.name);
            if (isLoadDependencyAB || hasDependencies)
                KxCoroutine.Execute(UpdateDependencies(record.name, isSync: false));

            // Open the file at once if possible: other assets that are being read may refer to assets in this bundle.
            // Only deciphering needs several frames.
            if (record.confidential)
                yield return OpenBundleFile(record, load);
            else
                LoadABSync(record);
        }
        finally
        {
            EndLoad(record.name, load);
        }
    }

    private void StartNextDelayedLoad()
    {
        if (mRunningLoads.Count >= AB_MAX_LOADING_COUNT)
            return;
        if (mDelayLoadABQueue.TryDequeue(out string? abName))
            LoadAB(abName, callback: null, isDependency: false, isLoadDependencyAB: true);
    }

    private void InvokeLoadedCallback(string abName)
    {
        if (mABCallbackDic.Remove(abName, out ABLoadedCallback? callback))
            callback(abName);
    }
}
