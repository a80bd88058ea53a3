using Xunit;

namespace Engine.Tests.Platform;

public sealed class WebRequestTests : IDisposable
{
    private const string OK = "HTTP/1.1 200 OK\r\nX-Kind: test\r\n";

    private readonly TestFolder mFolder = new();

    private string Target => Path.Combine(mFolder, "deep", "file.bin");

    public void Dispose() => mFolder.Dispose();

    [Theory]
    [InlineData(OK + "Content-Length: 5\r\n\r\nhello", 200, "hello", null)]
    [InlineData("HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\ngone", 404, "gone", "404 Not Found")]
    public void An_answer_tells_its_status_text_and_error(string answer, int status, string text, string? error)
    {
        using var server = new AnswerServer(answer);
        using WebRequest request = Finished(WebRequest.Get(server.Address));
        Assert.Equal((status, text, error), (request.Status, request.Text, request.Error));
    }

    [Fact]
    public void A_server_cannot_lead_to_the_players_files()
    {
        string secret = Path.Combine(mFolder, "secret");
        File.WriteAllText(secret, "secret");
        using var server = new AnswerServer(
            $"HTTP/1.1 302 Found\r\nLocation: file://{secret}\r\nContent-Length: 0\r\n\r\n");
        using WebRequest request = Finished(WebRequest.Get(server.Address));
        Assert.NotNull(request.Error);
        Assert.Empty(request.Text);
    }

    [Fact]
    public void A_form_and_headers_reach_the_server()
    {
        using var server = new AnswerServer(OK + "Content-Length: 0\r\n\r\n");
        var form = new Dictionary<string, string> { ["name"] = "a&b" };
        using WebRequest request = Finished(WebRequest.Post(server.Address, form).AddHeader("X-Token", "7"));
        Assert.Null(request.Error);
        Assert.StartsWith("POST / ", server.Asked);
        Assert.Contains("X-Token: 7", server.Asked);
        Assert.EndsWith("name=a%26b", server.Asked);
    }

    [Fact]
    public void A_file_appears_only_when_it_is_whole()
    {
        using var server = new AnswerServer(OK + "Content-Length: 10\r\n\r\nhello", held: "world");
        using WebRequest request = WebRequest.Get(server.Address).SaveTo(Target).Send();
        Patience.Until(() => request.BytesReceived == 5, "the first half");
        Assert.Equal(0.5f, request.Progress);
        Assert.False(File.Exists(Target));

        server.Release();
        Finished(request, isSent: true);
        Assert.Equal("helloworld", File.ReadAllText(Target));
    }

    [Fact]
    public void What_breaks_off_is_an_error_and_leaves_no_file()
    {
        using var server = new AnswerServer(OK + "Content-Length: 10\r\n\r\nhello");
        using WebRequest request = Finished(WebRequest.Get(server.Address).SaveTo(Target));
        Assert.NotNull(request.Error);
        Assert.Empty(Directory.GetFiles(Path.GetDirectoryName(Target)!));
    }

    [Fact]
    public async Task A_sender_who_doesnt_end_is_cut_off_and_leaves_no_file()
    {
        using var server = new AnswerServer(OK + "\r\n" + new string('x', 1000), held: "more");
        using var download = new FileDownload { MaxBytes = 100 };
        var end = new TaskCompletionSource<Exception?>();
        download.Completed += (error, _) => end.SetResult(error);
        download.Start(server.Address, Target);
        Assert.Equal("more than 100 bytes came", (await end.Task)!.Message);
        Assert.Empty(Directory.GetFiles(Path.GetDirectoryName(Target)!));
    }

    [Fact]
    public void Silence_is_an_error_after_the_time_out()
    {
        using var server = new AnswerServer(OK + "Content-Length: 10\r\n\r\nhello", held: "world");
        using WebRequest request = Finished(WebRequest.Get(server.Address).SetTimeout(0.1f));
        Assert.Equal("nothing came for 0.1 seconds", request.Error);
    }

