using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Game;

/// <content>How far the batches are, and what the player should know.</content>
internal sealed partial class DownloadTable
{
    private readonly Dictionary<long, DownloadBatch> mBatches = [];
    /// <summary>Bytes received of each file of the batch that is shown.</summary>
    private readonly Dictionary<string, long> mReceived = [];
    private DownloadBatch? mShown;
    private long mTotalReceived;
    /// <summary>Bytes a second.</summary>
    private double mSpeed;
    private int mTimesTooFast;
    /// <summary>A file that the player waits for and that doesn't come, and the text that says so.</summary>
    private (string File, int Message)? mTrouble;
    /// <summary>What windows show isn't what is known any more.</summary>
    private bool mHasNews;

    /// <summary>Of the latest batch.</summary>
    public readonly record struct Progress(
        bool IsNew, int Done, int Count, long Received, long Size, double Speed, (string File, int Message)? Trouble);

    public Progress Look() => Look(isSeen: false);

    /// <summary>The main thread shows it: what hasn't changed when it comes again is no news.</summary>
    public Progress TakeNews() => Look(isSeen: true);

    /// <summary>So many bytes of a file have come.</summary>
    public void Note(SWebClient client, long bytes)
    {
        FileInfoStruct file = client.fileInfo;
        long received = Math.Min(bytes, file.size);
        lock (mLock)
        {
            if (!client.isInChildThread && file.downloadId != mShown?.Id)
                return;
            mSpeed = received / Math.Max(client.Seconds, 0.001);
            // Another try begins anew, but nobody wants to see the bar go back.
            long known = mReceived.GetValueOrDefault(file.name);
            mTotalReceived += Math.Max(received - known, 0);
            mReceived[file.name] = Math.Max(received, known);
            mHasNews = true;
        }
    }

    /// <summary>How often in a row the workers have been too fast, up to a limit.</summary>
    /// <param name="allowance">Bytes a second.</param>
    public int CountTooFast(double allowance, int most)
    {
        lock (mLock)
            return mTimesTooFast = mSpeed > allowance ? Math.Min(mTimesTooFast + 1, most) : 0;
    }

    /// <summary>A file is in use.</summary>
    /// <returns>The batches that end with it.</returns>
    public List<long> Finish(FileInfoStruct file)
    {
        lock (mLock)
        {
            List<long> ended = [.. mBatches.Values.Where(batch => batch.Finish(file)).Select(batch => batch.Id)];
            ended.ForEach(id => mBatches.Remove(id));
            mHasNews = true;
            return ended;
        }
    }

    /// <summary>Takes in a batch and shows its progress from now on.</summary>
    private void Show(DownloadBatch batch)
    {
        mBatches[batch.Id] = mShown = batch;
        mReceived.Clear();
        mTotalReceived = 0;
        mHasNews = true;
    }

    private Progress Look(bool isSeen)
    {
        lock (mLock)
        {
            var progress = new Progress(
                mHasNews, mShown?.Done ?? 0, mShown?.Count ?? 0, mTotalReceived, mShown?.Size ?? 0, mSpeed, mTrouble);
            mHasNews &= !isSeen;
            return progress;
        }
    }
}
