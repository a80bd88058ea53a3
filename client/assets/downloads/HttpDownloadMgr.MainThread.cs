using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>Batches that the player waits for. The main thread starts at most one transfer in each frame.</content>
public sealed partial class HttpDownloadMgr
{
    /// <summary>The batch that is being downloaded; null if there is none.</summary>
    private DownloadBatch? mMainThreadBatch;

    /// <summary>
    /// A routine that downloads files after the batch that is running, and ends when all of them are downloaded.
    /// </summary>
    public IEnumerator StartDownloadInMainThread(List<FileInfoStruct>? files, long downloadId)
    {
        if (files is null || files.Count == 0)
            yield break;
        int session = mSession;
        while (mMainThreadBatch is not null)
            yield return null;
        if (session != mSession)
            yield break;

        var batch = new DownloadBatch(downloadId, files);
        mMainThreadBatch = batch;
        mTable.AddBatch(batch, files);
        UpdateProgressInfo();
        bool isFinished = false;
        while (!isFinished)
        {
            yield return null;
            // Another call may have cancelled this batch and started a new one.
            if (mMainThreadBatch != batch)
                yield break;
            mTable.StartNextBatchTransfer(MAX_DOWNLOAD_COUNT, out isFinished);
        }
        mMainThreadBatch = null;
    }
}
