/*
 * Runs WebRequest and FileDownload against a FixedResponseServer, which answers with raw HTTP
 * text, and checks the status, the error and the files that remain. A request usually passes
 * through SendAndWait, which polls until it is done, and a download through Download, which turns
 * the Completed event into a task. A delayed part is sent only on SendDelayedPart. Where a test
 * doesn't call that, the connection stays open without further data, whereas a server without a
 * delayed part ends the connection after its text.
 */
using Xunit;

namespace Engine.Tests.Platform;

public sealed class WebRequestTests : IDisposable
{
    /// <summary>
    /// The empty line that ends the headers is missing, so each user can add headers and has to add
    /// that line itself.
    /// </summary>
    private const string OK = "HTTP/1.1 200 OK\r\nX-Kind: test\r\n";
    /// <summary>The headers and the first half of a response with the text "helloworld".</summary>
    private const string FIRST_HALF = OK + "Content-Length: 10\r\n\r\nhello";
    private const string SECOND_HALF = "world";

    private readonly TestFolder mFolder = new();

    /// <summary>
    /// Nothing here creates the folder "deep", so a download has to do it before it can write.
    /// </summary>
    private string Target => Path.Combine(mFolder, "deep", "file.bin");

    public void Dispose() => mFolder.Dispose();

    /// <summary>
    /// An error status sets Error to the code and the reason of the status line, but the body stays
    /// readable in Text.
    /// </summary>
    [Theory]
    [InlineData(OK + "Content-Length: 5\r\n\r\nhello", 200, "hello", null)]
    [InlineData("HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\ngone", 404, "gone", "404 Not Found")]
    public void A_finished_request_has_the_status_the_text_and_the_error_of_the_response(
        string response, int status, string text, string? error)
    {
        using var server = new FixedResponseServer(response);

        using WebRequest request = SendAndWait(WebRequest.Get(server.Address));

        Assert.Equal(status, request.Status);
        Assert.Equal(text, request.Text);
        Assert.Equal(error, request.Error);
    }

    [Fact]
    public void A_server_can_not_redirect_a_request_to_a_file_of_the_player()
    {
        string file = Path.Combine(mFolder, "secret");
        File.WriteAllText(file, "secret");
        using var server = new FixedResponseServer($"HTTP/1.1 302 Found\r\nLocation: file://{file}\r\nContent-Length: 0\r\n\r\n");

        using WebRequest request = SendAndWait(WebRequest.Get(server.Address));

        Assert.NotNull(request.Error);
        Assert.Empty(request.Text);
    }

    [Fact]
    public void A_request_can_send_a_form_and_headers()
    {
        using var server = new FixedResponseServer(OK + "Content-Length: 0\r\n\r\n");
        // An unescaped & would start a second field, so it has to arrive as %26.
        var form = new Dictionary<string, string> { ["name"] = "a&b" };

        using WebRequest request = SendAndWait(WebRequest.Post(server.Address, form).AddHeader("X-Token", "7"));

        Assert.Null(request.Error);
        Assert.StartsWith("POST / ", server.LastRequest);
        Assert.Contains("X-Token: 7", server.LastRequest);
        Assert.EndsWith("name=a%26b", server.LastRequest);
    }

    [Fact]
    public void A_downloaded_file_appears_only_when_it_is_complete()
    {
        using var server = new FixedResponseServer(FIRST_HALF, delayedPart: SECOND_HALF);
        using WebRequest request = WebRequest.Get(server.Address).SaveTo(Target).Send();

        // Waits for exactly the 5 bytes of the first half. The server holds back the rest, so the
        // state can't change during the next two checks, and 5 of 10 bytes give a progress of 0.5.
        Poll.Until(() => request.BytesReceived == 5, "the first half");
        Assert.Equal(0.5f, request.Progress);
        Assert.False(File.Exists(Target));

        server.SendDelayedPart();
        WaitFor(request);
        Assert.Equal("helloworld", File.ReadAllText(Target));
    }

