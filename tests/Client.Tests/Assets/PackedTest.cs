using System.Collections;
using Engine;
using Kestrun.Game;
using Kestrun.Packer;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Base class of tests that need an installed package with some bundles. The test writes the content and then calls
/// <see cref="PublishAndStart"/>.
/// </summary>
public abstract class PackedTest : WorldTest
{
    protected override HostOptions Options =>
        new() { PackagePath = Path.Combine(OutputFolder, Publisher.PACKAGE), DataPath = Path.Combine(Folder, "data") };

    protected string OutputFolder => Path.Combine(Folder, "out");
    protected static ResMgr Bundles => GlobalContext.resMgr;
    protected static VersionMgr Versions => GlobalContext.verMgr;

    /// <summary>The events about finished batches and downloads, each with its ID.</summary>
    protected List<(KxEventType Type, long Id)> RaisedEvents { get; } = [];

    protected void WriteContent(string path, string text) => Files.Replace(Path.Combine(Folder, "content", path), text);
    protected void WriteContent(string path, byte[] bytes) => Files.Replace(Path.Combine(Folder, "content", path), bytes);

    /// <summary>
    /// Packs the content into a package, and starts the client up to the point where it can load bundles.
    /// </summary>
    protected void PublishAndStart()
    {
        WriteContent("package/platform.txt", """{ "channelKey": "publish" }""");
        Publish();
        GlobalContext.Init(ContextType.Start);
        RecordEvents(KxEventType.OnABAllLoadComplete);
        RecordEvents(KxEventType.OnDownloadFileComplete);
        RecordEvents(KxEventType.OnAllAbListDownloaded);
        Versions.LoadPublishPack();
        Versions.LoadCurVersionFile();
        Assert.True(Bundles.LoadABManifest());
    }

    /// <summary>Packs the content as it is now.</summary>
    protected void Publish() =>
        Assert.Empty(Publisher.Publish(Path.Combine(Folder, "content"), OutputFolder).Problems);

    /// <summary>Loads bundles directly, together with their dependencies.</summary>
    protected void LoadBundles(params string[] names) => RunToEnd(
        Bundles.LoadABs(names, uid: 1, isDependency: false, isSync: true, isLoadDependencyAB: true));

    /// <summary>Loads the bundle with the tables, and the tables from it.</summary>
    protected void LoadTables()
    {
        LoadBundles("resources_config_stream");
        RunToEnd(GlobalContext.streamcfgManager.ReLoad());
    }

    protected void RunToEnd(IEnumerator routine)
    {
        Routine running = KxCoroutine.Execute(routine)!;
        Until(() => running.IsDone, "the end of the routine");
    }

    private void RecordEvents(KxEventType type) =>
        GlobalContext.eventDispatcher.Register(type, (long id) => RaisedEvents.Add((type, id)));
}
