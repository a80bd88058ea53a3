using Engine;
using Kestrun.Node;

namespace Kestrun.Game;

/// <content>
/// Handles lost connections and the end of a session. Then either another login begins, or an event lets the scripts
/// decide how to continue.
/// </content>
public sealed partial class AppMgr
{
    private const int NO_ERROR_TYPE = -100;

    private readonly Lazy<LogoutController> mLogoutController = new(() => new LogoutController());
    private int mErrorType = NO_ERROR_TYPE;
    private bool mIsLoadComplete;
    /// <summary>True while a lost connection is being handled, until the player is in a scene again.</summary>
    private bool mIsTrying;
    /// <summary>True from the start of another login until the player enters the game again.</summary>
    private bool mHasLeftGame;
    /// <summary>
    /// True while <see cref="Relogin"/> ends the session. Event listeners may call it again meanwhile, which has no
    /// effect.
    /// </summary>
    private bool mIsEndingSession;

    /// <summary>
    /// True if the player is in the game, is entering it, or is reconnecting after a lost connection.
    /// <see cref="GlobalContext.currContextType"/> isn't enough to know this, because it doesn't change during another
    /// login.
    /// </summary>
    public bool isPlaying => GlobalContext.currContextType == GlobalContext.ContextType.Game && !mHasLeftGame;

    /// <summary>
    /// True while the hero returns to the game after a lost connection. Neither a scene change nor another login may
    /// begin then: they need the same requests to the server, and neither would finish.
    /// </summary>
    public bool isReconnectChainActive => GlobalContext.chainNodeMgr.activeNodes.Contains(NodeDefine.ReConnect);

    /// <summary>
    /// True from the start of a login until the role window opens, even if the login began in the middle of the game.
    /// During this time the servers don't know the player's role.
    /// </summary>
    public bool isLoggingIn
    {
        get
        {
            ChainNodeManager chains = GlobalContext.chainNodeMgr;
            if (!chains.activeNodes.Contains(NodeDefine.LoginGame))
                return false;
            KxNode? enterRole = chains.GetNode(NodeDefine.EnterRole, children: null);
            return enterRole is { isDone: false };
        }
    }

    /// <summary>True if the hero may change to another scene.</summary>
    public bool canChangeScene => isPlaying && !isReconnectChainActive && !isLoggingIn;

    /// <summary>
    /// True once the server has confirmed that the player is in the scene. Each assignment, also of false, ends the
    /// handling of a lost connection, so that the next loss is handled again.
    /// </summary>
    public bool isLoadComplete
    {
        get => mIsLoadComplete;
        set
        {
            mIsLoadComplete = value;
            mIsTrying = false;
        }
    }

    /// <summary>True while the scene is paused because of a lost connection.</summary>
    public bool isPauseLoop { get; private set; }

    /// <summary>True while <see cref="ReConnectNode"/> restores a lost session.</summary>
    public bool isReconnecting { get; private set; }

    /// <summary>Returns to the loading scene, as if the game had just started.</summary>
    /// <param name="bReset">True to log out from the server first.</param>
    public void Relogin(bool bReset)
    {
        if (mIsEndingSession)
            return;
        mIsEndingSession = true;
        try
        {
            if (bReset)
                Logout(bSend: true);
            Stop();
            isReconnecting = false;
            mHasLeftGame = true;
            // This resets the managers. It is necessary in any case, also if this method's own bReset is false.
            GlobalContext.Relogin(bReset: true);
            GlobalContext.performManager.ApplyNetworkSetting();
            GlobalContext.chainNodeMgr.Relogin();
        }
        finally
        {
            mIsEndingSession = false;
        }
    }

    public void Restart() => Relogin(bReset: true);

    /// <summary>
    /// Called when the player is about to enter the game. Also resets the handling of a lost connection, which may have
    /// caused this login.
    /// </summary>
    public void OnEnteringGame()
    {
        mHasLeftGame = false;
        isLoadComplete = false;
    }

    /// <summary>
    /// Called just before the role window's scene opens. If scripts have started this login in the middle of the game,
    /// the player leaves the game here.
    /// </summary>
    public void LeaveGameScene()
    {
        if (!isPlaying)
            return;
        GlobalContext.flowManager.BeforeChangeScene();
        GlobalContext.flowManager.LogoutFlow();
        isLoadComplete = false;
        mHasLeftGame = true;
    }

