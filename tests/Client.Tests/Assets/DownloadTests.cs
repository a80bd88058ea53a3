using System.Diagnostics;
using Engine;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests.Assets;

/// <summary>What is fetched while playing: the package lacks some bundles.</summary>
public sealed class DownloadTests : PackedTest
{
    private readonly WebServer mServer;
    private long mLastFrame = Stopwatch.GetTimestamp();

    public DownloadTests()
    {
        Put("resources/Near/near.txt", "near");
        Put("resources/Far1/far.txt", "far 1");
        Put("resources/Far2/far.txt", "far 2");
        Put("resources/Far3/far.txt", "far 3");
        Put("resources/Far3/need.prefab", "{}");
        Put("resources/Far4/far.prefab", """{ "children": [ { "name": "a", "from": "Far3/need.prefab" } ] }""");
        Put("tables/initial_package.json", """
            {
              "resources_far1.assets": { "grade": 3 }, "resources_far2.assets": { "grade": 0 },
              "resources_far3.assets": { "grade": 1 }, "resources_far4.assets": { "grade": 2 },
              "scene_meadow.assets": { "scene": true }
            }
            """);
        Put("tables/scene.json", """{ "1": { "sceneName": "meadow", "scenePath": "Assets/Scene/meadow.scene" } }""");
        Put("scene/meadow.scene", """{ "children": [ { "name": "a", "from": "Far3/need.prefab" } ] }""");
        Put("publish.json", """{ "notInPackage": ["resources_far*", "scene_meadow*"] }""");
        Install();
        mServer = new WebServer(Path.Combine(Output, Publisher.WEB)) { KeepsAsked = true };
        GlobalContext.appMgr.cdnUrl = mServer.Address;
        Versions.InitMissResourceFiles();
    }

    /// <summary>
    /// The game's seconds are no shorter than the server's, or a busy machine would make it give up a list that is on its way.
    /// </summary>
    protected override float Pace
    {
        get
        {
            long last = mLastFrame;
            mLastFrame = Stopwatch.GetTimestamp();
            return Math.Min(base.Pace, (float)Stopwatch.GetElapsedTime(last, mLastFrame).TotalSeconds);
        }
    }

    private static HttpDownloadMgr Downloads => GlobalContext.downloadMgr;

    /// <summary>Several are on their way at a time, so their order is nobody's.</summary>
    private IEnumerable<string> Fetched =>
        mServer.Asked.Select(path => Path.GetFileNameWithoutExtension(path)!).Order();

    [Fact]
    public void Lists_are_fetched_one_after_another_with_what_they_need_and_then_loaded()
    {
        Assert.Equal(5, Versions.GetMissingABsCount());
        Assert.Equal(0, Downloads.DownLoadAbList([], 0));
        long first = Downloads.DownLoadAbList(["resources_far4", "resources_near"], 0);
        long second = Downloads.DownLoadAbList(["resources_far1.assets"], 0);
        long third = Downloads.DownLoadAbList(["resources_far2"], 0);
        Assert.Equal((1, 2, 3), (first, second, third));
        Until(() => Heard.Count(heard => heard.Type == KxEventType.OnAllAbListDownloaded) == 3);
        Assert.Equal([1, 2, 3], Ids(KxEventType.OnAllAbListDownloaded));
        Assert.Equal([1, 2, 3], Ids(KxEventType.OnDownloadFileComplete));
        Assert.Equal(["resources_far1", "resources_far2", "resources_far3", "resources_far4"], Fetched);
        Assert.True(Bundles.IsAbLoaded("resources_far4") && Bundles.IsAbLoaded("resources_near"));
        Assert.Equal("far 1", ResourceHelper.LoadTxt("Far1/far.txt"));
        Assert.Equal(0, Downloads.DownLoadAbList(["resources_far1"], 0));
    }

    [Fact]
    public void Whoever_asks_for_a_list_knows_its_number_before_he_hears_of_its_end()
    {
        ExpectErrors("Can not get load info");
        long id = Downloads.DownLoadAbList(["nothing"], 0);
        Assert.Empty(Heard);
        Until(() => Ids(KxEventType.OnAllAbListDownloaded).Any());
        Assert.Equal([id], Ids(KxEventType.OnAllAbListDownloaded));
    }

    [Fact]
    public void A_scene_brings_what_it_needs_and_ends_at_once_when_it_is_there()
    {
        Run(Bundles.LoadABs(["resources_config_stream"], 1, false, true, true));
        Run(GlobalContext.streamcfgManager.ReLoad());
        KxCoroutine.Execute(Downloads.DownloadSceneAB(20, "meadow"));
        Assert.True(Downloads.IsDownloadingSceneAB);
        Until(() => Ids(KxEventType.OnDownloadFileComplete).Any());
        Assert.False(Downloads.IsDownloadingSceneAB);
        Assert.Equal(["resources_far3", "scene_meadow"], Fetched);
        Run(Downloads.DownloadSceneAB(21, "meadow"));
        Assert.Equal([20, 21], Ids(KxEventType.OnDownloadFileComplete));
        Assert.Equal(2, Fetched.Count());
    }

