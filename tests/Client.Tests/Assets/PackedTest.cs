using System.Collections;
using Engine;
using Kestrun.Game;
using Kestrun.Packer;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>The base of tests that need an installed package with some bundles.</summary>
public abstract class PackedTest : WorldTest
{
    protected override HostOptions Options =>
        new() { PackagePath = Path.Combine(Output, Publisher.PACKAGE), DataPath = Path.Combine(Folder, "data") };

    protected string Output => Path.Combine(Folder, "out");
    protected static ResMgr Bundles => GlobalContext.resMgr;
    protected static VersionMgr Versions => GlobalContext.verMgr;

    /// <summary>The events that were raised with one number, in turn.</summary>
    protected List<(KxEventType Type, long Id)> Heard { get; } = [];

    protected void Put(string path, string text) => Files.Replace(Path.Combine(Folder, "content", path), text);
    protected void Put(string path, byte[] bytes) => Files.Replace(Path.Combine(Folder, "content", path), bytes);

    /// <summary>
    /// Packs the files and starts the client's first managers, with the bundles' versions and manifest.
    /// </summary>
    protected void Install()
    {
        Put("package/platform.txt", """{ "channelKey": "publish" }""");
        Publish();
        GlobalContext.Init(ContextType.Start);
        foreach (KxEventType type in (KxEventType[])
            [KxEventType.OnABAllLoadComplete, KxEventType.OnDownloadFileComplete, KxEventType.OnAllAbListDownloaded])
            GlobalContext.eventDispatcher.Register(type, (long id) => Heard.Add((type, id)));
        Versions.LoadPublishPack();
        Versions.LoadCurVersionFile();
        Assert.True(Bundles.LoadABManifest());
    }

    /// <summary>Packs the files as they are now.</summary>
    protected void Publish() =>
        Assert.Empty(Publisher.Publish(Path.Combine(Folder, "content"), Output).Problems);

    protected void Run(IEnumerator steps)
    {
        Routine routine = KxCoroutine.Execute(steps)!;
        Until(() => routine.IsDone, "the end of the routine");
    }
}
