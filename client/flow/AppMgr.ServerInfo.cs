using System.Globalization;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Game;

/// <content>What the central server says about the application itself, and about where else things are.</content>
public sealed partial class AppMgr
{
    private const string APP_STORE = "appstore";

    private AppUpdatedInfo? mAppUpdatedInfo;

    /// <summary>Fetch all that an update brings at once.</summary>
    public bool downloadAllUpdateRes { get; private set; }

    /// <summary>The login server wants to know of emulators.</summary>
    public bool simulatorLogin { get; private set; }

    /// <summary>Where the operator takes reports.</summary>
    public string customUrl { get; set; } = "";

    /// <summary>The checksum of the current server list.</summary>
    public string serverListServer { get; set; } = "";

    /// <summary>The checksum of the current login notice.</summary>
    public string serverNotice { get; set; } = "";

    /// <summary>Server list and notice are there, as new as the server's.</summary>
    public bool isGetServerListSuccess { get; set; }

    /// <summary>For the player, when one of the two couldn't be fetched.</summary>
    public string? serverListError { get; set; }

    /// <summary>
    /// Takes the member "other" of the server information. What isn't as it should be counts as missing.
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
        {
            LogHelper.Info("auditSpecial");
            GlobalContext.platformManager.SetAuditSpecialData(
                audit.Properties().ToDictionary(member => member.Name, member => ToValue(member.Value)));
            string channel = GlobalContext.platformManager.GetChannelKey();
            GlobalContext.isAuditMode = audit["channel"] is JArray channels &&
                channels.Any(key => key.ToString() == channel);
        }
        if (other["downloadAllUpdateRes"] is { } all)
            downloadAllUpdateRes = IsOne(all);
        simulatorLogin = other["isSimulatorLogin"] is { } simulator && IsOne(simulator);
    }

    /// <summary>0 when the server has named none.</summary>
    public ulong GetAppUpdatedId() => mAppUpdatedInfo?.appId ?? 0;

    /// <summary>Where a channel offers the version that the server wants.</summary>
    public string? GetAppUpdatedUrl(string key) =>
        mAppUpdatedInfo is { appVersion: not 0 } info && info.appVersion == GlobalContext.verMgr.GetServerAppVersion()
            ? info.urls?.GetValueOrDefault(key)
            : null;

    /// <summary>Tells the player that there is a newer application, and leads there if it is known where.</summary>
    public void OpenAppUpdatedUrl()
    {
        PlatformManager platform = GlobalContext.platformManager;
        string key = platform.GetChannelSubKey() is { Length: > 0 } subKey ? subKey : platform.GetChannelKey();
        string? url = platform.GetChannelData().systemKey == APP_STORE
            ? platform.GetAppStoreUrl(GetAppUpdatedId())
            : GetAppUpdatedUrl(key);

        LangManager texts = GlobalContext.langManager;
        string quit = MessagePanel.words.Quit;
        if (url is null)
            CommonHelper.ShowMsgPanel(
                texts.GetText(MessageCode.UPDATE_NEWVERSION), App.Quit, dontDestroy: true, confirmWord: quit);
        else
            CommonHelper.ShowMsgPanel(texts.GetText(MessageCode.UPDATE_NEWVERSION_CONFIRM),
                () => Open(url), App.Quit, dontDestroy: true, cancelWord: quit);
    }

    /// <summary>The address comes from a downloaded file: the engine opens nothing but web pages.</summary>
    private static void Open(string url)
    {
        if (!App.OpenUrl(CommonHelper.GetUrlWithTimestamp(url)))
            LogHelper.Error($"The address of the new version can't be opened: {url}");
    }

    private static object? ToValue(JToken token) =>
        token is JObject ? token.ToObject<Dictionary<string, object?>>() : token.ToObject<object>();

    private static bool IsOne(JToken value) =>
        short.TryParse(value.ToString(), CultureInfo.InvariantCulture, out short number) && number == 1;

    /// <summary>Where to get a newer application.</summary>
    private sealed record AppUpdatedInfo(ulong appId, ulong appVersion, Dictionary<string, string>? urls)
    {
        public static AppUpdatedInfo Read(JObject update)
        {
            ulong version = ReadNumber(update["appVersion"]);
            Dictionary<string, string>? urls = version != 0 && update["url"] is JObject { Count: > 0 } places
                ? places.Properties().ToDictionary(place => place.Name, place => place.Value.ToString())
                : null;
            return new AppUpdatedInfo(ReadNumber(update["appId"]), version, urls);
        }

        private static ulong ReadNumber(JToken? value) =>
            ulong.TryParse(value?.ToString(), CultureInfo.InvariantCulture, out ulong number) ? number : 0;
    }
}
