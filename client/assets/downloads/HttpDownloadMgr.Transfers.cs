using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>A file's way from the server into the writable copy, on download threads.</content>
public sealed partial class HttpDownloadMgr
{
    /// <summary>So many tries may fail before anybody hears of it.</summary>
    private const int QUIET_TRIES = 3;

    private readonly HashSet<string> mDowningFileSet = [];
    private readonly List<SWebClient> mSWebClientList = [];
    /// <summary>Failed tries, and when the next one may come.</summary>
    private readonly Dictionary<string, (int Count, double Due)> mDownloadTimesDic = [];
    /// <summary>In their place, and waiting for the main thread.</summary>
    private readonly Queue<FileInfoStruct> mDownloadCompleteQueue = [];
    /// <summary>A file that the player waits for and that doesn't come, and the text that says so.</summary>
    private (string File, int Message)? mTrouble;
    private int mCountOverSpeedTimes;

    private static string GetTemporaryPath(FileInfoStruct file) =>
        $"{GlobalContext.appMgr.updatePath}/{file.localFilePath}";

    private static string GetAddress(FileInfoStruct file) =>
        $"{GlobalContext.appMgr.serverResFilesRootUrl}/{file.localFilePath}";

    /// <summary>Fetches one file and waits for it. For tools: the game would stand still.</summary>
    /// <returns>0, or −1 when it can't be had.</returns>
    public int DownFile(FileInfoStruct file, int timeOut)
    {
        Exception? error = null;
        using var hasEnded = new ManualResetEventSlim();
        using var client = new SWebClient(timeOut, file, false);
        client.Completed += (_, failure, _) =>
        {
            error = failure;
            hasEnded.Set();
        };
        client.Start(GetAddress(file), GetTemporaryPath(file));
        hasEnded.Wait();
        if (error is null && HasRightContent(file) && TryPutInPlace(file, ref error))
        {
            lock (mLock)
                mDownloadCompleteQueue.Enqueue(file);
            return 0;
        }
        LogHelper.Error($"download failed fileName:{file.name} error:{error}");
        GlobalContext.verMgr.DeleteFileRecordInSd(file);
        return -1;
    }

    /// <summary>Starts a transfer, under the lock; none for a file that is on its way already.</summary>
    private void DownFileAsync(FileInfoStruct file, bool isInChildThread)
    {
        if (!mDowningFileSet.Add(file.name))
            return;
        var client = new SWebClient(DOWNLOAD_TIME_OUT, file, isInChildThread);
        client.ProgressChanged += client_DownloadProgressChanged;
        client.Completed += client_DownloadFileCompleted;
        mSWebClientList.Add(client);
        client.Start(GetAddress(file), GetTemporaryPath(file));
    }

    /// <summary>The first file, under the lock, that hasn't failed just now.</summary>
    private FileInfoStruct? TakeNext(List<FileInfoStruct> files)
    {
        int index = files.FindIndex(file =>
            !mDownloadTimesDic.TryGetValue(file.name, out (int Count, double Due) tries) || tries.Due <= Time.RealNow);
        if (index < 0)
            return null;
        FileInfoStruct next = files[index];
        files.RemoveAt(index);
        return next;
    }

    private void client_DownloadFileCompleted(SWebClient client, Exception? error, bool isCancelled)
    {
        FileInfoStruct file = client.fileInfo;
        // Reading a large file takes its time, so that happens before the others have to wait.
        bool isGood = !isCancelled && error is null && HasRightContent(file);
        lock (mLock)
        {
            // Whoever dropped the transfer has cleaned up behind it.
            if (!mSWebClientList.Remove(client))
                return;
            if (isGood && TryPutInPlace(file, ref error))
                OnFileVerified(file);
            else
                OnFileFailed(client, error);
        }
    }

    private static bool HasRightContent(FileInfoStruct file) =>
        GlobalContext.verMgr.CheckMD5(CommonHelper.GetFileMD5(GetTemporaryPath(file)), file.md5);

    private static bool TryPutInPlace(FileInfoStruct file, ref Exception? error)
    {
        try
        {
            File.Move(GetTemporaryPath(file), file.sdFilePath, overwrite: true);
            GlobalContext.verMgr.UpdateFileRecordInSd(file);
            return true;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            error = e;
            return false;
        }
    }

    private void OnFileVerified(FileInfoStruct file)
    {
        mDownloadCompleteQueue.Enqueue(file);
        mDowningFileSet.Remove(file.name);
        mDownloadTimesDic.Remove(file.name);
        if (mTrouble?.File == file.name)
            mTrouble = null;
        if (mCurDownloadingList.Remove(file) && mCurDownloadingList.Count == 0)
            mIsHotUpdateing = false;
        LogHelper.Info("下载完成：==============" + file.name);
    }

    private void OnFileFailed(SWebClient client, Exception? error)
    {
        FileInfoStruct file = client.fileInfo;
        int tries = mDownloadTimesDic.GetValueOrDefault(file.name).Count;
        bool isGivenUp = tries >= MAX_RETRY_DOWNLOAD_COUNT;
        if (!isGivenUp)
        {
            tries++;
            mDownloadTimesDic[file.name] = (tries, Time.RealNow + RetryDelay.After(tries));
            mDowningFileSet.Remove(file.name);
            if (client.isInChildThread)
                mDownTaskList.Insert(0, file);
            else
                mNeedDownloadQueue.Add(file);
        }
        GlobalContext.verMgr.DeleteFileRecordInSd(file);
        if (tries <= QUIET_TRIES)
            return;
        LogHelper.Error($"download failed fileName:{file.name};error:{error}");
        if (isGivenUp || !client.isInChildThread)
            mTrouble = (file.name, Explain(error));
    }

    private static int Explain(Exception? error) =>
        IsDiskError(error) ? MessageCode.ERROR_RESOURCES_SAVE_AB
        : App.Reachability == Reachability.None ? MessageCode.ERROR_RESOURCES_DOWNLOAD_AB_NETERROR
        : MessageCode.ERROR_RESOURCES_DOWNLOAD_AB;

    /// <summary>The network's errors are of the same class, but tell of an error below them.</summary>
    private static bool IsDiskError(Exception? error) =>
        error is UnauthorizedAccessException or IOException { InnerException: null } and not HttpIOException;

    private void client_DownloadProgressChanged(SWebClient client, long bytes)
    {
        FileInfoStruct file = client.fileInfo;
        long received = Math.Min(bytes, file.size);
        lock (mLock)
        {
            if (client.isInChildThread || file.downloadId == mShownBatch?.Id)
            {
                mDownloadSpeed = received / Math.Max(client.Seconds, 0.001);
                // Another try begins anew, but nobody wants to see the bar go back.
                long known = mDownloadProgressDic.GetValueOrDefault(file.name);
                mTotalDownSize += Math.Max(received - known, 0);
                mDownloadProgressDic[file.name] = Math.Max(received, known);
                mHasNews = true;
            }
        }
        if (client.isInChildThread)
            GiveWay();
    }

    /// <summary>Holds the transfer back, longer and longer, while the game or its connection needs the room.</summary>
    private void GiveWay()
    {
        int allowance = GlobalContext.protoManager == null ? 0 : GlobalContext.protoManager.downSpeed;
        if (!GlobalContext.performManager.IsLowFps() && mDownloadSpeed <= allowance)
        {
            mCountOverSpeedTimes = 0;
            return;
        }
        mCountOverSpeedTimes = Math.Min(mCountOverSpeedTimes + 1, mMaxOverSpeedTimes);
        Thread.Sleep(mCountOverSpeedTimes * mThreadSleepMilSec);
    }
}
