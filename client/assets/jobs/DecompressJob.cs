using System.Diagnostics;
using Engine;

namespace Kestrun;

/// <summary>
/// Unpacks 7z archives one after another, and stops at the first failure. The progress within an archive is estimated
/// from its size, because unpacking doesn't report any.
/// </summary>
public sealed class DecompressJob(string destDirPath, string[]? srcFilePaths, bool deleteSrcFile) : ThreadJob
{
    /// <summary>The assumed speed of unpacking.</summary>
    private const float BYTES_PER_SECOND = 2097152;

    private volatile string[]? mSrcFilePaths = srcFilePaths;
    private volatile int mFileCountDecompressed;
    /// <summary>The time at which the job began to unpack the current archive.</summary>
    private long mStartTime = Stopwatch.GetTimestamp();
    /// <summary>The estimated time for the current archive, in seconds.</summary>
    private volatile float mEstimatedSeconds;

    public override int TotalCount => mSrcFilePaths?.Length ?? 0;
    public override int ProcessedCount => mFileCountDecompressed;

    public override float Progress
    {
        get
        {
            int total = TotalCount;
            int finished = mFileCountDecompressed;
            if (finished >= total)
                return 1;
            float currentArchive = 0;
            if (mEstimatedSeconds > 0)
            {
                double seconds = Stopwatch.GetElapsedTime(Volatile.Read(ref mStartTime)).TotalSeconds;
                currentArchive = (float)Math.Min(1, seconds / mEstimatedSeconds);
            }
            // Never return less than last time.
            float progress = Math.Max(base.Progress, (finished + currentArchive) / total);
            base.Progress = progress;
            return progress;
        }
    }

    protected override void Run()
    {
        foreach (string archive in mSrcFilePaths ?? [])
        {
            try
            {
                bool isUnpacked = Unpack(archive);
                if (!isUnpacked)
                    return;
            }
            catch (Exception e)
            {
                Error = $"DecompressJob failed. src:{archive} exception:{e}.";
                return;
            }
        }
    }

    protected override void OnJobEnd()
    {
        mSrcFilePaths = null;
        base.OnJobEnd();
    }

    private bool Unpack(string archive)
    {
        Directory.CreateDirectory(destDirPath);
        mEstimatedSeconds = new FileInfo(archive).Length / BYTES_PER_SECOND;
        Volatile.Write(ref mStartTime, Stopwatch.GetTimestamp());
        int result = CommonHelper.KxExtract7z(archive, destDirPath);
        if (deleteSrcFile)
            Files.TryDelete(archive);
        if (result != 0)
        {
            Error = $"DecompressJob failed. Can not decompress {archive}, result:{result}.";
            return false;
        }
        mFileCountDecompressed++;
        return true;
    }
}
