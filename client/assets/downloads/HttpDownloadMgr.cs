using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>
/// Fetches versioned files from the content server. A file that has come whole moves into the writable copy in one step
/// and is recorded; then the main thread takes it into use, one in a frame.
/// </summary>
/// <remarks>
/// There are two ways. What the player waits for comes in batches that the main thread starts. What may come while
/// playing lies on a task list, from which worker threads take it, and gives way to the game. All that the threads share
/// lies in <see cref="DownloadTable"/>; the rest belongs to the main thread.
/// </remarks>
public sealed partial class HttpDownloadMgr : KxSingleton<HttpDownloadMgr>
{
    private const int CONNECTION_LIMIT = 200;

    private readonly DownloadTable mTable;
    private long mdownloadId;
    /// <summary>Grows with each login: what an earlier one waited for isn't begun any more.</summary>
    private int mSession;
    private string? mShownError;

    // Tunables of the parameter table.

    private int mThreadSleepMilSec = 20;
    private int MAX_DOWNLOAD_THREAD = 2;
    /// <summary>Files on their way at the same time.</summary>
    private int MAX_DOWNLOAD_COUNT = 3;
    private int MAX_RETRY_DOWNLOAD_COUNT = 9999;
    private int DOWNLOAD_TIME_OUT = 30000;
    private int mMaxOverSpeedTimes = 60;
    private int mDownloadABListTimeOut = 10;
    private int mDownloadSceneTimeOut = 300;
    private int MAX_THREAD_DOWNLOAD_COUNT = 2;
    /// <summary>Seconds for each megabyte.</summary>
    private int mHotUpdateTimeOut = 18;
    private int mStartDownloadWaitFrameCount = 60;

    public HttpDownloadMgr() => mTable = new DownloadTable(DownFileAsync);

    public override void Init()
    {
        base.Init();
        FileDownload.ConnectionLimit = CONNECTION_LIMIT;
    }

    public override void Loop()
    {
        if (mTable.TryTakeDone(out FileInfoStruct? file))
            OnFileDownloadSuccess(file);
        ShowNews();
        Watch();
        // One in a frame, so that a listener that throws keeps no other from hearing of the next.
        if (mEndedBatches.TryDequeue(out long id))
            OnBatchEnd(id);
    }

    public override void Uninit()
    {
        StopAllDownload();
        DestroyDownThread();
        ClearLastDownloadInfo(true);
    }

    /// <summary>
    /// Drops what the last session waited for. The next one may find a newer version, whose files the old ones would
    /// never match.
    /// </summary>
    public override void DoClean()
    {
        base.DoClean();
        mSession++;
        StopAllDownload();
        ClearLastDownloadInfo(true);
        mIsDownloadingSceneAB = mNeedRecover = false;
        mEndedBatches.Clear();
        mTable.Clear();
    }

    /// <summary>Takes the tunables, once the parameter table has been loaded.</summary>
    public void InitDownloadParam()
    {
        if (ConfigHelper.GetParamConfig() is not { } parameters)
            return;
        Read("threadSleepMilSec", ref mThreadSleepMilSec);
        Read("downThreadCount", ref MAX_DOWNLOAD_THREAD);
        Read("maxDownFileCount", ref MAX_DOWNLOAD_COUNT);
        Read("maxRetryDownloadCount", ref MAX_RETRY_DOWNLOAD_COUNT);
        Read("downloadTimeOut", ref DOWNLOAD_TIME_OUT);
        Read("overSpeedTimes", ref mMaxOverSpeedTimes);
        Read("downloadABListTimeOut", ref mDownloadABListTimeOut);
        Read("downloadSceneTimeOut", ref mDownloadSceneTimeOut);
        Read("maxThreadDownloadCount", ref MAX_THREAD_DOWNLOAD_COUNT);
        Read("hotUpdateTimeOut", ref mHotUpdateTimeOut);
        Read("startDownloadWaitFrameCount", ref mStartDownloadWaitFrameCount);
        int connections = 0;
        Read("connectionLimitCount", ref connections);
        if (connections > 0)
            FileDownload.ConnectionLimit = connections;
        LogHelper.Info($"..............mThreadSleepMilSec:{mThreadSleepMilSec} " +
            $"MAX_DOWNLOAD_THREAD:{MAX_DOWNLOAD_THREAD} MAX_DOWNLOAD_COUNT:{MAX_DOWNLOAD_COUNT} " +
            $"MAX_RETRY_DOWNLOAD_COUNT:{MAX_RETRY_DOWNLOAD_COUNT} DOWNLOAD_TIME_OUT:{DOWNLOAD_TIME_OUT} " +
            $"mOverSpeedTimes:{mMaxOverSpeedTimes} mDownloadABListTimeOut:{mDownloadABListTimeOut} " +
            $"mDownloadSceneTimeOut:{mDownloadSceneTimeOut} MAX_THREAD_DOWNLOAD_COUNT:{MAX_THREAD_DOWNLOAD_COUNT} " +
            $"mHotUpdateTimeOut:{mHotUpdateTimeOut}");

        void Read(string key, ref int value)
        {
            int wanted = parameters.GetInt(key, -1);
            if (wanted > 0)
                value = wanted;
        }
    }

    /// <summary>The given number, or a new one for 0.</summary>
    public long GetDownloadId(long downloadId) => downloadId == 0 ? ++mdownloadId : downloadId;

    public long GetTotalDownloadSize(List<FileInfoStruct> files) => files.Sum(file => file.size);

    /// <summary>How far the latest batch is; the speed in bytes a second.</summary>
    public void GetDownloadedInfo(out long downloadedSize, out long totalSize, out double speed)
    {
        DownloadTable.Progress progress = mTable.Look();
        (downloadedSize, totalSize, speed) = (progress.Received, progress.Size, progress.Speed);
    }

    /// <summary>Stops the workers, and the download of all missing files with them.</summary>
    public void StopAllDownload()
    {
        DestroyNow(Trigger);
        // It may not have set the workers going yet.
        StopRoutine(mPass);
        mIsDownloadingAllABs = false;
        PauseThreadDownlaod(false);
    }

    /// <summary>
    /// Copies what is known into the progress record, which belongs to the main thread: download threads only leave
    /// their news.
    /// </summary>
    private void ShowNews()
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        DownloadTable.Progress progress = mTable.TakeNews();
        if (progress.IsNew)
        {
            info.SetCount(progress.Done, progress.Count);
            info.SetDownloadedInfo(progress.Received, progress.Size, (long)progress.Speed);
        }
        string? error = progress.Trouble is { } wrong
            ? GlobalContext.langManager.GetTextFormat(wrong.Message, wrong.File)
            : null;
        // Others report there too: only the own error is taken back.
        if (error != mShownError && (error is not null || info.error == mShownError))
            info.SetError(error);
        mShownError = error;
    }
}
