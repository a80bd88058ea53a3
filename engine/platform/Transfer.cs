using System.Buffers;
using System.Diagnostics;
using System.Net;
using System.Security.Cryptography;

namespace Engine;

/// <summary>
/// Fetches one address, over http, https or from a file. The sender has <see cref="Patience"/> for the beginning of the
/// answer, and again for each further part of it.
/// </summary>
internal sealed class Transfer(string address) : IDisposable
{
    private static HttpClient mClient = MakeClient(int.MaxValue);

    private readonly CancellationTokenSource mStop = new();
    private readonly long mStart = Stopwatch.GetTimestamp();
    private CancellationTokenSource? mPatience;
    private long mReceived;

    /// <summary>The most connections to one server at a time; for transfers that start from now on.</summary>
    public static int ConnectionLimit { set => mClient = MakeClient(value); }

    public bool KeepAlive { get; set; } = true;
    /// <summary>Never without end: a server can take a connection and then forget about it.</summary>
    public TimeSpan Patience { get; set; } = TimeSpan.FromSeconds(30);
    /// <summary>So many bytes make such a part: a server can also keep an answer going with a byte now and then.</summary>
    public long Part { get; set; } = 1;
    /// <summary>For all of it.</summary>
    public TimeSpan Longest { get; set; } = TimeSpan.MaxValue;
    public HttpMethod Method { get; set; } = HttpMethod.Get;
    public HttpContent? Body { get; set; }
    public List<(string Name, string Value)> Headers { get; } = [];

    public HttpResponseMessage? Answer { get; private set; }
    public long Received => Interlocked.Read(ref mReceived);
    /// <summary>−1 until it is known, and where the sender doesn't say.</summary>
    public long Total { get; private set; } = -1;
    /// <summary>Called on a pool thread whenever a piece has arrived.</summary>
    public Action? Progressed { get; set; }
    /// <summary>Bytes that may come; a server can send without end, and a small answer can unpack into a huge one.</summary>
    public long Most { get; set; } = long.MaxValue;
    /// <summary>Takes in what comes, if somebody wants a checksum.</summary>
    public IncrementalHash? Checksum { get; set; }
    public bool IsStopped => mStop.IsCancellationRequested;

    public void Stop() => mStop.Cancel();

    public void Dispose()
    {
        Answer?.Dispose();
        Body?.Dispose();
        mPatience?.Dispose();
    }

    /// <summary>Waits for the beginning of the answer; <see cref="Answer"/> then says what came.</summary>
    /// <exception cref="HttpRequestException">The address is of no kind that can be fetched, or nobody is there.</exception>
    public async Task<Stream> Open()
    {
        Uri uri = Parse();
        mPatience = CancellationTokenSource.CreateLinkedTokenSource(mStop.Token);
        mPatience.CancelAfter(Shorter(Patience));
        Answer = uri.IsFile ? OpenFile(uri.LocalPath) : await mClient.SendAsync(
            Request(uri), HttpCompletionOption.ResponseHeadersRead, mPatience.Token);
        Total = Answer.Content.Headers.ContentLength ?? -1;
        return await Answer.Content.ReadAsStreamAsync(mPatience.Token);
    }

    /// <summary>Takes the rest of the answer into a stream.</summary>
    public async Task Copy(Stream from, Stream to)
    {
        byte[] piece = ArrayPool<byte>.Shared.Rent(256 * 1024);
        TimeSpan left = Patience;
        long part = 0;
        try
        {
            while (true)
            {
                long start = Stopwatch.GetTimestamp();
                mPatience!.CancelAfter(Shorter(left));
                int count = await from.ReadAsync(piece, mPatience.Token);
                // What is done with it here costs the sender no time.
                mPatience.CancelAfter(Timeout.InfiniteTimeSpan);
                if (count == 0)
                    return;
                part += count;
                left -= Stopwatch.GetElapsedTime(start);
                if (part >= Part)
                    (part, left) = (0, Patience);
                if (Received + count > Most)
                    throw new HttpRequestException($"more than {Most} bytes came");
                // Handing a piece to yet another thread costs more than writing it.
                to.Write(piece.AsSpan(0, count));
                Checksum?.AppendData(piece, 0, count);
                Interlocked.Add(ref mReceived, count);
                Progressed?.Invoke();
            }
        }
        finally
        {
            ArrayPool<byte>.Shared.Return(piece);
        }
    }

    /// <summary>Takes the rest of the answer into a file, which appears only when it is whole.</summary>
    public Task Save(Stream from, string file) => Files.ReplaceAsync(file, async to =>
    {
        await Copy(from, to);
        mStop.Token.ThrowIfCancellationRequested();
    }, isLasting: false);

    /// <summary>Takes the rest of the answer into a file from a position on.</summary>
    public async Task Continue(Stream from, string file, long position)
    {
        // The transfer that was stopped before this one may not have let go yet.
        using var to = new FileStream(file, FileMode.OpenOrCreate, FileAccess.Write, FileShare.ReadWrite);
        to.SetLength(position);
        to.Position = position;
        await Copy(from, to);
    }

    /// <summary>What went wrong, for people.</summary>
    public string Describe(Exception e) => e switch
    {
        OperationCanceledException when IsStopped => "aborted",
        OperationCanceledException when Received > 0 && Part > 1 =>
            $"only {Received} bytes came in {Stopwatch.GetElapsedTime(mStart).TotalSeconds:0.#} seconds",
        OperationCanceledException => $"nothing came for {Patience.TotalSeconds:0.#} seconds",
        _ => e.Message,
    };

    /// <summary>A time, or what is left for the whole.</summary>
    private TimeSpan Shorter(TimeSpan time)
    {
        TimeSpan left = Longest - Stopwatch.GetElapsedTime(mStart);
        return TimeSpan.FromTicks(Math.Max(0, Math.Min(time.Ticks, left.Ticks)));
    }

    private static HttpClient MakeClient(int connectionLimit) => new(new SocketsHttpHandler
    {
        AutomaticDecompression = DecompressionMethods.All,
        Proxy = new OutsideProxy(),
        PooledConnectionLifetime = TimeSpan.FromMinutes(5),
        MaxConnectionsPerServer = connectionLimit,
    })
    { Timeout = System.Threading.Timeout.InfiniteTimeSpan };

    /// <summary>Addresses come from servers and settings too, so a wrong one is a failed transfer like any other.</summary>
    private Uri Parse() => Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) &&
        (uri.Scheme == Uri.UriSchemeHttp || uri.Scheme == Uri.UriSchemeHttps || uri.IsFile)
            ? uri
            : throw new HttpRequestException($"not a http, https or file address: {address}");

    private HttpRequestMessage Request(Uri uri)
    {
        var request = new HttpRequestMessage(Method, uri) { Content = Body };
        request.Headers.ConnectionClose = !KeepAlive;
        foreach ((string name, string value) in Headers)
        {
            if (request.Headers.TryAddWithoutValidation(name, value))
                continue;
            request.Content?.Headers.Remove(name);
            if (request.Content?.Headers.TryAddWithoutValidation(name, value) != true)
                throw new HttpRequestException($"the header {name} can't be sent");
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

    /// <summary>The machine's proxy, but never for the machine itself.</summary>
    private sealed class OutsideProxy : IWebProxy
    {
        public ICredentials? Credentials { get; set; }
        public Uri? GetProxy(Uri destination) => HttpClient.DefaultProxy.GetProxy(destination);
        public bool IsBypassed(Uri host) => host.IsLoopback || HttpClient.DefaultProxy.IsBypassed(host);
    }
}