    [Fact]
    public void A_list_waits_for_a_scene_as_long_as_that_takes()
    {
        Run(Bundles.LoadABs(["resources_config_stream"], 1, false, true, true));
        Run(GlobalContext.streamcfgManager.ReLoad());
        mServer.Faults.Add(new WebFault(WebTrouble.Slow, "meadow", 1));
        KxCoroutine.Execute(Downloads.DownloadSceneAB(20, "meadow"));
        Until(() => mServer.Asked.Count > 0);
        long list = Downloads.DownLoadAbList(["resources_far1", "resources_far3"], 0);
        // Longer than a list may take once it is its turn.
        Step(3, 5);
        Until(() => Ids(KxEventType.OnAllAbListDownloaded).Any());
        Assert.Equal([20, list], Ids(KxEventType.OnDownloadFileComplete));
        // One of them came with the scene.
        Assert.Equal(["resources_far1", "resources_far3", "scene_meadow"], Fetched);
    }

    [Fact]
    public void All_that_is_missing_comes_by_and_by_also_when_a_list_comes_between()
    {
        bool isOver = false;
        GlobalContext.eventDispatcher.Register(
            KxEventType.OnAllResourcesDownloaded, new ParamsDelegate(_ => isOver = true));
        mServer.Faults.Add(new WebFault(WebTrouble.CutOff, "far", 2));
        Downloads.DownloadAllMissingABs();
        Assert.True(Downloads.IsDownloadingAllMissingABs());
        Until(() => mServer.Asked.Count > 0);
        Downloads.DownLoadAbList(["resources_far2"], 0);
        Until(() => isOver);
        Assert.Equal((0, 0L), (Versions.GetMissingABsCount(), Downloads.GetMissingABsDownloadSize(true)));
        Assert.Contains(KxEventType.OnAllAbListDownloaded, Heard.Select(heard => heard.Type));
        Assert.False(Downloads.IsDownloadingAllMissingABs());
        Assert.Equal(5, Fetched.Distinct().Count());
    }

    [Fact]
    public void The_end_of_all_that_is_missing_is_told_also_when_a_list_brings_the_last_of_it()
    {
        bool isOver = false;
        GlobalContext.eventDispatcher.Register(KxEventType.OnAllResourcesDownloaded, new ParamsDelegate(_ => isOver = true));
        Downloads.DownLoadAbList(["resources_far1", "resources_far2", "resources_far4", "scene_meadow"], 0);
        Until(() => mServer.Asked.Count > 0);
        Downloads.DownloadAllMissingABs();
        Until(() => isOver);
        Assert.False(Downloads.IsDownloadingAllMissingABs());
    }

    [Fact]
    public void Who_stops_the_download_before_it_has_begun_is_heard()
    {
        Downloads.DownloadAllMissingABs();
        Step();
        Downloads.StopAllDownload();
        Assert.False(Downloads.IsDownloadingAllMissingABs());
        Step(100);
        // Workers that had been set going would rest now, which shows.
        Downloads.RecoverDownloadMissingABs();
        Assert.True(Downloads.IsDownloadingAllMissingABs());
        Assert.Empty(Fetched);
    }

    [Fact]
    public void A_single_file_can_be_waited_for()
    {
        VersionFile.FileInfoStruct file = Versions.GetFileVerInfo("resources_far1")!;
        mServer.Faults.Add(new WebFault(WebTrouble.Corrupt, "far1", 1));
        Assert.Equal(-1, Downloads.DownFile(file, 5000));
        Assert.Single(Errors);
        Assert.False(File.Exists(file.sdFilePath));
        Assert.Equal(0, Downloads.DownFile(file, 5000));
        Step();
        Assert.False(Versions.IsMissingResourceFile(file.name));
    }

