using System.Buffers;
using System.Diagnostics;
using System.Net;
using System.Security.Cryptography;

namespace Engine;

/// <summary>
/// Sends a request to one address, over http or https, or reads a file. <see cref="PartTimeout"/> limits how long the
/// sender may take for the start of the response, and again for each further part of it.
/// </summary>
internal sealed class Transfer(string address) : IDisposable
{
    private static HttpClient mClient = CreateClient(int.MaxValue);

    private readonly CancellationTokenSource mCancellation = new();
    private readonly long mStartTime = Stopwatch.GetTimestamp();
    private CancellationTokenSource? mTimeLimit;
    private long mReceived;

    /// <summary>
    /// The largest number of connections to one server at the same time. It applies to all transfers that start later.
    /// </summary>
    public static int ConnectionLimit { set => mClient = CreateClient(value); }

    public bool KeepAlive { get; set; } = true;
    /// <summary>
    /// The time limit for the start of the response, and again for each further part of it. There is always a limit,
    /// because a server may accept a connection and then never respond.
    /// </summary>
    public TimeSpan PartTimeout { get; set; } = TimeSpan.FromSeconds(30);
    /// <summary>
    /// The time limit starts again whenever this many bytes have arrived. With a larger value, a server can't keep a
    /// transfer alive with single bytes.
    /// </summary>
    public long MinPartSize { get; set; } = 1;
    /// <summary>The time limit for the whole transfer.</summary>
    public TimeSpan MaxDuration { get; set; } = TimeSpan.MaxValue;
    public HttpMethod Method { get; set; } = HttpMethod.Get;
    public HttpContent? Body { get; set; }
    public List<(string Name, string Value)> Headers { get; } = [];

    public HttpResponseMessage? Response { get; private set; }
    public long Received => Interlocked.Read(ref mReceived);
    /// <summary>The expected number of bytes; -1 if it isn't known yet or the sender doesn't report it.</summary>
    public long Total { get; private set; } = -1;
    /// <summary>Called on a background thread whenever data has arrived.</summary>
    public Action? Progressed { get; set; }
    /// <summary>
    /// The largest number of bytes to accept. A server could send data without end, and a small compressed response can
    /// become huge.
    /// </summary>
    public long MaxBytes { get; set; } = long.MaxValue;
    /// <summary>All received data is added to this checksum; null if none is needed.</summary>
    public IncrementalHash? Checksum { get; set; }
    public bool IsStopped => mCancellation.IsCancellationRequested;

    public void Stop() => mCancellation.Cancel();

    public void Dispose()
    {
        Response?.Dispose();
        Body?.Dispose();
        mTimeLimit?.Dispose();
    }

    /// <summary>
    /// Sends the request and waits for the start of the response. After that, <see cref="Response"/> contains the
    /// status and the headers.
    /// </summary>
    /// <exception cref="HttpRequestException">The address isn't supported, or the server can't be reached.</exception>
    public async Task<Stream> OpenResponse()
    {
        Uri uri = ParseAddress();
        mTimeLimit = CancellationTokenSource.CreateLinkedTokenSource(mCancellation.Token);
        mTimeLimit.CancelAfter(LimitToRemainingTime(PartTimeout));
        if (uri.IsFile)
        {
            Response = OpenFile(uri.LocalPath);
        }
        else
        {
            Response = await mClient.SendAsync(
                CreateRequest(uri), HttpCompletionOption.ResponseHeadersRead, mTimeLimit.Token);
        }
        Total = Response.Content.Headers.ContentLength ?? -1;
        return await Response.Content.ReadAsStreamAsync(mTimeLimit.Token);
    }

    /// <summary>Copies the rest of the response to a stream.</summary>
    public async Task CopyResponse(Stream from, Stream to)
    {
        byte[] buffer = ArrayPool<byte>.Shared.Rent(256 * 1024);
        // The time that is left for the current part, and the bytes of this part that have arrived.
        TimeSpan remainingTime = PartTimeout;
        long partSize = 0;
        try
        {
            while (true)
            {
                long start = Stopwatch.GetTimestamp();
                mTimeLimit!.CancelAfter(LimitToRemainingTime(remainingTime));
                int count = await from.ReadAsync(buffer, mTimeLimit.Token);
                // The time limit is for the server, so stop it while this method processes the data.
                mTimeLimit.CancelAfter(Timeout.InfiniteTimeSpan);
                if (count == 0)
                    return;
                partSize += count;
                remainingTime -= Stopwatch.GetElapsedTime(start);
                if (partSize >= MinPartSize)
                {
                    partSize = 0;
                    remainingTime = PartTimeout;
                }
                if (Received + count > MaxBytes)
                    throw new HttpRequestException($"the response has more than {MaxBytes} bytes");

                // Write synchronously, because passing the data to another thread would take longer than writing it.
                to.Write(buffer.AsSpan(0, count));
                Checksum?.AppendData(buffer, 0, count);
                Interlocked.Add(ref mReceived, count);
                Progressed?.Invoke();
            }
        }
        finally
        {
            ArrayPool<byte>.Shared.Return(buffer);
        }
    }

