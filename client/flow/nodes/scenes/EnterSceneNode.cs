using Engine;

namespace Kestrun.Node;

/// <summary>Opens the scene. The hero comes into it as soon as it stands.</summary>
public sealed class EnterSceneNode() : PNode(NodeDefine.EnterScene)
{
    public override void Excute()
    {
        if (!TryLock())
            return;
        Scenes.Load(GlobalContext.sceneManager.GetSceneData().sceneName ?? "");
        CommonHelper.SetEventSystemInputEnabled(true);
        Done();
    }
}
