namespace Kestrun;

/// <summary>A report to the channel about a role. Its <see cref="dataType"/> names the event that caused it.</summary>
[Given]
public struct U8ExtraGameData
{
    public const int TYPE_SELECT_SERVER = 1;
    public const int TYPE_CREATE_ROLE = 2;
    public const int TYPE_ENTER_GAME = 3;
    public const int TYPE_LEVEL_UP = 4;
    public const int TYPE_EXIT_GAME = 5;
    public const int TYPE_AFTER_ENTER_GAME = 6;
    public const int TYPE_VIP_UP = 7;
    public const int TYPE_DAILY_SIGN = 8;
    public const int TYPE_WEDDING = 9;
    public const int TYPE_UI_OPERATE = 91;

    public int dataType;
    public string? roleID;
    public string? roleName;
    public string? roleLevel;
    public int serverID;
    public string? serverName;
    public long registTime;
    /// <summary>
    /// The time of the event in seconds. Only set for a new level and for reports of the scripts; otherwise 0.
    /// </summary>
    public long changeTime;
    public string? custom;
    public string? roleSex;
    public string? partyName;
    public string? roleType;
    public int vipLevel;
    public int diamond;
    public string? moneyType;
}

/// <summary>The parts of a channel key. A complete key has all three, for example "north_desktop_home".</summary>
public struct ChannelData
{
    public string? platformKey;
    public string? systemKey;
    public string? platformName;
}
