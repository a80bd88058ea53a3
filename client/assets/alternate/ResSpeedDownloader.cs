using System.Collections;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>
/// A downloader that keeps to a speed by pausing its transfers. It checks and records nothing: its owner does so with
/// each file, and says whether that is done. All of it runs on the main thread.
/// </summary>
public sealed class ResSpeedDownloader : IResDownloader
{
    private const int TRY_COUNT = 2;
    /// <summary>Milliseconds; shorter pauses aren't worth a new request.</summary>
    private const double SHORTEST_PAUSE = 100;
    /// <summary>However little the connection may take, something comes now and then.</summary>
    private const double LONGEST_PAUSE = 5000;

    private readonly Dictionary<string, HttpTask> mFilesDownloading = [];
    private readonly List<FileInfoStruct> mFileInfosDownloadStarted = [];
    private readonly List<FileInfoStruct> mFilesNeedRetry = [];
    private List<FileInfoStruct> mDownloadList = [];
    private FileDownloadEndCallback? mOnFileDownloadEndCallback;
    private FileInfoStruct? mPostprocessingFile;
    private string mDownloadDirPath = "";
    private string mDownloadUrl = "";
    private int mMaxDownloadCount = 1;
    private long mTotalDownloadSize;
    private long mTotalDownloadedSize;
    private double mUpdateTime = Time.RealNow;
    private double mSpeed;
    private bool mIsLimited = true;

    /// <summary>The owner's work on a file that has come, or hasn't; it ends with the last argument but one.</summary>
    public delegate IEnumerator FileDownloadEndCallback(
        long uid, FileInfoStruct fileInfo, bool successed, string? error, string downloadedPath, string url,
        FileDownloadDoneCallback doneCallback, IResDownloader downloader);
    public delegate void FileDownloadDoneCallback(FileInfoStruct fileInfo, bool isDone);

    /// <param name="askOrStart">True asks whether failed files shall be tried again, false tells that they are.</param>
    public delegate bool RetryStartCallback(bool askOrStart);

    public string? error { get; private set; }
    public bool hasError => !string.IsNullOrEmpty(error);
    public string? errorFileName { get; private set; }
    public string? errorUrl { get; private set; }
    public bool Silent { get; private set; }
    public bool IsPause { get; private set; }

    public void SetMaxDownloadCount(int maxCount) => mMaxDownloadCount = Math.Max(1, maxCount);
    public void SetSpeedLimited(bool isLimit) => mIsLimited = isLimit;
    public void SetDownloadContext(string downloadDirPath, string downloadUrl) =>
        (mDownloadDirPath, mDownloadUrl) = (downloadDirPath, downloadUrl);

    public void SetError(string? error, string? fileName, string? url) =>
        (this.error, errorFileName, errorUrl) = (error, fileName, url);

    public long GetTotalDownloadSize(List<FileInfoStruct> files) => files.Sum(file => file.size);

    public void GetDownloadedInfo(out long downloadedSize, out long totalSize, out double speed) =>
        (downloadedSize, totalSize, speed) = (mTotalDownloadedSize, mTotalDownloadSize, mSpeed);

    public bool IsFinish() => mDownloadList.Count + mFilesDownloading.Count + mFilesNeedRetry.Count == 0;

    /// <summary>Nothing is on its way.</summary>
    [Given] public bool IsCanDown(int count) => mFilesDownloading.Count == 0;

