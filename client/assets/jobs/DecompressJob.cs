using System.Diagnostics;
using Engine;

namespace Kestrun;

/// <summary>
/// Unpacks 7z archives one after another, and stops at the first that fails. The archives don't tell how far they are,
/// so the progress is an estimate that never goes back.
/// </summary>
public sealed class DecompressJob(string destDirPath, string[]? srcFilePaths, bool deleteSrcFile) : ThreadJob
{
    /// <summary>Bytes a second.</summary>
    private const float MBPS = 2097152;

    private volatile string[]? mSrcFilePaths = srcFilePaths;
    private volatile int mFileCountDecompressed;
    private long mStartTime = Stopwatch.GetTimestamp();
    private volatile float mTotalSecs;

    public override int TotalCount => mSrcFilePaths?.Length ?? 0;
    public override int ProcessedCount => mFileCountDecompressed;

    public override float Progress
    {
        get
        {
            int total = TotalCount;
            int done = mFileCountDecompressed;
            if (done >= total)
                return 1;
            double seconds = Stopwatch.GetElapsedTime(Volatile.Read(ref mStartTime)).TotalSeconds;
            float part = mTotalSecs > 0 ? (float)Math.Min(1, seconds / mTotalSecs) : 0;
            return base.Progress = Math.Max(base.Progress, (done + part) / total);
        }
    }

    protected override void Run()
    {
        foreach (string archive in mSrcFilePaths ?? [])
        {
            try
            {
                if (!Unpack(archive))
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
        mTotalSecs = new FileInfo(archive).Length / MBPS;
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
