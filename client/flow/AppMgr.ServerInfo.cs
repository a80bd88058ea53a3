using System.Globalization;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Game;

/// <content>
/// What the central web server reports: the newest application, the checksums of other files, and settings of the
/// login.
/// </content>
public sealed partial class AppMgr
{
    private const string APP_STORE = "appstore";

    private AppUpdatedInfo? mAppUpdatedInfo;

    /// <summary>True if an update must download all new files at once.</summary>
    public bool downloadAllUpdateRes { get; private set; }

    /// <summary>True if the login server asks whether the game runs in an emulator.</summary>
    public bool simulatorLogin { get; private set; }

    /// <summary>The address to which the client sends its reports; empty if the operator wants none.</summary>
    public string customUrl { get; set; } = "";

    /// <summary>The MD5 checksum of the server's current server list.</summary>
    public string serverListServer { get; set; } = "";

    /// <summary>The MD5 checksum of the server's current login notice.</summary>
    public string serverNotice { get; set; } = "";

    /// <summary>True once the server list and the login notice are up to date. Always true in offline play.</summary>
    public bool isGetServerListSuccess { get; set; }

    /// <summary>
    /// The message for the player if the server list or the login notice couldn't be downloaded; null without an error.
    /// </summary>
    public string? serverListError { get; set; }

    /// <summary>
    /// Reads the member "other" of the central server's information. Invalid values are treated as missing.
    /// </summary>
    public void ParseAppUpateInfo(string text)
    {
        mAppUpdatedInfo = null;
        if (JObject.Parse(text)["other"] is not JObject other)
            return;
        if (other["updateUrl"] is JObject update)
            mAppUpdatedInfo = AppUpdatedInfo.Read(update);

        GlobalContext.isAuditMode = false;
        if (other["auditSpecial"] is JObject audit)
            ReadAuditData(audit);

        // If the first of these settings is missing, its old value stays. If the second is missing, it is off.
        JToken? downloadAll = other["downloadAllUpdateRes"];
        if (downloadAll is not null)
            downloadAllUpdateRes = IsSwitchedOn(downloadAll);
        JToken? simulator = other["isSimulatorLogin"];
        simulatorLogin = simulator is not null && IsSwitchedOn(simulator);
    }

    /// <summary>Reads the settings for channels whose store reviews the game at the moment.</summary>
    private static void ReadAuditData(JObject audit)
    {
        // An audit is the time in which a store reviews the game.
        LogHelper.Info("auditSpecial");
        PlatformManager platform = GlobalContext.platformManager;
        platform.SetAuditSpecialData(
            audit.Properties().ToDictionary(member => member.Name, member => ToValue(member.Value)));

        string ownChannel = platform.GetChannelKey();
        if (audit["channel"] is JArray channels)
            GlobalContext.isAuditMode = channels.Any(channel => channel.ToString() == ownChannel);
    }

    /// <summary>Returns the application's ID in the app store, or 0 if the server hasn't sent one.</summary>
    public ulong GetAppUpdatedId() => mAppUpdatedInfo?.appId ?? 0;

    /// <summary>
    /// Returns the page where a channel offers the application version that the server requires; null if it is unknown.
    /// </summary>
    public string? GetAppUpdatedUrl(string key)
    {
        if (mAppUpdatedInfo is null || mAppUpdatedInfo.appVersion == 0)
            return null;
        if (mAppUpdatedInfo.appVersion != GlobalContext.verMgr.GetServerAppVersion())
            return null;
        return mAppUpdatedInfo.urls?.GetValueOrDefault(key);
    }

    /// <summary>
    /// Tells the player that there is a newer application, and offers to open its page if the address is known.
    /// </summary>
    public void OpenAppUpdatedUrl()
    {
        PlatformManager platform = GlobalContext.platformManager;
        string subKey = platform.GetChannelSubKey();
        string key = subKey.Length > 0 ? subKey : platform.GetChannelKey();
        string? url = platform.GetChannelData().systemKey == APP_STORE
            ? platform.GetAppStoreUrl(GetAppUpdatedId())
            : GetAppUpdatedUrl(key);

        LangManager texts = GlobalContext.langManager;
        string quit = MessagePanel.defaultTexts.Quit;
        if (url is null)
        {
            CommonHelper.ShowMsgPanel(
                texts.GetText(MessageCode.UPDATE_NEWVERSION), App.Quit, dontDestroy: true, confirmWord: quit);
        }
        else
        {
            CommonHelper.ShowMsgPanel(texts.GetText(MessageCode.UPDATE_NEWVERSION_CONFIRM),
                () => OpenWebPage(url), App.Quit, dontDestroy: true, cancelWord: quit);
        }
    }

    /// <summary>
    /// Opens the page of the newer application. The address comes from a downloaded file, so this method refuses
    /// everything except web pages.
    /// </summary>
    private static void OpenWebPage(string url)
    {
        bool isOpened = App.OpenUrl(CommonHelper.GetUrlWithTimestamp(url));
        if (!isOpened)
            LogHelper.Error($"The address of the new version can't be opened: {url}");
    }

    private static object? ToValue(JToken token) =>
        token is JObject ? token.ToObject<Dictionary<string, object?>>() : token.ToObject<object>();

    private static bool IsSwitchedOn(JToken value) =>
        short.TryParse(value.ToString(), CultureInfo.InvariantCulture, out short number) && number == 1;

    /// <summary>
    /// Where players get a newer application: its ID in the app store, its version, and a page for each channel.
    /// </summary>
    private sealed record AppUpdatedInfo(ulong appId, ulong appVersion, Dictionary<string, string>? urls)
    {
        public static AppUpdatedInfo Read(JObject update)
        {
            ulong version = ReadNumber(update["appVersion"]);
            Dictionary<string, string>? urls = null;
            if (version != 0 && update["url"] is JObject pages)
                urls = pages.Properties().ToDictionary(page => page.Name, page => page.Value.ToString());
            return new AppUpdatedInfo(ReadNumber(update["appId"]), version, urls);
        }

        private static ulong ReadNumber(JToken? value) =>
            ulong.TryParse(value?.ToString(), CultureInfo.InvariantCulture, out ulong number) ? number : 0;
    }
}
