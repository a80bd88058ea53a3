using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// Bundles that scripts ask for by name: what is missing of them is fetched, then they are loaded. One list after
/// another.
/// </content>
public sealed partial class HttpDownloadMgr
{
    private readonly Queue<(long Id, List<string> Names)> mDownloadQueue = [];
    private readonly Dictionary<long, List<string>> mNeedLoadAfterDownDic = [];
    private bool mIsDownloadingABList;
    /// <summary>Its batch may have to wait for others, which costs it no time.</summary>
    private long mABListId;
    /// <summary>The workers had to rest for a list.</summary>
    private bool mNeedRecover;

    /// <returns>
    /// The number with which <see cref="KxEventType.OnAllAbListDownloaded"/> tells of the end; 0 when all are loaded.
    /// </returns>
    public long DownLoadAbList(List<string>? names, long downloadId)
    {
        if (names is not { Count: > 0 })
            return 0;
        ResMgr bundles = GlobalContext.resMgr;
        string[] wanted = [.. names.Select(ResMgr.GetFullABName).Where(name => !bundles.IsAbLoaded(name))
            .SelectMany(name => bundles.GetABDependencies(name, true)!.Prepend(name)).Distinct()];
        if (wanted.Length == 0)
        {
            if (downloadId != 0)
                OnLoadAbListFinish(downloadId, false);
            return 0;
        }

        List<FileInfoStruct> files = FindMissing(wanted);
        long id = GetDownloadId(downloadId);
        if (files.Count == 0)
        {
            KxCoroutine.Execute(OnDwonloadAbListFinish(names, id, false));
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
        mABListId = id;
        mABListClock.Restart();
        KxCoroutine.Execute(StartLoadAbList(files, id));
        return id;
    }

    public void AddNeedLoadAfterDownload(long downloadId, List<string> names) =>
        mNeedLoadAfterDownDic[downloadId] = names;

    /// <summary>A routine that fetches a list's files, unless they came in the meantime.</summary>
    public IEnumerator StartLoadAbList(List<FileInfoStruct> files, long downloadId)
    {
        int session = mSession;
        // The batch that is running may bring some of them.
        do
            yield return null;
        while (mMainThreadBatch is not null && session == mSession);
        if (session != mSession)
            yield break;
        files.RemoveAll(file => GlobalContext.verMgr.IsFileInSd(file, true));
        if (files.Count > 0)
        {
            PauseThreadDownlaod(false);
            yield return null;
            if (session == mSession)
                yield return StartDownloadInMainThread(files, downloadId);
        }
        else if (mNeedLoadAfterDownDic.Remove(downloadId, out List<string>? names))
            yield return OnDwonloadAbListFinish(names, downloadId, true);
    }

    /// <summary>A routine that loads a list's bundles and then tells of the list's end.</summary>
    public IEnumerator OnDwonloadAbListFinish(List<string> names, long uid, bool isNeedRecoverDownloadMisssAB)
    {
        // Whoever asked for the list has to know its number before hearing of its end.
        yield return null;
        ResMgr bundles = GlobalContext.resMgr;
        yield return KxCoroutine.Execute(bundles.LoadABs(
            [.. names], bundles.loadABsUId, isDependency: false, isSync: false, isLoadDependencyAB: true));
        OnLoadAbListFinish(uid, isNeedRecoverDownloadMisssAB);
    }

    public void OnLoadAbListFinish(long downloadId, bool isNeedRecoverDownloadMisssAB)
    {
        LogHelper.Info($"callback lua id:{downloadId}____count{mDownloadQueue.Count}____{mIsDownloadingABList}");
        GlobalContext.eventDispatcher.Execute(KxEventType.OnAllAbListDownloaded, downloadId);
        mNeedRecover |= isNeedRecoverDownloadMisssAB;
        if (isNeedRecoverDownloadMisssAB || !mIsDownloadingABList)
        {
            mIsDownloadingABList = false;
            if (mDownloadQueue.TryDequeue(out (long Id, List<string> Names) next))
                DownLoadAbList(next.Names, next.Id);
        }
        if (!mNeedRecover || mIsDownloadingABList || mDownloadQueue.Count > 0 || mMainThreadBatch is not null)
            return;
        mNeedRecover = false;
        ResumeMissingABs();
    }

    /// <summary>It takes too long: drops this list and those that wait. Nobody is told.</summary>
    public void ForceFinishDownloadABList()
    {
        if (!mIsDownloadingABList)
            return;
        ClearLastDownloadInfo(true);
        ResumeMissingABs();
    }

    private static List<FileInfoStruct> FindMissing(string[] names)
    {
        var files = new List<FileInfoStruct>();
        foreach (string name in names)
        {
            if (GlobalContext.resMgr.IsAbLoaded(name))
                continue;
            if (GlobalContext.verMgr.GetFileVerInfo(name) is not { } file)
                LogHelper.Warning($"unknown abcache:{name} file:{name}");
            else if (GlobalContext.verMgr.IsMissingResourceFile(file.name))
            {
                files.Add(file);
                LogHelper.Info("add to download list: " + name);
            }
        }
        return files;
    }
}
