using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>
/// Downloads versioned files from the content server. A complete file is moved into the writable copy, which is the
/// folder for downloads, and is recorded there. Then the main thread handles the file, one in each frame.
/// </summary>
/// <remarks>
/// There are two kinds of downloads. Files that the player waits for come in batches, whose transfers the main thread
/// starts. Files that are only needed later are downloaded by worker threads, which slow down when the game or its
/// connection is busy. What the threads share is in <see cref="DownloadTable"/>; all other fields belong to the main
/// thread.
/// </remarks>
public sealed partial class HttpDownloadMgr : KxSingleton<HttpDownloadMgr>
{
    /// <summary>Used in place of a download's ID to create a new one.</summary>
    internal const long NEW_ID = 0;

    private const int CONNECTION_LIMIT = 200;

    private readonly DownloadTable mTable;
    private long mdownloadId;
    /// <summary>
    /// Increases with each login. A routine that finds another number than at its start belongs to an earlier login,
    /// and ends.
    /// </summary>
    private int mSession;
    private string? mShownError;

    // The parameter table can change the following settings, see InitDownloadParam.

    /// <summary>Milliseconds that a worker thread waits if it can't start a transfer.</summary>
    private int mThreadSleepMilSec = 20;
    /// <summary>The number of worker threads.</summary>
    private int MAX_DOWNLOAD_THREAD = 2;
    /// <summary>The number of transfers that may run at the same time.</summary>
    private int MAX_DOWNLOAD_COUNT = 3;
    /// <summary>The number of failures after which a file is given up.</summary>
    private int MAX_RETRY_DOWNLOAD_COUNT = 9999;
    /// <summary>Milliseconds in which the server has to send some data of a file.</summary>
    private int DOWNLOAD_TIME_OUT = 30000;
    /// <summary>
    /// Limits the pauses of a transfer that is too fast. Each pause lasts at most this many times
    /// <see cref="mThreadSleepMilSec"/>.
    /// </summary>
    private int mMaxOverSpeedTimes = 60;
    /// <summary>The time limit for a list of bundles, in seconds.</summary>
    private int mDownloadABListTimeOut = 10;
    /// <summary>The time limit for the files of a scene, in seconds.</summary>
    private int mDownloadSceneTimeOut = 300;
    /// <summary>Has no effect, but is read and logged like the others.</summary>
    private int MAX_THREAD_DOWNLOAD_COUNT = 2;
    /// <summary>The time limit of a hot update, in seconds for each megabyte.</summary>
    private int mHotUpdateTimeOut = 18;
    /// <summary>The number of frames before the workers start with new background files.</summary>
    private int mStartDownloadWaitFrameCount = 60;

    public HttpDownloadMgr() => mTable = new DownloadTable(DownFileAsync);

    public override void Init()
    {
        base.Init();
        FileDownload.ConnectionLimit = CONNECTION_LIMIT;
    }

    public override void Loop()
    {
        if (mTable.TryTakeFinishedFile(out FileInfoStruct? file))
            OnFileDownloadSuccess(file);
        UpdateProgressInfo();
        CheckTimeouts();
        // Report only one batch in each frame. If a listener throws an exception, the next batch is still reported.
        if (mFinishedBatchIds.TryDequeue(out long id))
            OnBatchFinished(id);
    }

    public override void Uninit()
    {
        StopAllDownload();
        DestroyDownThread();
        ClearLastDownloadInfo(isClearDownloadAB: true);
    }

    /// <summary>
    /// Cancels all downloads of the last login. The next login may find a newer version, which has other files.
    /// </summary>
    public override void DoClean()
    {
        base.DoClean();
        // This ends the routines of the last login.
        mSession++;
        StopAllDownload();
        ClearLastDownloadInfo(isClearDownloadAB: true);
        mIsDownloadingSceneAB = false;
        mMustResumeMissingABs = false;
        mFinishedBatchIds.Clear();
        mTable.ResetSession();
    }

