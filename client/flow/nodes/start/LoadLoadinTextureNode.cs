/*
 * Hands the loading to resMgr.LoadExtraTextures and calls Done only after that coroutine has
 * ended, so the step lasts as long as the load.
 */
using System.Collections;

namespace Kestrun.Node;

/// <summary>Loads the images of the login windows.</summary>
public sealed class LoadLoadinTextureNode() : PNode(NodeDefine.LoadLoadingTexture)
{
    public override void Excute()
    {
        if (TryBeginWork())
            RunWork(LoadLoadinTexture());
    }

    private IEnumerator LoadLoadinTexture()
    {
        yield return GlobalContext.resMgr.LoadExtraTextures();
        Done();
    }
}
