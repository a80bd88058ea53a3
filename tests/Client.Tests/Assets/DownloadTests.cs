using System.Diagnostics;
using Engine;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Downloads while the game runs. The package lacks the bundles FAR1 to FAR4 and the scene MEADOW. FAR4 and MEADOW
/// depend on FAR3.
/// </summary>
public sealed class DownloadTests : PackedTest
{
    private const string NEAR = "resources_near";
    private const string FAR1 = "resources_far1";
    private const string FAR2 = "resources_far2";
    private const string FAR3 = "resources_far3";
    private const string FAR4 = "resources_far4";
    private const string MEADOW = "scene_meadow";
    private const int MISSING_BUNDLES = 5;

    private readonly WebServer mServer;
    private long mLastFrame = Stopwatch.GetTimestamp();

    public DownloadTests()
    {
        WriteContent("resources/Near/near.txt", "near");
        WriteContent("resources/Far1/far.txt", "far 1");
        WriteContent("resources/Far2/far.txt", "far 2");
        WriteContent("resources/Far3/far.txt", "far 3");
        WriteContent("resources/Far3/need.prefab", "{}");
        WriteContent("resources/Far4/far.prefab", """{ "children": [ { "name": "a", "from": "Far3/need.prefab" } ] }""");
        WriteContent("tables/initial_package.json", """
            {
              "resources_far1.assets": { "grade": 3 }, "resources_far2.assets": { "grade": 0 },
              "resources_far3.assets": { "grade": 1 }, "resources_far4.assets": { "grade": 2 },
              "scene_meadow.assets": { "scene": true }
            }
            """);
        WriteContent("tables/scene.json", """{ "1": { "sceneName": "meadow", "scenePath": "Assets/Scene/meadow.scene" } }""");
        WriteContent("scene/meadow.scene", """{ "children": [ { "name": "a", "from": "Far3/need.prefab" } ] }""");
        WriteContent("publish.json", """{ "notInPackage": ["resources_far*", "scene_meadow*"] }""");
        PublishAndStart();
        mServer = new WebServer(Path.Combine(OutputFolder, Publisher.WEB)) { RecordsPaths = true };
        GlobalContext.appMgr.cdnUrl = mServer.Address;
        Versions.InitMissResourceFiles();
    }

    /// <summary>
    /// The game's time is never faster than real time. Otherwise a download could exceed its time limit on a busy
    /// machine.
    /// </summary>
    protected override float FrameTime
    {
        get
        {
            long last = mLastFrame;
            mLastFrame = Stopwatch.GetTimestamp();
            return Math.Min(base.FrameTime, (float)Stopwatch.GetElapsedTime(last, mLastFrame).TotalSeconds);
        }
    }

    private static HttpDownloadMgr Downloads => GlobalContext.downloadMgr;

    /// <summary>
    /// The bundles that the client has requested from the server, sorted, because several are transferred at the same
    /// time.
    /// </summary>
    private IEnumerable<string> SortedRequests =>
        mServer.RequestedPaths.Select(path => Path.GetFileNameWithoutExtension(path)!).Order();

    [Fact]
    public void Lists_of_bundles_are_downloaded_in_order_with_their_dependencies()
    {
        Assert.Equal(MISSING_BUNDLES, Versions.GetMissingABsCount());

        long first = Downloads.DownLoadAbList([FAR4, NEAR], downloadId: 0);
        long second = Downloads.DownLoadAbList([FAR1], downloadId: 0);
        long third = Downloads.DownLoadAbList([FAR2], downloadId: 0);
        Until(() => GetIds(KxEventType.OnAllAbListDownloaded).Count() == 3);

        // The first event reports that the files of a list are there, the second one that its bundles are loaded.
        Assert.Equal([first, second, third], GetIds(KxEventType.OnDownloadFileComplete));
        Assert.Equal([first, second, third], GetIds(KxEventType.OnAllAbListDownloaded));
        // FAR4 depends on FAR3, and the package already has NEAR.
        Assert.Equal([FAR1, FAR2, FAR3, FAR4], SortedRequests);
        Assert.True(Bundles.IsAbLoaded(FAR4));
        Assert.True(Bundles.IsAbLoaded(NEAR));
        Assert.Equal("far 1", ResourceHelper.LoadTxt("Far1/far.txt"));
    }

