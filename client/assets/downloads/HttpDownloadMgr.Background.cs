using System.Collections;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>
/// Files that come while playing: worker threads take them from a list. They rest while a batch runs.
/// </content>
public sealed partial class HttpDownloadMgr
{
    private readonly List<FileInfoStruct> mDownTaskList = [];
    private readonly ManualResetEventSlim mRelease = new(false);
    private CancellationTokenSource mEndOfThreads = new();
    private Thread[]? mRunDonwloadThreads;
    private volatile bool mNeedStop = true;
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

    public void RecoverDownloadMissingABs()
    {
        if (mNeedStop)
            DownloadMissingABs(0);
    }

    /// <summary>A routine that puts files on the list, and sets the workers going after a while.</summary>
    public IEnumerator StartDownload(List<FileInfoStruct>? files, long downloadId)
    {
        if (files is not { Count: > 0 })
            yield break;
        PutDownloadTask(files, false, downloadId);
        for (int i = 1; i < mStartDownloadWaitFrameCount && mNeedStop && mMainThreadBatch is null; i++)
            yield return null;
        if (mMainThreadBatch is not null)
            yield break;
        if (mNeedStop)
        {
            mNeedStop = false;
            mRelease.Set();
            LogHelper.Info($"================recover thread download：{mNeedStop}");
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
        lock (mLock)
        {
            // A pass that begins again takes the last one's place.
            mBatches.Remove(mPassId);
            mPassId = downloadId;
            AddBatch(new DownloadBatch(downloadId, files));
            foreach (FileInfoStruct file in files)
                file.downloadId = downloadId;
            Dictionary<string, FileInfoStruct> wanted = files.ToDictionary(file => file.name);
            for (int i = 0; i < mDownTaskList.Count; i++)
                if (wanted.Remove(mDownTaskList[i].name, out FileInfoStruct? file))
                    mDownTaskList[i] = file;
            mDownTaskList.InsertRange(
                isforceFirst ? 0 : mDownTaskList.Count, files.Where(file => wanted.ContainsKey(file.name)));
        }
    }

    /// <summary>Puts a file before all others.</summary>
    public void PutDownloadTask(FileInfoStruct file, bool isforceFirst, long downloadId)
    {
        lock (mLock)
            mDownTaskList.Insert(0, file);
    }

    /// <summary>The next file that is still wanted; null when there is none now.</summary>
    public FileInfoStruct? GetDownloadTask()
    {
        lock (mLock)
        {
            while (TakeNext(mDownTaskList) is { } file)
                if (GlobalContext.verMgr.IsMissingResourceFile(file.name))
                    return file;
            return null;
        }
    }

    /// <summary>Stops the workers and drops their transfers. Nothing happens while they rest.</summary>
    /// <param name="isNeedClearDownloadAB">Drop the lists that wait, too.</param>
    public void PauseThreadDownlaod(bool isNeedClearDownloadAB)
    {
        if (mNeedStop)
            return;
        mRelease.Reset();
        mNeedStop = true;
        ClearLastDownloadInfo(isNeedClearDownloadAB);
        LogHelper.Info($"================pause thread download：{mNeedStop}");
        mIsDownloadingAllABs = false;
    }

    /// <summary>Drops every transfer and the batch that waits for them. The workers' list stays.</summary>
    public void ClearLastDownloadInfo(bool isClearDownloadAB)
    {
        lock (mLock)
        {
            foreach (SWebClient client in mSWebClientList)
            {
                mDownloadTimesDic.Remove(client.fileInfo.name);
                client.Dispose();
            }
            mSWebClientList.Clear();
            mDowningFileSet.Clear();
            mNeedDownloadQueue.Clear();
            mCurDownloadingList.Clear();
            mTrouble = null;
        }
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

    public bool IsIOError(string? error) => error?.Contains(nameof(IOException)) == true;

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
            while (!mNeedStop)
            {
                mRelease.Wait(end);
                if (!StartNextTask(end))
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

    /// <returns>False when there is nothing to start now.</returns>
    private bool StartNextTask(CancellationToken end)
    {
        lock (mLock)
        {
            if (mNeedStop || end.IsCancellationRequested || mDowningFileSet.Count >= MAX_DOWNLOAD_COUNT ||
                GetDownloadTask() is not { } file)
                return false;
            DownFileAsync(file, true);
            return true;
        }
    }
}