    [Fact]
    public void A_small_answer_has_a_size_and_a_time()
    {
        using var slow = new AnswerServer(OK + "Content-Length: 10\r\n\r\nhello", held: "world");
        using WebRequest late = Finished(WebRequest.Get(slow.Address).SetLimits(1000, 0.1f, 1));
        Assert.NotNull(late.Error);
        using var thin = new AnswerServer(OK + "Content-Length: 10\r\n\r\nhello", held: "world");
        using WebRequest little = Finished(WebRequest.Get(thin.Address).SetTimeout(1).SetLimits(1000, 60, 100));
        Assert.StartsWith("only 5 bytes came", little.Error);
        using var endless = new AnswerServer(OK + "\r\n" + new string('x', 5000), held: "x");
        using WebRequest large = Finished(WebRequest.Get(endless.Address).SetLimits(1000, 60, 1));
        Assert.Equal("more than 1000 bytes came", large.Error);
    }

    [Fact]
    public void An_aborted_request_is_over_at_once()
    {
        using var server = new AnswerServer(OK + "Content-Length: 10\r\n\r\nhello", held: "world");
        using WebRequest request = WebRequest.Get(server.Address).Send();
        request.Abort();
        Assert.True(request.IsDone);
        Assert.Equal("aborted", request.Error);
    }

    [Fact]
    public void Files_answer_like_servers()
    {
        string file = Path.Combine(mFolder, "a b#.txt");
        File.WriteAllText(file, "\ufeffhere");
        using WebRequest found = Finished(WebRequest.Get(new UriBuilder("file", "") { Path = file }.Uri.AbsoluteUri));
        Assert.Equal((200, "here", null), (found.Status, found.Text, found.Error));
        using WebRequest missing = Finished(WebRequest.Get($"file://{mFolder}/none"));
        Assert.Equal(404, missing.Status);
    }

    [Theory]
    [InlineData("ftp://127.0.0.1/x")]
    [InlineData("nonsense")]
    [InlineData("http://")]
    public async Task An_address_that_cant_be_fetched_is_a_failed_transfer(string address)
    {
        using WebRequest request = Finished(WebRequest.Get(address));
        Assert.Equal((0, $"not a http, https or file address: {address}"), (request.Status, request.Error));
        using var download = new FileDownload();
        var ended = new TaskCompletionSource<Exception?>();
        download.Completed += (error, _) => ended.SetResult(error);
        download.Start(address, Target);
        Assert.IsType<HttpRequestException>(await ended.Task);
    }

    [Theory]
    [InlineData(OK + "Content-Length: 10\r\n\r\nhelloworld", false, null)]
    [InlineData("HTTP/1.1 500 Broken\r\nContent-Length: 0\r\n\r\n", false, typeof(HttpRequestException))]
    [InlineData(OK + "Content-Length: 20\r\n\r\nhelloworld", true, null)]
    public async Task A_download_says_how_it_ended(string answer, bool isCancelled, Type? error)
    {
        using var server = new AnswerServer(answer, held: " ");
        using var download = new FileDownload();
        var ended = new TaskCompletionSource<(Exception? Error, bool IsCancelled)>();
        download.Completed += (e, cancelled) => ended.SetResult((e, cancelled));
        download.ProgressChanged += (received, _) =>
        {
            if (isCancelled && received == 10)
                download.Cancel();
        };
        download.Start(server.Address, Target);

        (Exception? Error, bool IsCancelled) end = await ended.Task;
        Assert.Equal((error, isCancelled), (end.Error?.GetType(), end.IsCancelled));
        Assert.Equal(error is null && !isCancelled, File.Exists(Target));
        Assert.False(download.IsBusy);
    }

    /// <summary>Waits as the main thread does where it has to.</summary>
    private static WebRequest Finished(WebRequest request, bool isSent = false)
    {
        if (!isSent)
            request.Send();
        Patience.Until(() => request.IsDone, "the end of the request");
        return request;
    }
}
