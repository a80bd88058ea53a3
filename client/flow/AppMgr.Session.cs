namespace Kestrun.Game;

/// <content>What becomes of a session that is lost: another login, or a notice that lets the scripts decide.</content>
public sealed partial class AppMgr
{
    private const int NO_ERROR_TYPE = -100;

    private readonly Lazy<LogoutController> mLogoutController = new(() => new LogoutController());
    private int mErrorType = NO_ERROR_TYPE;
    private bool mIsLoadComplete;
    /// <summary>A lost connection is being handled, until the player is in a scene again.</summary>
    private bool mIsTrying;

    /// <summary>The server has confirmed that the player is in the scene.</summary>
    public bool isLoadComplete
    {
        get => mIsLoadComplete;
        set
        {
            mIsLoadComplete = value;
            mIsTrying = false;
        }
    }

    /// <summary>The scene stands still since the connection was lost.</summary>
    public bool isPauseLoop { get; private set; }

    /// <summary>The login server wants to know of emulators.</summary>
    public bool simulatorLogin { get; set; }

    /// <summary>Where the operator takes reports.</summary>
    public string customUrl { get; set; } = "";

    /// <param name="bReset">Tell the server first.</param>
    public void Relogin(bool bReset)
    {
        if (bReset)
            Logout(true);
        Stop();
        GlobalContext.Relogin(true);
    }

    public void Restart() => Relogin(true);

    public void OnNetworkError()
    {
        if (mIsTrying)
            return;
        isPauseLoop = true;
        mIsTrying = true;
        if (mIsLoadComplete)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnNetError, mErrorType);
            GlobalContext.eventDispatcher.Execute(KxEventType.OnShowOrHideWaitCircle, [false, ""]);
        }
        else
            Relogin(true);
        mErrorType = NO_ERROR_TYPE;
        mIsLoadComplete = false;
    }

    /// <summary>The server has put the player out.</summary>
    public void OnKickOut(int type)
    {
        mErrorType = type;
        Logout(false);
        OnNetworkError();
    }

    /// <param name="bSend">Tell the server.</param>
    public void Logout(bool bSend)
    {
        isPauseLoop = false;
        if (!GlobalConstant.IS_NETWORK || GlobalContext.networkManager == null ||
            !GlobalContext.networkManager.IsConnected())
            return;
        LogoutController controller = mLogoutController.Value;
        for (controller.DoReset(); bSend && !controller.IsCompleted();)
            controller.DoLoop();
        GlobalContext.networkManager.Disconnect();
    }

    /// <summary>Asks the player to fetch a newer version of the application.</summary>
    public void OpenAppUpdatedUrl() =>
        CommonHelper.ShowMsgPanel(GlobalContext.langManager.GetText(MessageCode.UPDATE_NEWVERSION), dontDestroy: true);

    private void Stop()
    {
        isPauseLoop = false;
        mErrorType = NO_ERROR_TYPE;
        if (GlobalContext.loginManager != null)
            GlobalContext.loginManager.Stop();
        if (GlobalContext.flowManager != null)
            GlobalContext.flowManager.Stop();
        SpCache.Instance.DoClean();
    }
}
