using System.Net;
using System.Net.Http.Headers;
using System.Text;

namespace Engine;

/// <summary>
/// A request over http or https, or to a file. It runs on background threads, even while the main thread waits for it.
/// A routine can yield it to wait for its end.
/// </summary>
public sealed class WebRequest : AsyncRequest, IDisposable
{
    /// <summary>
    /// The largest response from the web, in bytes, that is kept in memory. Larger ones must be written to files.
    /// </summary>
    private const long MAX_BYTES_IN_MEMORY = 16 << 20;

    private readonly Transfer mTransfer;
    /// <summary>The file to which the response is written; null to keep it in memory.</summary>
    private string? mFile;
    /// <summary>The position in the file at which the response begins; null to replace the whole file.</summary>
    private long? mPosition;
    private bool mIsSent;
    /// <summary>1 if the result has been set, and 0 before.</summary>
    private int mHasResult;
    private volatile bool mIsDone;

    private WebRequest(string address, HttpMethod method, HttpContent? body)
    {
        Address = address;
        mTransfer = new Transfer(address) { Method = method, Body = body };
    }

    public string Address { get; }

    public override bool IsDone { get => mIsDone; protected internal set => mIsDone = value; }

    /// <summary>The progress from 0 to 1. If the sender doesn't report the length, it stays 0 until the end.</summary>
    public override float Progress
    {
        get
        {
            if (IsDone)
                return 1;
            return mTransfer.Total > 0 ? Math.Min((float)mTransfer.Received / mTransfer.Total, 1) : 0;
        }
        protected internal set => throw new NotSupportedException();
    }

    /// <summary>The error; null on success. An HTTP status that doesn't mean success is also an error.</summary>
    public string? Error { get; private set; }
    /// <summary>The HTTP status; 0 before there is a response. Files have the status 200 or 404.</summary>
    public int Status { get; private set; }
    public byte[] Bytes { get; private set; } = [];
    public string Text => TextAsset.Decode(Bytes);
    public long BytesReceived => mTransfer.Received;

    /// <summary>
    /// Creates a request. If the address is wrong or not supported, the transfer will end with an error.
    /// </summary>
    public static WebRequest Get(string address) => new(address, HttpMethod.Get, body: null);

    public static WebRequest Post(string address, IReadOnlyDictionary<string, string> form) =>
        new(address, HttpMethod.Post, new FormUrlEncodedContent(form));

    public static WebRequest Post(string address, byte[] body, string contentType)
    {
        var content = new ByteArrayContent(body);
        content.Headers.ContentType = MediaTypeHeaderValue.Parse(contentType);
        return new WebRequest(address, HttpMethod.Post, content);
    }

    public WebRequest AddHeader(string name, string value)
    {
        mTransfer.Headers.Add((name, value));
        return this;
    }

    /// <summary>Writes the response to a file instead of memory. The file only appears when it is complete.</summary>
    public WebRequest SaveTo(string file)
    {
        mFile = file;
        return this;
    }

    /// <summary>
    /// Requests the rest of a file and adds it to the part that exists already. If the transfer is interrupted, the
    /// received data stays in the file, so that another request can continue there.
    /// </summary>
    public WebRequest SaveTo(string file, long position)
    {
        mPosition = position;
        return SaveTo(file).AddHeader("Range", $"bytes={position}-");
    }

    /// <summary>
    /// Sets the time limit for the start of the response, and again for each further part of it. The default is 30
    /// seconds.
    /// </summary>
    public WebRequest SetTimeout(float seconds)
    {
        mTransfer.PartTimeout = TimeSpan.FromSeconds(seconds);
        return this;
    }

    /// <summary>Limits the size and the duration of a response that should be small.</summary>
    /// <param name="minPartSize">The number of bytes that must arrive within each time limit; see <see cref="SetTimeout"/>.</param>
    public WebRequest SetLimits(long maxBytes, float maxSeconds, int minPartSize)
    {
        mTransfer.MaxBytes = maxBytes;
        mTransfer.MaxDuration = TimeSpan.FromSeconds(maxSeconds);
        mTransfer.MinPartSize = minPartSize;
        return this;
    }

    /// <summary>Begins the transfer.</summary>
    public WebRequest Send()
    {
        if (mIsSent)
            throw new InvalidOperationException($"the request to {Address} has already been sent");
        mIsSent = true;
        _ = Task.Run(Run);
        return this;
    }

    /// <summary>Ends the transfer at once, with an error. If it has ended already, this does nothing.</summary>
    public void Abort()
    {
        mTransfer.Stop();
        Complete("aborted");
    }

    public void Dispose() => Abort();

    private async Task Run()
    {
        try
        {
            Stream from = await mTransfer.OpenResponse();
            HttpResponseMessage response = mTransfer.Response!;
            bool isSuccess = response.IsSuccessStatusCode;
            bool isWholeFile = response.StatusCode != HttpStatusCode.PartialContent;
            if (isSuccess && mPosition > 0 && isWholeFile)
                throw new HttpRequestException("the server can't continue a partial download");

            // The page that a server sends with an error must not be written to the file.
            var bytes = new MemoryStream();
            if (isSuccess && mPosition is { } position)
            {
                await mTransfer.AppendToFile(from, mFile!, position);
            }
            else if (isSuccess && mFile is not null)
            {
                await mTransfer.SaveToFile(from, mFile);
            }
            else
            {
                if (!new Uri(Address).IsFile)
                    mTransfer.MaxBytes = Math.Min(mTransfer.MaxBytes, MAX_BYTES_IN_MEMORY);
                await mTransfer.CopyResponse(from, bytes);
            }

            string? error = isSuccess ? null : $"{(int)response.StatusCode} {response.ReasonPhrase}";
            Complete(error, bytes.ToArray());
        }
        catch (Exception e)
        {
            Complete(mTransfer.DescribeError(e));
        }
        finally
        {
            mTransfer.Dispose();
        }
    }

    /// <summary>
    /// Sets the result. Only the first call counts, because the transfer may be aborted just when it ends.
    /// </summary>
    private void Complete(string? error, byte[]? bytes = null)
    {
        // The request may be aborted just when the response arrives. Then the first result counts.
        bool hasResult = Interlocked.Exchange(ref mHasResult, 1) != 0;
        if (hasResult)
            return;
        Error = error;
        Status = (int)(mTransfer.Response?.StatusCode ?? 0);
        Bytes = bytes ?? [];
        IsDone = true;
    }
}
