using System.Collections;

namespace Kestrun.Node;

/// <summary>Loads the scene in advance, so that it opens quickly.</summary>
public sealed class PreloadSceneNode() : PNode(NodeDefine.PreloadScene)
{
    public override void Excute()
    {
        if (TryBeginWork())
            RunWork(LoadLevelAB(GlobalContext.sceneManager.GetSceneData().sceneName ?? ""));
    }

    private IEnumerator LoadLevelAB(string sceneName)
    {
        yield return GlobalContext.resMgr.LoadLevelAB(sceneName, GlobalContext.resMgr.loadABsUId);
        Done();
    }
}
