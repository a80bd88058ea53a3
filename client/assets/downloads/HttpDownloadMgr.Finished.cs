using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>Takes files into use that have come whole, and tells of batches that ended.</content>
public sealed partial class HttpDownloadMgr
{
    private readonly Queue<long> mEndedBatches = [];

    /// <summary>A bundle that is open is opened again out of its new file.</summary>
    private void OnFileDownloadSuccess(FileInfoStruct file)
    {
        // A fetch that the last login began may end after the next one has, which doesn't know of the update yet.
        VersionMgr versions = GlobalContext.verMgr;
        bool isCurrent = versions.CheckMD5(versions.GetFileVerInfo(file.name)?.md5, file.md5);
        if (isCurrent && GlobalContext.resMgr.RemoveCacheAB(file.name))
            GlobalContext.resMgr.LoadAB(file.name, _ => HandleFileDownloadSuccess(file), false, false);
        else
            HandleFileDownloadSuccess(file);
    }

    private void HandleFileDownloadSuccess(FileInfoStruct file)
    {
        GlobalContext.verMgr.UpdateMissingResourceFile(file);
        mTable.Finish(file).ForEach(mEndedBatches.Enqueue);
        GlobalContext.verMgr.CheckIsFinishDownloadAllAB();
    }

    private void OnBatchEnd(long id)
    {
        if (id == mDownloadSceneId)
            mIsDownloadingSceneAB = false;
        bool mustLoad = mNeedLoadAfterDownDic.Remove(id, out List<string>? names);
        try
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnDownloadFileComplete, id);
        }
        finally
        {
            if (mustLoad)
                KxCoroutine.Execute(OnDwonloadAbListFinish(names!, id, true));
        }
    }
}
