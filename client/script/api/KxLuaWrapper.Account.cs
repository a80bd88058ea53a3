using Kestrun.Game;

namespace Kestrun;

/// <content>The roles of the player's account. A role is one of the player's heroes.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Returns the number of roles in the account.</summary>
    public static int GetPlayerBriefsCount() => GlobalContext.loginManager.playerList.Count;

    /// <summary>
    /// Returns a role of the account by its index, which begins at 0. Returns an empty record if there is none.
    /// </summary>
    public static PlayerBrief GetPlayerBrief(int index) =>
        GlobalContext.loginManager.playerList.ElementAtOrDefault(index);

    /// <summary>Returns the ID of the current role.</summary>
    public static long GetPlayerId() => GlobalContext.loginManager.playerInfo.playerId;

    /// <summary>Returns the level of the current role.</summary>
    public static int GetPlayerLevel() => GlobalContext.loginManager.playerInfo.level;

    /// <summary>Returns the server's time in seconds since 1970.</summary>
    public static long GetServerTime() => GlobalContext.protoManager.serverTimeSeconds;
}
