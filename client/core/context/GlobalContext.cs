using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Where every part of the client finds its managers. Which of them live depends on how far the client has come; until
/// then, and after they ended, their fields equal null.
/// </summary>
public static partial class GlobalContext
{
    // The whole process long, in the order in which they begin.

    public static LogManager logManager = null!;
    public static HttpManager httpManager = null!;
    public static KxCoroutine coroutineEngine = null!;
    public static EventDispatcher eventDispatcher = null!;
    public static TimerManager timerManager = null!;
    public static PerformManager performManager = null!;
    public static TweenManager tweenManager = null!;
    public static AppMgr appMgr = null!;
    public static VersionMgr verMgr = null!;
    public static ResMgr resMgr = null!;
    public static HttpDownloadMgr downloadMgr = null!;
    public static ChainNodeManager chainNodeMgr = null!;
    public static LangManager langManager = null!;
    public static PlatformManager platformManager = null!;
    public static ToolManager toolManager = null!;
    public static FlowManager flowManager = null!;

    // Since everything is up to date.

    public static NetworkManager networkManager = null!;
    public static ProtoManager protoManager = null!;
    public static LoginManager loginManager = null!;
    public static LoadingCanvas loadingCanvas = null!;

    // The logic managers: a relogin ends them, the next update context begins new ones.

    public static LuaManager luaManager = null!;
    public static SceneManager sceneManager = null!;
    public static CaseManager caseManager = null!;

    // Persistent objects under which others are placed.

    public static SceneObject modelParent = null!;
    public static SceneObject poolParent = null!;
    public static SceneObject effectParent = null!;
    public static SceneObject gameParent = null!;
    public static SceneObject audioBgm = null!;
    /// <summary>The layer of the name plates in the open scene.</summary>
    public static SceneObject? nameParent;
    public static SceneObject? videoCamera;

    public static ContextType currContextType;
    public static ProgressInfo progressInfo;
    public static bool isMobilePlatform = true;
    /// <summary>Lets a desktop bring itself up to date as phones do.</summary>
    public static bool isTestUpdate;
    /// <summary>This start looks for an update. Who plays alone asks no server.</summary>
    public static bool isUpdating => GlobalConstant.IS_NETWORK && (isMobilePlatform || isTestUpdate);

    /// <summary>The central web server that the player asked for; none for the one that the package names.</summary>
    public static string? webServer;
    /// <summary>A store is reviewing this version.</summary>
    public static bool isAuditMode;

    /// <summary>Raised with the path of each asset bundle that has been loaded.</summary>
    public static ResourceABLoadCallback? onLoadResourceAB;

    public delegate void ResourceABLoadCallback(string abPath);

    /// <summary>The configuration store, which begins at its first use.</summary>
    public static IConfigManager streamcfgManager => StreamManager.Instance;

    public static Camera? mainCamera => appMgr == null ? Camera.Main : appMgr.mainCamera;

    public static void AssignModelRoot(Transform? trans) => Assign(trans, modelParent);
    public static void AssignPoolRoot(Transform? trans) => Assign(trans, poolParent);

    public static int GetGamePoolCount()
    {
        if (gameParent == null)
            gameParent = SceneObject.Find(GAME_POOLS)!;
        return gameParent == null ? 0 : gameParent.Transform.ChildCount;
    }

    public static int GetModelRTCount()
    {
        SceneObject? models = SceneObject.Find("ModelRT");
        return models == null ? 0 : models.Transform.ChildCount;
    }

    private static void Assign(Transform? trans, SceneObject root)
    {
        if (trans != null)
            trans.SetParent(root.Transform);
    }
}
