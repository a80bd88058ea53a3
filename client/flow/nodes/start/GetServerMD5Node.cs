using System.Collections;
using Engine;
using Kestrun.Game;
using Newtonsoft.Json;

namespace Kestrun.Node;

/// <summary>
/// Fetches what the central server says of itself: where the content lies, which versions are current, and the
/// checksums of the server list and the notice.
/// </summary>
public sealed class GetServerMD5Node() : PNode(NodeDefine.GetServerMD5)
{
    private const int TRY_COUNT = 2;

    public override void Enter() => GlobalContext.platformManager.DoLoad();

    public override void Excute()
    {
        if (!TryLock())
            return;
        // Who plays alone needs no server.
        if (GlobalConstant.IS_NETWORK)
            Work(GetServerMD5());
        else
            Done();
    }

    private IEnumerator GetServerMD5()
    {
        while (App.Reachability == Reachability.None)
        {
            yield return CommonHelper.WaitForConfirm(
                GlobalContext.langManager.GetText(MessageCode.ERROR_COMMON_NETWORK_NOT_REACHABLE));
        }

        PlatformManager platform = GlobalContext.platformManager;
        string url = $"{platform.serverKey}static/md5/{platform.GetChannelKey()}.json";
        using var fetch = new WWWTask(url, TRY_COUNT, true);
        yield return fetch.Execute();
        if (fetch.www is { Error: null } answer && TryTake(answer.Text))
        {
            Done();
            yield break;
        }
        GlobalContext.progressInfo.SetError(
            GlobalContext.langManager.GetTextFormat(MessageCode.ERROR_START_DOWNLOAD_INFO));
        // A reconnect can't wait for better information: nobody sees the progress record then.
        GlobalContext.appMgr.OnReconnectIsSuccess(0, false);
    }

    private bool TryTake(string text)
    {
        AppMgr app = GlobalContext.appMgr;
        try
        {
            if (JsonConvert.DeserializeObject<MD5Info>(text) is not { cdn.Length: > 0 } info)
                return false;
            GlobalContext.verMgr.SetServerVersion(info.version, info.resource_version);
            app.cdnUrl = info.cdn;
            app.customUrl = info.custom ?? "";
            app.serverListServer = info.server ?? "";
            app.serverNotice = info.notice ?? "";
            app.ParseAppUpateInfo(text);
        }
        catch (JsonException e)
        {
            LogHelper.Error($"The server information can't be read: {e.Message}");
            return false;
        }
        HttpHelper.PostSendPoint(GamePoint.Activation, "0", "0");
        return true;
    }

    /// <summary>The file's keys.</summary>
    private sealed class MD5Info
    {
        public string? server = null;
        public string? notice = null;
        public ulong version = 0;
        public ulong resource_version = 0;
        public string? cdn = null;
        public string? custom = null;
    }
}
