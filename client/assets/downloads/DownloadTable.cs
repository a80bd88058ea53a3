using System.Diagnostics.CodeAnalysis;
using Engine;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <summary>
/// The state that the threads of <see cref="HttpDownloadMgr"/> share: the files that wait for their download, the
/// running transfers, and the finished files. Each method takes the lock, and none waits for anything else while it
/// holds the lock.
/// </summary>
/// <remarks>
/// There are two kinds of files. The main thread starts the transfers of <em>batch files</em>, for which the player
/// waits. Worker threads start those of <em>background files</em>, which are downloaded while the player plays.
/// </remarks>
/// <param name="startTransfer">
/// Starts the transfer of a file. Its second argument is true for a background file.
/// </param>
internal sealed partial class DownloadTable(Func<FileInfoStruct, bool, SWebClient> startTransfer)
{
    /// <summary>
    /// The number of times that a file may fail before the failure is logged and shown to the player.
    /// </summary>
    private const int MAX_SILENT_FAILURES = 3;

    private readonly Lock mLock = new();
    /// <summary>The background files that wait, in the order of their download.</summary>
    private readonly List<FileInfoStruct> mBackgroundFiles = [];
    /// <summary>The batch files whose transfer hasn't started yet.</summary>
    private readonly List<FileInfoStruct> mBatchFilesToStart = [];
    /// <summary>
    /// All batch files that aren't completely downloaded, including those that are being transferred.
    /// </summary>
    private readonly List<FileInfoStruct> mUnfinishedBatchFiles = [];
    /// <summary>
    /// The names of the files that are being transferred or saved. Another transfer of these files must not start.
    /// </summary>
    private readonly HashSet<string> mNamesInProgress = [];
    private readonly List<SWebClient> mTransfers = [];
    /// <summary>The transfers that have ended, and whose files are now being checked and saved.</summary>
    private readonly HashSet<SWebClient> mTransfersToSave = [];
    /// <summary>The number of failures and the time of the next try, for each file that has failed.</summary>
    private readonly Dictionary<string, (int Count, double RetryTime)> mFailures = [];
    /// <summary>Downloaded files that the main thread hasn't handled yet.</summary>
    private readonly Queue<FileInfoStruct> mFinishedFiles = [];
    private bool mIsBackgroundPaused = true;
    private bool mIsHotUpdate;

    /// <summary>True while the worker threads must not start transfers.</summary>
    public bool IsBackgroundPaused
    {
        get
        {
            lock (mLock)
                return mIsBackgroundPaused;
        }
        set
        {
            lock (mLock)
                mIsBackgroundPaused = value;
        }
    }

    /// <summary>
    /// True if the batch files belong to the hot update, which the player waits for before playing. Becomes false when
    /// the last of these files is downloaded.
    /// </summary>
    public bool IsHotUpdate
    {
        get
        {
            lock (mLock)
                return mIsHotUpdate;
        }
        set
        {
            lock (mLock)
                mIsHotUpdate = value;
        }
    }

    /// <summary>Adds batch files, whose transfers the main thread starts with <see cref="StartNextBatchTransfer"/>.</summary>
    public void AddBatch(DownloadBatch batch, List<FileInfoStruct> files)
    {
        lock (mLock)
        {
            ShowBatch(batch);
            foreach (FileInfoStruct file in files)
            {
                file.downloadId = batch.Id;
                mBatchFilesToStart.Add(file);
                mUnfinishedBatchFiles.Add(file);
                mBackgroundFiles.Remove(file);
            }
        }
    }

    /// <summary>Adds background files. Files that are waiting already keep their place.</summary>
    /// <param name="areFirst">True to add the files before all others; false to add them after all others.</param>
    /// <param name="replacedBatchId">The earlier batch that this one replaces.</param>
    public void AddBackgroundBatch(DownloadBatch batch, List<FileInfoStruct> files, bool areFirst, long replacedBatchId)
    {
        lock (mLock)
        {
            mBatches.Remove(replacedBatchId);
            ShowBatch(batch);
            foreach (FileInfoStruct file in files)
                file.downloadId = batch.Id;

            Dictionary<string, FileInfoStruct> filesToInsert = files.ToDictionary(file => file.name);
            for (int i = 0; i < mBackgroundFiles.Count; i++)
            {
                // A file that is waiting already keeps its place, but its new record may be of a newer version.
                if (filesToInsert.Remove(mBackgroundFiles[i].name, out FileInfoStruct? file))
                    mBackgroundFiles[i] = file;
            }
            int index = areFirst ? 0 : mBackgroundFiles.Count;
            mBackgroundFiles.InsertRange(index, files.Where(file => filesToInsert.ContainsKey(file.name)));
        }
    }