    /// <summary>Restores a lost session without leaving the scene. If that fails, another login begins.</summary>
    public void Reconnect()
    {
        // In offline play there is no session, and the reconnect would wait forever for the server.
        if (!GlobalConstant.IS_NETWORK)
            return;
        if (App.Reachability == Reachability.None)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnNetError, (long)mErrorType);
            return;
        }

        // During a scene change or in the role window there is no scene to return to.
        if (mHasLeftGame || GlobalContext.chainNodeMgr.activeNodes.Contains(NodeDefine.StartChangeSceneFlow))
        {
            Relogin(bReset: false);
            return;
        }

        Stop();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        GlobalContext.Reconnect();
        ShowWaitCircle(isShown: true);
        isReconnecting = true;
        // Pause the scene, so that the hero isn't attacked during the reconnect.
        isPauseLoop = true;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [NodeDefine.ReConnect]);
    }

    /// <summary>
    /// Ends a reconnect: the scene continues, or another login begins. Without a reconnect this does nothing.
    /// </summary>
    public void OnReconnectIsSuccess(long nouse, bool isSuccess)
    {
        if (!isReconnecting)
            return;
        isReconnecting = false;
        isPauseLoop = false;
        if (!isSuccess)
            Relogin(bReset: false);
        else if (GlobalContext.sceneManager != null)
            GlobalContext.sceneManager.ReconnectClearData();
    }

    /// <summary>Called when the server has ended the player's session.</summary>
    /// <param name="type">The reason, which the scripts receive with <see cref="KxEventType.OnNetError"/>.</param>
    public void OnKickOut(int type)
    {
        mErrorType = type;
        Logout(bSend: false);
        OnNetworkError();
    }

    /// <summary>
    /// Handles a lost connection. In the game, an event lets the scripts decide how to continue. Before that, another
    /// login begins.
    /// </summary>
    public void OnNetworkError()
    {
        // True while a lost connection is already being handled.
        if (mIsTrying)
            return;
        // The server may have sent the reason for the lost connection, and this event may still wait in the scene. If
        // so, ProcessPendingKickOut calls OnKickOut, which calls this method again.
        bool isReasonUnknown = mErrorType == NO_ERROR_TYPE;
        if (isReasonUnknown && GlobalContext.sceneManager != null)
            GlobalContext.sceneManager.ProcessPendingKickOut();
        // The inner call of this method has already handled everything.
        if (mIsTrying)
            return;

        isPauseLoop = true;
        mIsTrying = true;
        // Only a player who is in a scene can return to it. Then the scripts decide how to continue.
        if (mIsLoadComplete)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnNetError, (long)mErrorType);
            ShowWaitCircle(isShown: false);
        }
        else
            Relogin(bReset: true);
        mErrorType = NO_ERROR_TYPE;
        mIsLoadComplete = false;
    }

    /// <summary>Closes the connection to the server.</summary>
    /// <param name="bSend">True to send a logout request first.</param>
    public void Logout(bool bSend)
    {
        isPauseLoop = false;
        if (!GlobalConstant.IS_NETWORK || GlobalContext.networkManager == null ||
            !GlobalContext.networkManager.IsConnected())
            return;

        LogoutController controller = mLogoutController.Value;
        controller.DoReset();
        if (bSend)
        {
            // This doesn't block: the first loop sends the request, and the second one completes the controller without
            // a reply.
            while (!controller.IsCompleted())
                controller.DoLoop();
        }

        GlobalContext.networkManager.Disconnect();
    }

    private void Stop()
    {
        isPauseLoop = false;
        mErrorType = NO_ERROR_TYPE;
        // The player isn't in any scene when the next session begins.
        mIsLoadComplete = false;
        if (GlobalContext.loginManager != null)
            GlobalContext.loginManager.Stop();
        if (GlobalContext.flowManager != null)
            GlobalContext.flowManager.Stop();
        SpCache.Instance.DoClean();
    }

    private static void ShowWaitCircle(bool isShown) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnShowOrHideWaitCircle, [isShown, ""]);
}
