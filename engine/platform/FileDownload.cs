using System.Security.Cryptography;

namespace Engine;

/// <summary>
/// Downloads an address to a file, which only appears when it is complete. The events are raised on background threads.
/// </summary>
public sealed class FileDownload : IDisposable
{
    private Transfer? mTransfer;

    /// <summary>
    /// Raised when data has arrived. The arguments are the number of bytes that were received so far, and the expected
    /// number, which is -1 if the sender doesn't report it.
    /// </summary>
    public event Action<long, long>? ProgressChanged;
    /// <summary>
    /// Raised at the end. The first argument is the error; null if the download succeeded or was cancelled. The second
    /// one is true if it was cancelled. A handler may start the next download.
    /// </summary>
    public event Action<Exception?, bool>? Completed;

    /// <summary>
    /// The longest time, in seconds, to wait for the start of the response, and then for each further part of it.
    /// <see cref="MinSpeed"/> decides how large a part must be.
    /// </summary>
    public float TimeoutSeconds { get; set; } = 30;
    /// <summary>
    /// The lowest accepted speed, in bytes per second. The download fails if its average speed over
    /// <see cref="TimeoutSeconds"/> is lower.
    /// </summary>
    public int MinSpeed { get; set; }
    /// <summary>The largest number of bytes to accept. A response with more bytes can't be the expected file.</summary>
    public long MaxBytes { get; set; } = long.MaxValue;
    /// <summary>True to use the same connection for several downloads.</summary>
    public bool KeepAlive { get; set; } = true;
    /// <summary>The MD5 checksum of the file in hexadecimal; null until the download is complete.</summary>
    public string? Md5 { get; private set; }
    public bool IsBusy => mTransfer is not null;

    /// <summary>
    /// The largest number of connections to one server at the same time. It applies to all transfers that start later.
    /// </summary>
    public static int ConnectionLimit { set => Transfer.ConnectionLimit = value; }

    public void Start(string address, string file)
    {
        var transfer = new Transfer(address)
        {
            PartTimeout = TimeSpan.FromSeconds(TimeoutSeconds),
            MinPartSize = Math.Max(1, (long)(MinSpeed * TimeoutSeconds)),
            KeepAlive = KeepAlive,
            MaxBytes = MaxBytes,
        };
        if (Interlocked.CompareExchange(ref mTransfer, transfer, null) is not null)
            throw new InvalidOperationException("a download is already running");
        transfer.Progressed = () => ProgressChanged?.Invoke(transfer.Received, transfer.Total);
        _ = Task.Run(() => Run(transfer, file));
    }

    public void Cancel() => mTransfer?.Stop();
    public void Dispose() => Cancel();

    private async Task Run(Transfer transfer, string file)
    {
        Exception? error = null;
        Md5 = null;
        try
        {
            using var checksum = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
            transfer.Checksum = checksum;
            Stream from = await transfer.OpenResponse();
            transfer.Response!.EnsureSuccessStatusCode();
            await transfer.SaveToFile(from, file);
            Md5 = Convert.ToHexString(checksum.GetHashAndReset());
        }
        catch (Exception e)
        {
            error = e is OperationCanceledException ? new TimeoutException(transfer.DescribeError(e), e) : e;
        }

        // Finish everything before the event, because a handler may start the next download.
        bool isCancelled = error is not null && transfer.IsStopped;
        transfer.Dispose();
        mTransfer = null;
        try
        {
            Completed?.Invoke(isCancelled ? null : error, isCancelled);
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }
}
