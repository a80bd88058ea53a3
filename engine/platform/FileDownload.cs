using System.Security.Cryptography;

namespace Engine;

/// <summary>
/// Downloads straight to a file, which appears only when it is whole. Its events are raised on background threads.
/// </summary>
public sealed class FileDownload : IDisposable
{
    private Transfer? mTransfer;

    /// <summary>Bytes received, and those expected (−1 where the sender doesn't say).</summary>
    public event Action<long, long>? ProgressChanged;
    /// <summary>The error, or null; and whether it was cancelled. The next download may start from here.</summary>
    public event Action<Exception?, bool>? Completed;

    /// <summary>For the answer, and for each further part of it.</summary>
    public float TimeoutSeconds { get; set; } = 30;
    /// <summary>Bytes a second below which a sender counts as silent.</summary>
    public int LowestSpeed { get; set; }
    /// <summary>Bytes after which the sender can't mean this file any more.</summary>
    public long Most { get; set; } = long.MaxValue;
    /// <summary>Off, each download has a connection of its own.</summary>
    public bool KeepAlive { get; set; } = true;
    /// <summary>The checksum of what has come, in hexadecimal; null until it is whole.</summary>
    public string? Md5 { get; private set; }
    public bool IsBusy => mTransfer is not null;

    /// <summary>The most connections to one server at a time, of all transfers that start from now on.</summary>
    public static int ConnectionLimit { set => Transfer.ConnectionLimit = value; }

    public void Start(string address, string file)
    {
        var transfer = new Transfer(address)
        {
            Patience = TimeSpan.FromSeconds(TimeoutSeconds),
            Part = Math.Max(1, (long)(LowestSpeed * TimeoutSeconds)),
            KeepAlive = KeepAlive,
            Most = Most,
        };
        if (Interlocked.CompareExchange(ref mTransfer, transfer, null) is not null)
            throw new InvalidOperationException("a download is running already");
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
            Stream from = await transfer.Open();
            transfer.Answer!.EnsureSuccessStatusCode();
            await transfer.Save(from, file);
            Md5 = Convert.ToHexString(checksum.GetHashAndReset());
        }
        catch (Exception e)
        {
            error = e is OperationCanceledException ? new TimeoutException(transfer.Describe(e), e) : e;
        }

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
