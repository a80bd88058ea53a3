using System.Net;
using System.Net.Http.Headers;
using System.Text;

namespace Engine;

/// <summary>
/// One transfer over http, https or from a file address. It progresses on pool threads, also while the main thread
/// waits for it; a routine can yield it.
/// </summary>
public sealed class WebRequest : AsyncRequest, IDisposable
{
    /// <summary>Bytes of an answer of the web that is kept in memory. Larger ones go into files.</summary>
    private const long MOST_IN_MEMORY = 16 << 20;

    private readonly Transfer mTransfer;
    private string? mFile;
    private long? mPosition;
    private bool mIsSent;
    private int mEnded;
    private volatile bool mIsDone;

    private WebRequest(string address, HttpMethod method, HttpContent? body)
    {
        Address = address;
        mTransfer = new Transfer(address) { Method = method, Body = body };
    }

    public string Address { get; }

    public override bool IsDone { get => mIsDone; protected internal set => mIsDone = value; }

    /// <summary>0 to 1; stays 0 until the end where the sender doesn't tell the length.</summary>
    public override float Progress
    {
        get => IsDone ? 1 : mTransfer.Total > 0 ? Math.Min((float)mTransfer.Received / mTransfer.Total, 1) : 0;
        protected internal set => throw new NotSupportedException();
    }

    /// <summary>Null when all went well; any status but a success is an error too.</summary>
    public string? Error { get; private set; }
    /// <summary>0 until an answer came. Files answer 200 or 404.</summary>
    public int Status { get; private set; }
    public byte[] Bytes { get; private set; } = [];
    public string Text => TextAsset.Decode(Bytes);
    public long BytesReceived => mTransfer.Received;

    /// <summary>An address that is no http, https or file address is an error of the transfer.</summary>
    public static WebRequest Get(string address) => new(address, HttpMethod.Get, null);

    public static WebRequest Post(string address, IReadOnlyDictionary<string, string> form) =>
        new(address, HttpMethod.Post, new FormUrlEncodedContent(form));

    public static WebRequest Post(string address, byte[] body, string contentType)
    {
        var content = new ByteArrayContent(body);
        content.Headers.ContentType = MediaTypeHeaderValue.Parse(contentType);
        return new WebRequest(address, HttpMethod.Post, content);
    }

    public WebRequest Header(string name, string value)
    {
        mTransfer.Headers.Add((name, value));
        return this;
    }

    /// <summary>Writes the answer into a file instead of memory; the file appears only when it is whole.</summary>
    public WebRequest Into(string file)
    {
        mFile = file;
        return this;
    }

    /// <summary>
    /// Asks for the rest of a file and writes it where it belongs. What has come stays there, so that another request can
    /// go on from there.
    /// </summary>
    public WebRequest Into(string file, long position)
    {
        mPosition = position;
        return Into(file).Header("Range", $"bytes={position}-");
    }

    /// <summary>How long to wait for the answer, and for each further piece of it: half a minute unless set.</summary>
    public WebRequest Timeout(float seconds)
    {
        mTransfer.Patience = TimeSpan.FromSeconds(seconds);
        return this;
    }

    /// <summary>For an answer that is known to be small: what comes of it at all, and how long that may take.</summary>
    /// <param name="part">Bytes that have to come within each time-out.</param>
    public WebRequest AtMost(long bytes, float seconds, int part)
    {
        mTransfer.Most = bytes;
        mTransfer.Longest = TimeSpan.FromSeconds(seconds);
        mTransfer.Part = part;
        return this;
    }

    /// <summary>Begins the transfer.</summary>
    public WebRequest Send()
    {
        if (mIsSent)
            throw new InvalidOperationException($"{Address} was asked for already");
        mIsSent = true;
        _ = Task.Run(Run);
        return this;
    }

    /// <summary>Ends the transfer at once, with an error; harmless when it is over.</summary>
    public void Abort()
    {
        mTransfer.Stop();
        End("aborted");
    }

    public void Dispose() => Abort();

    private async Task Run()
    {
        try
        {
            Stream from = await mTransfer.Open();
            bool isGood = mTransfer.Answer!.IsSuccessStatusCode;
            var bytes = new MemoryStream();
            if (isGood && mPosition > 0 && mTransfer.Answer.StatusCode != HttpStatusCode.PartialContent)
                throw new HttpRequestException("the server sends only whole files");
            if (isGood && mPosition is { } position)
                await mTransfer.Continue(from, mFile!, position);
            else if (isGood && mFile is not null)
                await mTransfer.Save(from, mFile);
            else
            {
                if (!new Uri(Address).IsFile)
                    mTransfer.Most = Math.Min(mTransfer.Most, MOST_IN_MEMORY);
                await mTransfer.Copy(from, bytes);
            }
            End(isGood ? null : $"{(int)mTransfer.Answer.StatusCode} {mTransfer.Answer.ReasonPhrase}", bytes.ToArray());
        }
        catch (Exception e)
        {
            End(mTransfer.Describe(e));
        }
        finally
        {
            mTransfer.Dispose();
        }
    }

    /// <summary>The first end counts: an abort and the last piece may come at the same time.</summary>
    private void End(string? error, byte[]? bytes = null)
    {
        if (Interlocked.Exchange(ref mEnded, 1) != 0)
            return;
        Error = error;
        Status = (int)(mTransfer.Answer?.StatusCode ?? 0);
        Bytes = bytes ?? [];
        IsDone = true;
    }
}
