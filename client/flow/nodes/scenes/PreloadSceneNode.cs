using System.Collections;

namespace Kestrun.Node;

/// <summary>Loads the scene, so that little is left to do when it opens.</summary>
public sealed class PreloadSceneNode() : PNode(NodeDefine.PreloadScene)
{
    public override void Excute()
    {
        if (TryLock())
            Work(LoadLevelAB(GlobalContext.sceneManager.GetSceneData().sceneName ?? ""));
    }

    private IEnumerator LoadLevelAB(string sceneName)
    {
        yield return GlobalContext.resMgr.LoadLevelAB(sceneName, GlobalContext.resMgr.loadABsUId);
        Done();
    }
}
