using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>Batches that somebody waits for: the main thread starts one transfer in a frame.</content>
public sealed partial class HttpDownloadMgr
{
    private DownloadBatch? mMainThreadBatch;

    /// <summary>
    /// A routine that fetches files after the batch that is running, and ends when all have come whole.
    /// </summary>
    public IEnumerator StartDownloadInMainThread(List<FileInfoStruct>? files, long downloadId)
    {
        if (files is not { Count: > 0 })
            yield break;
        int session = mSession;
        while (mMainThreadBatch is not null)
            yield return null;
        if (session != mSession)
            yield break;

        var batch = new DownloadBatch(downloadId, files);
        mMainThreadBatch = batch;
        mTable.Add(batch, files);
        ShowNews();
        do
            yield return null;
        while (mMainThreadBatch == batch && mTable.StartNext(MAX_DOWNLOAD_COUNT));
        if (mMainThreadBatch == batch)
            mMainThreadBatch = null;
    }
}
