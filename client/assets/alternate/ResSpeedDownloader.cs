using System.Collections;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>
/// A downloader that limits its speed by pausing its transfers. It doesn't check or record the files: its owner does
/// that in a callback for each file. All of it runs on the main thread.
/// </summary>
public sealed class ResSpeedDownloader : IResDownloader
{
    private const int TRY_COUNT = 2;
    /// <summary>The shortest pause in milliseconds. For a shorter one, it isn't worth starting a new request.</summary>
    private const double MIN_PAUSE = 100;
    /// <summary>
    /// The longest pause in milliseconds. Each transfer continues after this time, however low the speed limit is.
    /// </summary>
    private const double MAX_PAUSE = 5000;

    private readonly Dictionary<string, HttpTask> mFilesDownloading = [];
    private readonly List<FileInfoStruct> mFileInfosDownloadStarted = [];
    private readonly List<FileInfoStruct> mFilesNeedRetry = [];
    /// <summary>The files that wait for their download.</summary>
    private List<FileInfoStruct> mDownloadList = [];
    private FileDownloadEndCallback? mOnFileDownloadEndCallback;
    /// <summary>The file that the owner is checking.</summary>
    private FileInfoStruct? mPostprocessingFile;
    private string mDownloadDirPath = "";
    private string mDownloadUrl = "";
    private int mMaxDownloadCount = 1;
    private long mTotalDownloadSize;
    private long mTotalDownloadedSize;
    private double mUpdateTime = Time.RealNow;
    private double mSpeed;
    private bool mIsLimited = true;

    /// <summary>
    /// A routine of the owner that handles a file whose download has ended. At its end, the routine calls
    /// <paramref name="doneCallback"/>.
    /// </summary>
    /// <param name="successed">False if the file couldn't be downloaded.</param>
    public delegate IEnumerator FileDownloadEndCallback(
        long uid, FileInfoStruct fileInfo, bool successed, string? error, string downloadedPath, string url,
        FileDownloadDoneCallback doneCallback, IResDownloader downloader);
    /// <summary>Must be called when the owner has handled a file.</summary>
    /// <param name="isDone">False if the file has to be downloaded again.</param>
    public delegate void FileDownloadDoneCallback(FileInfoStruct fileInfo, bool isDone);

    /// <summary>
    /// Is called when some files have failed. If the argument is true, the owner returns whether to try these files
    /// again.
    /// </summary>
    /// <param name="askOrStart">
    /// True to ask the owner whether to try the failed files again; false to report that this begins now.
    /// </param>
    public delegate bool RetryStartCallback(bool askOrStart);

    public string? error { get; private set; }
    public bool hasError => !string.IsNullOrEmpty(error);
    public string? errorFileName { get; private set; }
    public string? errorUrl { get; private set; }
    public bool Silent { get; private set; }
    public bool IsPause { get; private set; }

    public void SetMaxDownloadCount(int maxCount) => mMaxDownloadCount = Math.Max(1, maxCount);
    public void SetSpeedLimited(bool isLimit) => mIsLimited = isLimit;

    public void SetDownloadContext(string downloadDirPath, string downloadUrl)
    {
        mDownloadDirPath = downloadDirPath;
        mDownloadUrl = downloadUrl;
    }

    public void SetError(string? error, string? fileName, string? url)
    {
        this.error = error;
        errorFileName = fileName;
        errorUrl = url;
    }

    public long GetTotalDownloadSize(List<FileInfoStruct> files) => files.Sum(file => file.size);

    public void GetDownloadedInfo(out long downloadedSize, out long totalSize, out double speed)
    {
        downloadedSize = mTotalDownloadedSize;
        totalSize = mTotalDownloadSize;
        speed = mSpeed;
    }

    public bool IsFinish() => mDownloadList.Count + mFilesDownloading.Count + mFilesNeedRetry.Count == 0;

    /// <summary>True if no transfer is running.</summary>
    [Given] public bool IsCanDown(int count) => mFilesDownloading.Count == 0;

