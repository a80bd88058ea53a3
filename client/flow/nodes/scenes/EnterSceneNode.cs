using Engine;

namespace Kestrun.Node;

/// <summary>Opens the scene. The hero comes into it as soon as it stands.</summary>
public sealed class EnterSceneNode() : PNode(NodeDefine.EnterScene)
{
    public override void Excute()
    {
        // The hero comes with all that the server says of him, which may take longer than to load the place.
        if (!GlobalContext.flowManager.canArrive || !TryLock())
            return;
        Scenes.Load(GlobalContext.sceneManager.GetSceneData().sceneName ?? "");
        CommonHelper.SetEventSystemInputEnabled(true);
        Done();
    }
}
