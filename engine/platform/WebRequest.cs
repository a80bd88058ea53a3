namespace Engine;

/// <summary>
/// One transfer over http, https or from a file address. It progresses on pool threads, also while the main thread
/// waits for it; a routine can yield it.
/// </summary>
public sealed class WebRequest : AsyncRequest, IDisposable
{
    private WebRequest() { }

    public static WebRequest Get(string address) => throw new NotImplementedException();
    public static WebRequest Post(string address, IReadOnlyDictionary<string, string> form) => throw new NotImplementedException();
    public static WebRequest Post(string address, byte[] body, string contentType) => throw new NotImplementedException();

    public string Address => throw new NotImplementedException();
    public WebRequest Header(string name, string value) => throw new NotImplementedException();
    /// <summary>Writes the answer into a file instead of memory; the file appears only when it is whole.</summary>
    public WebRequest Into(string file) => throw new NotImplementedException();
    public WebRequest Timeout(float seconds) => throw new NotImplementedException();
    /// <summary>Begins the transfer.</summary>
    public WebRequest Send() => throw new NotImplementedException();

    /// <summary>Null when all went well; a status from 400 on is an error too.</summary>
    public string? Error => throw new NotImplementedException();
    public int Status => throw new NotImplementedException();
    public string Text => throw new NotImplementedException();
    public byte[] Bytes => throw new NotImplementedException();
    public long BytesReceived => throw new NotImplementedException();
    public string? ResponseHeader(string name) => throw new NotImplementedException();
    public void Abort() => throw new NotImplementedException();
    public void Dispose() => throw new NotImplementedException();
}

/// <summary>Downloads straight to a file. Its events are raised on background threads.</summary>
public sealed class FileDownload : IDisposable
{
    public event Action<long, long>? ProgressChanged;
    /// <summary>The error, or null; and whether it was cancelled.</summary>
    public event Action<Exception?, bool>? Completed;
    public float TimeoutSeconds { get; set; } = 30;
    public bool IsBusy => throw new NotImplementedException();
    public void Start(string address, string file) => throw new NotImplementedException();
    public void Cancel() => throw new NotImplementedException();
    public void Dispose() => throw new NotImplementedException();
}
