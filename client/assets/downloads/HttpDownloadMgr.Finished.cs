using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// Handles downloaded files: opens their bundles again where necessary, and reports the end of each batch.
/// </content>
public sealed partial class HttpDownloadMgr
{
    /// <summary>The batches that are finished but not reported yet.</summary>
    private readonly Queue<long> mFinishedBatchIds = [];

    /// <summary>Handles a downloaded file. If its bundle is open, opens it again from the new file first.</summary>
    private void OnFileDownloadSuccess(FileInfoStruct file)
    {
        // A transfer of the last login may end after a new login has begun. Then the file may belong to another version
        // than the one in use, and its bundle stays as it is.
        VersionMgr versions = GlobalContext.verMgr;
        bool isOfVersionInUse = versions.CheckMD5(versions.GetFileVerInfo(file.name)?.md5, file.md5);
        bool wasOpen = false;
        if (isOfVersionInUse)
            wasOpen = GlobalContext.resMgr.RemoveCacheAB(file.name);
        if (!wasOpen)
        {
            HandleFileDownloadSuccess(file);
            return;
        }
        GlobalContext.resMgr.LoadAB(
            file.name, _ => HandleFileDownloadSuccess(file), isDependency: false, isLoadDependencyAB: false);
    }

    private void HandleFileDownloadSuccess(FileInfoStruct file)
    {
        GlobalContext.verMgr.UpdateMissingResourceFile(file);
        foreach (long batchId in mTable.FinishFile(file))
            mFinishedBatchIds.Enqueue(batchId);
        GlobalContext.verMgr.CheckIsFinishDownloadAllAB();
    }

    private void OnBatchFinished(long id)
    {
        if (id == mDownloadSceneId)
            mIsDownloadingSceneAB = false;
        // The bundles to load now, if the batch was a list of bundles.
        mNeedLoadAfterDownDic.Remove(id, out List<string>? bundleNames);
        try
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnDownloadFileComplete, id);
        }
        finally
        {
            if (bundleNames is not null)
                KxCoroutine.Execute(OnDwonloadAbListFinish(bundleNames, id, wasDownloaded: true));
        }
    }
}
