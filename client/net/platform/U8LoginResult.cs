namespace Kestrun;

/// <summary>The channel's data about a player who has logged in there.</summary>
public struct U8LoginResult
{
    internal const string NO_TIMESTAMP = "0";

    /// <summary>True if the player has logged in.</summary>
    public bool isSuc;
    /// <summary>True if the SDK lets the player switch to another account.</summary>
    public bool isSwitchAccount;
    /// <summary>True if the SDK can show its account center.</summary>
    public bool isShowCenter;
    public int channelId;
    /// <summary>The ID of the player's account at the channel.</summary>
    public string? openId;
    public string? channelKey;
    public string? timestamp;
    /// <summary>The signature that proves the login to the login server. It must never be logged.</summary>
    public string? serverSign;
    public int platformId;
    public string? deviceId;
    /// <summary>The channel key that the SDK has reported, if there is one.</summary>
    public string? subChannelKey;
    public string? extraData;

    public void Reset(string channelKey, int platformId, string deviceId) => this = new U8LoginResult
    {
        openId = "",
        channelKey = channelKey,
        timestamp = NO_TIMESTAMP,
        serverSign = "",
        platformId = platformId,
        deviceId = deviceId,
        subChannelKey = "",
        extraData = "",
    };

    /// <summary>Returns the data for the log, without the signature.</summary>
    public override readonly string ToString() =>
        $"{isSuc},{isSwitchAccount},{isShowCenter},{channelId},{openId},{channelKey},{subChannelKey},{timestamp}," +
        $",{platformId},{deviceId}";
}
