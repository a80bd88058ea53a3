using System.Collections;
using Kestrun.UI;

namespace Kestrun.Node;

/// <summary>
/// Loads what the login windows need, and prepares shaders and fonts that would cause a delay at their first use.
/// </summary>
public sealed class LoginPreloadNode() : BundlesNode(NodeDefine.LoginPreload)
{
    protected override IEnumerator GetLoadRoutine(long uid) => LoadABs(GlobalContext.verMgr.GetLoginPreloadList(), uid);

    protected override void OnLoaded()
    {
        GlobalContext.resMgr.WarmUpShaders();
        GlobalContext.resMgr.WarmUpFontTexture();
        Task.Run(KxLinkText.WarmUp);
        Done();
    }
}
