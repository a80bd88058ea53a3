using Kestrun.Game;

namespace Kestrun.Node;

/// <summary>Stops the start-up if the application is too old for the server, and shows where to get a newer one.</summary>
public sealed class DownLoadAppNode() : PNode(NodeDefine.DownLoadApp)
{
    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        if (!GlobalContext.isMobilePlatform && !GlobalContext.isTestUpdate)
        {
            Done();
            return;
        }

        if (ConfigHelper.GetParamConfig()?.GetInt(Setting.SKIP_UPDATE, 0) == 1)
        {
            LogHelper.Info("Skip update app.");
            Done();
            return;
        }

        VersionMgr versions = GlobalContext.verMgr;
        bool isNewEnough = versions.GetCodeVersion() != 0 && versions.GetCodeVersion() >= versions.GetServerAppVersion();
        if (isNewEnough)
        {
            Done();
            return;
        }

        // The player must install the new program first, so this step never ends.
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        info.SetError(GlobalContext.langManager.GetText(MessageCode.UPDATE_NEWVERSION));
        info.SetAutoIncrement(false);
        GlobalContext.appMgr.OpenAppUpdatedUrl();
    }
}
