namespace Kestrun.Node;

/// <summary>Reads which entities and objects the scene contains.</summary>
public sealed class LoadLevelConfigNode() : PNode(NodeDefine.LoadLevelConfig)
{
    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        GlobalContext.resMgr.ClearNotifyDatas();
        GlobalContext.sceneManager.LoadLevelConfig();
        GlobalContext.sceneManager.LoadSceneConfig();
        Done();
    }
}
