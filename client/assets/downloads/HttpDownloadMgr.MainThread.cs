using System.Collections;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>Batches that somebody waits for: the main thread starts one transfer in a frame.</content>
public sealed partial class HttpDownloadMgr
{
    private readonly List<FileInfoStruct> mNeedDownloadQueue = [];
    /// <summary>Those of the running batch that haven't come whole.</summary>
    private readonly List<FileInfoStruct> mCurDownloadingList = [];
    private DownloadBatch? mMainThreadBatch;

    /// <summary>
    /// A routine that fetches files after the batch that is running, and ends when all have come whole.
    /// </summary>
    public IEnumerator StartDownloadInMainThread(List<FileInfoStruct>? files, long downloadId)
    {
        if (files is not { Count: > 0 })
            yield break;
        while (mMainThreadBatch is not null)
            yield return null;

        var batch = new DownloadBatch(downloadId, files);
        mMainThreadBatch = batch;
        Take(batch, files);
        do
            yield return null;
        while (mMainThreadBatch == batch && StartNextTransfer());
        if (mMainThreadBatch == batch)
            mMainThreadBatch = null;
    }

    private void Take(DownloadBatch batch, List<FileInfoStruct> files)
    {
        lock (mLock)
        {
            AddBatch(batch);
            foreach (FileInfoStruct file in files)
            {
                file.downloadId = batch.Id;
                mNeedDownloadQueue.Add(file);
                mCurDownloadingList.Add(file);
                mDownTaskList.Remove(file);
            }
        }
    }

    /// <returns>False when every file has come whole.</returns>
    private bool StartNextTransfer()
    {
        lock (mLock)
        {
            if (mDowningFileSet.Count >= MAX_DOWNLOAD_COUNT)
                return true;
            // A file that a worker was fetching may have gone back to the workers' list.
            if (mNeedDownloadQueue.Count == 0 && mDowningFileSet.Count == 0)
                mNeedDownloadQueue.AddRange(mCurDownloadingList);
            while (TakeNext(mNeedDownloadQueue) is { } file)
            {
                if (mDowningFileSet.Contains(file.name))
                    continue;
                DownFileAsync(file, false);
                break;
            }
            return mCurDownloadingList.Count > 0;
        }
    }
}
