using System.Globalization;
using Newtonsoft.Json.Linq;

namespace Kestrun.Game;

/// <content>Handles the player's account at the channel.</content>
public partial class PlatformManager
{
    /// <summary>
    /// The platform setting that contains the signature for channels without an SDK. The login server requires it.
    /// </summary>
    private const string DEFAULT_SIGN = "defaultServerSign";

    /// <summary>The result of the SDK's login. It is static, because the login outlives this manager.</summary>
    private static U8LoginResult mSdkLoginData;

    /// <summary>User IDs by channel key, which replace the normal ones while a store reviews the game.</summary>
    private IReadOnlyDictionary<string, object?>? mForceUserIdDict;

    public bool IsLogined() => mSdkLoginData.isSuc;
    public bool IsSwitchAccount() => mSdkLoginData.isSwitchAccount;
    public bool IsShowCenter() => mSdkLoginData.isShowCenter;

    public void Login()
    {
        if (IsDefaultChannel())
            return;
        LogHelper.Info("call login info...");
        mPlatformHandler.Login();
        HttpHelper.PostSendPoint(GamePoint.ShowSdk, playerId: "0", account: "0");
    }

    public void Logout()
    {
        if (IsDefaultChannel())
            return;
        LogHelper.Info("call logout info...");
        mPlatformHandler.Logout();
    }

    /// <summary>Tells the SDK that the player wants to quit.</summary>
    /// <returns>True if the SDK handles this and asks the player itself; false if the game must do it.</returns>
    public bool Exit()
    {
        if (IsDefaultChannel())
            return false;
        LogHelper.Info("call exit info...");
        return mPlatformHandler.SDKExit();
    }

    public void ShowAccountCenter()
    {
        if (IsDefaultChannel())
            return;
        LogHelper.Info("call show account center ...");
        if (IsShowCenter())
            mPlatformHandler.ShowAccountCenter();
    }

    public void SwitchAccount()
    {
        if (IsDefaultChannel())
            return;
        LogHelper.Info("call switch account ...");
        bool canSwitch = IsSwitchAccount();
        if (!canSwitch)
            return;
        mPlatformHandler.Logout();
        mPlatformHandler.Login();
    }

    public void OnLoginSuc(string json)
    {
        bool isRead = ParseLoginResult(json);
        if (!isRead)
        {
            // Don't log the text, because it may contain a valid signature.
            LogHelper.Error("parse login result error.");
            return;
        }

        ConnectHelper.connectParams.user = GenUserId();
        LogHelper.Info(mSdkLoginData.ToString());
        // The second value is a long, because the event's handlers expect that type.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnSdkLoginCallback,
            IsLogined() ? 1 : 0, IsSwitchAccount() ? 1L : 0, IsShowCenter() ? 1 : 0);
        HttpHelper.PostSendPoint(GamePoint.LoginSdk, playerId: "0", account: mSdkLoginData.openId!);
    }

    public void OnSwitchLogin() => GlobalContext.eventDispatcher.Execute(KxEventType.OnSdkSwitchCallback, []);

    public void OnLogout()
    {
        GlobalContext.eventDispatcher.Execute(KxEventType.OnSdkLogoutCallback, []);
        GlobalContext.appMgr.Relogin(bReset: true);
    }

    public void OnForceRelogin() => GlobalContext.appMgr.Relogin(bReset: true);
    public void OnPayFinish() => GlobalContext.eventDispatcher.Execute(KxEventType.OnSdkPayCallback, []);

    /// <summary>Returns the account data that the login server requires.</summary>
    public U8LoginResult GetLoginResult()
    {
        if (!IsDefaultChannel())
            return mSdkLoginData;
        mSdkLoginData.timestamp = U8LoginResult.NO_TIMESTAMP;
        mSdkLoginData.serverSign = GetPlatformInfo(DEFAULT_SIGN);
        if (mSdkLoginData.serverSign.Length == 0)
            LogHelper.Error($"The platform's settings lack \"{DEFAULT_SIGN}\"; the login server will refuse.");
        return mSdkLoginData;
    }

    /// <summary>Returns the user ID for the servers. It combines the channel, the platform and the account.</summary>
    public string GenUserId()
    {
        string? forcedId = mForceUserIdDict?.GetValueOrDefault(mChannelKey) as string;
        if (!string.IsNullOrEmpty(forcedId))
        {
            LogHelper.Info($"force channelKey: {mChannelKey} userid: {forcedId}");
            return forcedId;
        }

        string id = string.Create(CultureInfo.InvariantCulture,
            $"{mSdkLoginData.channelId}{mChannelData.platformKey}{mSdkLoginData.openId}");
        LogHelper.Info("user id:" + id);
        return id;
    }

    /// <summary>Corrects the user ID if it was set before the SDK's login was complete.</summary>
    public void CheckUserId()
    {
        // An ID that consists only of the platform's key was set before the account was known.
        bool isIncomplete = !IsDefaultChannel() && ConnectHelper.connectParams.user == mChannelData.platformKey;
        if (!isIncomplete)
            return;
        ConnectHelper.connectParams.user = GenUserId();
        if (ConnectHelper.connectParams.user == mChannelData.platformKey)
        {
            LogHelper.Error(
                $"login key error:{mChannelData.platformKey}, {ConnectHelper.connectParams.user}, {mSdkLoginData}");
        }
    }

    public void SetAuditSpecialData(IReadOnlyDictionary<string, object?> data)
    {
        if (data.TryGetValue("forceUserId", out object? ids))
            mForceUserIdDict = ids as IReadOnlyDictionary<string, object?>;
    }

    private void ResetSDKLoginData() => mSdkLoginData.Reset(mChannelKey, mPlatformId, mDeviceId);

    /// <summary>Stores the account data that the SDK has sent.</summary>
    /// <returns>False if the text isn't valid. Some of its values may be stored even then.</returns>
    private bool ParseLoginResult(string json)
    {
        JToken? parsed = ParseJson(json);
        if (parsed is null)
            return false;
        // Any valid JSON ends the last login, even if it contains no new one.
        ResetSDKLoginData();
        if (parsed is not JObject data)
            return false;

        try
        {
            ReadMember("isSuc", text => mSdkLoginData.isSuc = bool.Parse(text));
            ReadMember("isSwitchAccount", text => mSdkLoginData.isSwitchAccount = bool.Parse(text));
            ReadMember("isShowCenter", text => mSdkLoginData.isShowCenter = bool.Parse(text));
            ReadMember("userType", text => mSdkLoginData.channelId = int.Parse(text, CultureInfo.InvariantCulture));
            ReadMember("openId", text => mSdkLoginData.openId = text);
            ReadMember("serverSign", text => mSdkLoginData.serverSign = text);
            ReadMember("timestamp", text => mSdkLoginData.timestamp = text);
            mSdkLoginData.subChannelKey = mSdkChannekKey;
            ReadMember("extraData", text => mSdkLoginData.extraData = text);
            return true;
        }
        catch (Exception e) when (e is FormatException or OverflowException)
        {
            return false;
        }

        void ReadMember(string name, Action<string> store)
        {
            if (data[name] is { } value)
                store(value.ToString());
        }
    }
}
