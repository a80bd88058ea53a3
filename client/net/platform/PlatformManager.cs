using System.Globalization;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Game;

/// <summary>
/// Connects the game with the channel, which is the store or portal that has published it. The channel's SDK knows the
/// player's account, handles payments and receives reports about roles. A channel whose key contains "publish" has no
/// SDK, and all calls to it do nothing.
/// </summary>
public sealed partial class PlatformManager : KxSingleton<PlatformManager>
{
    private const string DEFAULT_CHANNEL_KEY = "publish";
    private const string DEFAULT_GS_CHANNEL_KEY = "publish_gs";
    private const string DEFAULT_GAT_CHANNEL_KEY = "publish_gat";
    private const string PROXY = "KxSdkProxy";
    private const string CHANNEL_KEY = "channelKey";
    /// <summary>The number of parts of a complete channel key, see <see cref="ChannelData"/>.</summary>
    private const int CHANNEL_KEY_PARTS = 3;
    private const string SERVER_ADDRESS = "defaultServerKey";
    private const string GAT_SERVER_ADDRESS = "defaultGatServerKey";
    /// <summary>
    /// If this preference is 1, channels without an SDK use the server addresses of the two settings above.
    /// </summary>
    private const string USES_DEFAULT_SERVERS = "isDefaultServerKey";

    /// <summary>True once the SDK has started. It is static, because the SDK starts only once in a process.</summary>
    private static bool mSDKInited;

    private PlatformInterface mPlatformHandler = null!;
    private KeyValueConfig mPlatformCfg = new();
    private ChannelData mChannelData;
    private string mChannelKey = "";
    private string mServerKey = "";
    private string mDeviceId = "";
    private int mPlatformId = 1;
    /// <summary>The channel key that the SDK has reported.</summary>
    private string mSdkChannekKey = "";

    /// <summary>
    /// The address of the central web server. For channels without an SDK, reading this property can also replace the
    /// address, see <see cref="USES_DEFAULT_SERVERS"/>.
    /// </summary>
    public string serverKey
    {
        get
        {
            if (IsDefaultChannel() && Prefs.GetInt(USES_DEFAULT_SERVERS, 0) == 1)
                mServerKey = GetPlatformInfo(IsDefaultGATChannel() ? GAT_SERVER_ADDRESS : SERVER_ADDRESS);
            return mServerKey;
        }
    }

    /// <summary>True if there is an SDK that can answer. Desktops have none.</summary>
    public bool HasSdk => mPlatformHandler is not PlatformDefault;

    /// <summary>
    /// True while the servers that the game starts itself aren't running. Meanwhile another program may answer at their
    /// address.
    /// </summary>
    public bool areLocalServersDown { get; set; }

    /// <summary>
    /// True to request that the game starts its own servers again. It becomes false when they run or can't be started.
    /// </summary>
    public bool areLocalServersRequested { get; set; }

    /// <summary>Changes the address of the central web server.</summary>
    public void SetServerAddress(string address)
    {
        mServerKey = address;
        // If this call comes before PreLoad, that method reads the new address from here.
        GlobalContext.logManager.GetPlatFormCfg().SetValue("serverKey", address);
    }

    public override void Init()
    {
        mPlatformHandler = App.Platform == AppPlatform.Android ? CreateAndroidPlatform() : new PlatformDefault();
        if (SceneObject.Find(PROXY) != null)
            return;
        mSDKInited = false;
        PersistentRoot.FindOrCreate(PROXY, typeof(SdkProxy));
    }

    private static PlatformAndroid CreateAndroidPlatform()
    {
        IActivity? activity = PlatformAndroid.CurrentActivity;
        if (activity is null)
            throw new InvalidOperationException("the native part of the application hasn't set its activity");
        return new PlatformAndroid(activity);
    }

    /// <summary>Reads the platform settings of the published game.</summary>
    public void PreLoad()
    {
        mPlatformCfg = GlobalContext.logManager.GetPlatFormCfg();
        mServerKey = mPlatformCfg.GetValue("serverKey");
        string channelKey = mPlatformCfg.GetValue(CHANNEL_KEY);
        mChannelKey = channelKey.Length > 0 ? channelKey : DEFAULT_CHANNEL_KEY;
        mPlatformId = mPlatformCfg.GetInt("platformId", -1);
    }

