using System.Text;

namespace Kestrun.Game;

/// <content>
/// The second part of the login: the logic server accepts the session, sends the account's roles, and logs in one of
/// them.
/// </content>
public partial class LoginManager
{
    /// <summary>Milliseconds between two steps of the login.</summary>
    private const int CONTROLLER_PERIOD = 10;

    private LoginController? mLoginController;
    private uint mTimerId;

    /// <summary>True while a role is being logged in.</summary>
    public bool isRunning { get; private set; }

    /// <summary>The controller is created at its first use, because its constructor registers reply handlers.</summary>
    private LoginController Controller => mLoginController ??= new LoginController();

    /// <summary>Handles the frames of the logic server until it has accepted the client.</summary>
    public void OnRecvLogic(byte[] buffData)
    {
        if (isLogicConnected)
            return;
        string answer = Encoding.ASCII.GetString(buffData);
        if (!answer.StartsWith(SUCCESS_CODE, StringComparison.Ordinal))
        {
            LogHelper.Warning("connect logic failure:" + answer);
            GlobalContext.appMgr.Relogin(bReset: false);
            return;
        }

        // The last login may not have ended properly, so remove its data.
        playerList.Clear();
        mIsRolesFetched = false;
        mIsLogicLogined = false;
        mIsLogicConnected = true;
        Controller.DoReset();
        StartTimer();
    }

    /// <summary>
    /// Logs in the chosen role, and creates it first if the account has no role of this name. If another role is in the
    /// game, it is logged out.
    /// </summary>
    public void EnterGame()
    {
        if (mIsLogicLogined)
            ProtoHelper.Logout();
        mIsLogicLogined = false;
        // In offline play there is no login. The hero then has the level from the parameters.
        if (GlobalConstant.IS_NETWORK)
            isRunning = true;
        else
            playerInfo.level = Math.Max(1, GetOfflineHeroLevel());

        Controller.DoReset();
        int firstStep = HasRole() ? LoginController.LOGIN_ROLE : LoginController.CREATE_ROLE;
        Controller.GoToStep(firstStep);
        Controller.isPaused = false;
        if (isRunning)
            StartTimer();
    }

    /// <summary>Returns whether the account has a role with the chosen name.</summary>
    public bool HasRole() => playerList.Exists(role => role.name == ConnectHelper.connectParams.rolename);

    public void TryEnterLogic()
    {
        Controller.DoLoop();
        if (Controller.IsCompleted())
            Reset();
    }

    public void Reset()
    {
        if (mTimerId != 0)
            GlobalContext.timerManager.RemoveTimer(mTimerId);
        mTimerId = 0;
        mLoginController?.DoReset();
        isRunning = false;
    }

    /// <summary>
    /// Cancels the login. After that, the next frame from the logic server counts as the answer to a new handshake.
    /// </summary>
    public void Stop()
    {
        Reset();
        mIsLogicConnected = false;
    }

    private void StartTimer()
    {
        if (mTimerId == 0)
            mTimerId = GlobalContext.timerManager.AddTimer(0, CONTROLLER_PERIOD, TryEnterLogic);
    }

    /// <summary>
    /// Returns the hero's level in offline play from the parameters, or 0 if they contain no number for it.
    /// </summary>
    private static int GetOfflineHeroLevel()
    {
        const int NO_LEVEL = 0;
        try
        {
            return ConfigHelper.GetParamConfig()?.GetInt("level", NO_LEVEL) ?? NO_LEVEL;
        }
        catch (FormatException)
        {
            return NO_LEVEL;
        }
    }
}
