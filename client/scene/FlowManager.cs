using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Game;

/// <summary>
/// Runs every change of scene, and notifies the managers that take part in logins and changes of scene. A change has
/// three parts: the server says where the hero arrives, the steps of the chain "StartChangeSceneFlow" load the scene,
/// and the client reports the hero's arrival to the server. In single-player mode the client only loads the scene, and
/// decides itself where the hero arrives.
/// </summary>
public sealed class FlowManager : KxSingleton<FlowManager>
{
    private const string CHAIN = "StartChangeSceneFlow";
    /// <summary>Milliseconds between two checks of the server's replies.</summary>
    private const int POLL_PERIOD = 10;

    private readonly List<IKxFlow> mFlowObjs = [];
    /// <summary>Exchanges the messages of a scene change with the server. Null before the first change.</summary>
    private ChangeController? changeController;
    private uint mTimerId;
    /// <summary>True while the scene of the current change is loading.</summary>
    private bool mIsChanging;
    private bool mIsPaused;

    /// <summary>True if the player hasn't been in any scene since the login.</summary>
    public bool isFirstChangeScene { get; set; }

    /// <summary>
    /// True from the start of a scene change until the hero is in the new scene and the server has confirmed the
    /// arrival.
    /// </summary>
    public bool isRunning { get; set; }

    /// <summary>
    /// True if the client has received all data that the hero needs in the new scene. This is always true in
    /// single-player mode, and while no change is running.
    /// </summary>
    public bool canEnterScene
    {
        get
        {
            if (!GlobalConstant.IS_NETWORK || !isRunning)
                return true;
            return changeController is null || changeController.waitingForComplete;
        }
    }

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    /// <summary>Adds a manager that takes part in logins and changes of scene. Adding it twice has no effect.</summary>
    public void AddFlowMgr(IKxFlow flow)
    {
        if (!mFlowObjs.Contains(flow))
            mFlowObjs.Add(flow);
    }

    /// <summary>
    /// Called when the player has entered the game with a role. From now on, the hero is created in each loaded scene.
    /// </summary>
    public void LoginFlow()
    {
        isFirstChangeScene = true;
        NotifyAll(static flow => flow.DoLogin());
        Scenes.Loaded -= OnSceneLoaded;
        Scenes.Loaded += OnSceneLoaded;
    }

    /// <summary>
    /// Notifies all managers. The loop uses an index, because a manager may end the session, which clears the list.
    /// </summary>
    private void NotifyAll(Action<IKxFlow> notify)
    {
        for (int i = 0; i < mFlowObjs.Count; i++)
            notify(mFlowObjs[i]);
    }

    public void LogoutFlow()
    {
        NotifyAll(static flow => flow.DoLogout());
        Scenes.Loaded -= OnSceneLoaded;
    }

    [Given]
    public void DailyFlow()
    {
        NotifyAll(static flow => flow.DoDaily());
    }

    /// <summary>Takes the hero to another scene.</summary>
    /// <param name="sceneId">0 for the scene in which the hero was last.</param>
    /// <param name="type">
    /// The kind of change. In single-player mode, 0 means that the hero arrives at the scene's entrance, and any other
    /// number that the hero arrives at <paramref name="scenePos"/>. Otherwise the server decides what the number means.
    /// </param>
    public void ChangeScene(int sceneId, Vector3 scenePos, int type, long dungeonId)
    {
        if (isRunning)
        {
            LogHelper.Warning("pre change is running.");
            return;
        }
        if (!GlobalContext.appMgr.canChangeScene)
        {
            LogHelper.Warning("The scene can only be changed while the player is in the game.");
            return;
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, CHAIN);
        // The ID 0 stands for the scene in the player's data, which needs no check.
        int error = sceneId == 0 ? 0 : Scene.CheckSceneData(sceneId);
        if (error == 0)
        {
            ChangeFlow(sceneId, scenePos, type, dungeonId);
            return;
        }
        LogHelper.Warning(error switch
        {
            -1 => "same scene data.",
            -2 => "target scene data error.",
            _ => "change scene error.",
        });
    }

