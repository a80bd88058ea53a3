using System.Collections;
using Engine;
using Kestrun.Game;
using Kestrun.Server;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Tests.Assets;

/// <summary>
/// The downloader that limits its speed. Each test downloads a large file first, and then a small one.
/// </summary>
public sealed class SpeedDownloaderTests : PackedTest
{
    private const string LARGE = "large";
    private const string SMALL = "small";

    private readonly WebServer mServer;
    private readonly ResSpeedDownloader mDownloader = new();
    private readonly List<FileInfoStruct> mFiles = [];
    /// <summary>The results that the downloader has reported.</summary>
    private readonly List<(string Name, bool IsDownloaded)> mResults = [];

    public SpeedDownloaderTests()
    {
        PublishAndStart();
        AddFile(LARGE, 150_000);
        AddFile(SMALL, 1_000);
        mServer = new WebServer(Folder) { RecordsPaths = true };
        mDownloader.SetDownloadContext(Path.Combine(Folder, "downloads"), mServer.Address);
    }

    [Fact]
    public void A_paused_transfer_continues_with_the_rest_of_the_file()
    {
        mServer.Faults.Add(new WebFault(WebFaultKind.Slow, LARGE, Times: 1));
        Routine download = StartDownload();
        UpdateUntil(() => GetReceivedBytes() > 20_000);

        mDownloader.Pause();
        Step(40);
        Assert.Empty(mResults);

        mDownloader.Continue();
        UpdateUntil(() => download.IsDone);
        Assert.Equal([(LARGE, true), (SMALL, true)], mResults);
        // Two requests for the large file, and one for the small one.
        Assert.Equal(3, mServer.RequestedPaths.Count);
        foreach (FileInfoStruct file in mFiles)
            Assert.Equal(File.ReadAllBytes(GetPath("", file)), File.ReadAllBytes(GetPath("downloads", file)));
    }

    [Fact]
    public void Failed_files_are_tried_again_if_the_owner_agrees()
    {
        // The downloader itself tries each file twice.
        mServer.Faults.Add(new WebFault(WebFaultKind.ErrorCode, SMALL, Times: 2));
        var retryCalls = new List<bool>();

        RunToEnd(mDownloader.DownloadFiles(uid: 1, mFiles, OnFileEnd, OnRetry, silent: true));

        // The first call asks whether to try again, and the second one reports that this starts.
        Assert.Equal([true, false], retryCalls);
        Assert.Equal([(LARGE, true), (SMALL, false), (SMALL, true)], mResults);
        Assert.True(mDownloader.IsFinish());
        Assert.False(mDownloader.hasError);

        bool OnRetry(bool askOrStart)
        {
            retryCalls.Add(askOrStart);
            return true;
        }
    }

    [Fact]
    public void A_cancelled_download_does_not_try_failed_files_again()
    {
        mServer.Faults.Add(new WebFault(WebFaultKind.Slow, LARGE, Times: 1));
        mServer.Faults.Add(new WebFault(WebFaultKind.ErrorCode, SMALL, Times: 2));
        // Download both files at the same time, so that the small one fails while the large one is still being
        // transferred.
        mDownloader.SetMaxDownloadCount(2);
        Routine download = StartDownload();
        UpdateUntil(() => mResults.Count == 1);
        Step(2);

        mDownloader.CancelDownload();
        Assert.True(mDownloader.IsFinish());

        UpdateUntil(() => download.IsDone);
        Assert.Equal([(SMALL, false)], mResults);
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    private void AddFile(string name, int size)
    {
        var file = new FileInfoStruct { name = name, size = size };
        byte[] content = [.. Enumerable.Range(0, size).Select(i => (byte)(i / 100))];
        Folder.Write(file.localFilePath, content);
        mFiles.Add(file);
    }

    private string GetPath(string folder, FileInfoStruct file) => Path.Combine(Folder, folder, file.localFilePath);

    /// <summary>Starts to download both files, without a second try for failed ones.</summary>
    private Routine StartDownload() =>
        KxCoroutine.Execute(mDownloader.DownloadFiles(uid: 1, mFiles, OnFileEnd, onRetryStartCallback: _ => false, silent: true))!;

    private long GetReceivedBytes()
    {
        mDownloader.GetDownloadedInfo(out long received, out _, out _);
        return received;
    }

    private IEnumerator OnFileEnd(long uid, FileInfoStruct file, bool successed, string? error, string downloadedPath,
        string url, ResSpeedDownloader.FileDownloadDoneCallback doneCallback, IResDownloader downloader)
    {
        mResults.Add((file.name, successed));
        yield return null;
        doneCallback(file, successed);
    }

    private void UpdateUntil(Func<bool> isDone) => Until(() =>
    {
        mDownloader.Update();
        return isDone();
    });
}