    /// <summary>Writes the rest of the response to a file, which only appears when it is complete.</summary>
    public Task SaveToFile(Stream from, string file) => Files.ReplaceAsync(file, async to =>
    {
        await CopyResponse(from, to);
        mCancellation.Token.ThrowIfCancellationRequested();
    }, isLasting: false);

    /// <summary>Writes the rest of the response into a file, beginning at a position in this file.</summary>
    public async Task AppendToFile(Stream from, string file, long position)
    {
        // An earlier transfer that was stopped may still have the file open, so allow shared access.
        using var to = new FileStream(file, FileMode.OpenOrCreate, FileAccess.Write, FileShare.ReadWrite);
        to.SetLength(position);
        to.Position = position;
        await CopyResponse(from, to);
    }

    /// <summary>Returns a readable description of an error.</summary>
    public string DescribeError(Exception e) => e switch
    {
        OperationCanceledException when IsStopped => "aborted",
        // With a larger part size than 1 byte, a transfer also fails if its data arrives too slowly.
        OperationCanceledException when Received > 0 && MinPartSize > 1 =>
            $"received only {Received} bytes in {Stopwatch.GetElapsedTime(mStartTime).TotalSeconds:0.#} seconds",
        OperationCanceledException => $"received no data for {PartTimeout.TotalSeconds:0.#} seconds",
        _ => e.Message,
    };

    /// <summary>Returns a time limit, or the time that is left for the whole transfer if that is shorter.</summary>
    private TimeSpan LimitToRemainingTime(TimeSpan time)
    {
        TimeSpan remaining = MaxDuration - Stopwatch.GetElapsedTime(mStartTime);
        return TimeSpan.FromTicks(Math.Max(0, Math.Min(time.Ticks, remaining.Ticks)));
    }

    private static HttpClient CreateClient(int connectionLimit) => new(new SocketsHttpHandler
    {
        AutomaticDecompression = DecompressionMethods.All,
        Proxy = new ProxyExceptLoopback(),
        PooledConnectionLifetime = TimeSpan.FromMinutes(5),
        MaxConnectionsPerServer = connectionLimit,
    })
    { Timeout = System.Threading.Timeout.InfiniteTimeSpan };

    /// <summary>
    /// Returns the address as an object. A wrong address causes the same kind of error as a failed transfer, because
    /// addresses also come from servers and settings.
    /// </summary>
    private Uri ParseAddress()
    {
        bool isSupported = Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) &&
            (uri.Scheme == Uri.UriSchemeHttp || uri.Scheme == Uri.UriSchemeHttps || uri.IsFile);
        if (!isSupported)
            throw new HttpRequestException($"this isn't a valid http, https or file address: {address}");
        return uri!;
    }

    private HttpRequestMessage CreateRequest(Uri uri)
    {
        var request = new HttpRequestMessage(Method, uri) { Content = Body };
        request.Headers.ConnectionClose = !KeepAlive;
        foreach ((string name, string value) in Headers)
        {
            bool isAdded = request.Headers.TryAddWithoutValidation(name, value);
            if (!isAdded && request.Content is not null)
            {
                // Headers such as "Content-Type" belong to the body, and may have a value there already.
                request.Content.Headers.Remove(name);
                isAdded = request.Content.Headers.TryAddWithoutValidation(name, value);
            }
            if (!isAdded)
                throw new HttpRequestException($"the header {name} isn't valid");
        }
        return request;
    }

    private static HttpResponseMessage OpenFile(string path)
    {
        if (!File.Exists(path))
            return new HttpResponseMessage(HttpStatusCode.NotFound);
        var content = new StreamContent(File.OpenRead(path));
        return new HttpResponseMessage(HttpStatusCode.OK) { Content = content };
    }

    /// <summary>The system's proxy, except for connections to this machine itself.</summary>
    private sealed class ProxyExceptLoopback : IWebProxy
    {
        public ICredentials? Credentials { get; set; }
        public Uri? GetProxy(Uri destination) => HttpClient.DefaultProxy.GetProxy(destination);
        public bool IsBypassed(Uri host) => host.IsLoopback || HttpClient.DefaultProxy.IsBypassed(host);
    }
}
