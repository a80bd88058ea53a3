using System.Collections;

namespace Kestrun.Node;

/// <summary>Opens the bundle with the scripts. No chain contains this step, but scripts may start it by its name.</summary>
public sealed class LoadLuaNode() : BundlesNode(NodeDefine.LoadLua)
{
    protected override IEnumerator GetLoadRoutine(long uid) => GlobalContext.resMgr.LoadLuaAB(uid);
}
