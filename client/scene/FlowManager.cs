using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Game;

/// <summary>
/// Leads through every change of scene, and tells the managers that take part in logins and changes. The server is asked first
/// and says where the hero arrives; then a chain of steps loads the place; then the hero stands in it, and the server
/// hears so. Who plays alone goes without the server.
/// </summary>
public sealed class FlowManager : KxSingleton<FlowManager>
{
    private const string CHAIN = "StartChangeSceneFlow";
    /// <summary>Milliseconds between two looks at what the server has said.</summary>
    private const int POLL_PERIOD = 10;

    private readonly List<IKxFlow> mFlowObjs = [];
    /// <summary>None before the first change.</summary>
    private ChangeController? changeController;
    private uint mTimerId;
    /// <summary>The place of this change is being loaded.</summary>
    private bool mIsChanging;
    private bool mIsPaused;

    /// <summary>The player has been in no scene since he logged in.</summary>
    public bool isFirstChangeScene { get; set; }

    /// <summary>A change is under way, until the hero stands in the new scene and the server knows it.</summary>
    public bool isRunning { get; set; }

    /// <summary>All is known that the hero needs in the new scene.</summary>
    public bool canArrive => !GlobalConstant.IS_NETWORK || !isRunning || changeController is not { waitingForComplete: false };

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    /// <summary>One that is known already is not added again.</summary>
    public void AddFlowMgr(IKxFlow flow)
    {
        if (!mFlowObjs.Contains(flow))
            mFlowObjs.Add(flow);
    }

    /// <summary>A role is in the game. From now on every scene that opens is one to play in.</summary>
    public void LoginFlow()
    {
        isFirstChangeScene = true;
        TellAll(static flow => flow.DoLogin());
        Scenes.Loaded -= OnSceneLoaded;
        Scenes.Loaded += OnSceneLoaded;
    }

    /// <summary>By index: somebody may end the session, and all others are let go then.</summary>
    private void TellAll(Action<IKxFlow> tell)
    {
        for (int i = 0; i < mFlowObjs.Count; i++)
            tell(mFlowObjs[i]);
    }

    public void LogoutFlow()
    {
        TellAll(static flow => flow.DoLogout());
        Scenes.Loaded -= OnSceneLoaded;
    }

    [Given]
    public void DailyFlow()
    {
        TellAll(static flow => flow.DoDaily());
    }

    /// <summary>Takes the hero to another scene.</summary>
    /// <param name="sceneId">0 for the one in which he was last.</param>
    /// <param name="type">0 if the place in the scene doesn't matter; otherwise as the server knows it.</param>
    public void ChangeScene(int sceneId, Vector3 scenePos, int type, long dungeonId)
    {
        if (isRunning)
        {
            LogHelper.Warning("pre change is running.");
            return;
        }
        if (!GlobalContext.appMgr.canTravel)
        {
            LogHelper.Warning("nobody is there who could change the scene.");
            return;
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, CHAIN);
        int answer = sceneId == 0 ? 0 : Scene.CheckSceneData(sceneId);
        if (answer == 0)
            ChangeFlow(sceneId, scenePos, type, dungeonId);
        else
            LogHelper.Warning(answer switch
            {
                -1 => "same scene data.",
                -2 => "target scene data error.",
                _ => "change scene error.",
            });
    }

    /// <summary>One step of the talk with the server; begins to load as soon as the server lets the hero in.</summary>
    public void TryChangeScene()
    {
        if (!isRunning || changeController is not { } change)
            return;
        if (change.IsCompleted())
        {
            int code = change.errorCode;
            // Who was refused still doesn't know who he is, and is to learn it on the way to another place.
            isFirstChangeScene &= code != 0;
            ChangeReset();
            if (code == 0)
                return;
            LogHelper.Error($"change scene failure: {code}");
            WindowHelper.ShowError(code);
            return;
        }
        if (change.isSceneEntered && !mIsChanging)
            StartLoading(change);
        // The change may just have ended.
        if (isRunning)
            change.DoLoop();
    }

    /// <summary>The first step of every change: nobody moves any more, and the player's hands are off.</summary>
    /// <param name="isReconnect">The scene stays.</param>
    /// <returns>False when there is no such place. Then nothing has been touched.</returns>
    public bool PrepareChangeScene(bool isReconnect)
    {
        if (!isReconnect && changeController is { } change &&
            !Scene.UpdateLevelData(change.sceneId, change.dungeonId) && !Scene.HasPlace(change.sceneId))
        {
            LogHelper.Warning("current scene error. ");
            return false;
        }
        if (isReconnect)
            AimAtOpenScene();
        GlobalContext.progressInfo.Clear();
        CommonHelper.SetEventSystemInputEnabled(false);
        GlobalContext.protoManager.specialPaused = true;
        TellAll(static flow => flow.DoPauseLoop(true));
        mIsPaused = true;
        return true;
    }

    /// <summary>Everybody lets go of what belongs to the old scene.</summary>
    public void BeforeChangeScene()
    {
        TellAll(static flow => flow.DoChangeBefore());
    }

