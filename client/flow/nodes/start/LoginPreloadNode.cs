using System.Collections;
using Kestrun.UI;

namespace Kestrun.Node;

/// <summary>Loads what the login screens need, and warms up what would make them stutter.</summary>
public sealed class LoginPreloadNode() : BundlesNode(NodeDefine.LoginPreload)
{
    protected override IEnumerator Load(long uid) => LoadABs(GlobalContext.verMgr.GetLoginPreloadList(), uid);

    protected override void OnLoaded()
    {
        GlobalContext.resMgr.WarmUpShaders();
        GlobalContext.resMgr.WarmUpFontTexture();
        Task.Run(KxLinkText.WarmUp);
        Done();
    }
}