    /// <summary>
    /// A routine that downloads files. It ends when all files are downloaded, or when the owner doesn't want to try the
    /// failed ones again.
    /// </summary>
    public IEnumerator DownloadFiles(long uid, List<FileInfoStruct> fileInfos,
        FileDownloadEndCallback onFileDownloadEndCallback, RetryStartCallback onRetryStartCallback, bool silent)
    {
        // Copy the list first: the caller may have passed mDownloadList itself, which PrepareForDownload clears.
        List<FileInfoStruct> files = [.. fileInfos];
        PrepareForDownload();
        mOnFileDownloadEndCallback = onFileDownloadEndCallback;
        mDownloadList = files;
        mFilesNeedRetry.Clear();
        Silent = silent;
        while (true)
        {
            int count = mDownloadList.Count;
            mTotalDownloadSize = GetTotalDownloadSize(mDownloadList);
            yield return DownloadAll(uid, count);
            if (mFilesNeedRetry.Count == 0)
                break;
            bool isRetryWanted = onRetryStartCallback(askOrStart: true);
            if (!isRetryWanted)
                break;
            string failedName = mFilesNeedRetry[0].name;
            // This puts the failed files back on mDownloadList, so the next round downloads them.
            StopForRestart();
            if (!silent)
                yield return AskForRetry(failedName);
            // This call asks nothing. It only reports that the next attempt begins.
            onRetryStartCallback(askOrStart: false);
            SetError(error: null, fileName: null, url: null);
        }
        yield return null;
    }

    public void PrepareForDownload()
    {
        CancelDownload();
        mTotalDownloadSize = 0;
        mUpdateTime = Time.RealNow;
        mPostprocessingFile = null;
        SetError(error: null, fileName: null, url: null);
        IsPause = false;
    }

    public void CancelDownload()
    {
        mFileInfosDownloadStarted.Clear();
        // ClearDownLoadingList puts the failed files back on the list, so clear the list afterwards.
        ClearDownLoadingList();
        mDownloadList.Clear();
        mTotalDownloadedSize = 0;
        mSpeed = 0;
    }

    /// <summary>Moves a file to the front of the list.</summary>
    /// <param name="immediate">True to stop the running transfers, which then start again after this file.</param>
    public void SetPreferedFile(string fileName, bool immediate)
    {
        // The running transfers go back on the list. DownloadAll starts them again after this file.
        if (immediate)
            StopForRestart();
        int index = mDownloadList.FindIndex(file => file.name == fileName);
        if (index < 0)
            return;
        FileInfoStruct file = mDownloadList[index];
        mDownloadList.RemoveAt(index);
        mDownloadList.Insert(0, file);
    }

    public void Update()
    {
        if (IsPause)
            return;
        double allowedSpeed = double.PositiveInfinity;
        if (mIsLimited && GlobalContext.protoManager != null)
            allowedSpeed = (double)GlobalContext.protoManager.downSpeed / mMaxDownloadCount;
        foreach (HttpTask task in mFilesDownloading.Values.ToArray())
        {
            if (task.Isdone || task.isAborted || task.isCancelled)
                continue;
            task.UpdateLoad();
            if (task.Speed <= allowedSpeed)
                continue;
            // After a pause of this many milliseconds, the average speed since the start is the allowed one.
            double pause = (task.Speed - allowedSpeed) * task.downloadedMilliseconds / allowedSpeed;
            if (pause > MIN_PAUSE)
                task.StopLoad(Math.Min(pause, MAX_PAUSE));
        }
    }

    public void Pause()
    {
        if (IsPause)
            return;
        IsPause = true;
        foreach (HttpTask task in mFilesDownloading.Values)
            task.StopLoad(time: 0);
    }

    public void Continue()
    {
        if (!IsPause)
            return;
        IsPause = false;
        foreach (HttpTask task in mFilesDownloading.Values)
            task.ReStartLoad();
    }

    /// <summary>Cancels the download of the given files.</summary>
    public void RemoveList(List<FileInfoStruct> fileList)
    {
        foreach (FileInfoStruct file in fileList)
        {
            if (mFilesDownloading.Remove(file.name, out HttpTask? task))
            {
                task.Cancell();
                task.Dispose();
                if (!task.Isdone)
                    File.Delete(task.FilePath);
                continue;
            }
            int index = mDownloadList.FindLastIndex(waiting => waiting.name == file.name);
            if (index >= 0)
                mDownloadList.RemoveAt(index);
        }
    }

    private IEnumerator DownloadAll(long uid, int totalCount)
    {
        while (mDownloadList.Count > 0 || mFilesDownloading.Count > 0)
        {
            if (!IsPause)
            {
                UpdateDownloadInfo(totalCount);
                while (mFilesDownloading.Count < mMaxDownloadCount && mDownloadList.Count > 0)
                {
                    FileInfoStruct file = mDownloadList[0];
                    mDownloadList.RemoveAt(0);
                    mFileInfosDownloadStarted.Add(file);
                    DownloadFile(uid, file);
                }
            }
            yield return Wait.RealSeconds(1);
        }
        UpdateDownloadInfo(totalCount);
    }