    /// <summary>Starts the SDK. It is ready when <see cref="IsInited"/> returns true.</summary>
    public void InitSdk()
    {
        var data = new U8InitData();
        if (App.Platform == AppPlatform.IOS)
        {
            data.isAudit = GlobalContext.isAuditMode;
            data.reportUrl = GlobalContext.appMgr.customUrl;
            data.channelKey = mChannelKey;
            data.deviceId = App.DeviceId;
            data.extras = "";
        }

        mPlatformHandler.Init(data);
    }

    /// <summary>Sets the channel's data. A complete channel key from the SDK replaces the one in the settings.</summary>
    public void DoLoad()
    {
        if (mSdkChannekKey.Split('_').Length == CHANNEL_KEY_PARTS)
        {
            mPlatformCfg.SetValue(CHANNEL_KEY, mSdkChannekKey);
            mChannelKey = mSdkChannekKey;
        }

        // A key without parts, or of a channel without an SDK, is the platform's key itself.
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
    public bool IsDefaultChannel() => ChannelKeyContains(DEFAULT_CHANNEL_KEY);
    [Given] public bool IsDefaultGSChannel() => ChannelKeyContains(DEFAULT_GS_CHANNEL_KEY);
    public bool IsDefaultGATChannel() => ChannelKeyContains(DEFAULT_GAT_CHANNEL_KEY);
    public bool IsInited() => mSDKInited;
    /// <summary>
    /// Returns whether the game prefers the plain images of its package to those in bundles. This mode is meant for the
    /// time in which a store reviews the game.
    /// </summary>
    public bool IsAuditServer() => GlobalContext.resMgr.LoadFromStreamingAssetsFirst;

    /// <summary>Returns the address of the game's page in the app store.</summary>
    /// <param name="appId">0 for the ID in the settings.</param>
    public string GetAppStoreUrl(ulong appId)
    {
        if (appId == 0)
            ulong.TryParse(GetPlatformInfo("appId"), CultureInfo.InvariantCulture, out appId);
        return $"https://apps.apple.com/{GetPlatformInfo("appRegion")}/app/id{appId}";
    }

    /// <summary>
    /// Returns the address of the channel's Android package for an application version. The package is on the content
    /// server.
    /// </summary>
    [Given]
    public string GetApkDownloadUrl(ulong appVersion) =>
        $"{GlobalContext.appMgr.cdnUrl}App/Android/{appVersion}/{mChannelKey}.apk";

    /// <summary>Called when the SDK has started. It may report another channel key than the settings have.</summary>
    public void OnInitSuc(string json)
    {
        mSDKInited = true;
        if (ParseJson(json) is JObject data && data[CHANNEL_KEY] is { } key)
            mSdkChannekKey = key.ToString();
    }

    public bool IsHairScreen() => CallSdk(mPlatformHandler.IsHairScreen, "HairScreen", defaultValue: false);
    public string GetDeviceInfo() => CallSdk(mPlatformHandler.GetDeviceInfo, nameof(GetDeviceInfo), defaultValue: "null")!;
    public string GetSimulatorCode() =>
        CallSdk(mPlatformHandler.GetSimulatorCode, nameof(GetSimulatorCode), defaultValue: "null")!;

    private bool ChannelKeyContains(string key) => mChannelKey.Contains(key, StringComparison.Ordinal);

    /// <summary>Returns the SDK's answer, or the default value if there is none or the call fails.</summary>
    private static T CallSdk<T>(Func<T?> query, string name, T defaultValue)
    {
        try
        {
            T? answer = query();
            if (answer is not null)
                return answer;
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }

        Log.Warning(name + " interface error!!");
        return defaultValue;
    }

    private static JToken? ParseJson(string json)
    {
        try
        {
            // Keep texts as they are: a time stamp that looks like a date is part of the data that the channel has signed.
            return JsonConvert.DeserializeObject<JToken>(json, JsonHelper.TokenSettings);
        }
        catch (JsonException)
        {
            return null;
        }
    }
}
