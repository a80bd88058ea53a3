using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>Takes files into use that have come whole, and tells of batches that ended.</content>
public sealed partial class HttpDownloadMgr
{
    /// <summary>A bundle that is open is opened again out of its new file.</summary>
    private void OnFileDownloadSuccess(FileInfoStruct file)
    {
        if (GlobalContext.resMgr.RemoveCacheAB(file.name))
            GlobalContext.resMgr.LoadAB(file.name, _ => HandleFileDownloadSuccess(file), false, false);
        else
            HandleFileDownloadSuccess(file);
    }

    private void HandleFileDownloadSuccess(FileInfoStruct file)
    {
        GlobalContext.verMgr.UpdateMissingResourceFile(file);
        foreach (long id in FinishInBatches(file.name))
        {
            if (id == mDownloadSceneId)
                mIsDownloadingSceneAB = false;
            GlobalContext.eventDispatcher.Execute(KxEventType.OnDownloadFileComplete, id);
            if (mNeedLoadAfterDownDic.Remove(id, out List<string>? names))
                KxCoroutine.Execute(OnDwonloadAbListFinish(names, id, true));
        }
        GlobalContext.verMgr.CheckIsFinishDownloadAllAB();
    }

    /// <returns>The batches of which this was the last file.</returns>
    private List<long> FinishInBatches(string name)
    {
        lock (mLock)
        {
            List<long> ended = [.. mBatches.Values.Where(batch => batch.Finish(name)).Select(batch => batch.Id)];
            ended.ForEach(id => mBatches.Remove(id));
            SetDownloadInfo();
            return ended;
        }
    }
}
