/*
 * Gives each stored setting one constant for its text key, so that the code that saves a value and
 * the code that reads it use the same text. The class keeps no values itself. Changing the text of
 * a key makes values that were saved under the old text unreachable.
 */
namespace Kestrun;

/// <summary>The keys of settings in the player's preferences and the parameter table.</summary>
public static class Setting
{
    public const string IS_NETWORK = "isNetwork";
    public const string IS_SHOW_LOG = "isShowLog";
    public const string IS_DEBUG_FIGHT = "isDebugFight";
    public const string IS_SHOW_FPS = "isShowFps";
    public const string IS_DEBUG_MODE = "isDebugMode";
    /// <summary>
    /// The text can't be derived from the constant's name, neither here nor for PLAYER_COUNTS or
    /// QUALITY_TYPE.
    /// </summary>
    public const string IS_OPEN_VOICE = "role_info_voice";
    public const string IS_OPEN_SOUND = "role_info_sound";
    public const string IS_OPEN_VASYN = "isOpenVAsyn";
    public const string SCENE_ID = "sceneID_single";
    public const string LAST_SCENE_POS = "scenePos_single";
    public const string SKIP_UPDATE = "skipUpdate";
    public const string CDN = "cdn";
    public const string PLAYER_COUNTS = "role_info_screen_players";
    public const string QUALITY_TYPE = "role_info_picture_quality";
    public const string IS_SHOW_EFFECT = "IsShowEffect";
    public const string IS_SHOW_PET = "IsShowpet";
    public const string IS_SHOW_TITTLE = "IsShowTittle";
    public const string SKILL_LOCK_TYPE = "isSkillLock";
    public const string IS_LOG_LOADING_AB = "isLogLoadingAB";
    public const string IS_FINISHED_LOADING_VIDEO = "isFinishedLoadingVideo";
}