    [Fact]
    public void An_interrupted_download_ends_with_an_error_and_leaves_no_file()
    {
        // The connection ends after 5 of the 10 announced bytes, which must not pass for a
        // complete file.
        using var server = new FixedResponseServer(FIRST_HALF);

        using WebRequest request = SendAndWait(WebRequest.Get(server.Address).SaveTo(Target));

        Assert.NotNull(request.Error);
        Assert.Empty(Directory.GetFiles(Path.GetDirectoryName(Target)!));
    }

    [Fact]
    public async Task A_download_that_exceeds_its_largest_size_ends_with_an_error_and_leaves_no_file()
    {
        // Without a Content-Length, the size is only known by counting the received bytes. The
        // delayed part keeps the connection open, so the end must come from the limit of 100.
        using var server = new FixedResponseServer(OK + "\r\n" + new string('x', 1000), delayedPart: "more");
        using var download = new FileDownload { MaxBytes = 100 };

        (Exception? error, _) = await Download(download, server.Address);

        Assert.Equal("the response has more than 100 bytes", error!.Message);
        Assert.Empty(Directory.GetFiles(Path.GetDirectoryName(Target)!));
    }

    [Fact]
    public void A_request_fails_if_the_server_stops_sending()
    {
        using var server = new FixedResponseServer(FIRST_HALF, delayedPart: SECOND_HALF);

        using WebRequest request = SendAndWait(WebRequest.Get(server.Address).SetTimeout(0.1f));

        Assert.Equal("received no data for 0.1 seconds", request.Error);
    }

    [Fact]
    public void A_request_with_limits_fails_if_the_whole_response_takes_too_long()
    {
        // The 5 received bytes satisfy a smallest part of 1 byte, so the 0.1 seconds for the whole
        // response are the limit that counts here.
        using var server = new FixedResponseServer(FIRST_HALF, delayedPart: SECOND_HALF);

        using WebRequest request = SendAndWait(WebRequest.Get(server.Address).SetLimits(maxBytes: 1000, maxSeconds: 0.1f, minPartSize: 1));

        Assert.NotNull(request.Error);
    }

    [Fact]
    public void A_request_with_limits_fails_if_too_few_bytes_arrive_within_the_timeout()
    {
        // 5 bytes within the timeout of one second are fewer than the 100 required, while the
        // other two limits, 1000 bytes and 60 seconds, are far from reached.
        using var server = new FixedResponseServer(FIRST_HALF, delayedPart: SECOND_HALF);

        using WebRequest request = SendAndWait(
            WebRequest.Get(server.Address).SetTimeout(1).SetLimits(maxBytes: 1000, maxSeconds: 60, minPartSize: 100));

        // The first half contains "hello".
        Assert.StartsWith("received only 5 bytes", request.Error);
    }

    [Fact]
    public void A_request_with_limits_fails_if_the_response_is_too_large()
    {
        using var server = new FixedResponseServer(OK + "\r\n" + new string('x', 5000), delayedPart: "x");

        using WebRequest request = SendAndWait(WebRequest.Get(server.Address).SetLimits(maxBytes: 1000, maxSeconds: 60, minPartSize: 1));

        Assert.Equal("the response has more than 1000 bytes", request.Error);
    }

    [Fact]
    public void An_aborted_request_ends_at_once()
    {
        using var server = new FixedResponseServer(FIRST_HALF, delayedPart: SECOND_HALF);
        using WebRequest request = WebRequest.Get(server.Address).Send();

        request.Abort();

        Assert.True(request.IsDone);
        Assert.Equal("aborted", request.Error);
    }

    [Fact]
    public void A_request_can_read_a_file()
    {
        // In an address, a # would start the fragment and cut off the path, so the space and the #
        // must be escaped there and decoded again for the file system.
        string file = Path.Combine(mFolder, "a b#.txt");
        // Editors write this byte order mark at the start of a file. It isn't a part of the text.
        File.WriteAllText(file, "\ufeffhere");

        using WebRequest request = SendAndWait(WebRequest.Get(new UriBuilder("file", "") { Path = file }.Uri.AbsoluteUri));
        Assert.Equal(200, request.Status);
        Assert.Equal("here", request.Text);
        Assert.Null(request.Error);

        using WebRequest requestForMissing = SendAndWait(WebRequest.Get($"file://{mFolder}/none"));
        Assert.Equal(404, requestForMissing.Status);
    }

