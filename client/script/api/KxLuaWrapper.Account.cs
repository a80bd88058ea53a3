using Kestrun.Game;

namespace Kestrun;

/// <content>The player's account: its roles, and the one that plays.</content>
public static partial class KxLuaWrapper
{
    /// <summary>How many roles the account has.</summary>
    public static int GetPlayerBriefsCount() => GlobalContext.loginManager.playerList.Count;

    /// <summary>A role of the account, the first one being 0; an empty one where there is none.</summary>
    public static PlayerBrief GetPlayerBrief(int index) =>
        GlobalContext.loginManager.playerList.ElementAtOrDefault(index);

    /// <summary>The number of the role that plays.</summary>
    public static long GetPlayerId() => GlobalContext.loginManager.playerInfo.playerId;

    /// <summary>The level of the role that plays.</summary>
    public static int GetPlayerLevel() => GlobalContext.loginManager.playerInfo.level;

    /// <summary>Seconds since 1970, by the server's clock.</summary>
    public static long GetServerTime() => GlobalContext.protoManager.serverTimeSeconds;
}
