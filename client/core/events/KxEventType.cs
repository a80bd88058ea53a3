namespace Kestrun;

/// <summary>
/// The events of the whole client. The comment after each one lists its arguments. Scripts use the numbers.
/// </summary>
public enum KxEventType
{
    OnNoneEvent = 0,
    OnShowMsg = 1, // array {message text}
    OnErrorCode = 2, // long: message code, or -99 if the graphics quality was lowered because the game was slow
    OnPause = 3,
    OnResume = 4,
    OnLoginWindow = 5,
    OnRoleWindow = 6,
    OnLoadingWindow = 7,
    OnQuitWindow = 8,

    OnConnectInfo = 10, // long: the error code of a failed login
    OnNetError = 11, // long: error type
    OnNetChange = 12, // long: reachability
    OnSceneLoaded = 13, // (float, float, float): map position
    OnViewAwake = 14, // the view's scene object
    OnViewEnable = 15, // the view's scene object
    OnViewDisable = 16, // the view's scene object
    OnViewDestroy = 17, // the view's scene object
    OnShakeCamera = 18, // array: the effect's values
    OnVoiceMessage = 19, // array: file ID, duration and, if it is known, the text
    OnMicLevelChange = 20, // long: microphone level
    OnTestRecvPush = 21, // array: int, long, text
    OnTestRecvAoi = 22, // array: int, long, text
    OnSdkLoginCallback = 23, // (int, long, int): success, switch-account allowed, account centre allowed
    OnSdkLogoutCallback = 24,
    OnSdkSwitchCallback = 25,
    OnSdkPayCallback = 26,

    OnHttpResponse = 30, // (long, string): response id, response text

    OnResourceLoaded = 40, // (long, string): notify data, asset path

    OnAllResourcesDownloaded = 42,
    OnAllResourcesDownloadFailed = 43,
    OnResourceLoadedError = 44, // (long, string): notify data, asset path
    OnFpsUpdate = 45, // (string, long): overlay text, 0
    OnAllAbListDownloaded = 46, // long: download id

    OnRoleCreate = 51, // long: entity id
    OnRoleClear = 52, // long: entity id
    OnRoleRemove = 53, // long: entity id
    OnRoleDamage = 54, // (long, long, int, int, bool) or an array: attacker, target, amount, DamageType, whether the hero is involved
    OnTouchEntity = 55, // long: entity id
    OnTouchGround = 56, // array: x, y and z in the scene
    OnHeroOutlookChange = 57, // empty array
    OnHeroCosplay = 58, // long: ID of the monster that the hero transforms into
    OnHeroCosplayRevert = 59, // empty array
    OnFightBackUpdate = 60, // (long, bool): entity id, true if added or false if removed
    OnHeroMoveEnd = 61, // empty array
    OnHeroTransmited = 62, // (float, float, float): position
    OnChangeSceneEnd = 63, // (long, bool): scene id, success
    OnEntityDead = 64, // array: entity id, killer's id
    OnDeputyCreate = 65, // array: entity id, list of its skills

    OnStopAI = 100, // long: entity id
    OnBossBeAttack = 101, // long: entity id
    OnChangeJumpCamera = 102, // long: part of the jump, from 1
    OnTouchScreen = 103, // array: position on the screen
    OnTitleHideStateChange = 104, // long: 0
    OnQualityyChange = 105, // long: quality
    OnDebugChangeCamera = 106, // array: camera values, or empty

    OnFlowNodeExcute = 110, // array {chain or step name, optional list of child step names}
    OnFlowNodeDone = 111, // (long, string): 0, step name
    OnFlowNodeReset = 112, // (long, string): 0, step name
    OnABAllLoadComplete = 113, // long: batch id
    OnUpdateFileComplete = 114, // long: 0
    OnDownloadFileComplete = 115, // long: download id
    OnAssetAllLoadComplete = 116, // long: 0
    OnLuaInitComplete = 117, // long: 0
    OnShowLoadingWindow = 118, // long: 0
    OnChangeSceneStart = 119, // long: 0
    OnShowOrHideWaitCircle = 120, // array {bool show, text}
    OnFlowNodeBreak = 121, // long: 0
    OnReconnectIsSuccess = 122, // (long, bool): 0, success
    OnLoginServerSuccess = 123, // long: login sub id
    OnEnterGameError = 124, // long: return code of the failed reply (0 without a reply)
    OnChangeSceneDownloadError = 125, // long: 0
    OnFileDownloadSuccess = 126,

    OnTouchDrag = 128, // array: movement on the screen in pixels
    OnTouchZoom = 129, // array: change of the distance between two fingers in pixels
    OnUpdateMuchMount = 130, // array {int, long}: the hero's role on its mount, id of the driver
    OnEntityObjRemove = 131, // (long, string): entity id, empty text

    OnLastEventId = 500,
}