    /// <summary>
    /// Continues the current change of scene: sends the next request to the server, and starts to load the scene when
    /// the server has placed the hero in it.
    /// </summary>
    public void TryChangeScene()
    {
        if (!isRunning || changeController is not { } change)
            return;
        if (change.IsCompleted())
        {
            int errorCode = change.errorCode;
            // If the server has refused the first change, the client still lacks the player's data, so the next change
            // must count as the first one again.
            if (errorCode == 0)
                isFirstChangeScene = false;
            ChangeReset();
            if (errorCode != 0)
            {
                LogHelper.Error($"change scene failure: {errorCode}");
                WindowHelper.ShowError(errorCode);
            }
            return;
        }

        if (change.isSceneEntered && !mIsChanging)
            StartLoading(change);
        // StartLoading ends the change if the scene doesn't exist.
        if (isRunning)
            change.DoLoop();
    }

    /// <summary>Begins a change of scene: pauses all managers and disables the player's input.</summary>
    /// <param name="isReconnect">True if the client reconnects and the scene stays open.</param>
    /// <returns>False if the scene doesn't exist. In this case nothing has been changed.</returns>
    public bool PrepareChangeScene(bool isReconnect)
    {
        if (isReconnect)
        {
            SetTargetToOpenScene();
        }
        else if (changeController is { } change)
        {
            // UpdateLevelData also returns false if the level is already open, so check whether the level exists.
            bool isUpdated = Scene.UpdateLevelData(change.sceneId, change.dungeonId);
            if (!isUpdated && !Scene.HasLevel(change.sceneId))
            {
                LogHelper.Warning("current scene error. ");
                return false;
            }
        }

        GlobalContext.progressInfo.Clear();
        CommonHelper.SetEventSystemInputEnabled(false);
        GlobalContext.protoManager.specialPaused = true;
        NotifyAll(static flow => flow.DoPauseLoop(true));
        mIsPaused = true;
        return true;
    }

    /// <summary>Lets all managers release what belongs to the old scene.</summary>
    public void BeforeChangeScene()
    {
        NotifyAll(static flow => flow.DoChangeBefore());
    }

    /// <summary>Called when the new scene has been loaded: creates the hero in it, and resumes all managers.</summary>
    public void UpdatePlayerInfo()
    {
        // Update the player's record first, because the hero is created from it.
        PlayerInfo player = Player;
        if (!GlobalConstant.IS_NETWORK)
            SetArrivalPosition(player);
        if (SceneHelper.IsBanInScene(KxBanType.NoMount))
            player.UpdateProp("rideId", 0);
        Scene.CreateHero();

        // All managers were paused during the change of scene. Prepare them for the new scene before they resume.
        NotifyAll(static flow => flow.DoChangeAfter());
        ResumeLoops();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnSceneLoaded, player.mapX, player.mapY, player.mapZ);

