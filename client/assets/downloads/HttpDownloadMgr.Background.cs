using System.Collections;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// Files that come while playing: worker threads take them from a list. They rest while a batch runs.
/// </content>
public sealed partial class HttpDownloadMgr
{
    private readonly ManualResetEventSlim mRelease = new(false);
    private CancellationTokenSource mEndOfThreads = new();
    private Thread[]? mRunDonwloadThreads;
    private Routine? mPass;
    private long mPassId;
    private bool mIsDownloadingAllABs;
    private ChildThreadExceptionHandler? mChildThreadException;

    /// <summary>Hears of a worker that failed.</summary>
    public delegate void ChildThreadExceptionHandler(Exception error);

    public bool IsDownloadingAllMissingABs() => mIsDownloadingAllABs;

    /// <summary>Begins to fetch all that is missing, unless a batch is running.</summary>
    public void DownloadMissingABs(long downId)
    {
        if (mMainThreadBatch is not null)
            return;
        List<FileInfoStruct> files = GlobalContext.verMgr.GetAfterUpdateList();
        if (files.Count == 0)
            return;
        if (mPass is not null)
            GlobalContext.coroutineEngine.StopRoutine(mPass);
        mPass = KxCoroutine.Execute(StartDownload(files, GetDownloadId(downId)));
        mIsDownloadingAllABs = true;
    }

    [Given]
    public void RecoverDownloadMissingABs()
    {
        if (mTable.IsResting)
            DownloadMissingABs(0);
    }

    /// <summary>A routine that puts files on the list, and sets the workers going after a while.</summary>
    public IEnumerator StartDownload(List<FileInfoStruct>? files, long downloadId)
    {
        if (files is not { Count: > 0 })
            yield break;
        PutDownloadTask(files, false, downloadId);
        for (int i = 1; i < mStartDownloadWaitFrameCount && mTable.IsResting && mMainThreadBatch is null; i++)
            yield return null;
        if (mMainThreadBatch is not null)
            yield break;
        if (mTable.IsResting)
        {
            mTable.IsResting = false;
            mRelease.Set();
            LogHelper.Info($"================recover thread download：{mTable.IsResting}");
        }
        mChildThreadException = ShowThreadException;
        mRunDonwloadThreads ??= new Thread[MAX_DOWNLOAD_THREAD];
        for (int i = 0; i < mRunDonwloadThreads.Length; i++)
            if (mRunDonwloadThreads[i] is not { IsAlive: true })
                mRunDonwloadThreads[i] = StartWorker(mEndOfThreads.Token);
    }

    /// <summary>
    /// Puts a batch on the list in its order. Files that are on it already stay where they are, as they are wanted now.
    /// </summary>
    public void PutDownloadTask(List<FileInfoStruct> files, bool isforceFirst, long downloadId)
    {
        // A pass that begins again takes the last one's place.
        mTable.AddTasks(new DownloadBatch(downloadId, files), files, isforceFirst, mPassId);
        mPassId = downloadId;
        ShowNews();
    }

    /// <summary>Puts a file before all others.</summary>
    public void PutDownloadTask(FileInfoStruct file, bool isforceFirst, long downloadId) => mTable.AddTask(file);

    /// <summary>The next file that is still wanted; null when there is none now.</summary>
    [Given] public FileInfoStruct? GetDownloadTask() => mTable.TakeTask();

    /// <summary>Stops the workers and drops their transfers. Nothing happens while they rest.</summary>
    /// <param name="isNeedClearDownloadAB">Drop the lists that wait, too.</param>
    public void PauseThreadDownlaod(bool isNeedClearDownloadAB)
    {
        if (mTable.IsResting)
            return;
        mRelease.Reset();
        mTable.IsResting = true;
        ClearLastDownloadInfo(isNeedClearDownloadAB);
        LogHelper.Info($"================pause thread download：{mTable.IsResting}");
        mIsDownloadingAllABs = false;
    }

    /// <summary>Drops every transfer and the batch that waits for them. The workers' list stays.</summary>
    public void ClearLastDownloadInfo(bool isClearDownloadAB)
    {
        mTable.Drop();
        if (isClearDownloadAB)
        {
            mDownloadQueue.Clear();
            mNeedLoadAfterDownDic.Clear();
        }
        mIsDownloadingABList = false;
        mMainThreadBatch = null;
    }

    /// <summary>Ends the workers: none of them starts a transfer any more.</summary>
    public void DestroyDownThread()
    {
        PauseThreadDownlaod(false);
        mEndOfThreads.Cancel();
        mEndOfThreads = new CancellationTokenSource();
        mRunDonwloadThreads = null;
    }

    [Given] public bool IsIOError(string? error) => error?.Contains(nameof(IOException)) == true;

    public void ShowThreadException(Exception error) => LogHelper.Error(error.ToString());

    private Thread StartWorker(CancellationToken end)
    {
        var worker = new Thread(() => DownloadThreadFunc(end)) { IsBackground = true, Name = nameof(HttpDownloadMgr) };
        worker.Start();
        return worker;
    }

    private void DownloadThreadFunc(CancellationToken end)
    {
        try
        {
            while (!mTable.IsResting)
            {
                mRelease.Wait(end);
                if (!mTable.StartTask(MAX_DOWNLOAD_COUNT, end))
                    end.WaitHandle.WaitOne(mThreadSleepMilSec);
            }
        }
        catch (OperationCanceledException)
        {
            // The workers aren't needed any more.
        }
        catch (Exception e)
        {
            // The next pass replaces this worker.
            mChildThreadException?.Invoke(e);
        }
    }
}