    /// <summary>Adds a background file before all others.</summary>
    public void AddBackgroundFile(FileInfoStruct file)
    {
        lock (mLock)
            mBackgroundFiles.Insert(0, file);
    }

    /// <summary>Removes and returns the next background file. Files that aren't needed any more are skipped.</summary>
    /// <returns>Null if no file may start now.</returns>
    public FileInfoStruct? TakeBackgroundFile()
    {
        lock (mLock)
        {
            while (true)
            {
                // Skip files that were downloaded in the meantime.
                FileInfoStruct? file = TakeNextReadyFile(mBackgroundFiles);
                if (file is null || GlobalContext.verMgr.IsContentMissing(file))
                    return file;
            }
        }
    }

    /// <summary>Starts the transfer of the next background file. Called by the worker threads.</summary>
    /// <returns>False if no transfer may start now.</returns>
    public bool TryStartBackgroundTransfer(int maxTransfers, CancellationToken cancellation)
    {
        lock (mLock)
        {
            if (mIsBackgroundPaused || cancellation.IsCancellationRequested || mTransfers.Count >= maxTransfers)
                return false;
            FileInfoStruct? file = TakeBackgroundFile();
            if (file is null)
                return false;
            StartTransfer(file, isBackground: true);
            return true;
        }
    }

    /// <summary>Starts the transfer of the next batch file, if one may start now.</summary>
    /// <param name="isBatchFinished">True if all batch files are downloaded.</param>
    public void StartNextBatchTransfer(int maxTransfers, out bool isBatchFinished)
    {
        lock (mLock)
        {
            isBatchFinished = false;
            // No further transfer may start now. The caller tries it again in the next frame.
            if (mTransfers.Count >= maxTransfers)
                return;
            // No transfer is running or planned any more. Start again with any files that are still unfinished.
            if (mBatchFilesToStart.Count == 0 && mNamesInProgress.Count == 0)
                mBatchFilesToStart.AddRange(mUnfinishedBatchFiles);
            FileInfoStruct? file = TakeNextReadyFile(mBatchFilesToStart);
            if (file is not null)
                StartTransfer(file, isBackground: false);
            isBatchFinished = mUnfinishedBatchFiles.Count == 0;
        }
    }

    /// <summary>
    /// Ends a transfer. The caller then checks and saves the file, and calls <see cref="OnTransferSucceeded"/> or
    /// <see cref="OnTransferFailed"/>. Until then, no other transfer of the file starts.
    /// </summary>
    /// <returns>False if the transfer was cancelled. The caller then has nothing more to do.</returns>
    public bool TryEndTransfer(SWebClient client)
    {
        lock (mLock)
        {
            // A transfer that was cancelled isn't in this list any more.
            bool isKnown = mTransfers.Remove(client);
            if (isKnown)
                mTransfersToSave.Add(client);
            return isKnown;
        }
    }

    /// <summary>
    /// Marks a file as downloaded. Must be called when the file is in its place in the writable copy, which is the
    /// folder for downloads.
    /// </summary>
    public void OnTransferSucceeded(SWebClient client)
    {
        FileInfoStruct file = client.fileInfo;
        lock (mLock)
        {
            mTransfersToSave.Remove(client);
            mFinishedFiles.Enqueue(file);
            mNamesInProgress.Remove(file.name);
            mFailures.Remove(file.name);
            if (mProblem?.FileName == file.name)
                mProblem = null;

            bool wasBatchRunning = mUnfinishedBatchFiles.Count > 0;
            RemoveFile(mBackgroundFiles, file);
            RemoveFile(mBatchFilesToStart, file);
            RemoveFile(mUnfinishedBatchFiles, file);
            // The files of a hot update are batch files, so it ends with the last of them.
            if (wasBatchRunning && mUnfinishedBatchFiles.Count == 0)
                mIsHotUpdate = false;
        }
    }

