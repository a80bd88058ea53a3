using Engine;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// The managers of the client. Which of them exist depends on the client's state. The field of a manager that doesn't
/// exist equals null.
/// </summary>
public static partial class GlobalContext
{
    // These managers exist as long as the process runs. They are listed in the order in which they start.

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

    // These managers exist once all files are up to date.

    public static NetworkManager networkManager = null!;
    public static ProtoManager protoManager = null!;
    public static LoginManager loginManager = null!;
    public static LoadingCanvas loadingCanvas = null!;

    // These managers run the game's logic. A relogin can end them, and ContextType.Update then creates new ones.

    public static LuaManager luaManager = null!;
    public static SceneManager sceneManager = null!;
    public static CaseManager caseManager = null!;

    // Persistent objects that are the parents of other objects.

    public static SceneObject modelParent = null!;
    public static SceneObject poolParent = null!;
    public static SceneObject effectParent = null!;
    public static SceneObject gameParent = null!;
    public static SceneObject audioBgm = null!;
    /// <summary>The parent of the name plates in the current scene.</summary>
    public static SceneObject? nameParent;
    public static SceneObject? videoCamera;

    public static ContextType currContextType;
    public static ProgressInfo progressInfo;
    public static bool isMobilePlatform = true;
    /// <summary>True if a desktop also updates its files at the start, as phones do. It is for tests.</summary>
    public static bool isTestUpdate;
    /// <summary>True if the client looks for updates at this start. An offline game doesn't use a server.</summary>
    public static bool isUpdateEnabled => GlobalConstant.IS_NETWORK && (isMobilePlatform || isTestUpdate);

    /// <summary>
    /// The central web server that the player has chosen, or null for the one that the package names.
    /// </summary>
    public static string? webServer;
    /// <summary>True while an app store reviews this version.</summary>
    public static bool isAuditMode;

    /// <summary>Raised with the path of each asset bundle that has been loaded.</summary>
    public static ResourceABLoadCallback? onLoadResourceAB;

    public delegate void ResourceABLoadCallback(string abPath);

    /// <summary>The configuration store. It is created at its first use.</summary>
    public static IConfigManager streamcfgManager => StreamManager.Instance;

    public static Camera? mainCamera => appMgr == null ? Camera.Main : appMgr.mainCamera;

    public static void AssignModelRoot(Transform? trans) => SetParent(trans, modelParent);
    public static void AssignPoolRoot(Transform? trans) => SetParent(trans, poolParent);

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

    private static void SetParent(Transform? trans, SceneObject root)
    {
        if (trans != null)
            trans.SetParent(root.Transform);
    }
}
