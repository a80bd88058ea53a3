namespace Kestrun.Node;

/// <summary>Reads whom the place holds, and what.</summary>
public sealed class LoadLevelConfigNode() : PNode(NodeDefine.LoadLevelConfig)
{
    public override void Excute()
    {
        if (!TryLock())
            return;
        GlobalContext.resMgr.ClearNotifyDatas();
        GlobalContext.sceneManager.LoadLevelConfig();
        GlobalContext.sceneManager.LoadSceneConfig();
        Done();
    }
}