        if (GlobalConstant.IS_NETWORK)
        {
            // Resume the controller. Its next step reports the arrival to the server.
            if (changeController is not null)
                changeController.isPaused = false;
            return;
        }
        // Without a server, there is nothing to report, so the change of scene ends here.
        isFirstChangeScene = false;
        ChangeReset();
    }

    /// <summary>
    /// Called when the server has confirmed the arrival: processes the events that were held back until then.
    /// </summary>
    public void ChangeComplete()
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        // The server has confirmed the arrival, so this call ends the current change.
        TryChangeScene();
        // Now process the server's events for the new scene, which were held back during the change. They must come last,
        // because one of them may start another change, which is refused while a change is running.
        GlobalContext.protoManager.specialPaused = false;
        GlobalContext.protoManager.StartSpecialProto();
        GlobalContext.appMgr.isLoadComplete = true;
    }

    /// <summary>
    /// Sends the next request to the server after a reconnect. If the hero can't return to the open scene, the player
    /// has to log in again.
    /// </summary>
    public void HandleReconnect()
    {
        if (changeController is not { } change)
            return;
        // Send the next request. This also ends the change if the server has refused it, which is checked below.
        change.DoLoop();
        bool isInOtherScene = change.isSceneEntered && change.sceneId != Scene.GetSceneData().levelId;
        bool hasFailed = change.IsCompleted() && !GlobalContext.appMgr.isLoadComplete;
        // The client still shows the scene from before the reconnect. If the hero can't return to it, log in again.
        if (isInOtherScene || hasFailed)
            GlobalContext.appMgr.Relogin(bReset: false);
    }

    /// <summary>Ends the current change. The next one no longer counts as the first since the login.</summary>
    public void ChangeEnd()
    {
        isFirstChangeScene = false;
        ChangeReset();
    }

    /// <summary>Cancels the current change, because the session ends.</summary>
    public void Stop() => ChangeReset();

    public override void DoClean()
    {
        ChangeEnd();
        // A new login may begin in the middle of a change. Some of the paused managers outlive the session, so they must
        // be resumed.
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
        // Every second call logs the time since the previous one.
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
        // Each call continues the change if the server has answered the last request.
        mTimerId = GlobalContext.timerManager.AddTimer(POLL_PERIOD, POLL_PERIOD, TryChangeScene);
        TryChangeScene();
    }

    /// <summary>
    /// After a reconnect, makes the open scene the target of the current change, because the last change may have led
    /// to another scene. The position isn't needed, because the server knows where the hero is.
    /// </summary>
    private void SetTargetToOpenScene()
    {
        if (changeController is null)
            return;
        SceneData openScene = Scene.GetSceneData();
        changeController.sceneId = openScene.levelId;
        changeController.dungeonId = openScene.dungeonId;
        changeController.scenePos = Vector3.Zero;
        changeController.type = 0;
    }

    /// <summary>Starts to load the scene. If it doesn't exist, ends the change and reports the error.</summary>
    private void StartLoading(ChangeController change)
    {
        mIsChanging = true;
        if (Scene.HasLevel(change.sceneId))
        {
            GlobalContext.eventDispatcher.Execute(KxEventType.OnChangeSceneStart, 0L);
            return;
        }

        LogHelper.Warning($"current scene error. {change.sceneId}");
        ChangeReset();
        if (isFirstChangeScene)
            ResetLastScene();
        WindowHelper.ShowError(MessageCode.COMMON_SCENE_NOT_EXISTED);
        // The server has already moved the hero to this scene, but the client can't load it, so the session can't
        // continue.
        ConnectHelper.ShowNetworkError();
    }

    /// <summary>
    /// In single-player mode, makes the next session start in the beginners' scene, because the stored scene can't be
    /// loaded.
    /// </summary>
    private static void ResetLastScene()
    {
        if (GlobalConstant.IS_NETWORK)
            return;
        GlobalContext.performManager.SetSetting(Setting.SCENE_ID, GlobalConstant.NEWBIE_SCENE_ID);
        // Delete the saved position, which belongs to the scene that can't be loaded.
        LastPosition.TryTake(out _);
    }

    private void OnSceneLoaded(string scene)
    {
        if (GlobalContext.currContextType == GlobalContext.ContextType.Game && scene != GlobalConstant.SCENE_LOADING)
            UpdatePlayerInfo();
    }

    /// <summary>
    /// Decides where the hero arrives in single-player mode, in which there is no server to decide this.
    /// </summary>
    private void SetArrivalPosition(PlayerInfo player)
    {
        player.mapId = changeController!.sceneId;
        player.dungeonId = 0;
        GlobalContext.performManager.SetSetting(Setting.SCENE_ID, player.mapId);

        // The type 0 stands for the entrance of the scene, every other type for the requested position.
        Vector3 position = changeController.type != 0 ? changeController.scenePos : Scene.GetSpawnPos();
        bool hasLastPosition = LastPosition.TryTake(out Vector3 lastPosition);
        if (hasLastPosition && isFirstChangeScene)
        {
            // If each player has their own instance of the scene, that instance is new at each visit. The hero then
            // starts at the entrance and not at the last position.
            bool isOwnInstance = Scene.GetSceneData().mapConfig?.singleScene ?? false;
            if (!isOwnInstance)
                position = lastPosition;
        }
        player.mapX = position.X;
        player.mapY = position.Y;
        player.mapZ = position.Z;
        player.prof = ConnectHelper.connectParams.prof;
    }

    /// <summary>
    /// Resumes all managers, the last one first. The index is checked again, because a manager may end the session,
    /// which clears the list.
    /// </summary>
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
