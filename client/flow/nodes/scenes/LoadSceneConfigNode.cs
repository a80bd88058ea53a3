namespace Kestrun.Node;

/// <summary>Reads the objects of the scene again, for a player who reconnects.</summary>
public sealed class LoadSceneConfigNode() : PNode(NodeDefine.LoadSceneConfig)
{
    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        GlobalContext.sceneManager.LoadSceneConfig();
        Done();
    }
}
