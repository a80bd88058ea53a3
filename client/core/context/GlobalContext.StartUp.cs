using Engine;
using Kestrun.Game;
using Lua;

namespace Kestrun;

/// <content>Starts the managers of each <see cref="ContextType"/>. The order of the calls matters.</content>
public static partial class GlobalContext
{
    private const string MODELS = "Models";
    private const string POOLS = "Pools";
    private const string EFFECTS = "EffectContainer";
    private const string GAME_POOLS = "GamePools";

    public static void Init(ContextType type)
    {
        ManagerRoot.IsClosed = false;
        currContextType = type;
        switch (type)
        {
            case ContextType.Start:
                CreateFirstManagers();
                break;
            case ContextType.Game:
                InitByGame();
                break;
            case ContextType.Update:
                CreateManagersAfterUpdate();
                break;
            case ContextType.Reconnect:
                InitLogicMgr();
                // A reconnected player continues in the game at once.
                currContextType = ContextType.Game;
                break;
            case ContextType.Relogin:
                InitLogicMgr();
                break;
        }
    }

    /// <summary>Creates the managers of the scripts, the scene and the test cases, unless they exist already.</summary>
    public static void InitLogicMgr()
    {
        luaManager = LuaManager.Instance;
        sceneManager = SceneManager.Instance;
        caseManager = CaseManager.Instance;
    }

    public static void InitByGame()
    {
        modelParent = PersistentRoot.FindOrCreate(MODELS);
        poolParent = PersistentRoot.FindOrCreate(POOLS);
        effectParent = PersistentRoot.FindOrCreate(EFFECTS);
        gameParent = PersistentRoot.FindOrCreate(GAME_POOLS);

        // Logins and scene changes are sent to the managers in this order.
        flowManager.AddFlowMgr(tweenManager);
        flowManager.AddFlowMgr(luaManager);
        flowManager.AddFlowMgr(sceneManager);
        flowManager.AddFlowMgr(caseManager);
        flowManager.AddFlowMgr(performManager);

        sceneManager.DoLoad();
        luaManager.DoGame();
    }

    /// <summary>Copies settings from the parameter table to the fields that the client reads.</summary>
    /// <param name="bFirst">False if the tables have been loaded again after an update.</param>
    public static void DoLoad(bool bFirst)
    {
        if (ConfigHelper.GetParamConfig() is not { } parameters)
            return;
        GlobalConstant.NEWBIE_SCENE_ID = parameters.GetInt("newBiewMapId", -1);
        GlobalConstant.LANG_ID = parameters.GetValue("langId");
        GlobalConstant.IS_CLEAN_LUACACHE = parameters.GetBool("isCleanLuaCache");
        GlobalConstant.NEW_DOWNLOAD = parameters.GetBool("isNewDownLoad");
        if (!bFirst)
            return;
        int defaultDebugMode = isMobilePlatform ? 0 : 1;
        GlobalConstant.IS_DEBUG_MODE = parameters.GetInt(Setting.IS_DEBUG_MODE, defaultDebugMode) == 1;
        performManager.DoLoad();
    }

    private static void CreateFirstManagers()
    {
        // The Lua machine, which runs the scripts, can warm up while the first files are loaded.
        LuaWarmUp.Start();
        ResourceDefine.Init();
        logManager = LogManager.Instance;
        httpManager = HttpManager.Instance;
        coroutineEngine = KxCoroutine.Instance;
        eventDispatcher = EventDispatcher.Instance;
        timerManager = TimerManager.Instance;
        performManager = PerformManager.Instance;
        tweenManager = TweenManager.Instance;
        appMgr = AppMgr.Instance;
        verMgr = VersionMgr.Instance;
        resMgr = ResMgr.Instance;
        downloadMgr = HttpDownloadMgr.Instance;
        chainNodeMgr = ChainNodeManager.Instance;
        langManager = LangManager.Instance;
        platformManager = PlatformManager.Instance;
        toolManager = ToolManager.Instance;
        flowManager = FlowManager.Instance;

        audioBgm = PersistentRoot.FindOrCreate("AudioBgm");
        PersistentRoot.FindOrCreate("EventSystem", typeof(EventSystem));
    }

    private static void CreateManagersAfterUpdate()
    {
        networkManager = NetworkManager.Instance;
        // The update may have brought other schemas for the messages, so an existing manager reads them again.
        if (protoManager == null)
            protoManager = ProtoManager.Instance;
        else
            protoManager.ReadSchemas();
        loginManager = LoginManager.Instance;
        loadingCanvas = LoadingCanvas.Instance;
        InitLogicMgr();
    }
}
