using System.Collections;

namespace Kestrun.Node;

/// <summary>Opens the script bundle. No chain has it: scripts may run it by its name.</summary>
public sealed class LoadLuaNode() : BundlesNode(NodeDefine.LoadLua)
{
    protected override IEnumerator Load(long uid) => GlobalContext.resMgr.LoadLuaAB(uid);
}