    /// <summary>A routine that ends when every file is done, or the owner gives the failed ones up.</summary>
    public IEnumerator DownloadFiles(long uid, List<FileInfoStruct> fileInfos,
        FileDownloadEndCallback onFileDownloadEndCallback, RetryStartCallback onRetryStartCallback, bool silent)
    {
        // The owner keeps its list, which may be the one that is dropped now.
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
            if (mFilesNeedRetry.Count == 0 || !onRetryStartCallback(true))
                break;
            string failed = mFilesNeedRetry[0].name;
            StopForRestart();
            if (!silent)
                yield return AskForRetry(failed);
            onRetryStartCallback(false);
            SetError(null, null, null);
        }
        yield return null;
    }

    public void PrepareForDownload()
    {
        CancelDownload();
        mTotalDownloadSize = 0;
        mUpdateTime = Time.RealNow;
        mPostprocessingFile = null;
        SetError(null, null, null);
        IsPause = false;
    }

    public void CancelDownload()
    {
        mFileInfosDownloadStarted.Clear();
        ClearDownLoadingList();
        // After that, which puts failed files back on the list.
        mDownloadList.Clear();
        mTotalDownloadedSize = 0;
        mSpeed = 0;
    }

    /// <summary>Fetches a file before all others that wait.</summary>
    /// <param name="immediate">Also before those that are on their way.</param>
    public void SetPreferedFile(string fileName, bool immediate)
    {
        if (immediate)
            StopForRestart();
        int at = mDownloadList.FindIndex(file => file.name == fileName);
        if (at < 0)
            return;
        FileInfoStruct file = mDownloadList[at];
        mDownloadList.RemoveAt(at);
        mDownloadList.Insert(0, file);
    }

    public void Update()
    {
        if (IsPause)
            return;
        double share = double.PositiveInfinity;
        if (mIsLimited && GlobalContext.protoManager != null)
            share = (double)GlobalContext.protoManager.downSpeed / mMaxDownloadCount;
        foreach (HttpTask task in mFilesDownloading.Values.ToArray())
        {
            if (task.Isdone || task.isAborted || task.isCancelled)
                continue;
            task.UpdateLoad();
            if (task.Speed <= share)
                continue;
            double pause = (task.Speed - share) * task.downloadedMilliseconds / share;
            if (pause > SHORTEST_PAUSE)
                task.StopLoad(Math.Min(pause, LONGEST_PAUSE));
        }
    }

    public void Pause()
    {
        if (IsPause)
            return;
        IsPause = true;
        foreach (HttpTask task in mFilesDownloading.Values)
            task.StopLoad(0);
    }

    public void Continue()
    {
        if (!IsPause)
            return;
        IsPause = false;
        foreach (HttpTask task in mFilesDownloading.Values)
            task.ReStartLoad();
    }

    /// <summary>These aren't wanted any more.</summary>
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
            }
            else if (mDownloadList.FindLastIndex(other => other.name == file.name) is >= 0 and var at)
                mDownloadList.RemoveAt(at);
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
        var task = new HttpTask(uid, url, path, file, TRY_COUNT, OnHttpcallback, false);
        mFilesDownloading[file.name] = task;
        LogHelper.Info($"Downloading file {url}.");
        task.ExecuteLoad();
    }

    private IEnumerator OnHttpcallback(
        long uid, HttpTask task, FileInfoStruct file, string? error, string url, string path)
    {
        if (!string.IsNullOrEmpty(error))
            SetError(error, file.name, url);
        mPostprocessingFile = file;
        bool isGood = string.IsNullOrEmpty(error) && !task.isCancelled;
        yield return KxCoroutine.Execute(
            mOnFileDownloadEndCallback!(uid, file, isGood, error, path, url, OnFileDownloadDone, this));
        mPostprocessingFile = null;
    }

    private void OnFileDownloadDone(FileInfoStruct file, bool isDone)
    {
        if (mFilesDownloading.Remove(file.name) && !isDone && !mFilesNeedRetry.Contains(file))
            mFilesNeedRetry.Add(file);
    }

    private void UpdateDownloadInfo(int totalCount)
    {
        long received = 0;
        double speed = 0;
        foreach (FileInfoStruct file in mFileInfosDownloadStarted)
        {
            if (mFilesDownloading.TryGetValue(file.name, out HttpTask? task))
                (received, speed) = (received + task.Loadlength, speed + Math.Floor(task.Speed));
            else if (!mFilesNeedRetry.Contains(file))
                received += file.size;
        }
        received = Math.Max(received, mTotalDownloadedSize);
        double seconds = Time.RealNow - mUpdateTime;
        if (speed == 0 && mPostprocessingFile is not null)
            speed = mSpeed;
        if (speed == 0 && seconds > 0)
            speed = (received - mTotalDownloadedSize) / seconds;
        (mSpeed, mTotalDownloadedSize, mUpdateTime) = (speed, received, Time.RealNow);
        if (Silent)
            return;
        int left = mDownloadList.Count + mFilesDownloading.Count + mFilesNeedRetry.Count;
        GlobalContext.progressInfo.SetCount(totalCount - left, totalCount);
        GlobalContext.progressInfo.SetDownloadedInfo(received, mTotalDownloadSize, (long)speed);
    }

    private void StopForRestart()
    {
        mDownloadList.InsertRange(
            0, mFileInfosDownloadStarted.Where(file => mFilesDownloading.ContainsKey(file.name)));
        mFileInfosDownloadStarted.Clear();
        ClearDownLoadingList();
        mTotalDownloadedSize = 0;
        mSpeed = 0;
    }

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
        yield return KxCoroutine.Execute(CommonHelper.WaitForConfirm(
            GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_RESOURCES_DOWNLOAD_AB, fileName)));
    }
}
