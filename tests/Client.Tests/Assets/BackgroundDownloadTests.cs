using System.Diagnostics;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Server;

namespace Kestrun.Tests.Assets;

/// <summary>The speed of downloads that run while the player plays. The package lacks one bundle.</summary>
public sealed class BackgroundDownloadTests : PackedTest
{
    private WebServer? mServer;

    [Fact]
    public void A_low_ping_does_not_slow_the_download_down()
    {
        // A single pause would last longer than this test waits.
        Start(pause: TimeSpan.FromMinutes(10));

        GlobalContext.downloadMgr.DownloadMissingABs(downId: 0);

        Until(() => Versions.GetMissingABsCount() == 0);
    }

    [Fact]
    public void A_low_frame_rate_slows_the_download_down()
    {
        TimeSpan pause = TimeSpan.FromSeconds(1);
        Start(pause);
        PerformManager.LOW_FPS = 20;
        PerformManager.LOW_INTERVAL = 1000;
        // A slow frame begins a state that lasts for this interval. Only the first such state ends with the next frame.
        Step(frames: 3, seconds: 1);
        Assert.True(GlobalContext.performManager.IsLowFps());

        long start = Stopwatch.GetTimestamp();
        GlobalContext.downloadMgr.DownloadMissingABs(downId: 0);
        Until(() => Versions.GetMissingABsCount() == 0);

        Assert.True(Stopwatch.GetElapsedTime(start) >= pause);
    }

    public override void Dispose()
    {
        base.Dispose();
        mServer?.Dispose();
    }

    /// <summary>Starts the client and the server.</summary>
    /// <param name="pause">The first pause of a transfer that is too fast.</param>
    private void Start(TimeSpan pause)
    {
        WriteContent("resources/Config/config.txt", $$"""{ "threadSleepMilSec": {{pause.TotalMilliseconds}} }""");
        WriteContent("tables/initial_package.json", """{ "resources_far.assets": { "grade": 1 } }""");
        WriteContent("resources/Far/far.txt", "far");
        WriteContent("publish.json", """{ "notInPackage": ["resources_far*"] }""");
        PublishAndStart();
        LoadBundles("resources_config", "resources_config_stream");
        RunToEnd(GlobalContext.streamcfgManager.DoLoad());
        GlobalContext.downloadMgr.InitDownloadParam();

        mServer = new WebServer(Path.Combine(OutputFolder, Publisher.WEB));
        GlobalContext.appMgr.cdnUrl = mServer.Address;
        Versions.InitMissResourceFiles();
        Assert.Equal(1, Versions.GetMissingABsCount());
    }
}