    [Fact]
    public void A_list_that_needs_no_work_has_the_id_0()
    {
        LoadBundles(NEAR);

        Assert.Equal(0, Downloads.DownLoadAbList([], downloadId: 0));
        Assert.Equal(0, Downloads.DownLoadAbList([NEAR], downloadId: 0));
    }

    [Fact]
    public void The_end_of_a_list_is_never_reported_before_its_id_is_returned()
    {
        ExpectErrors("Can not get load info");

        // There is nothing to download, so the list could end at once.
        long id = Downloads.DownLoadAbList(["nothing"], downloadId: 0);
        Assert.Empty(RaisedEvents);

        Until(() => GetIds(KxEventType.OnAllAbListDownloaded).Any());
        Assert.Equal([id], GetIds(KxEventType.OnAllAbListDownloaded));
    }

    [Fact]
    public void A_scene_is_downloaded_with_its_dependencies_and_only_once()
    {
        LoadTables();

        KxCoroutine.Execute(Downloads.DownloadSceneAB(20, "meadow"));
        Assert.True(Downloads.IsDownloadingSceneAB);
        Until(() => GetIds(KxEventType.OnDownloadFileComplete).Any());
        Assert.False(Downloads.IsDownloadingSceneAB);
        RunToEnd(Downloads.DownloadSceneAB(21, "meadow"));

        Assert.Equal([20, 21], GetIds(KxEventType.OnDownloadFileComplete));
        // The scene depends on FAR3.
        Assert.Equal([FAR3, MEADOW], SortedRequests);
    }

    [Fact]
    public void A_list_waits_for_a_scene_without_reaching_its_time_limit()
    {
        LoadTables();
        mServer.Faults.Add(new WebFault(WebFaultKind.Slow, "meadow", Times: 1));
        KxCoroutine.Execute(Downloads.DownloadSceneAB(20, "meadow"));
        Until(() => mServer.RequestedPaths.Count > 0);

        long list = Downloads.DownLoadAbList([FAR1, FAR3], downloadId: 0);
        // 15 seconds, which is more than the 10 that a list may take.
        Step(frames: 3, seconds: 5);
        Until(() => GetIds(KxEventType.OnAllAbListDownloaded).Any());

        Assert.Equal([20, list], GetIds(KxEventType.OnDownloadFileComplete));
        // The scene depends on FAR3, so this file isn't requested again for the list.
        Assert.Equal([FAR1, FAR3, MEADOW], SortedRequests);
    }

    [Fact]
    public void The_download_of_all_missing_files_continues_after_a_list()
    {
        bool isFinished = false;
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnAllResourcesDownloaded, new ParamsDelegate(_ => isFinished = true));
        // The first two transfers fail, so their files are requested again.
        mServer.Faults.Add(new WebFault(WebFaultKind.Disconnect, "far", Times: 2));

        Downloads.DownloadAllMissingABs();
        Assert.True(Downloads.IsDownloadingAllMissingABs());
        Until(() => mServer.RequestedPaths.Count > 0);
        // A list interrupts the download of all files, because a player waits for it.
        Downloads.DownLoadAbList([FAR2], downloadId: 0);
        Until(() => isFinished);

