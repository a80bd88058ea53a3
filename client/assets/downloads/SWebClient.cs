using System.Diagnostics;
using Engine;

namespace Kestrun.Game;

/// <summary>One versioned file on its way from the server. Its events come on threads of their own.</summary>
public sealed class SWebClient : IDisposable
{
    /// <summary>Versions may tell a file's size when packed, so it can be larger than they say; but not without end.</summary>
    private const int MOST_GROWTH = 20;
    private const long SMALL = 1 << 20;
    /// <summary>Bytes a second. Slower ones than this are dropped, for another try may be luckier.</summary>
    private const int LOWEST_SPEED = 512;

    private readonly FileDownload mDownload;
    private readonly long mStart = Stopwatch.GetTimestamp();

    /// <param name="timeout">Milliseconds, for the answer and for each further piece of it.</param>
    /// <param name="isInChildThread">A worker thread started it: it gives way to the game.</param>
    public SWebClient(int timeout, VersionFile.FileInfoStruct fileInfo, bool isInChildThread)
    {
        this.fileInfo = fileInfo;
        this.isInChildThread = isInChildThread;
        mDownload = new FileDownload
        {
            TimeoutSeconds = timeout / 1000f,
            KeepAlive = false,
            LowestSpeed = LOWEST_SPEED,
            Most = Math.Max(fileInfo.size, 0) * MOST_GROWTH + SMALL,
        };
        mDownload.ProgressChanged += (received, _) => ProgressChanged?.Invoke(this, received);
        mDownload.Completed += (error, isCancelled) => Completed?.Invoke(this, error, isCancelled);
    }

    public event Action<SWebClient, long>? ProgressChanged;
    /// <summary>The error, or null; and whether it was cancelled.</summary>
    public event Action<SWebClient, Exception?, bool>? Completed;

    public VersionFile.FileInfoStruct fileInfo { get; }
    public bool isInChildThread { get; }
    /// <summary>The checksum of what has come, once it is whole.</summary>
    public string? Md5 => mDownload.Md5;
    public double Seconds => Stopwatch.GetElapsedTime(mStart).TotalSeconds;

    public void Start(string address, string file) => mDownload.Start(address, file);
    public void Dispose() => mDownload.Dispose();
}
