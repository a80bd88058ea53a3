namespace Kestrun.Node;

/// <summary>Reads the objects of the scene anew, for somebody who comes back to where he was.</summary>
public sealed class LoadSceneConfigNode() : PNode(NodeDefine.LoadSceneConfig)
{
    public override void Excute()
    {
        if (!TryLock())
            return;
        GlobalContext.sceneManager.LoadSceneConfig();
        Done();
    }
}
