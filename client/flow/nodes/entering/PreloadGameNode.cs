using System.Collections;

namespace Kestrun.Node;

/// <summary>
/// Loads the bundles that every scene of the game needs. No chain contains this step, but scripts may start it by its
/// name.
/// </summary>
public sealed class PreloadGameNode() : BundlesNode(NodeDefine.PreloadGame)
{
    protected override IEnumerator GetLoadRoutine(long uid) => LoadABs(GlobalContext.verMgr.GetGamePreloadList(), uid);
}
