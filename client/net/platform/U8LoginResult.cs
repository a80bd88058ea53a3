namespace Kestrun;

/// <summary>What the channel says of a player who has logged in there.</summary>
public struct U8LoginResult
{
    public bool isSuc;
    public bool isSwitchAccount;
    public bool isShowCenter;
    public int channelId;
    /// <summary>The account at the channel.</summary>
    public string? openId;
    public string? channelKey;
    public string? timestamp;
    /// <summary>Proves the login to the login server, and so belongs into no log.</summary>
    public string? serverSign;
    public int platformId;
    public string? deviceId;
    /// <summary>The channel's own key, where it has told one.</summary>
    public string? subChannelKey;
    public string? extraData;

    public void Reset(string channelKey, int platformId, string deviceId) => this = new U8LoginResult
    {
        openId = "",
        channelKey = channelKey,
        timestamp = "0",
        serverSign = "",
        platformId = platformId,
        deviceId = deviceId,
        subChannelKey = "",
        extraData = "",
    };

    /// <summary>With the signature's place left empty.</summary>
    public override readonly string ToString() =>
        $"{isSuc},{isSwitchAccount},{isShowCenter},{channelId},{openId},{channelKey},{subChannelKey},{timestamp}," +
        $",{platformId},{deviceId}";
}
