using System.Globalization;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Game;

/// <summary>
/// The way to the channel on which the game was published: its SDK knows the player's account, takes payments and wants
/// to hear of roles. A channel whose key contains "publish" has none; there, whatever would reach the SDK does nothing.
/// </summary>
public sealed partial class PlatformManager : KxSingleton<PlatformManager>
{
    private const string DEFAULT_CHANNEL_KEY = "publish";
    private const string DEFAULT_GS_CHANNEL_KEY = "publish_gs";
    private const string DEFAULT_GAT_CHANNEL_KEY = "publish_gat";
    private const string PROXY = "KxSdkProxy";
    private const string CHANNEL_KEY = "channelKey";
    private const string SERVER_LIST = "defaultServerKey";
    private const string GAT_SERVER_LIST = "defaultGatServerKey";
    /// <summary>A preference: 1 lets a default channel use the addresses above.</summary>
    private const string USES_DEFAULT_SERVERS = "isDefaultServerKey";

    /// <summary>The SDK starts once in a process.</summary>
    private static bool mSDKInited;

    private PlatformInterface mPlatformHandler = null!;
    private KeyValueConfig mPlatformCfg = new();
    private ChannelData mChannelData;
    private string mChannelKey = "";
    private string mServerKey = "";
    private string mDeviceId = "";
    private int mPlatformId = 1;
    /// <summary>The channel key that the SDK has told.</summary>
    private string mSdkChannekKey = "";

    /// <summary>The address of the central web server.</summary>
    public string serverKey
    {
        get
        {
            if (IsDefaultChannel() && Prefs.GetInt(USES_DEFAULT_SERVERS, 0) == 1)
                mServerKey = GetPlatformInfo(IsDefaultGATChannel() ? GAT_SERVER_LIST : SERVER_LIST);
            return mServerKey;
        }
    }

    /// <summary>Somebody will answer what the channel is asked. On a desktop there is nobody.</summary>
    public bool HasSdk => mPlatformHandler is not PlatformDefault;

    /// <summary>The game runs them itself, and they don't run now. Whatever answers at their address is something else.</summary>
    public bool areServersGone { get; set; }

    /// <summary>Somebody waits for them. False again as soon as they run, or can't be started.</summary>
    public bool areServersWanted { get; set; }

    /// <summary>The central web server has gone to another address.</summary>
    public void MoveServers(string address)
    {
        mServerKey = address;
        // This may come before PreLoad, which then reads it there.
        GlobalContext.logManager.GetPlatFormCfg().SetValue("serverKey", address);
    }

    public override void Init()
    {
        mPlatformHandler = App.Platform == AppPlatform.Android
            ? new PlatformAndroid(PlatformAndroid.CurrentActivity ??
                throw new InvalidOperationException("the application's shell has named no activity"))
            : new PlatformDefault();
        if (SceneObject.Find(PROXY) != null)
            return;
        mSDKInited = false;
        PersistentRoot.FindOrCreate(PROXY, typeof(SdkProxy));
    }

    /// <summary>Reads the settings with which the game was published.</summary>
    public void PreLoad()
    {
        mPlatformCfg = GlobalContext.logManager.GetPlatFormCfg();
        mServerKey = mPlatformCfg.GetValue("serverKey");
        mChannelKey = mPlatformCfg.GetValue(CHANNEL_KEY) is { Length: > 0 } key ? key : DEFAULT_CHANNEL_KEY;
        mPlatformId = mPlatformCfg.GetInt("platformId", -1);
    }

    /// <summary>It has started when <see cref="IsInited"/> says so.</summary>
    public void InitSdk() => mPlatformHandler.Init(App.Platform == AppPlatform.IOS
        ? new U8InitData
        {
            isAudit = GlobalContext.isAuditMode,
            reportUrl = GlobalContext.appMgr.customUrl,
            channelKey = mChannelKey,
            deviceId = App.DeviceId,
            extras = "",
        }
        : default);

    /// <summary>Takes over what the SDK has told of the channel.</summary>
    public void DoLoad()
    {
        if (mSdkChannekKey.Split('_').Length == 3)
        {
            mPlatformCfg.SetValue(CHANNEL_KEY, mSdkChannekKey);
            mChannelKey = mSdkChannekKey;
        }

        if (IsDefaultChannel() || !mChannelKey.Contains('_'))
            mChannelData.platformKey = mChannelKey;
        else if (mChannelKey.Split('_') is [var platform, var system, var name])
            mChannelData = new ChannelData { platformKey = platform, systemKey = system, platformName = name };
        else
            LogHelper.Error("parse channel key failure.");

        mDeviceId = App.DeviceId;
        if (!IsLogined())
            ResetSDKLoginData();
    }

    public override void DoClean()
    {
        mFirstLogin = false;
        Logout();
        ResetSDKLoginData();
    }

    public string GetChannelKey() => mChannelKey;
    public string GetChannelSubKey() => mSdkChannekKey;
    public int GetPlatformId() => mPlatformId;
    public ChannelData GetChannelData() => mChannelData;
    public string GetPlatformInfo(string key) => mPlatformCfg.GetValue(key);
    public string GetAppParam(string key) => mPlatformCfg.GetValue(key);
    public bool IsDefaultChannel() => Contains(DEFAULT_CHANNEL_KEY);
    [Given] public bool IsDefaultGSChannel() => Contains(DEFAULT_GS_CHANNEL_KEY);
    public bool IsDefaultGATChannel() => Contains(DEFAULT_GAT_CHANNEL_KEY);
    public bool IsInited() => mSDKInited;
    /// <summary>A store's reviewers see only what came with the package.</summary>
    public bool IsAuditServer() => GlobalContext.resMgr.LoadFromStreamingAssetsFirst;

    /// <param name="appId">0 for the configured one.</param>
    public string GetAppStoreUrl(ulong appId)
    {
        if (appId == 0)
            ulong.TryParse(GetPlatformInfo("appId"), CultureInfo.InvariantCulture, out appId);
        return $"https://apps.apple.com/{GetPlatformInfo("appRegion")}/app/id{appId}";
    }

    /// <summary>Where the content server keeps the channel's build of an application version.</summary>
    [Given]
    public string GetApkDownloadUrl(ulong appVersion) =>
        $"{GlobalContext.appMgr.cdnUrl}App/Android/{appVersion}/{mChannelKey}.apk";

    /// <summary>The SDK has started; it may know the channel better than the settings do.</summary>
    public void OnInitSuc(string json)
    {
        mSDKInited = true;
        if (ParseJson(json) is JObject data && data[CHANNEL_KEY] is { } key)
            mSdkChannekKey = key.ToString();
    }

    public bool IsHairScreen() => Ask(mPlatformHandler.IsHairScreen, "HairScreen", false);
    public string GetDeviceInfo() => Ask(mPlatformHandler.GetDeviceInfo, nameof(GetDeviceInfo), "null")!;
    public string GetSimulatorCode() => Ask(mPlatformHandler.GetSimulatorCode, nameof(GetSimulatorCode), "null")!;

    private bool Contains(string key) => mChannelKey.Contains(key, StringComparison.Ordinal);

    private static T Ask<T>(Func<T?> query, string name, T unknown)
    {
        try
        {
            if (query() is { } answer)
                return answer;
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }

        Log.Warning(name + " interface error!!");
        return unknown;
    }

    private static JToken? ParseJson(string json)
    {
        try
        {
            // Texts stay as they are: a time stamp that looks like a date is part of what the channel has signed.
            return JsonConvert.DeserializeObject<JToken>(json, JsonHelper.TokenSettings);
        }
        catch (JsonException)
        {
            return null;
        }
    }
}