    [Theory]
    [InlineData("ftp://127.0.0.1/x")]
    [InlineData("nonsense")]
    [InlineData("http://")]
    public async Task An_unsupported_address_ends_a_transfer_with_an_error(string address)
    {
        using WebRequest request = SendAndWait(WebRequest.Get(address));
        // No response exists, so the status stays 0. Send doesn't throw for a bad address but ends
        // the request with an error.
        Assert.Equal(0, request.Status);
        Assert.Equal($"this isn't a valid http, https or file address: {address}", request.Error);

        using var download = new FileDownload();
        (Exception? error, _) = await Download(download, address);
        Assert.IsType<HttpRequestException>(error);
    }

    [Fact]
    public async Task A_successful_download_reports_no_error()
    {
        // The response is complete, but the delayed part keeps the connection open. The download must not wait for it.
        using var server = new FixedResponseServer(FIRST_HALF + SECOND_HALF, delayedPart: " ");
        using var download = new FileDownload();

        (Exception? error, bool isCancelled) = await Download(download, server.Address);

        Assert.Null(error);
        Assert.False(isCancelled);
        Assert.True(File.Exists(Target));
        // The task ends within the Completed handler, so IsBusy has to be false before that event
        // is raised.
        Assert.False(download.IsBusy);
    }

    [Fact]
    public async Task A_download_reports_an_error_status_of_the_server_and_leaves_no_file()
    {
        // The response is complete, but the delayed part keeps the connection open. The download must not wait for it.
        using var server = new FixedResponseServer("HTTP/1.1 500 Broken\r\nContent-Length: 0\r\n\r\n", delayedPart: " ");
        using var download = new FileDownload();

        (Exception? error, bool isCancelled) = await Download(download, server.Address);

        Assert.IsType<HttpRequestException>(error);
        Assert.False(isCancelled);
        Assert.False(File.Exists(Target));
        Assert.False(download.IsBusy);
    }

    [Fact]
    public async Task A_cancelled_download_reports_no_error_and_leaves_no_file()
    {
        using var server = new FixedResponseServer(FIRST_HALF, delayedPart: SECOND_HALF);
        using var download = new FileDownload();
        // The first bytes cause this call, so the download is cancelled while it is certainly
        // under way and the second half is still missing.
        download.ProgressChanged += (_, _) => download.Cancel();

        (Exception? error, bool isCancelled) = await Download(download, server.Address);

        Assert.Null(error);
        Assert.True(isCancelled);
        Assert.False(File.Exists(Target));
        Assert.False(download.IsBusy);
    }

    /// <summary>Downloads an address to <see cref="Target"/>, and returns the arguments of the event at the end.</summary>
    private async Task<(Exception? Error, bool IsCancelled)> Download(FileDownload download, string address)
    {
        var end = new TaskCompletionSource<(Exception? Error, bool IsCancelled)>();
        // The handler is added before Start, because a download with an invalid address may end at
        // once. SetResult throws an exception if the event comes twice, so a download object
        // serves one call only.
        download.Completed += (error, isCancelled) => end.SetResult((error, isCancelled));
        download.Start(address, Target);
        return await end.Task;
    }

    /// <summary>
    /// Expects a request that wasn't sent yet and returns the same object, so the caller has to
    /// dispose of it.
    /// </summary>
    private static WebRequest SendAndWait(WebRequest request)
    {
        request.Send();
        WaitFor(request);
        return request;
    }

    /// <summary>
    /// IsDone also becomes true after a failure, so callers have to check Error themselves.
    /// </summary>
    private static void WaitFor(WebRequest request) => Poll.Until(() => request.IsDone, "the end of the request");
}
