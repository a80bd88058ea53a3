using System.Text;

namespace Kestrun.Game;

/// <content>The logic server: it accepts the session, names the roles, and lets one of them in.</content>
public partial class LoginManager
{
    /// <summary>Milliseconds.</summary>
    private const int CONTROLLER_PERIOD = 10;

    private LoginController? mLoginController;
    private uint mTimerId;

    /// <summary>A role is about to enter the game.</summary>
    public bool isRunning { get; private set; }

    /// <summary>It registers for replies, so it begins with the first use.</summary>
    private LoginController Controller => mLoginController ??= new LoginController();

    /// <summary>Takes each frame of the logic server until it has accepted the client.</summary>
    public void OnRecvLogic(byte[] buffData)
    {
        if (isLogicConnected)
            return;
        string answer = Encoding.ASCII.GetString(buffData);
        if (!answer.StartsWith(ACCEPTED, StringComparison.Ordinal))
        {
            LogHelper.Warning("connect logic failure:" + answer);
            GlobalContext.appMgr.Relogin(false);
            return;
        }

        // Another login may come without the end of the last one.
        playerList.Clear();
        mIsRolesFetched = false;
        mIsLogicLogined = false;
        mIsLogicConnected = true;
        Controller.DoReset();
        StartTimer();
    }

    /// <summary>
    /// Logs the chosen role in, after creating it if there is none of its name. One that is in the game leaves first.
    /// </summary>
    public void EnterGame()
    {
        if (mIsLogicLogined)
            ProtoHelper.Logout();
        mIsLogicLogined = false;
        if (GlobalConstant.IS_NETWORK)
            isRunning = true;
        else
            playerInfo.level = Math.Max(1, LevelOfSettings());

        Controller.DoReset();
        Controller.GoToStep(HasRole() ? LoginController.LOGIN : LoginController.CREATE);
        Controller.isPaused = false;
        if (isRunning)
            StartTimer();
    }

    /// <summary>The account has a role of the chosen name.</summary>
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

    /// <summary>Ends what is under way; the next frames are those of a new handshake.</summary>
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

    private static int LevelOfSettings()
    {
        try
        {
            return ConfigHelper.GetParamConfig()?.GetInt("level", -1) ?? 0;
        }
        catch (FormatException)
        {
            return 0;
        }
    }
}
