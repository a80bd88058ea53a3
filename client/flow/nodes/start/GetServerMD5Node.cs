using System.Collections;
using Engine;
using Kestrun.Game;
using Newtonsoft.Json;

namespace Kestrun.Node;

/// <summary>
/// Downloads the information file of the central web server: the address of the content, the current versions, and the
/// checksums of the server list and the login notice.
/// </summary>
public sealed class GetServerMD5Node() : PNode(NodeDefine.GetServerMD5)
{
    private const int TRY_COUNT = 2;
    /// <summary>
    /// Seconds that each of the first requests may take. After a longer wait a player believes that nothing happens.
    /// </summary>
    private const float FIRST_TIMEOUT = 2;
    /// <summary>Seconds between two checks for another version.</summary>
    private const float VERSION_CHECK_PERIOD = 10;

    private static string InfoAddress =>
        $"{GlobalContext.platformManager.serverKey}static/md5/{GlobalContext.platformManager.GetChannelKey()}.json";

    public override void Enter() => GlobalContext.platformManager.DoLoad();

    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        // The server can take any time to answer. If the game is closed meanwhile, that isn't a failure of the version.
        if (GlobalContext.verMgr != null)
            GlobalContext.verMgr.StopCountingFailures();
        // Offline play needs no server.
        if (GlobalConstant.IS_NETWORK)
            RunWork(GetServerMD5());
        else
            Done();
    }

    /// <summary>A coroutine that ends when the server requires another version than it did at the start.</summary>
    public static IEnumerator WaitForOtherVersion()
    {
        while (true)
        {
            yield return Wait.RealSeconds(VERSION_CHECK_PERIOD);
            if (GlobalContext.platformManager.areLocalServersDown)
                continue;

            using var fetch = new WWWTask(InfoAddress, tryCount: 1, askForRetryAfterFailed: false, VERSION_CHECK_PERIOD);
            yield return fetch.Execute();
            WebRequest? reply = fetch.www;
            if (reply is null || reply.Error is not null)
                continue;
            MD5Info? info = ReadInfo(reply.Text);
            if (info is not null && info.resource_version != GlobalContext.verMgr.GetServerResVersion())
                yield break;
        }
    }

    private IEnumerator GetServerMD5()
    {
        LangManager texts = GlobalContext.langManager;
        while (App.Reachability == Reachability.None)
            yield return CommonHelper.WaitForRetry(texts.GetText(MessageCode.ERROR_COMMON_NETWORK_NOT_REACHABLE));

        float timeout = FIRST_TIMEOUT;
        while (true)
        {
            yield return WaitForServers();
            using var fetch = new WWWTask(InfoAddress, TRY_COUNT, askForRetryAfterFailed: false, timeout);
            // Each attempt may take twice as long as the last one, so that slow connections also succeed.
            timeout *= 2;
            yield return fetch.Execute();
            WebRequest? reply = fetch.www;
            if (reply is null || reply.Error is not null)
            {
                if (!GlobalContext.platformManager.areLocalServersDown)
                {
                    yield return CommonHelper.WaitForRetry(
                        texts.GetTextFormat(MessageCode.ERROR_START_NO_ANSWER, GetServerName()));
                }

                continue;
            }

            bool isApplied = TryApplyInfo(reply.Text);
            if (isApplied)
                break;

            // A reconnect fails at once instead of asking the player to try again.
            if (GlobalContext.appMgr.isReconnecting)
            {
                GlobalContext.appMgr.OnReconnectIsSuccess(0, isSuccess: false);
                yield break;
            }

            string problem = texts.GetText(MessageCode.ERROR_START_DOWNLOAD_INFO);
            GlobalContext.progressInfo.SetError(problem);
            yield return CommonHelper.WaitForRetry(problem);
            GlobalContext.progressInfo.SetError(null);
        }

        Done();
    }

    /// <summary>
    /// Waits until the servers that the game runs itself are running. If they have ended, this method requests their
    /// restart. If the restart fails, the player can try it again.
    /// </summary>
    private static IEnumerator WaitForServers()
    {
        PlatformManager platform = GlobalContext.platformManager;
        LangManager texts = GlobalContext.langManager;
        while (platform.areLocalServersDown)
        {
            platform.areLocalServersRequested = true;
            // The loading window shows this text only after some seconds. Then it alternates between this text and its
            // usual one.
            GlobalContext.progressInfo.SetExtraTips([texts.GetText(MessageCode.START_SERVERS)]);
            while (platform.areLocalServersRequested)
                yield return null;
            GlobalContext.progressInfo.SetExtraTips(null);
            if (platform.areLocalServersDown)
                yield return CommonHelper.WaitForRetry(texts.GetText(MessageCode.ERROR_START_SERVERS_ENDED));
        }
    }

    private static string GetServerName()
    {
        string address = GlobalContext.platformManager.serverKey;
        return Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) ? uri.Authority : address;
    }

    /// <summary>Reads the information and passes it to the managers. Returns false if that is impossible.</summary>
    private bool TryApplyInfo(string text)
    {
        MD5Info? info = ReadInfo(text);
        if (info is null)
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

        HttpHelper.PostSendPoint(GamePoint.Activation, playerId: "0", account: "0");
        return true;
    }

    /// <returns>The information, or null if the text contains nothing useful.</returns>
    private static MD5Info? ReadInfo(string text)
    {
        try
        {
            MD5Info? info = JsonConvert.DeserializeObject<MD5Info>(text);
            if (info is null || string.IsNullOrEmpty(info.cdn))
                return null;
            ThrowIfNoWebAddress(info.cdn);
            if (!string.IsNullOrEmpty(info.custom))
                ThrowIfNoWebAddress(info.custom);
            return info;
        }
        catch (JsonException e)
        {
            LogHelper.Error($"The server information can't be read: {e.Message}");
            return null;
        }
    }

    /// <summary>
    /// Throws an exception if an address isn't that of a web server, because the client downloads whatever is there.
    /// </summary>
    private static void ThrowIfNoWebAddress(string address)
    {
        if (!App.IsWebAddress(address))
            throw new JsonException($"\"{address}\" isn't the address of a web server");
    }

    /// <summary>The members of the information file.</summary>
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
