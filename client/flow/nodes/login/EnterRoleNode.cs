using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>Opens the scene in which the player chooses or creates a role.</summary>
public sealed class EnterRoleNode() : BundlesNode(NodeDefine.EnterRole)
{
    protected override IEnumerator GetLoadRoutine(long uid) =>
        GlobalContext.resMgr.LoadLevelAB(GlobalConstant.SCENE_LEVEL_CREATE, uid);

    protected override void OnLoaded()
    {
        GlobalContext.appMgr.LeaveGameScene();
        Scenes.Load(GlobalConstant.SCENE_LEVEL_CREATE);
        Done();
    }
}
