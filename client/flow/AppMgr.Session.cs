using Engine;
using Kestrun.Node;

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
    /// <summary>Another login has begun, and hasn't led into the game yet.</summary>
    private bool mHasLeft;
    /// <summary>All that belongs to the session is being ended. Whoever hears of that may ask for the same once more.</summary>
    private bool mIsLeaving;

    /// <summary>
    /// In the game, on the last steps into it, or on the way back after a lost connection. The context alone doesn't say
    /// so: it stays that of the game during another login.
    /// </summary>
    public bool isPlaying => GlobalContext.currContextType == GlobalContext.ContextType.Game && !mHasLeft;

    /// <summary>
    /// The hero is on his way back after a lost connection. Whoever went to another place meanwhile, or logged in, would lead the
    /// same talk with the server, and neither would come to its end.
    /// </summary>
    public bool isReturning => GlobalContext.chainNodeMgr.activeNodes.Contains(NodeDefine.ReConnect);

    /// <summary>
    /// Another login is on its way to the roles, also out of the middle of the game. Those servers don't know yet who plays.
    /// </summary>
    public bool isLoggingIn => GlobalContext.chainNodeMgr.activeNodes.Contains(NodeDefine.LoginGame) &&
        GlobalContext.chainNodeMgr.GetNode(NodeDefine.EnterRole, null) is { isDone: false };

    /// <summary>The hero may go to another place.</summary>
    public bool canTravel => isPlaying && !isReturning && !isLoggingIn;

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

    /// <summary>A lost session is being taken up again, see <see cref="ReConnectNode"/>.</summary>
    public bool isReconnecting { get; private set; }

    /// <summary>Leads back to the first scene, as if the game had just started.</summary>
    /// <param name="bReset">Tell the server first.</param>
    public void Relogin(bool bReset)
    {
        if (mIsLeaving)
            return;
        mIsLeaving = true;
        try
        {
            if (bReset)
                Logout(true);
            Stop();
            isReconnecting = false;
            mHasLeft = true;
            GlobalContext.Relogin(true);
            GlobalContext.performManager.BeginSession();
            GlobalContext.chainNodeMgr.Relogin();
        }
        finally
        {
            mIsLeaving = false;
        }
    }

    public void Restart() => Relogin(true);

    /// <summary>
    /// The last steps into the game begin. A connection that is lost from now on is a new matter, also when this came of a lost one.
    /// </summary>
    public void EnterPlace() => isLoadComplete = mHasLeft = false;

    /// <summary>
    /// Another login, for which scripts may ask in the middle of the game, has led to the roles. Their scene is no place to play in.
    /// </summary>
    public void LeavePlace()
    {
        if (!isPlaying)
            return;
        GlobalContext.flowManager.BeforeChangeScene();
        GlobalContext.flowManager.LogoutFlow();
        isLoadComplete = false;
        mHasLeft = true;
    }

    /// <summary>Takes the session up again in place. What fails on the way ends in another login.</summary>
    public void Reconnect()
    {
        // Who plays alone has none, and would wait for a server's word for ever.
        if (!GlobalConstant.IS_NETWORK)
            return;
        if (App.Reachability == Reachability.None)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnNetError, (long)mErrorType);
            return;
        }
        // The old scene may be gone and the new one not there, or the player is among his roles: nothing is left to come back to.
        if (mHasLeft || GlobalContext.chainNodeMgr.activeNodes.Contains(NodeDefine.StartChangeSceneFlow))
        {
            Relogin(false);
            return;
        }
        Stop();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeBreak, 0L);
        GlobalContext.Reconnect();
        ShowWaitCircle(true);
        isReconnecting = true;
        // Nobody is beaten while he waits.
        isPauseLoop = true;
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [NodeDefine.ReConnect]);
    }

    /// <summary>The end of a reconnect's talk with the servers; otherwise it says nothing here.</summary>
    public void OnReconnectIsSuccess(long nouse, bool isSuccess)
    {
        if (!isReconnecting)
            return;
        isReconnecting = isPauseLoop = false;
        if (!isSuccess)
            Relogin(false);
        else if (GlobalContext.sceneManager != null)
            GlobalContext.sceneManager.ReconnectClearData();
    }

    /// <summary>The server has put the player out.</summary>
    public void OnKickOut(int type)
    {
        mErrorType = type;
        Logout(false);
        OnNetworkError();
    }

    /// <summary>In the game the scripts decide how to go on; before, there is only another login.</summary>
    public void OnNetworkError()
    {
        if (!mIsTrying && mErrorType == NO_ERROR_TYPE && GlobalContext.sceneManager != null)
            GlobalContext.sceneManager.HearKickOut();
        if (mIsTrying)
            return;
        isPauseLoop = true;
        mIsTrying = true;
        if (mIsLoadComplete)
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnNetError, (long)mErrorType);
            ShowWaitCircle(false);
        }
        else
            Relogin(true);
        mErrorType = NO_ERROR_TYPE;
        mIsLoadComplete = false;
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

    private void Stop()
    {
        isPauseLoop = false;
        mErrorType = NO_ERROR_TYPE;
        // The next session begins outside of any scene.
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
