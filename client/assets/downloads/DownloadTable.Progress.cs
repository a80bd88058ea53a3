using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>The progress of the batches, and the problem that the player should see.</content>
internal sealed partial class DownloadTable
{
    /// <summary>
    /// The shortest time for which a speed is calculated, in seconds. It prevents a division by 0 when the first bytes
    /// arrive at once.
    /// </summary>
    private const double MIN_TRANSFER_SECONDS = 0.001;

    /// <summary>The unfinished batches by their ID.</summary>
    private readonly Dictionary<long, DownloadBatch> mBatches = [];
    /// <summary>The bytes received of each file of the shown batch.</summary>
    private readonly Dictionary<string, long> mReceivedByFile = [];
    /// <summary>The latest batch, whose progress the player sees.</summary>
    private DownloadBatch? mShownBatch;
    private long mTotalReceived;
    /// <summary>The speed of the latest transfer, in bytes a second.</summary>
    private double mSpeed;
    private int mOverSpeedCount;
    /// <summary>
    /// A file that can't be downloaded, and the ID of the text that says why; null if there is no problem.
    /// </summary>
    private (string FileName, int MessageId)? mProblem;
    /// <summary>True if the progress has changed since the last call of <see cref="TakeProgress"/>.</summary>
    private bool mHasNewProgress;

    /// <summary>The progress of the latest batch.</summary>
    /// <param name="HasChanged">True if it has changed since the last call of <see cref="TakeProgress"/>.</param>
    /// <param name="Speed">The speed in bytes a second.</param>
    public readonly record struct Progress(
        bool HasChanged, int FinishedCount, int FileCount, long ReceivedBytes, long TotalBytes, double Speed,
        (string FileName, int MessageId)? Problem);

    public Progress GetProgress()
    {
        lock (mLock)
        {
            return new Progress(
                mHasNewProgress, mShownBatch?.FinishedCount ?? 0, mShownBatch?.FileCount ?? 0, mTotalReceived,
                mShownBatch?.TotalSize ?? 0, mSpeed, mProblem);
        }
    }

    /// <summary>Returns the progress and marks it as seen.</summary>
    public Progress TakeProgress()
    {
        lock (mLock)
        {
            Progress progress = GetProgress();
            mHasNewProgress = false;
            return progress;
        }
    }

    /// <summary>Updates the progress while a file is being transferred.</summary>
    /// <param name="bytes">All bytes that the transfer has received so far.</param>
    public void UpdateReceivedBytes(SWebClient client, long bytes)
    {
        FileInfoStruct file = client.fileInfo;
        long received = Math.Min(bytes, file.size);
        lock (mLock)
        {
            // Ignore transfers of another batch. The speed of a background transfer must always be known, because it is
            // limited.
            bool isInShownBatch = file.downloadId == mShownBatch?.Id;
            bool isBackgroundTransfer = client.isInChildThread;
            if (!isInShownBatch && !isBackgroundTransfer)
                return;
            mSpeed = received / Math.Max(client.ElapsedSeconds, MIN_TRANSFER_SECONDS);
            mHasNewProgress = true;
            // After a failure, a file starts again from 0. Only count the bytes that earlier tries hadn't received, so
            // that the progress bar never goes back.
            long receivedBefore = mReceivedByFile.GetValueOrDefault(file.name);
            if (received <= receivedBefore)
                return;
            mTotalReceived += received - receivedBefore;
            mReceivedByFile[file.name] = received;
        }
    }

    /// <summary>Compares the transfer speed with a limit.</summary>
    /// <param name="allowedSpeed">Bytes a second.</param>
    /// <returns>
    /// How many calls in a row have found the speed above the limit, up to <paramref name="maxCount"/>.
    /// </returns>
    public int UpdateOverSpeedCount(double allowedSpeed, int maxCount)
    {
        lock (mLock)
        {
            bool isTooFast = mSpeed > allowedSpeed;
            mOverSpeedCount = isTooFast ? Math.Min(mOverSpeedCount + 1, maxCount) : 0;
            return mOverSpeedCount;
        }
    }

    /// <summary>Marks a file as finished in all batches that contain it.</summary>
    /// <returns>The IDs of the batches that are finished now.</returns>
    public List<long> FinishFile(FileInfoStruct file)
    {
        lock (mLock)
        {
            var finishedIds = new List<long>();
            foreach (DownloadBatch batch in mBatches.Values)
            {
                bool isBatchFinished = batch.MarkFileAndCheckIfFinished(file);
                if (isBatchFinished)
                    finishedIds.Add(batch.Id);
            }
            foreach (long id in finishedIds)
                mBatches.Remove(id);
            mHasNewProgress = true;
            return finishedIds;
        }
    }

    /// <summary>Adds a batch and shows its progress from now on.</summary>
    private void ShowBatch(DownloadBatch batch)
    {
        mBatches[batch.Id] = batch;
        mShownBatch = batch;
        mReceivedByFile.Clear();
        mTotalReceived = 0;
        mHasNewProgress = true;
    }
}
