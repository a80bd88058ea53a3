using System.Globalization;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Game;

/// <content>Starts purchases, and sends reports about the player's role to the channel.</content>
public partial class PlatformManager
{
    private const string NO_PARTY = "无";
    private const string EXCHANGE_RATE = "10";
    /// <summary>The platform setting that contains the name of the currency that players buy.</summary>
    private const string MONEY_TYPE = "moneyType";

    /// <summary>True once <see cref="PostLogin"/> has reported the current login.</summary>
    private bool mFirstLogin;

    private static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    /// <summary>Starts a purchase. An event reports its end.</summary>
    public void Pay(int key, int amount, int chargeType, string productId, string productName, string custom)
    {
        if (IsDefaultChannel())
            return;
        LogHelper.Info("call pay info...");
        var purchase = new U8PayParams
        {
            userId = mSdkLoginData.openId,
            playerName = Player.name ?? "",
            playerLevel = ToText(Math.Max(1, Player.level)),
            productId = productId,
            productName = productName,
            productDesc = productName,
            serverId = ConnectHelper.connectParams.serverId,
            serverName = ConnectHelper.connectParams.serverName,
            postAmount = ToText(amount),
            playerId = ToText(Player.playerId),
            timestamp = ToText(GlobalContext.protoManager.serverTimeSeconds),
            exchange = EXCHANGE_RATE,
            custom = $"{key}#{chargeType}#{custom}",
        };
        LogHelper.Info($"call pay data: {purchase}");
        mPlatformHandler.Pay(purchase);
    }

    /// <summary>Sends a report about the player in the game to the channel.</summary>
    /// <param name="dataType">The kind of report, a constant of <see cref="U8ExtraGameData"/>.</param>
    public void SubmitGameData(int dataType, IReadOnlyDictionary<string, string>? extra)
    {
        if (IsDefaultChannel())
            return;
        PlayerInfo player = Player;
        SubmitGameData(dataType, player.playerId, player.prof, player.name, player.level, player.registTime,
            ConfigHelper.GetProfSex(player.prof), player.gangName, player.vip, player.rechange, extra);
    }

    public void SubmitGameData(int dataType, long playerId, int prof, string? playerName, int level, long registTime,
        int sex, string? partyName, int vip, int diamonds, IReadOnlyDictionary<string, string>? extra)
    {
        if (IsDefaultChannel())
            return;
        LogHelper.Info("call submit data ...");
        var custom = new JObject();
        if (extra is not null)
        {
            foreach (var (key, value) in extra)
                custom[key] = value;
        }

        custom["sceneId"] = ConnectHelper.connectParams.sceneId;

        mPlatformHandler.SubmitGameData(new U8ExtraGameData
        {
            dataType = dataType,
            roleID = ToText(playerId),
            roleName = playerName,
            roleLevel = ToText(level),
            serverID = int.Parse(ConnectHelper.connectParams.serverId, CultureInfo.InvariantCulture),
            serverName = ConnectHelper.connectParams.serverName,
            registTime = registTime,
            changeTime = dataType == U8ExtraGameData.TYPE_LEVEL_UP ? DateTimeOffset.UtcNow.ToUnixTimeSeconds() : 0,
            custom = custom.ToString(Formatting.None),
            roleSex = ToSex(sex),
            partyName = string.IsNullOrEmpty(partyName) ? NO_PARTY : partyName,
            roleType = ToText(prof),
            vipLevel = vip,
            diamond = diamonds,
            moneyType = GetPlatformInfo(MONEY_TYPE),
        });
    }

    /// <summary>Sends a report of the scripts to the channel.</summary>
    /// <param name="dataType">Not used.</param>
    public void SubmitGameData(string json, int dataType)
    {
        if (IsDefaultChannel())
            return;
        PlayerInfo player = Player;
        int.TryParse(ConnectHelper.connectParams.serverId, CultureInfo.InvariantCulture, out int serverId);
        mPlatformHandler.SubmitGameData(new U8ExtraGameData
        {
            // Reports of the scripts always have this type.
            dataType = U8ExtraGameData.TYPE_UI_OPERATE,
            roleID = ToText(player.playerId),
            roleName = player.name,
            roleLevel = ToText(player.level),
            serverID = serverId,
            serverName = ConnectHelper.connectParams.serverName,
            registTime = player.registTime,
            changeTime = DateTimeOffset.UtcNow.ToUnixTimeSeconds(),
            custom = json,
            roleSex = ToSex(ConfigHelper.GetProfSex(player.prof)),
            partyName = player.gangName,
            roleType = ToText(player.prof),
            vipLevel = player.vip,
            diamond = player.rechange,
            moneyType = GetPlatformInfo(MONEY_TYPE),
        });
    }

    /// <summary>Reports to the channel that the player is in the game, once for each login.</summary>
    public void PostLogin()
    {
        // While a store reviews the game, this preference prevents the report.
        if (IsAuditServer() && Prefs.GetInt("audit_prof_create", 0) == 1)
        {
            LogHelper.Info("audit block");
            return;
        }

        // This method is called at each change of scene, so the message appears several times, in spite of its text. In
        // the same way, the field is true after the first report, and prevents another one.
        LogHelper.Info("first audit login");
        if (mFirstLogin)
            return;
        mFirstLogin = true;
        SubmitGameData(U8ExtraGameData.TYPE_ENTER_GAME, extra: null);
    }

    private static string ToSex(int sex) => sex == 1 ? "1" : "0";
    private static string ToText(long number) => number.ToString(CultureInfo.InvariantCulture);
}
