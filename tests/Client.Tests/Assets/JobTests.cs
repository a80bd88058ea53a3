using Engine;
using Kestrun.Game;
using Kestrun.Server;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>Work that goes on beside the frames: jobs on threads of their own, and requests.</summary>
public sealed class JobTests : ClientTest
{
    private readonly WebServer mServer;

    public JobTests()
    {
        Folder.Write("a.txt", "answer");
        mServer = new WebServer(Folder) { KeepsAsked = true };
        GlobalContext.Init(ContextType.Start);
    }

    [Fact]
    public void A_job_that_fails_says_so_and_stops_before_the_next_archive()
    {
        ExpectErrors();
        string[] archives = [Path.Combine(Folder, "a.txt"), Path.Combine(Folder, "never.7z")];
        var job = new DecompressJob(Path.Combine(Folder, "out"), archives, false);
        Finish(job);
        Assert.Equal($"DecompressJob failed. Can not decompress {archives[0]}, result:1.", job.Error);
        Assert.Equal((0, 1f), (job.ProcessedCount, job.Progress));
        Assert.Single(Errors);

        var nothing = new DecompressJob(Folder, [], true);
        Finish(nothing);
        Assert.Equal((null, 0, 1f), (nothing.Error, nothing.TotalCount, nothing.Progress));
    }

    [Fact]
    public void A_file_is_written_whole_and_only_once()
    {
        string file = Path.Combine(Folder, "big");
        byte[] data = new byte[25_000_000];
        data[^1] = 7;
        var job = new WriteFileJob(file, data);
        Finish(job);
        Assert.Equal(data, File.ReadAllBytes(file));
        Assert.Equal(1, job.Progress);
        File.Delete(file);
        Finish(job);
        Assert.False(File.Exists(file));
    }

    [Theory]
    [InlineData(1, 2, null)]
    [InlineData(2, 2, "503 Service Unavailable")]
    [InlineData(1, 0, "503 Service Unavailable")]
    public void An_address_is_tried_as_often_as_asked(int failures, int tries, string? error)
    {
        mServer.Faults.Add(new WebFault(WebTrouble.Refuse, "a.txt", failures));
        using var task = new WWWTask(mServer.Address + "a.txt", tries, false);
        Finish(KxCoroutine.Execute(task.Execute())!);
        Assert.Equal(error, task.www!.Error);
        if (error is null)
            Assert.Equal("answer", task.www.Text);
    }

    [Fact]
    public void A_cancelled_fetch_ends_without_a_result()
    {
        mServer.Faults.Add(new WebFault(WebTrouble.Silence));
        using var task = new WWWTask(mServer.Address + "a.txt", 3, true);
        Routine routine = KxCoroutine.Execute(task.Execute())!;
        Step(2);
        task.Cancell();
        Finish(routine);
        Assert.True(task.isCancelled && task.www is null);
    }

    [Fact]
    public void Requests_start_and_replies_are_told_one_in_a_frame()
    {
        var heard = new List<(long, string, int)>();
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnHttpResponse, (long id, string text) => heard.Add((id, text, Time.Frame)));
        string called = "";
        HttpManager requests = GlobalContext.httpManager;
        requests.Get(-5, mServer.Address + "a.txt");
        requests.Get(0, mServer.Address + "a.txt");
        requests.Get(mServer.Address + "a.txt", text => called = text);
        requests.Get(9, mServer.Address + "missing.txt");
        requests.Post(7, mServer.Address + "api/convert", new Dictionary<string, string> { ["player id"] = "1&2" });
        requests.AddResponseData(1, "x");
        requests.AddResponseData(2, "y");
        Step(2);
        Assert.Equal([1, 2], heard.Select(reply => reply.Item1));
        Assert.Equal(heard[0].Item3 + 1, heard[1].Item3);
        Assert.InRange(mServer.Asked.Count, 0, 2);
        Until(() => heard.Count == 4 && called != "", "all replies");
        Assert.Equal("answer", called);
        Assert.Equal([(-5, "answer"), (7, "")], heard.Skip(2).Select(reply => (reply.Item1, reply.Item2)).Order());
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    private void Finish(ThreadJob job) => Finish(KxCoroutine.Execute(job.Execute())!);

    private void Finish(Routine routine) => Until(() => routine.IsDone, "the end of the routine");
}
