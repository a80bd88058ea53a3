using Engine;

namespace Kestrun.Node;

/// <summary>Opens the scene. The hero appears as soon as the scene is loaded.</summary>
public sealed class EnterSceneNode() : PNode(NodeDefine.EnterScene)
{
    public override void Excute()
    {
        // The hero can't be created without the server's data, which may take longer than the loading.
        if (!GlobalContext.flowManager.canEnterScene || !TryBeginWork())
            return;
        Scenes.Load(GlobalContext.sceneManager.GetSceneData().sceneName ?? "");
        CommonHelper.SetEventSystemInputEnabled(true);
        Done();
    }
}
