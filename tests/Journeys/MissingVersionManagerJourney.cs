using Engine;
using Kestrun.Game;
using Kestrun.Node;

namespace Kestrun.Journeys;

public sealed class MissingVersionManagerJourney : GameJourney
{
    /// <summary>Tests and tools may run parts of the client without a version manager.</summary>
    [Fact]
    public void Steps_that_report_to_the_version_manager_also_work_without_one()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.verMgr = null!;
        GlobalConstant.IS_NETWORK = false;
        // The event below starts this chain, which needs more managers. So replace it by one without steps.
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.StartChangeSceneFlow, () => new CommonTNode());

        // The player switches to another program, and then goes to another place.
        Behaviours.RunAppPause(paused: true);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneStart, 0L);

        var updateCheck = new GetServerMD5Node();
        updateCheck.Excute();
        Assert.True(updateCheck.isDone);
    }

    [Fact]
    public void A_version_manager_records_missing_files_even_if_it_is_not_in_the_global_context()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        VersionMgr versions = GlobalContext.verMgr;
        GlobalContext.verMgr = null!;

        var missingFile = new VersionFile.FileInfoStruct { name = "some.assets", md5 = "A" };
        versions.AddMissingResourceFile(missingFile);

        // The version manager compares the checksums itself, without the one in the context.
        Assert.True(versions.IsContentMissing(missingFile));
    }
}
