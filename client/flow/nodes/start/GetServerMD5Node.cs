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
    /// <summary>Seconds for the first tries. A player who waits longer believes that nothing happens.</summary>
    private const float FIRST_PATIENCE = 2;
    /// <summary>Seconds.</summary>
    private const float LOOK_PERIOD = 10;

    private static string Address =>
        $"{GlobalContext.platformManager.serverKey}static/md5/{GlobalContext.platformManager.GetChannelKey()}.json";

    public override void Enter() => GlobalContext.platformManager.DoLoad();

    public override void Excute()
    {
        if (!TryLock())
            return;
        GlobalContext.verMgr.EndTrial();
        // Who plays alone needs no server.
        if (GlobalConstant.IS_NETWORK)
            Work(GetServerMD5());
        else
            Done();
    }

    /// <summary>A routine that ends when the server wants players to have another version than it told us of.</summary>
    public static IEnumerator WaitForOtherVersion()
    {
        while (true)
        {
            yield return Wait.RealSeconds(LOOK_PERIOD);
            if (GlobalContext.platformManager.areServersGone)
                continue;
            using var fetch = new WWWTask(Address, 1, false, LOOK_PERIOD);
            yield return fetch.Execute();
            if (fetch.www is { Error: null } answer && Read(answer.Text) is { } info &&
                info.resource_version != GlobalContext.verMgr.GetServerResVersion())
                yield break;
        }
    }

    private IEnumerator GetServerMD5()
    {
        LangManager texts = GlobalContext.langManager;
        while (App.Reachability == Reachability.None)
            yield return CommonHelper.WaitForRetry(texts.GetText(MessageCode.ERROR_COMMON_NETWORK_NOT_REACHABLE));

        // Who plays over a slow line gets there in the end.
        for (float patience = FIRST_PATIENCE; ; patience *= 2)
        {
            yield return WaitForServers();
            using var fetch = new WWWTask(Address, TRY_COUNT, false, patience);
            yield return fetch.Execute();
            if (fetch.www is not { Error: null } answer)
            {
                if (!GlobalContext.platformManager.areServersGone)
                    yield return CommonHelper.WaitForRetry(
                        texts.GetTextFormat(MessageCode.ERROR_START_NO_ANSWER, GetServerName()));
                continue;
            }
            if (TryTake(answer.Text))
                break;
            // A reconnect can't wait for better information.
            if (GlobalContext.appMgr.isReconnecting)
            {
                GlobalContext.appMgr.OnReconnectIsSuccess(0, false);
                yield break;
            }
            string problem = texts.GetText(MessageCode.ERROR_START_DOWNLOAD_INFO);
            GlobalContext.progressInfo.SetError(problem);
            yield return CommonHelper.WaitForRetry(problem);
            GlobalContext.progressInfo.SetError(null);
        }
        Done();
    }

    /// <summary>Those that the game runs itself are started anew, as often as the player wants.</summary>
    private static IEnumerator WaitForServers()
    {
        PlatformManager platform = GlobalContext.platformManager;
        LangManager texts = GlobalContext.langManager;
        while (platform.areServersGone)
        {
            platform.areServersWanted = true;
            // The window says so in turn with its usual text, and not before some seconds have passed.
            GlobalContext.progressInfo.SetExtraTips([texts.GetText(MessageCode.START_SERVERS)]);
            while (platform.areServersWanted)
                yield return null;
            GlobalContext.progressInfo.SetExtraTips(null);
            if (platform.areServersGone)
                yield return CommonHelper.WaitForRetry(texts.GetText(MessageCode.ERROR_START_SERVERS_ENDED));
        }
    }

    private static string GetServerName()
    {
        string address = GlobalContext.platformManager.serverKey;
        return Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) ? uri.Authority : address;
    }

    private bool TryTake(string text)
    {
        if (Read(text) is not { } info)
            return false;
        AppMgr app = GlobalContext.appMgr;
        try
        {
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

    /// <returns>Null for a text that says nothing of use.</returns>
    private static MD5Info? Read(string text)
    {
        try
        {
            return JsonConvert.DeserializeObject<MD5Info>(text) is { cdn.Length: > 0 } info ? Check(info) : null;
        }
        catch (JsonException e)
        {
            LogHelper.Error($"The server information can't be read: {e.Message}");
            return null;
        }
    }

    /// <summary>The client fetches whatever lies at these addresses.</summary>
    private static MD5Info Check(MD5Info info)
    {
        foreach (string address in (string[])[info.cdn, info.custom ?? ""])
            if (address != "" && !App.IsWebAddress(address))
                throw new JsonException($"it names \"{address}\", which is no address of a web server");
        return info;
    }

    /// <summary>The file's keys.</summary>
    private sealed class MD5Info
    {
        public string? server = null;
        public string? notice = null;
        public ulong version = 0;
        public ulong resource_version = 0;
        public string cdn = "";
        public string? custom = null;
    }
}
