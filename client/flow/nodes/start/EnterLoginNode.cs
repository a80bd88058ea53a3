using Engine;

namespace Kestrun.Node;

/// <summary>Goes to the login scene, where the scripts open their window.</summary>
public sealed class EnterLoginNode() : PNode(NodeDefine.EnterLogin)
{
    public override void Excute()
    {
        if (!TryLock())
            return;
        Scenes.Load(GlobalConstant.SCENE_LOGIN);
        Done();
    }
}
