using Engine;

namespace Kestrun.Node;

/// <summary>Opens the login scene, in which the scripts show the login window.</summary>
public sealed class EnterLoginNode() : PNode(NodeDefine.EnterLogin)
{
    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        Scenes.Load(GlobalConstant.SCENE_LOGIN);
        Done();
    }
}
