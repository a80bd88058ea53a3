/*
 * Runs thread jobs, single downloads and queued web requests inside a started client, against a
 * local web server that serves the test's own folder. The constructor writes the one file to be
 * served, starts the server and initialises the client, so a test only has to set up its faults
 * and its work. Jobs and downloads run as coroutines that RunToEnd waits for, while requests
 * through the HTTP manager advance with Step or Until and report by event or callback.
 */
using Engine;
using Kestrun.Game;
using Kestrun.Server;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>Work that takes several frames: jobs on threads of their own, and web requests.</summary>
public sealed class JobTests : ClientTest
{
    private readonly WebServer mServer;

    public JobTests()
    {
        Folder.Write("a.txt", "answer");
        mServer = new WebServer(Folder) { RecordsPaths = true };
        GlobalContext.Init(ContextType.Start);
    }

    private string AnswerUrl => mServer.Address + "a.txt";

    [Fact]
    public void Unpacking_stops_at_the_first_archive_that_fails()
    {
        ExpectErrors();
        string noArchive = Path.Combine(Folder, "a.txt");
        // The first path exists but holds plain text, and the second was never created. If the job
        // went on after the first failure, the second archive would fail too and change the error
        // or the number of errors.
        string[] archives = [noArchive, Path.Combine(Folder, "second.7z")];
        var job = new DecompressJob(Path.Combine(Folder, "out"), archives, deleteSrcFile: false);

        RunToEnd(job);

        Assert.Equal($"DecompressJob failed. Can not decompress {noArchive}, result:1.", job.Error);
        Assert.Equal(0, job.ProcessedCount);
        Assert.Single(Errors);
    }

    [Fact]
    public void Unpacking_no_archives_is_successful()
    {
        var job = new DecompressJob(Folder, [], deleteSrcFile: true);

        RunToEnd(job);

        Assert.Null(job.Error);
        Assert.Equal(0, job.TotalCount);
        // With nothing to unpack, progress must still be 1 and not the result of dividing 0 by 0.
        Assert.Equal(1, job.Progress);
    }

    [Fact]
    public void A_large_file_is_written_completely()
    {
        // More than two of the parts of 10 MB in which the job writes.
        byte[] data = new byte[25_000_000];
        // The last byte lies in the third, shorter part. As it isn't zero, a file whose end was
        // only reserved but not written would differ.
        data[^1] = 7;
        string file = Path.Combine(Folder, "large");
        var job = new WriteFileJob(file, data);

        RunToEnd(job);

        Assert.Equal(data, File.ReadAllBytes(file));
        Assert.Equal(1, job.Progress);
    }

    [Fact]
    public void A_job_that_has_finished_does_not_run_again()
    {
        string file = Path.Combine(Folder, "small");
        var job = new WriteFileJob(file, [1]);
        RunToEnd(job);
        // Without the file, a second run would show itself by creating it again.
        File.Delete(file);

        RunToEnd(job);

        Assert.False(File.Exists(file));
    }

    [Theory]
    [InlineData(1, 2, null)]
    [InlineData(2, 2, "503 Service Unavailable")]
    // There is always at least one try.
    [InlineData(1, 0, "503 Service Unavailable")]
    public void A_download_fails_if_all_its_tries_fail(int failures, int tries, string? expectedError)
    {
        // The server spoils only this number of responses. With 1 failure and 2 tries, the second
        // try gets "answer"; with 2 and 2, none is left.
        mServer.Faults.Add(new WebFault(WebFaultKind.ErrorCode, "a.txt", failures));
        using var task = new WWWTask(AnswerUrl, tries, askForRetryAfterFailed: false);

        RunToEnd(KxCoroutine.Execute(task.Execute())!);

        Assert.Equal(expectedError, task.www!.Error);
        Assert.Equal(expectedError is null ? "answer" : "", task.www.Text);
    }

    [Fact]
    public void A_cancelled_download_has_no_result()
    {
        mServer.Faults.Add(new WebFault(WebFaultKind.NoAnswer));
        using var task = new WWWTask(AnswerUrl, tryCount: 3, askForRetryAfterFailed: true);
        Routine download = KxCoroutine.Execute(task.Execute())!;
        Step(2);

        // Tries are left and a retry question is allowed, yet cancelling must end the routine
        // without either.
        task.Cancell();
        RunToEnd(download);

        Assert.True(task.isCancelled);
        Assert.Null(task.www);
    }

    [Fact]
    public void Only_one_request_starts_in_each_frame()
    {
        for (int id = 1; id <= 5; id++)
            GlobalContext.httpManager.Get(id, AnswerUrl);

        Step(2);

        // After two frames, two of the five requests have started. They may not have reached the server yet.
        Assert.InRange(mServer.RequestedPaths.Count, 0, 2);
    }

    [Fact]
    public void Only_one_response_is_reported_in_each_frame()
    {
        var frames = new List<int>();
        GlobalContext.eventDispatcher.Register(KxEventType.OnHttpResponse, (long _, string _) => frames.Add(Time.Frame));
        // Both responses are queued before the next frame, so only the dispatching can put them
        // into different frames.
        GlobalContext.httpManager.AddResponseData(1, "x");
        GlobalContext.httpManager.AddResponseData(2, "y");

        Step(3);

        Assert.Equal(2, frames.Count);
        Assert.Equal(frames[0] + 1, frames[1]);
    }

    [Fact]
    public void A_response_is_reported_to_the_callback_or_with_the_id_of_its_request()
    {
        var responses = new List<(long Id, string Text)>();
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnHttpResponse, (long id, string text) => responses.Add((id, text)));
        string textForCallback = "";
        HttpManager requests = GlobalContext.httpManager;

        requests.Get(AnswerUrl, text => textForCallback = text);
        // Neither a request with the ID 0 nor a failed one is reported.
        requests.Get(0, AnswerUrl);
        requests.Get(9, mServer.Address + "missing.txt");
        requests.Get(-5, AnswerUrl);
        requests.Post(7, mServer.Address + "api/convert", new Dictionary<string, string> { ["player id"] = "1&2" });
        // The responses can arrive in any order, so the check below sorts them by ID, which puts
        // -5 before 7.
        Until(() => responses.Count == 2 && textForCallback != "", "all responses");

        Assert.Equal("answer", textForCallback);
        // The server answers each post with an empty text.
        Assert.Equal([(-5, "answer"), (7, "")], responses.Order());
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    private void RunToEnd(ThreadJob job) => RunToEnd(KxCoroutine.Execute(job.Execute())!);

    /// <summary>
    /// A routine is also done when its work has failed, so the tests check the outcome themselves.
    /// </summary>
    private void RunToEnd(Routine routine) => Until(() => routine.IsDone, "the end of the routine");
}