    [Fact]
    public void A_file_that_the_server_lacks_is_asked_for_less_and_less_and_the_player_is_told()
    {
        ExpectErrors("download failed");
        string published = Directory.GetFiles(Output, "resources_far1.assets", SearchOption.AllDirectories).Single(
            file => file.Contains("/web/"));
        File.Move(published, published + ".away");
        KxCoroutine.Execute(Downloads.DownloadFiles(9, [Versions.GetFileVerInfo("resources_far1")!], true, false));
        List<double> asked = [];
        Hurry(() => CountAsked() > 0 && GlobalContext.progressInfo.error is not null);
        Assert.Contains($"{MessageCode.ERROR_RESOURCES_DOWNLOAD_AB}", GlobalContext.progressInfo.error);
        Hurry(() => CountAsked() == 8);
        for (int i = 1; i < asked.Count; i++)
            Assert.True(asked[i] - asked[i - 1] > RetryDelay.After(i) - 0.1, $"Asked after {string.Join(", ", asked)} seconds");
        Assert.All(Errors, error => Assert.StartsWith("download failed fileName:resources_far1.assets;", error));

        File.Move(published + ".away", published);
        Hurry(() => Ids(KxEventType.OnDownloadFileComplete).Any());
        Assert.Null(GlobalContext.progressInfo.error);

        // Nobody has to sit through its pauses, which last a minute: on a slow machine too many frames of the usual length.
        void Hurry(Func<bool> holds) => Patience.Until(() =>
        {
            Step(1, 0.08f);
            return holds();
        });

        // Nobody else's requests count, who may still look for a server that had this port before.
        int CountAsked()
        {
            if (Fetched.Count(file => file == "resources_far1") > asked.Count)
                asked.Add(Time.RealNow);
            return asked.Count;
        }
    }

    /// <summary>The server has it no more, and would be asked for it again and again.</summary>
    [Fact]
    public void Where_the_old_version_of_a_file_fails_on_its_way_the_newer_one_comes()
    {
        ExpectErrors("download failed");
        VersionFile.FileInfoStruct newer = Versions.GetFileVerInfo("resources_far1")!;
        var older = new VersionFile.FileInfoStruct { name = newer.name, md5 = new string('0', newer.md5.Length), grade = 1 };
        Versions.UpdateMissingResourceFile(newer);
        Versions.AddMissingResourceFile(older);
        mServer.Faults.Add(new WebFault(WebTrouble.Slow, "far1", 1));
        Downloads.DownloadMissingABs(0);
        Until(() => Fetched.Contains("resources_far1"));

        Versions.UpdateMissingResourceFile(older);
        Versions.AddMissingResourceFile(newer);
        Downloads.DownloadMissingABs(0);
        Until(() => !Versions.IsMissingResourceFile(newer.name));
    }

    [Fact]
    public void What_the_windows_show_changes_with_the_frames_only()
    {
        VersionFile.FileInfoStruct file = Versions.GetFileVerInfo("resources_far1")!;
        KxCoroutine.Execute(Downloads.DownloadFiles(9, [file], true, false));
        Step();
        GlobalContext.ProgressInfo shown = GlobalContext.progressInfo;
        Patience.Until(() => Versions.IsFileInSd(file, true));
        Assert.Equal(shown, GlobalContext.progressInfo);
        Step();
        Assert.Equal((file.size, file.size), (GlobalContext.progressInfo.downloadedSize, GlobalContext.progressInfo.totalSize));
    }

    [Fact]
    public void An_update_that_hangs_begins_again_with_what_is_missing()
    {
        mServer.Faults.Add(new WebFault(WebTrouble.Silence, "far1", 1));
        foreach (VersionFile.FileInfoStruct file in Versions.GetAfterUpdateList())
            file.fileType = FileType.CORE;
        Versions.InitMissResourceFiles();
        Downloads.isHotUpdate = true;
        double start = Time.RealNow;
        KxCoroutine.Execute(Downloads.DownloadFiles(9, Versions.GetCoreUpdateList(), false, true));
        Until(() => Versions.GetCoreUpdateList().Count == 1 && mServer.Asked.Count == 5);
        // However small it is, the server has some time to answer, of which a busy machine has used a part.
        while (Time.RealNow < start + 50)
            Step(1, 5);
        Assert.Equal(5, mServer.Asked.Count);
        Step(2, 10);
        Until(() => Ids(KxEventType.OnDownloadFileComplete).Any());
        Assert.Equal([9], Ids(KxEventType.OnDownloadFileComplete));
        Assert.Equal("resources_far1", Path.GetFileNameWithoutExtension(Assert.Single(mServer.Asked.Skip(5))));
    }

    [Fact]
    public void After_another_login_nothing_waits_for_what_the_last_one_wanted()
    {
        mServer.Faults.Add(new WebFault(WebTrouble.Silence, "far1", 1));
        KxCoroutine.Execute(Downloads.DownloadFiles(8, Versions.GetAfterUpdateList(), true, false));
        Until(() => Versions.GetMissingABsCount() == 1);
        Downloads.DoClean();
        KxCoroutine.Execute(Downloads.DownloadFiles(9, Versions.GetAfterUpdateList(), true, false));
        Until(() => Ids(KxEventType.OnDownloadFileComplete).Any());
        Assert.Equal([9], Ids(KxEventType.OnDownloadFileComplete));
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer.Dispose();
    }

    private IEnumerable<long> Ids(KxEventType type) =>
        Heard.Where(heard => heard.Type == type).Select(heard => heard.Id);
}
