namespace Kestrun.Game;

/// <summary>
/// Logs the player in: proves to the login server who he is, to the logic server that he did so, and enters a role. One
/// message after the other, as they arrive.
/// </summary>
public sealed partial class LoginManager : KxSingleton<LoginManager>
{
    private bool mIsLogicLogined;
    private bool mIsLogicConnected;
    private bool mIsRolesFetched;

    /// <summary>A role is in the game.</summary>
    public bool isLogicLogined
    {
        get => mIsLogicLogined || !GlobalConstant.IS_NETWORK;
        set => mIsLogicLogined = value;
    }

    /// <summary>The logic server has accepted the client and now exchanges messages with it.</summary>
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

    /// <summary>The player in the game, the same record the whole time.</summary>
    public PlayerInfo playerInfo { get; } = new();

    /// <summary>The account's roles on the chosen server.</summary>
    public List<PlayerBrief> playerList { get; } = [];

    public bool IsLogined() => !GlobalConstant.IS_NETWORK || subid > 0;

    public override void DoClean()
    {
        Reset();
        mIsLogicConnected = mIsRolesFetched = mIsLogicLogined = false;
        ResetParam(true);
        playerInfo.Clear();
        playerInfo.gangName = null;
        playerList.Clear();
    }
}
