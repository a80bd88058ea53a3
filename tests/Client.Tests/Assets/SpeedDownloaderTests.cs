using System.Collections;
using Kestrun.Game;
using Kestrun.Server;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Tests.Assets;

public sealed class SpeedDownloaderTests : PackedTest
{
    private readonly WebServer mServer;
    private readonly ResSpeedDownloader mDownloader = new();
    private readonly List<(string Name, bool IsGood)> mEnded = [];
    private readonly List<FileInfoStruct> mFiles = [];

    public SpeedDownloaderTests()
    {
        Install();
        foreach (int size in (int[])[150_000, 1_000])
        {
            byte[] bytes = [.. Enumerable.Range(0, size).Select(i => (byte)(i / 100))];
            Folder.Write($"Resources/f{size}", bytes);
            mFiles.Add(new() { name = $"f{size}", size = size });
        }
        mServer = new WebServer(Folder) { KeepsAsked = true };
        mDownloader.SetDownloadContext(Path.Combine(Folder, "got"), mServer.Address);
    }

    [Fact]
    public void A_paused_transfer_goes_on_from_what_has_come()
    {
        mServer.Faults.Add(new WebFault(WebTrouble.Slow, "f150000", 1));
        var routine = KxCoroutine.Execute(mDownloader.DownloadFiles(1, mFiles, End, _ => false, true))!;
        UpdateUntil(() =>
        {
            mDownloader.GetDownloadedInfo(out long received, out _, out _);
            return received > 20_000;
        });
        mDownloader.Pause();
        Step(40);
        Assert.Empty(mEnded);
        mDownloader.Continue();
        UpdateUntil(() => routine.IsDone);
        Assert.Equal([("f150000", true), ("f1000", true)], mEnded);
        Assert.Equal(3, mServer.Asked.Count);
        foreach (FileInfoStruct file in mFiles)
            Assert.Equal(File.ReadAllBytes(PathOf("", file)), File.ReadAllBytes(PathOf("got", file)));
    }

    [Fact]
    public void Failed_files_are_tried_again_if_the_owner_likes()
    {
        mServer.Faults.Add(new WebFault(WebTrouble.Refuse, "f1000", 2));
        var asked = new List<bool>();
        Run(mDownloader.DownloadFiles(1, mFiles, End, ask =>
        {
            asked.Add(ask);
            return true;
        }, true));
        Assert.Equal([true, false], asked);
        Assert.Equal([("f150000", true), ("f1000", false), ("f1000", true)], mEnded);
        Assert.True(mDownloader.IsFinish() && !mDownloader.hasError);
    }

    [Fact]
    public void A_cancelled_download_does_not_try_failed_files_again()
    {
        mServer.Faults.Add(new WebFault(WebTrouble.Slow, "f150000", 1));
        mServer.Faults.Add(new WebFault(WebTrouble.Refuse, "f1000", 2));
        mDownloader.SetMaxDownloadCount(2);
        var routine = KxCoroutine.Execute(mDownloader.DownloadFiles(1, mFiles, End, _ => false, true))!;
        UpdateUntil(() => mEnded.Count == 1);
        Step(2);
        mDownloader.CancelDownload();
        Assert.True(mDownloader.IsFinish());
        UpdateUntil(() => routine.IsDone);
        Assert.Equal([("f1000", false)], mEnded);
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    private string PathOf(string folder, FileInfoStruct file) => Path.Combine(Folder, folder, file.localFilePath);

    private IEnumerator End(long uid, FileInfoStruct file, bool successed, string? error, string downloadedPath,
        string url, ResSpeedDownloader.FileDownloadDoneCallback doneCallback, IResDownloader downloader)
    {
        mEnded.Add((file.name, successed));
        yield return null;
        doneCallback(file, successed);
    }

    private void UpdateUntil(Func<bool> isDone) => Until(() =>
    {
        mDownloader.Update();
        return isDone();
    });
}
