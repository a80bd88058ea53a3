namespace Kestrun.Game;

/// <summary>
/// Logs the player in. The login server checks the account and creates a session, the logic server accepts the session,
/// and then a role enters the game.
/// </summary>
public sealed partial class LoginManager : KxSingleton<LoginManager>
{
    private bool mIsLogicLogined;
    private bool mIsLogicConnected;
    private bool mIsRolesFetched;

    /// <summary>True if a role is in the game. Always true in offline play.</summary>
    public bool isLogicLogined
    {
        get => mIsLogicLogined || !GlobalConstant.IS_NETWORK;
        set => mIsLogicLogined = value;
    }

    /// <summary>
    /// True if the logic server has accepted the client, so that they can exchange messages. Always true in offline
    /// play.
    /// </summary>
    public bool isLogicConnected
    {
        get => mIsLogicConnected || !GlobalConstant.IS_NETWORK;
        set => mIsLogicConnected = value;
    }

    public bool isRolesFetched
    {
        get => mIsRolesFetched || !GlobalConstant.IS_NETWORK;
        set => mIsRolesFetched = value;
    }

    /// <summary>The player in the game. This object stays the same when another role logs in.</summary>
    public PlayerInfo playerInfo { get; } = new();

    /// <summary>The account's roles on the chosen server.</summary>
    public List<PlayerBrief> playerList { get; } = [];

    public bool IsLogined() => !GlobalConstant.IS_NETWORK || subid > 0;

    public override void DoClean()
    {
        Reset();
        mIsLogicConnected = false;
        mIsRolesFetched = false;
        mIsLogicLogined = false;
        ResetParam(isSessionDeleted: true);
        playerInfo.Clear();
        // The method above keeps the name of the guild, but the next login may be with another account.
        playerInfo.gangName = null;
        playerList.Clear();
    }
}
