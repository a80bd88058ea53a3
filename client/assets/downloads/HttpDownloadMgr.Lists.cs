using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// Lists of bundles that scripts request: downloads the missing files of a list, and then loads its bundles. Only one
/// list is downloaded at a time; the others wait in a queue.
/// </content>
public sealed partial class HttpDownloadMgr
{
    private readonly Queue<(long Id, List<string> Names)> mDownloadQueue = [];
    /// <summary>For each list that is being downloaded, the names of the bundles to load afterwards.</summary>
    private readonly Dictionary<long, List<string>> mNeedLoadAfterDownDic = [];
    private bool mIsDownloadingABList;
    private long mCurrentABListId;
    /// <summary>True if a list has paused the background download, which has to continue after the last list.</summary>
    private bool mMustResumeMissingABs;

    /// <summary>Downloads and loads bundles together with their dependencies.</summary>
    /// <returns>
    /// The ID with which <see cref="KxEventType.OnAllAbListDownloaded"/> reports the end; 0 if all bundles are loaded
    /// already.
    /// </returns>
    public long DownLoadAbList(List<string>? names, long downloadId)
    {
        if (names is null || names.Count == 0)
            return 0;
        string[] wanted = GetUnloadedBundlesWithDependencies(names);
        if (wanted.Length == 0)
        {
            if (downloadId != 0)
                OnLoadAbListFinish(downloadId, wasDownloaded: false);
            return 0;
        }

        List<FileInfoStruct> files = FindMissingFiles(wanted);
        long id = GetDownloadId(downloadId);
        if (files.Count == 0)
        {
            // All files are on this device, so only load the bundles.
            KxCoroutine.Execute(OnDwonloadAbListFinish(names, id, wasDownloaded: false));
            return id;
        }
        if (mIsDownloadingABList)
        {
            LogHelper.Info("Enqueue:" + id);
            mDownloadQueue.Enqueue((id, names));
            return id;
        }

        AddNeedLoadAfterDownload(id, names);
        mIsDownloadingABList = true;
        mCurrentABListId = id;
        mABListTimer.Restart();
        KxCoroutine.Execute(StartLoadAbList(files, id));
        return id;
    }

    public void AddNeedLoadAfterDownload(long downloadId, List<string> names) =>
        mNeedLoadAfterDownDic[downloadId] = names;

    /// <summary>A routine that downloads a list's files, after the batch that is running.</summary>
    public IEnumerator StartLoadAbList(List<FileInfoStruct> files, long downloadId)
    {
        int session = mSession;
        // Wait until no other batch is running, and for at least one frame.
        do
        {
            yield return null;
        }
        while (mMainThreadBatch is not null && session == mSession);
        if (session != mSession)
            yield break;

        // The other batch may have brought some of the files.
        files.RemoveAll(file => GlobalContext.verMgr.IsFileInSd(file, isNeedCheckMD5: true));
        if (files.Count > 0)
        {
            // OnBatchFinished loads the bundles after this download.
            PauseThreadDownlaod(isNeedClearDownloadAB: false);
            yield return null;
            if (session == mSession)
                yield return StartDownloadInMainThread(files, downloadId);
        }
        else if (mNeedLoadAfterDownDic.Remove(downloadId, out List<string>? names))
        {
            yield return OnDwonloadAbListFinish(names, downloadId, wasDownloaded: true);
        }
    }

    /// <summary>
    /// A routine that loads a list's bundles after their download, and then reports the end of the list.
    /// </summary>
    /// <param name="wasDownloaded">True if files of the list had to be downloaded; false if all were on this device.</param>
    public IEnumerator OnDwonloadAbListFinish(List<string> names, long uid, bool wasDownloaded)
    {
        // Wait for a frame. The caller of DownLoadAbList must know the list's ID before the event with this ID arrives.
        yield return null;
        ResMgr bundles = GlobalContext.resMgr;
        yield return KxCoroutine.Execute(bundles.LoadABs(
            [.. names], bundles.loadABsUId, isDependency: false, isSync: false, isLoadDependencyAB: true));
        OnLoadAbListFinish(uid, wasDownloaded);
    }

    /// <summary>
    /// Reports the end of a list, and starts the next one. After the last list, the background download goes on.
    /// </summary>
    public void OnLoadAbListFinish(long downloadId, bool wasDownloaded)
    {
        LogHelper.Info($"callback lua id:{downloadId}____count{mDownloadQueue.Count}____{mIsDownloadingABList}");
        GlobalContext.eventDispatcher.Execute(KxEventType.OnAllAbListDownloaded, downloadId);
        // The download of a list pauses the background download.
        if (wasDownloaded)
            mMustResumeMissingABs = true;
        // If this list needed no download, the one that is being downloaded is another list. The next list has to wait for
        // it.
        bool isOtherListDownloading = mIsDownloadingABList && !wasDownloaded;
        if (!isOtherListDownloading)
        {
            mIsDownloadingABList = false;
            if (mDownloadQueue.TryDequeue(out (long Id, List<string> Names) next))
                DownLoadAbList(next.Names, next.Id);
        }

        // Continue the background download when there is nothing else to download.
        bool isBusy = mIsDownloadingABList || mDownloadQueue.Count > 0 || mMainThreadBatch is not null;
        if (!mMustResumeMissingABs || isBusy)
            return;
        mMustResumeMissingABs = false;
        ResumeMissingABs();
    }

    /// <summary>Cancels a list that takes too long, and all waiting lists. No event reports this.</summary>
    public void ForceFinishDownloadABList()
    {
        if (!mIsDownloadingABList)
            return;
        ClearLastDownloadInfo(isClearDownloadAB: true);
        ResumeMissingABs();
    }

    /// <summary>
    /// Returns the full names of those bundles that aren't open, each followed by all its dependencies. Some of these
    /// may be open already.
    /// </summary>
    private static string[] GetUnloadedBundlesWithDependencies(List<string> names)
    {
        ResMgr bundles = GlobalContext.resMgr;
        var found = new List<string>();
        foreach (string name in names)
        {
            string fullName = ResMgr.GetFullABName(name);
            if (bundles.IsAbLoaded(fullName))
                continue;
            found.Add(fullName);
            found.AddRange(bundles.GetABDependencies(fullName, allDependencies: true)!);
        }
        return [.. found.Distinct()];
    }

    private static List<FileInfoStruct> FindMissingFiles(string[] bundleNames)
    {
        var files = new List<FileInfoStruct>();
        foreach (string name in bundleNames)
        {
            if (GlobalContext.resMgr.IsAbLoaded(name))
                continue;
            FileInfoStruct? file = GlobalContext.verMgr.GetFileVerInfo(name);
            if (file is null)
            {
                LogHelper.Warning($"unknown abcache:{name} file:{name}");
            }
            else if (GlobalContext.verMgr.IsMissingResourceFile(file.name))
            {
                files.Add(file);
                LogHelper.Info("add to download list: " + name);
            }
        }
        return files;
    }
}