    private void DownloadFile(long uid, FileInfoStruct file)
    {
        if (mFilesDownloading.ContainsKey(file.name))
            return;
        string url = CommonHelper.PathCombine(mDownloadUrl, file.localFilePath);
        string path = CommonHelper.GetPathBelow(mDownloadDirPath, file.localFilePath);
        var task = new HttpTask(uid, url, path, file, TRY_COUNT, OnHttpcallback, askForRetryAfterFailed: false);
        mFilesDownloading[file.name] = task;
        LogHelper.Info($"Downloading file {url}.");
        task.ExecuteLoad();
    }

    private IEnumerator OnHttpcallback(
        long uid, HttpTask task, FileInfoStruct file, string? error, string url, string path)
    {
        bool hasFailed = !string.IsNullOrEmpty(error);
        if (hasFailed)
            SetError(error, file.name, url);
        mPostprocessingFile = file;
        bool isDownloaded = !hasFailed && !task.isCancelled;
        yield return KxCoroutine.Execute(
            mOnFileDownloadEndCallback!(uid, file, isDownloaded, error, path, url, OnFileDownloadDone, this));
        mPostprocessingFile = null;
    }

    private void OnFileDownloadDone(FileInfoStruct file, bool isDone)
    {
        bool wasDownloading = mFilesDownloading.Remove(file.name);
        if (wasDownloading && !isDone && !mFilesNeedRetry.Contains(file))
            mFilesNeedRetry.Add(file);
    }

    private void UpdateDownloadInfo(int totalCount)
    {
        long received = 0;
        double transferSpeed = 0;
        foreach (FileInfoStruct file in mFileInfosDownloadStarted)
        {
            if (mFilesDownloading.TryGetValue(file.name, out HttpTask? task))
            {
                received += task.Loadlength;
                transferSpeed += Math.Floor(task.Speed);
            }
            else if (!mFilesNeedRetry.Contains(file))
            {
                // The whole file was downloaded.
                received += file.size;
            }
        }
        // Never show less progress than before.
        received = Math.Max(received, mTotalDownloadedSize);

        mSpeed = GetShownSpeed(transferSpeed, received);
        mTotalDownloadedSize = received;
        mUpdateTime = Time.RealNow;
        if (Silent)
            return;

        int unfinishedCount = mDownloadList.Count + mFilesDownloading.Count + mFilesNeedRetry.Count;
        GlobalContext.progressInfo.SetCount(totalCount - unfinishedCount, totalCount);
        GlobalContext.progressInfo.SetDownloadedInfo(received, mTotalDownloadSize, (long)mSpeed);
    }

    /// <summary>Returns the speed that the player sees, in bytes a second.</summary>
    /// <param name="transferSpeed">The speed of all running transfers together; 0 if there are none.</param>
    /// <param name="received">The number of bytes received so far.</param>
    private double GetShownSpeed(double transferSpeed, long received)
    {
        if (transferSpeed != 0)
            return transferSpeed;
        // While the owner checks a file, keep the last speed.
        if (mPostprocessingFile is not null && mSpeed != 0)
            return mSpeed;
        double seconds = Time.RealNow - mUpdateTime;
        return seconds > 0 ? (received - mTotalDownloadedSize) / seconds : 0;
    }

    /// <summary>Cancels all transfers, and puts their files and the failed ones back on the list.</summary>
    private void StopForRestart()
    {
        mDownloadList.InsertRange(
            0, mFileInfosDownloadStarted.Where(file => mFilesDownloading.ContainsKey(file.name)));
        mFileInfosDownloadStarted.Clear();
        ClearDownLoadingList();
        mTotalDownloadedSize = 0;
        mSpeed = 0;
    }

    /// <summary>Cancels all transfers, and puts the failed files back on the list.</summary>
    private void ClearDownLoadingList()
    {
        foreach (HttpTask task in mFilesDownloading.Values)
        {
            task.Cancell();
            task.Dispose();
        }
        mFilesDownloading.Clear();
        mDownloadList.AddRange(mFilesNeedRetry);
        mFilesNeedRetry.Clear();
    }

    private static IEnumerator AskForRetry(string fileName)
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneDownloadError, 0L);
        string message = GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_DOWNLOAD_AB, fileName);
        yield return KxCoroutine.Execute(CommonHelper.WaitForConfirm(message));
    }
}
