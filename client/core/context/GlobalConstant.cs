namespace Kestrun;

/// <summary>Constants of the whole client, and tunables that settings change while it runs.</summary>
public static class GlobalConstant
{
    public const string SCENE_LOADING = "loading";
    [Given] public const string SCENE_ROLE = "role";
    public const string SCENE_LOGIN = "login";
    public const string SCENE_LEVEL_CREATE = "LevelsACreate";
    public const int MAX_CALC_FRAME = 60;
    /// <summary>Other players shown unless the player chose otherwise.</summary>
    public const int INIT_PLAYER = 15;
    [Given] public const int RESOURCES_PACKAGE_COUNT = 10;
    [Given] public const string RESOURCES_PACKAGE_EXT = ".kx";
    [Given] public const string RESOURCES_PACKAGE_ESSENTIAL = "Essential";
    [Given] public const string RESOURCES_PACKAGE_OTHER = "Other";
    /// <summary>Of the archive with the server's version files.</summary>
    [Given] public const string RESOURCES_UPDATED_PACKAGE_EXT = ".7z";
    public const string RESOURCES_MANIFEST_EXT = ".manifest";
    public const float ENTITY_OUTTER_DIS = 15;
    /// <summary>Events of a scene below this id are raised for the whole client too.</summary>
    public const int START_EVENT_CODE = 500;
    public const int WARMUP_FONT_SIZE = 18;
    /// <summary>The object under which all managers stand.</summary>
    public const string MANAGERS_GAMEOBJECT_NAME = "Managers";
    [Given] public const int DOWNLOAD_TRY_COUNT = 2;
    public const int ENTITY_LAYER_VALUE = 11;
    [Given] public const float SCREEN_RATIO = 0.8f;

    /// <summary>The most other players shown.</summary>
    public static int MAX_PLAYER = 30;
    /// <summary>Behaviours that loop every so many frames start with this.</summary>
    public static int FRAME_PERIOD = 1;
    /// <summary>False when playing alone.</summary>
    public static bool IS_NETWORK = true;
    public static bool IS_DEBUG_MODE = true;
    /// <summary>Script chunks are dropped when assets are cleaned.</summary>
    public static bool IS_CLEAN_LUACACHE;
    /// <summary>
    /// A test case that begins as soon as the hero is in the game, "TestWarCase:30|1|0|1"; empty without one. Until then the
    /// scripts' windows ask the player nothing that he can go without.
    /// </summary>
    public static string START_CASE = "";
    public static bool IS_DEBUG_FIGHT;
    public static bool IS_CHECK_FIGHT;
    /// <summary>Information and warnings are logged, and logs written to files.</summary>
    public static bool IS_SHOW_LOG;
    /// <summary>The folder of the message texts.</summary>
    public static string LANG_ID = "cn";
    public static int NEWBIE_SCENE_ID;
    /// <summary>Loading all tables pauses for a frame after so many.</summary>
    public static int LOAD_CFG_TICK = 100;
    public static bool NEW_DOWNLOAD = true;

    /// <summary>Where a player who plays alone begins.</summary>
    public static int SINGLE_SCENE_ID => GlobalContext.performManager.GetSetting(Setting.SCENE_ID, NEWBIE_SCENE_ID);
}
