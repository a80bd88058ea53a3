namespace Kestrun;

/// <summary>Constants of the whole client, and values that settings can change while it runs.</summary>
public static class GlobalConstant
{
    public const string SCENE_LOADING = "loading";
    [Given] public const string SCENE_ROLE = "role";
    public const string SCENE_LOGIN = "login";
    public const string SCENE_LEVEL_CREATE = "LevelsACreate";
    /// <summary>Once in this many frames, the client chooses again which other players it shows.</summary>
    public const int MAX_CALC_FRAME = 60;
    /// <summary>The number of other players that are shown, unless the player has changed the setting.</summary>
    public const int INIT_PLAYER = 15;
    [Given] public const int RESOURCES_PACKAGE_COUNT = 10;
    [Given] public const string RESOURCES_PACKAGE_EXT = ".kx";
    [Given] public const string RESOURCES_PACKAGE_ESSENTIAL = "Essential";
    [Given] public const string RESOURCES_PACKAGE_OTHER = "Other";
    /// <summary>The extension of the archive that holds the server's version files.</summary>
    [Given] public const string RESOURCES_UPDATED_PACKAGE_EXT = ".7z";
    public const string RESOURCES_MANIFEST_EXT = ".manifest";
    /// <summary>The default radius, in metres, in which entities count as nearby.</summary>
    public const float ENTITY_OUTTER_DIS = 15;
    /// <summary>Scene events whose ID is lower than this are also raised for the whole client.</summary>
    public const int START_EVENT_CODE = 500;
    public const int WARMUP_FONT_SIZE = 18;
    /// <summary>The name of the object that is the parent of all managers.</summary>
    public const string MANAGERS_GAMEOBJECT_NAME = "Managers";
    [Given] public const int DOWNLOAD_TRY_COUNT = 2;
    public const int ENTITY_LAYER_VALUE = 11;
    [Given] public const float SCREEN_RATIO = 0.8f;

    /// <summary>The maximum number of other players that are shown.</summary>
    public static int MAX_PLAYER = 30;
    /// <summary>
    /// New objects of the class <see cref="FrameBehaviour"/> run their loop only in every n-th frame. This is n.
    /// </summary>
    public static int FRAME_PERIOD = 1;
    /// <summary>False if the player plays offline.</summary>
    public static bool IS_NETWORK = true;
    public static bool IS_DEBUG_MODE = true;
    /// <summary>True if the cached code of scripts is released whenever assets are cleaned up.</summary>
    public static bool IS_CLEAN_LUACACHE;
    /// <summary>
    /// The test case that starts as soon as the hero is in the game, such as "TestWarCase:30|1|0|1", or an empty text.
    /// Until it starts, the scripts' windows don't ask the player any optional questions.
    /// </summary>
    public static string START_CASE = "";
    public static bool IS_DEBUG_FIGHT;
    public static bool IS_CHECK_FIGHT;
    /// <summary>True if information and warnings are logged, and the log is written to files.</summary>
    public static bool IS_SHOW_LOG;
    /// <summary>The current language. Its message texts are in the folder with this name.</summary>
    public static string LANG_ID = "cn";
    public static int NEWBIE_SCENE_ID;
    /// <summary>The maximum number of configuration tables that are loaded in one frame.</summary>
    public static int LOAD_CFG_TICK = 100;
    public static bool NEW_DOWNLOAD = true;

    /// <summary>The map on which an offline game begins.</summary>
    public static int SINGLE_SCENE_ID => GlobalContext.performManager.GetSetting(Setting.SCENE_ID, NEWBIE_SCENE_ID);
}