        Assert.Equal(0, Versions.GetMissingABsCount());
        Assert.Equal(0, Downloads.GetMissingABsDownloadSize(isAfter: true));
        Assert.Single(GetIds(KxEventType.OnAllAbListDownloaded));
        Assert.False(Downloads.IsDownloadingAllMissingABs());
        // Every bundle that the package lacks was requested, not only FAR2.
        Assert.Equal(MISSING_BUNDLES, SortedRequests.Distinct().Count());
    }

    [Fact]
    public void The_download_of_all_missing_files_also_ends_if_a_requested_list_contains_the_last_ones()
    {
        bool isFinished = false;
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnAllResourcesDownloaded, new ParamsDelegate(_ => isFinished = true));
        // Together with their dependency FAR3, these are all missing files.
        Downloads.DownLoadAbList([FAR1, FAR2, FAR4, MEADOW], downloadId: 0);
        Until(() => mServer.RequestedPaths.Count > 0);

        Downloads.DownloadAllMissingABs();
        Until(() => isFinished);

        Assert.False(Downloads.IsDownloadingAllMissingABs());
    }

    [Fact]
    public void A_download_that_is_stopped_before_its_first_transfer_does_not_start()
    {
        Downloads.DownloadAllMissingABs();
        Step();

        Downloads.StopAllDownload();
        Assert.False(Downloads.IsDownloadingAllMissingABs());
        // The workers would start after 60 frames.
        Step(100);

        Assert.Empty(SortedRequests);

        // The download is paused, so it can be resumed.
        Downloads.RecoverDownloadMissingABs();
        Assert.True(Downloads.IsDownloadingAllMissingABs());
    }

    [Fact]
    public void A_tool_can_wait_for_a_single_file()
    {
        const int SUCCESS = 0;
        const int FAILURE = -1;
        VersionFile.FileInfoStruct file = Versions.GetFileVerInfo(FAR1)!;
        mServer.Faults.Add(new WebFault(WebFaultKind.Corrupt, "far1", Times: 1));

        // The first response is damaged.
        Assert.Equal(FAILURE, Downloads.DownFile(file, timeOut: 5000));
        Assert.Single(Errors);
        Assert.False(File.Exists(file.sdFilePath));

        Assert.Equal(SUCCESS, Downloads.DownFile(file, timeOut: 5000));
        Step();
        Assert.False(Versions.IsMissingResourceFile(file.name));
    }

    [Fact]
    public void A_file_that_the_server_lacks_is_requested_with_growing_pauses_and_the_player_sees_an_error()
    {
        ExpectErrors("download failed");
        string published = Directory.GetFiles(OutputFolder, "resources_far1.assets", SearchOption.AllDirectories).Single(
            file => file.Contains("/web/"));
        File.Move(published, published + ".away");

        StartDownload(9, [Versions.GetFileVerInfo(FAR1)!]);
        // WaitWithLongFrames adds the time of each request for the file.
        List<double> requestTimes = [];
        WaitWithLongFrames(() => requestTimes.Count > 0 && GlobalContext.progressInfo.error is not null);
        Assert.Contains($"{MessageCode.ERROR_RESOURCES_DOWNLOAD_AB}", GlobalContext.progressInfo.error);

        // Check the pauses between the first eight requests.
        WaitWithLongFrames(() => requestTimes.Count == 8);
        for (int failures = 1; failures < requestTimes.Count; failures++)
        {
            double pause = requestTimes[failures] - requestTimes[failures - 1];
            Assert.True(
                pause > RetryDelay.GetSeconds(failures) - 0.1, $"Requested after {string.Join(", ", requestTimes)} seconds");
        }
        Assert.All(Errors, error => Assert.StartsWith("download failed fileName:resources_far1.assets;", error));

        File.Move(published + ".away", published);
        WaitWithLongFrames(() => GetIds(KxEventType.OnDownloadFileComplete).Any());
        Assert.Null(GlobalContext.progressInfo.error);

        // Runs frames until the condition is true, and adds the time of each new request to the list. The pauses last a
        // minute together, which would be too many frames of the usual length for a slow machine.
        void WaitWithLongFrames(Func<bool> isDone) => Poll.Until(() =>
        {
            Step(frames: 1, seconds: 0.08f);
            // Ignore other files: a client of another test may still look for a server that had the same port before.
            int requestCount = SortedRequests.Count(bundle => bundle == FAR1);
            if (requestCount > requestTimes.Count)
                requestTimes.Add(Time.RealNow);
            return isDone();
        });
    }

    /// <summary>
    /// The server doesn't have the old version any more, so the client must not request it again and again.
    /// </summary>
    [Fact]
    public void If_the_old_version_of_a_file_fails_the_new_one_is_downloaded()
    {
        ExpectErrors("download failed");
        VersionFile.FileInfoStruct newFile = Versions.GetFileVerInfo(FAR1)!;
        // No content has this checksum, so each download of the old version fails.
        var oldFile = new VersionFile.FileInfoStruct
        {
            name = newFile.name,
            md5 = new string('0', newFile.md5.Length),
            grade = 1,
        };
        ReplaceMissingFile(newFile, oldFile);
        // The response is slow, so the old version is still being downloaded when the new one replaces it below.
        mServer.Faults.Add(new WebFault(WebFaultKind.Slow, "far1", Times: 1));
        Downloads.DownloadMissingABs(downId: 0);
        Until(() => SortedRequests.Contains(FAR1));

        ReplaceMissingFile(oldFile, newFile);
        Downloads.DownloadMissingABs(downId: 0);

        Until(() => !Versions.IsMissingResourceFile(newFile.name));

        static void ReplaceMissingFile(VersionFile.FileInfoStruct replaced, VersionFile.FileInfoStruct added)
        {
            Versions.UpdateMissingResourceFile(replaced);
            Versions.AddMissingResourceFile(added);
        }
    }

    [Fact]
    public void The_shown_progress_only_changes_between_two_frames()
    {
        VersionFile.FileInfoStruct file = Versions.GetFileVerInfo(FAR1)!;
        StartDownload(9, [file]);
        Step();
        // This is a copy, because ProgressInfo is a struct.
        GlobalContext.ProgressInfo shown = GlobalContext.progressInfo;

        // The download ends on another thread while no frame passes.
        Poll.Until(() => Versions.IsFileInSd(file, isNeedCheckMD5: true));
        Assert.Equal(shown, GlobalContext.progressInfo);

        Step();
        Assert.Equal(file.size, GlobalContext.progressInfo.downloadedSize);
        Assert.Equal(file.size, GlobalContext.progressInfo.totalSize);
    }

    [Fact]
    public void A_hot_update_that_hangs_for_a_minute_starts_again_with_the_missing_files()
    {
        // The time limit of a small update, in seconds.
        const int TIME_LIMIT = 60;
        mServer.Faults.Add(new WebFault(WebFaultKind.NoAnswer, "far1", Times: 1));
        // Core files belong to the hot update.
        foreach (VersionFile.FileInfoStruct file in Versions.GetAfterUpdateList())
            file.fileType = FileType.CORE;
        Versions.InitMissResourceFiles();
        Downloads.isHotUpdate = true;
        double start = Time.RealNow;
        KxCoroutine.Execute(Downloads.DownloadFiles(9, Versions.GetCoreUpdateList(), silent: false, isHotFix: true));
        // All files are requested, and only the one without an answer is still missing.
        Until(() => Versions.GetCoreUpdateList().Count == 1 && mServer.RequestedPaths.Count == MISSING_BUNDLES);

        // Before the time limit, no file is requested again.
        while (Time.RealNow < start + TIME_LIMIT - 10)
            Step(frames: 1, seconds: 5);
        Assert.Equal(MISSING_BUNDLES, mServer.RequestedPaths.Count);

        // After it, only the missing file is.
        Step(frames: 2, seconds: 10);
        Until(() => GetIds(KxEventType.OnDownloadFileComplete).Any());
        Assert.Equal([9], GetIds(KxEventType.OnDownloadFileComplete));
        string requestedAgain = Assert.Single(mServer.RequestedPaths.Skip(MISSING_BUNDLES));
        Assert.Equal(FAR1, Path.GetFileNameWithoutExtension(requestedAgain));
    }

    [Fact]
    public void A_new_login_does_not_wait_for_a_download_of_the_last_one()
    {
        mServer.Faults.Add(new WebFault(WebFaultKind.NoAnswer, "far1", Times: 1));
        StartDownload(8, Versions.GetAfterUpdateList());
        // Only the file without an answer is still missing, so this download never ends.
        Until(() => Versions.GetMissingABsCount() == 1);

        Downloads.DoClean();
        StartDownload(9, Versions.GetAfterUpdateList());
        Until(() => GetIds(KxEventType.OnDownloadFileComplete).Any());

        Assert.Equal([9], GetIds(KxEventType.OnDownloadFileComplete));
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    private static void StartDownload(long id, List<VersionFile.FileInfoStruct> files) =>
        KxCoroutine.Execute(Downloads.DownloadFiles(id, files, silent: true, isHotFix: false));

    /// <summary>Returns the IDs of the events of one type, in their order.</summary>
    private IEnumerable<long> GetIds(KxEventType type) =>
        RaisedEvents.Where(raised => raised.Type == type).Select(raised => raised.Id);
}
