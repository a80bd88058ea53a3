using System.Collections;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// Downloads files while the player plays: worker threads start the transfers. They pause while a batch is downloaded
/// for which the player waits.
/// </content>
public sealed partial class HttpDownloadMgr
{
    /// <summary>Set while the workers are allowed to start transfers.</summary>
    private readonly ManualResetEventSlim mWorkersMayRun = new(false);
    private CancellationTokenSource mWorkerCancellation = new();
    private Thread[]? mRunDonwloadThreads;
    /// <summary>The routine that puts the missing files on the list and then starts the workers.</summary>
    private Routine? mMissingFilesRoutine;
    private long mMissingFilesBatchId;
    private bool mIsDownloadingAllABs;
    private ChildThreadExceptionHandler? mChildThreadException;

    /// <summary>Handles an exception that has ended a worker thread.</summary>
    public delegate void ChildThreadExceptionHandler(Exception error);

    public bool IsDownloadingAllMissingABs() => mIsDownloadingAllABs;

    /// <summary>Starts to download all missing files. Does nothing while the player waits for a batch.</summary>
    /// <param name="downId">The ID of the download; <see cref="NEW_ID"/> to create one.</param>
    public void DownloadMissingABs(long downId)
    {
        bool isPlayerWaiting = mMainThreadBatch is not null;
        if (isPlayerWaiting)
            return;
        List<FileInfoStruct> files = GlobalContext.verMgr.GetAfterUpdateList();
        if (files.Count == 0)
            return;
        if (mMissingFilesRoutine is not null)
            GlobalContext.coroutineEngine.StopRoutine(mMissingFilesRoutine);
        mMissingFilesRoutine = KxCoroutine.Execute(StartDownload(files, GetDownloadId(downId)));
        mIsDownloadingAllABs = true;
    }

    [Given]
    public void RecoverDownloadMissingABs()
    {
        if (mTable.IsBackgroundPaused)
            DownloadMissingABs(NEW_ID);
    }

    /// <summary>
    /// A routine that adds files to the background files, and starts the workers after a number of frames.
    /// </summary>
    public IEnumerator StartDownload(List<FileInfoStruct>? files, long downloadId)
    {
        if (files is null || files.Count == 0)
            yield break;
        PutDownloadTask(files, isforceFirst: false, downloadId);
        // Workers that are paused start only after some frames. If the player has to wait for a batch before that
        // (mMainThreadBatch), the batch is downloaded first, and the workers stay paused.
        int frame = 1;
        while (frame < mStartDownloadWaitFrameCount && mTable.IsBackgroundPaused && mMainThreadBatch is null)
        {
            yield return null;
            frame++;
        }
        if (mMainThreadBatch is null)
            StartWorkers();
    }

    /// <summary>Lets the worker threads start transfers, and replaces those that have ended.</summary>
    private void StartWorkers()
    {
        if (mTable.IsBackgroundPaused)
        {
            mTable.IsBackgroundPaused = false;
            mWorkersMayRun.Set();
            LogHelper.Info($"================recover thread download：{mTable.IsBackgroundPaused}");
        }
        mChildThreadException = ShowThreadException;
        mRunDonwloadThreads ??= new Thread[MAX_DOWNLOAD_THREAD];
        for (int i = 0; i < mRunDonwloadThreads.Length; i++)
        {
            Thread? worker = mRunDonwloadThreads[i];
            if (worker is null || !worker.IsAlive)
                mRunDonwloadThreads[i] = StartWorker(mWorkerCancellation.Token);
        }
    }

    /// <summary>
    /// Adds files to the background files, in their order. Files that are waiting already keep their place. The new
    /// files replace the last batch that was added in this way.
    /// </summary>
    public void PutDownloadTask(List<FileInfoStruct> files, bool isforceFirst, long downloadId)
    {
        var batch = new DownloadBatch(downloadId, files);
        mTable.AddBackgroundBatch(batch, files, isforceFirst, replacedBatchId: mMissingFilesBatchId);
        mMissingFilesBatchId = downloadId;
        UpdateProgressInfo();
    }

    /// <summary>Adds a file before all other background files. The other two arguments have no effect.</summary>
    public void PutDownloadTask(FileInfoStruct file, bool isforceFirst, long downloadId) => mTable.AddBackgroundFile(file);

    /// <summary>Removes and returns the next background file that is still needed; null if there is none now.</summary>
    [Given] public FileInfoStruct? GetDownloadTask() => mTable.TakeBackgroundFile();

    /// <summary>Pauses the workers and cancels all transfers. Does nothing if the workers are paused already.</summary>
    /// <param name="isNeedClearDownloadAB">Also forget the lists of bundles that wait for their download.</param>
    public void PauseThreadDownlaod(bool isNeedClearDownloadAB)
    {
        if (mTable.IsBackgroundPaused)
            return;
        mWorkersMayRun.Reset();
        mTable.IsBackgroundPaused = true;
        ClearLastDownloadInfo(isNeedClearDownloadAB);
        LogHelper.Info($"================pause thread download：{mTable.IsBackgroundPaused}");
        mIsDownloadingAllABs = false;
    }

    /// <summary>
    /// Cancels all transfers, and the batch for which the player waits. The background files stay in their list.
    /// </summary>
    /// <param name="isClearDownloadAB">Also forget the lists of bundles that wait for their download.</param>
    public void ClearLastDownloadInfo(bool isClearDownloadAB)
    {
        mTable.CancelTransfers();
        if (isClearDownloadAB)
        {
            mDownloadQueue.Clear();
            mNeedLoadAfterDownDic.Clear();
        }
        mIsDownloadingABList = false;
        mMainThreadBatch = null;
    }

    /// <summary>Ends the worker threads.</summary>
    public void DestroyDownThread()
    {
        PauseThreadDownlaod(isNeedClearDownloadAB: false);
        mWorkerCancellation.Cancel();
        mWorkerCancellation = new CancellationTokenSource();
        mRunDonwloadThreads = null;
    }

    [Given] public bool IsIOError(string? error) => error?.Contains(nameof(IOException)) == true;

    public void ShowThreadException(Exception error) => LogHelper.Error(error.ToString());

    private Thread StartWorker(CancellationToken cancellation)
    {
        var worker = new Thread(() => DownloadThreadFunc(cancellation))
        {
            IsBackground = true,
            Name = nameof(HttpDownloadMgr),
        };
        worker.Start();
        return worker;
    }

    /// <summary>The loop of a worker thread.</summary>
    private void DownloadThreadFunc(CancellationToken cancellation)
    {
        try
        {
            while (!mTable.IsBackgroundPaused)
            {
                mWorkersMayRun.Wait(cancellation);
                bool hasStarted = mTable.TryStartBackgroundTransfer(MAX_DOWNLOAD_COUNT, cancellation);
                if (!hasStarted)
                    cancellation.WaitHandle.WaitOne(mThreadSleepMilSec);
            }
        }
        catch (OperationCanceledException)
        {
            // DestroyDownThread has ended this worker.
        }
        catch (Exception e)
        {
            // This worker ends now. The next call of StartDownload replaces it.
            mChildThreadException?.Invoke(e);
        }
    }
}
