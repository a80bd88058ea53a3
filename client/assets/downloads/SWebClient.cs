using System.Diagnostics;
using Engine;

namespace Kestrun.Game;

/// <summary>The transfer of one versioned file from the server. Its events are raised on background threads.</summary>
public sealed class SWebClient : IDisposable
{
    /// <summary>
    /// A transfer is cancelled when it has received more bytes than the file's size times this factor, plus
    /// <see cref="EXTRA_SIZE_ALLOWANCE"/>. The size may be that of the compressed file, so the file itself can be
    /// larger.
    /// </summary>
    private const int MAX_GROWTH_FACTOR = 20;
    private const long EXTRA_SIZE_ALLOWANCE = 1 << 20;

    /// <summary>
    /// The lowest speed in bytes a second. A slower transfer is cancelled, because another try may be faster.
    /// </summary>
    private const int MIN_SPEED = 512;

    private readonly FileDownload mDownload;
    private readonly long mStartTimestamp = Stopwatch.GetTimestamp();

    /// <param name="timeout">Milliseconds until the first data, and between further data.</param>
    /// <param name="isInChildThread">
    /// True if a worker thread starts the transfer, which then slows down while the game is busy.
    /// </param>
    public SWebClient(int timeout, VersionFile.FileInfoStruct fileInfo, bool isInChildThread)
    {
        this.fileInfo = fileInfo;
        this.isInChildThread = isInChildThread;
        mDownload = new FileDownload
        {
            TimeoutSeconds = timeout / 1000f,
            KeepAlive = false,
            MinSpeed = MIN_SPEED,
            MaxBytes = Math.Max(fileInfo.size, 0) * MAX_GROWTH_FACTOR + EXTRA_SIZE_ALLOWANCE,
        };
        mDownload.ProgressChanged += (received, _) => ProgressChanged?.Invoke(this, received);
        mDownload.Completed += (error, isCancelled) => Completed?.Invoke(this, error, isCancelled);
    }

    /// <summary>Raised with the number of bytes received so far.</summary>
    public event Action<SWebClient, long>? ProgressChanged;
    /// <summary>
    /// Raised when the transfer has ended, with the error (null if there was none), and with true if the transfer was
    /// cancelled.
    /// </summary>
    public event Action<SWebClient, Exception?, bool>? Completed;

    public VersionFile.FileInfoStruct fileInfo { get; }
    public bool isInChildThread { get; }
    /// <summary>The checksum of the received content; null until the transfer is complete.</summary>
    public string? Md5 => mDownload.Md5;
    public double ElapsedSeconds => Stopwatch.GetElapsedTime(mStartTimestamp).TotalSeconds;

    public void Start(string address, string file) => mDownload.Start(address, file);
    public void Dispose() => mDownload.Dispose();
}
