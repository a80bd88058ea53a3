using System.Collections;

namespace Kestrun.Node;

/// <summary>Loads what every scene of the game needs. No chain has it: scripts may run it by its name.</summary>
public sealed class PreloadGameNode() : BundlesNode(NodeDefine.PreloadGame)
{
    protected override IEnumerator Load(long uid) => LoadABs(GlobalContext.verMgr.GetGamePreloadList(), uid);
}