    /// <summary>
    /// Plans another try for a file that couldn't be downloaded or saved, unless the file has failed too often.
    /// </summary>
    /// <param name="messageId">The text that tells the player about the problem.</param>
    /// <returns>True if the failure should be logged. The first failures of a file are normal.</returns>
    public bool OnTransferFailed(SWebClient client, int maxTries, int messageId)
    {
        FileInfoStruct file = client.fileInfo;
        lock (mLock)
        {
            // CancelTransfers removes all transfers from this set.
            bool wasCancelled = !mTransfersToSave.Remove(client);
            if (wasCancelled)
            {
                // A cancelled transfer isn't a failure that must be logged.
                mNamesInProgress.Remove(file.name);
                return false;
            }

            int failureCount = mFailures.GetValueOrDefault(file.name).Count;
            // A file that is given up stays in progress, so that nothing starts it again.
            bool isGivenUp = failureCount >= maxTries;
            if (!isGivenUp)
            {
                failureCount++;
                PlanNextTry(client, failureCount);
            }

            bool mustLog = failureCount > MAX_SILENT_FAILURES;
            // Child threads only transfer background files, for which the player doesn't wait.
            bool isPlayerWaiting = !client.isInChildThread;
            if (mustLog && (isPlayerWaiting || isGivenUp))
                mProblem = (file.name, messageId);
            return mustLog;
        }
    }

    private void PlanNextTry(SWebClient client, int failureCount)
    {
        FileInfoStruct file = client.fileInfo;
        mFailures[file.name] = (failureCount, Time.RealNow + RetryDelay.GetSeconds(failureCount));
        mNamesInProgress.Remove(file.name);
        // The background files are sorted, and this one comes before those that still wait.
        if (client.isInChildThread)
            mBackgroundFiles.Insert(0, file);
        else
            mBatchFilesToStart.Add(file);
    }

    /// <summary>Adds a file that was downloaded without a batch.</summary>
    public void AddFinishedFile(FileInfoStruct file)
    {
        lock (mLock)
            mFinishedFiles.Enqueue(file);
    }

    /// <summary>Removes the next downloaded file from the queue, so that the main thread can handle it.</summary>
    public bool TryTakeFinishedFile([NotNullWhen(true)] out FileInfoStruct? file)
    {
        lock (mLock)
            return mFinishedFiles.TryDequeue(out file);
    }

    /// <summary>Cancels all transfers and forgets the batch files. The background files stay in their list.</summary>
    public void CancelTransfers()
    {
        lock (mLock)
        {
            foreach (SWebClient client in mTransfers)
            {
                mFailures.Remove(client.fileInfo.name);
                client.Dispose();
            }
            mTransfers.Clear();
            // Saving a file can't be cancelled. Until that has ended, no new transfer of the file may start.
            mNamesInProgress.Clear();
            mNamesInProgress.UnionWith(mTransfersToSave.Select(client => client.fileInfo.name));
            // If the file can't be saved, OnTransferFailed finds no entry here, and therefore plans no other try.
            mTransfersToSave.Clear();
            mBatchFilesToStart.Clear();
            mUnfinishedBatchFiles.Clear();
            mProblem = null;
        }
    }

    /// <summary>Forgets the background files, the batches and the failures of the last login.</summary>
    public void ResetSession()
    {
        lock (mLock)
        {
            mBackgroundFiles.Clear();
            mBatches.Clear();
            mFailures.Clear();
            mIsHotUpdate = false;
        }
    }

    private void StartTransfer(FileInfoStruct file, bool isBackground)
    {
        mNamesInProgress.Add(file.name);
        mTransfers.Add(startTransfer(file, isBackground));
    }

    /// <summary>
    /// Removes and returns the first file that isn't in progress, and whose next try is due if it has failed.
    /// </summary>
    /// <returns>Null if there is none.</returns>
    private FileInfoStruct? TakeNextReadyFile(List<FileInfoStruct> files)
    {
        int index = files.FindIndex(CanStartNow);
        if (index < 0)
            return null;
        FileInfoStruct next = files[index];
        files.RemoveAt(index);
        return next;
    }

    private bool CanStartNow(FileInfoStruct file)
    {
        if (mNamesInProgress.Contains(file.name))
            return false;
        bool hasFailed = mFailures.TryGetValue(file.name, out (int Count, double RetryTime) failure);
        return !hasFailed || failure.RetryTime <= Time.RealNow;
    }

    /// <summary>
    /// Removes a file from a list. An entry for another version of the file, which has other content, stays.
    /// </summary>
    private static void RemoveFile(List<FileInfoStruct> files, FileInfoStruct removed) =>
        files.RemoveAll(file => file.name == removed.name && GlobalContext.verMgr.CheckMD5(file.md5, removed.md5));
}
