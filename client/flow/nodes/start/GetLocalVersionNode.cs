using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>
/// Reads which version is in the package and which in the writable folder, and chooses the one to start with.
/// </summary>
public sealed class GetLocalVersionNode() : PNode(NodeDefine.GetLocalVersion)
{
    public override void Excute()
    {
        VersionMgr versions = GlobalContext.verMgr;
        versions.LoadPublishPack();
        Log($"LoadPublishPack appVer = {versions.GetAppVersionInPack()} resVer = {versions.GetResVersionInPack()}");
        versions.LoadPublishInSD();
        Log($"LoadPublishInSD resVer = {versions.GetResVersion()}");
        // This decides whether the downloaded version is used, so it must come before the version file is read.
        versions.ChooseFilesForStart();
        versions.LoadCurVersionFile();
        // The next steps load files of this version. If the game dies meanwhile, the version may be the reason.
        versions.StartCountingFailures();
        Log("LoadCurVersionFile done");
        Done();
    }
}
