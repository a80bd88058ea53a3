using System.Collections;

namespace Kestrun.Node;

/// <summary>Reads the pictures of the login screens.</summary>
public sealed class LoadLoadinTextureNode() : PNode(NodeDefine.LoadLoadingTexture)
{
    public override void Excute()
    {
        if (TryLock())
            Work(LoadLoadinTexture());
    }

    private IEnumerator LoadLoadinTexture()
    {
        yield return GlobalContext.resMgr.LoadExtraTextures();
        Done();
    }
}