    /// <summary>The new scene is open: the hero comes into it, and everybody goes on.</summary>
    public void UpdatePlayerInfo()
    {
        PlayerInfo player = Player;
        if (!GlobalConstant.IS_NETWORK)
            Arrive(player);
        if (SceneHelper.IsBanInScene(KxBanType.NoMount))
            player.UpdateProp("rideId", 0);
        Scene.CreateHero();
        TellAll(static flow => flow.DoChangeAfter());
        ResumeLoops();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnSceneLoaded, player.mapX, player.mapY, player.mapZ);
        if (GlobalConstant.IS_NETWORK)
        {
            // Its next step tells the server.
            if (changeController is not null)
                changeController.isPaused = false;
            return;
        }
        isFirstChangeScene = false;
        ChangeReset();
    }

    /// <summary>The server has heard that the player is there: the events that waited for it may come.</summary>
    public void ChangeComplete()
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        // The first event may send the hero on, and nobody sets out while a change runs.
        TryChangeScene();
        GlobalContext.protoManager.specialPaused = false;
        GlobalContext.protoManager.StartSpecialProto();
        GlobalContext.appMgr.isLoadComplete = true;
    }

    /// <summary>
    /// One step of the talk with the server that brings a lost hero back. If he can't come into the open scene, there is
    /// only another login.
    /// </summary>
    public void HandleReconnect()
    {
        if (changeController is not { } change)
            return;
        change.DoLoop();
        bool isElsewhere = change.isSceneEntered && change.sceneId != Scene.GetSceneData().levelId;
        if (isElsewhere || change.IsCompleted() && !GlobalContext.appMgr.isLoadComplete)
            GlobalContext.appMgr.Relogin(false);
    }

    public void ChangeEnd()
    {
        isFirstChangeScene = false;
        ChangeReset();
    }

    public void Stop() => ChangeReset();

    public override void DoClean()
    {
        ChangeEnd();
        // Another login may come in the middle of a change. Not all that rest then end with the session.
        if (mIsPaused)
        {
            CommonHelper.SetEventSystemInputEnabled(true);
            ResumeLoops();
        }
        mFlowObjs.Clear();
        Scenes.Loaded -= OnSceneLoaded;
    }

    public override void Uninit() => DoClean();

    private void ChangeFlow(int sceneId, Vector3 scenePos, int type, long dungeonId)
    {
        LogHelper.Check("EnterGame");
        if (changeController is null)
            changeController = new ChangeController();
        else
            ChangeReset();
        isRunning = true;
        if (sceneId <= 0)
            sceneId = GlobalConstant.IS_NETWORK ? Player.mapId : GlobalConstant.SINGLE_SCENE_ID;
        changeController.sceneId = sceneId;
        changeController.scenePos = scenePos;
        changeController.type = type;
        changeController.dungeonId = dungeonId;
        if (!GlobalConstant.IS_NETWORK)
        {
            StartLoading(changeController);
            return;
        }
        mTimerId = GlobalContext.timerManager.AddTimer(POLL_PERIOD, POLL_PERIOD, TryChangeScene);
        TryChangeScene();
    }

    /// <summary>The last change may have been on its way elsewhere, and where the hero stands the server knows.</summary>
    private void AimAtOpenScene()
    {
        if (changeController is null)
            return;
        SceneData place = Scene.GetSceneData();
        changeController.sceneId = place.levelId;
        changeController.dungeonId = place.dungeonId;
        changeController.scenePos = Vector3.Zero;
        changeController.type = 0;
    }

    private void StartLoading(ChangeController change)
    {
        mIsChanging = true;
        if (Scene.HasPlace(change.sceneId))
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneStart, 0L);
            return;
        }
        LogHelper.Warning($"current scene error. {change.sceneId}");
        ChangeReset();
        if (isFirstChangeScene)
            ForgetLastPlace();
        WindowHelper.ShowError(MessageCode.COMMON_SCENE_NOT_EXISTED);
        // The server has the hero there already, and he can't follow.
        ConnectHelper.ShowNetworkError();
    }

    /// <summary>Whoever plays alone and can't come in begins the next time where everybody does, or he never would.</summary>
    private static void ForgetLastPlace()
    {
        if (GlobalConstant.IS_NETWORK)
            return;
        GlobalContext.performManager.SetSetting(Setting.SCENE_ID, GlobalConstant.NEWBIE_SCENE_ID);
        LastPlace.Take(out _);
    }

    private void OnSceneLoaded(string scene)
    {
        if (GlobalContext.currContextType == GlobalContext.ContextType.Game && scene != GlobalConstant.SCENE_LOADING)
            UpdatePlayerInfo();
    }

    /// <summary>Who plays alone is his own server.</summary>
    private void Arrive(PlayerInfo player)
    {
        player.mapId = changeController!.sceneId;
        player.dungeonId = 0;
        GlobalContext.performManager.SetSetting(Setting.SCENE_ID, player.mapId);
        Vector3 place = changeController.type != 0 ? changeController.scenePos : Scene.GetSpawnPos();
        // Whoever comes into a place of his own finds everything there at its beginning, and so he is at his.
        bool isRemembered = LastPlace.Take(out Vector3 last);
        if (isRemembered && isFirstChangeScene && Scene.GetSceneData().mapConfig?.singleScene != true)
            place = last;
        (player.mapX, player.mapY, player.mapZ) = (place.X, place.Y, place.Z);
        player.prof = ConnectHelper.connectParams.prof;
    }

    private void ResumeLoops()
    {
        mIsPaused = false;
        for (int i = mFlowObjs.Count - 1; i >= 0; i--)
            if (i < mFlowObjs.Count)
                mFlowObjs[i].DoPauseLoop(false);
    }

    private void ChangeReset()
    {
        if (mTimerId != 0)
            GlobalContext.timerManager.RemoveTimer(mTimerId);
        mTimerId = 0;
        mIsChanging = false;
        isRunning = false;
        changeController?.DoReset();
    }
}