    /// <summary>Reads the settings from the parameter table. Call it after that table has been loaded.</summary>
    public void InitDownloadParam()
    {
        KeyValueConfig? parameters = ConfigHelper.GetParamConfig();
        if (parameters is null)
            return;
        ReadIfPositive("threadSleepMilSec", ref mThreadSleepMilSec);
        ReadIfPositive("downThreadCount", ref MAX_DOWNLOAD_THREAD);
        ReadIfPositive("maxDownFileCount", ref MAX_DOWNLOAD_COUNT);
        ReadIfPositive("maxRetryDownloadCount", ref MAX_RETRY_DOWNLOAD_COUNT);
        ReadIfPositive("downloadTimeOut", ref DOWNLOAD_TIME_OUT);
        ReadIfPositive("overSpeedTimes", ref mMaxOverSpeedTimes);
        ReadIfPositive("downloadABListTimeOut", ref mDownloadABListTimeOut);
        ReadIfPositive("downloadSceneTimeOut", ref mDownloadSceneTimeOut);
        ReadIfPositive("maxThreadDownloadCount", ref MAX_THREAD_DOWNLOAD_COUNT);
        ReadIfPositive("hotUpdateTimeOut", ref mHotUpdateTimeOut);
        ReadIfPositive("startDownloadWaitFrameCount", ref mStartDownloadWaitFrameCount);
        int connectionLimit = 0;
        ReadIfPositive("connectionLimitCount", ref connectionLimit);
        if (connectionLimit > 0)
            FileDownload.ConnectionLimit = connectionLimit;
        LogHelper.Info($"..............mThreadSleepMilSec:{mThreadSleepMilSec} " +
            $"MAX_DOWNLOAD_THREAD:{MAX_DOWNLOAD_THREAD} MAX_DOWNLOAD_COUNT:{MAX_DOWNLOAD_COUNT} " +
            $"MAX_RETRY_DOWNLOAD_COUNT:{MAX_RETRY_DOWNLOAD_COUNT} DOWNLOAD_TIME_OUT:{DOWNLOAD_TIME_OUT} " +
            $"mOverSpeedTimes:{mMaxOverSpeedTimes} mDownloadABListTimeOut:{mDownloadABListTimeOut} " +
            $"mDownloadSceneTimeOut:{mDownloadSceneTimeOut} MAX_THREAD_DOWNLOAD_COUNT:{MAX_THREAD_DOWNLOAD_COUNT} " +
            $"mHotUpdateTimeOut:{mHotUpdateTimeOut}");

        void ReadIfPositive(string key, ref int setting)
        {
            int value = parameters.GetInt(key, -1);
            if (value > 0)
                setting = value;
        }
    }

    /// <summary>Returns the given ID, or creates one if it is <see cref="NEW_ID"/>.</summary>
    public long GetDownloadId(long downloadId)
    {
        if (downloadId != NEW_ID)
            return downloadId;
        mdownloadId++;
        return mdownloadId;
    }

    public long GetTotalDownloadSize(List<FileInfoStruct> files) => files.Sum(file => file.size);

    /// <summary>Returns the progress of the latest batch, in bytes and bytes a second.</summary>
    public void GetDownloadedInfo(out long downloadedSize, out long totalSize, out double speed)
    {
        DownloadTable.Progress progress = mTable.GetProgress();
        downloadedSize = progress.ReceivedBytes;
        totalSize = progress.TotalBytes;
        speed = progress.Speed;
    }

    /// <summary>Stops the worker threads, and with them the download of all missing files.</summary>
    public void StopAllDownload()
    {
        DestroyNow(Trigger);
        // The routine may still be waiting before it starts the workers.
        StopRoutine(mMissingFilesRoutine);
        mIsDownloadingAllABs = false;
        PauseThreadDownlaod(isNeedClearDownloadAB: false);
    }

    /// <summary>
    /// Copies the progress from the table into <see cref="GlobalContext.progressInfo"/>, which only the main thread may
    /// change.
    /// </summary>
    private void UpdateProgressInfo()
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        DownloadTable.Progress progress = mTable.TakeProgress();
        if (progress.HasChanged)
        {
            info.SetCount(progress.FinishedCount, progress.FileCount);
            info.SetDownloadedInfo(progress.ReceivedBytes, progress.TotalBytes, (long)progress.Speed);
        }

        string? error = null;
        if (progress.Problem is { } problem)
            error = GlobalContext.langManager.GetTextFormat(problem.MessageId, problem.FileName);
        if (error == mShownError)
            return;
        // Other code shows its errors in the same place. Only remove an error that was set here.
        bool isOwnErrorShown = info.error == mShownError;
        if (error is not null || isOwnErrorShown)
            info.SetError(error);
        mShownError = error;
    }
}
