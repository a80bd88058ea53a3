namespace Kestrun;

/// <summary>
/// The events that the managers of a scene send to each other. Events that are also in <see cref="KxEventType"/> are
/// sent to the whole client and to the scripts too. A comment after each event lists its arguments, either here or in
/// <see cref="KxEventType"/>.
/// </summary>
public enum MgrEvent
{
    OnShakeCamera = KxEventType.OnShakeCamera,
    OnVoiceMessage = KxEventType.OnVoiceMessage,
    OnMicLevelChange = KxEventType.OnMicLevelChange,
    OnTestRecvPush = KxEventType.OnTestRecvPush,
    OnTestRecvAoi = KxEventType.OnTestRecvAoi,
    OnRoleCreate = KxEventType.OnRoleCreate,
    OnRoleClear = KxEventType.OnRoleClear,
    OnRoleRemove = KxEventType.OnRoleRemove,
    OnRoleDamage = KxEventType.OnRoleDamage,
    OnTouchEntity = KxEventType.OnTouchEntity,
    OnTouchGround = KxEventType.OnTouchGround,
    OnHeroOutlookChange = KxEventType.OnHeroOutlookChange,
    OnHeroCosplay = KxEventType.OnHeroCosplay,
    OnHeroCosplayRevert = KxEventType.OnHeroCosplayRevert,
    OnFightBackUpdate = KxEventType.OnFightBackUpdate,
    OnHeroMoveEnd = KxEventType.OnHeroMoveEnd,
    OnHeroTransmited = KxEventType.OnHeroTransmited,
    OnEntityDead = KxEventType.OnEntityDead,
    OnDeputyCreate = KxEventType.OnDeputyCreate,
    OnBossBeAttack = KxEventType.OnBossBeAttack,
    OnChangeJumpCamera = KxEventType.OnChangeJumpCamera,
    OnTouchScreen = KxEventType.OnTouchScreen,
    OnTouchDrag = KxEventType.OnTouchDrag,
    OnTouchZoom = KxEventType.OnTouchZoom,
    OnNone = 500,
    OnRegEntity = 501, // (long, bool): entity id, true for a figure that only shows an entity's looks
    OnUnregEntity = 502, // long: entity id
    OnShowEntityByMode = 503, // long: an EntityMode
    OnEntityModeChange = 504, // long: entity id
    OnEntityPhaseChange = 505, // long: entity id
    OnHeroCreate = 506, // long: hero's id
    OnRoleChange = 507, // long: entity id
    OnRoleOutLookChange = 508,
    OnRoleDeathFade = 509,
    OnRoleDeathFadeCompleted = 510, // long: entity id
    OnTouchStop = 511, // empty array
    OnDataBind = 512, // long: entity id
    OnDataUnBind = 513, // long: entity id
    OnEntityStoryChange = 514, // long: entity id
    OnWhiteScreen = 515, // array: the effect's values
    OnRadialBlur = 516, // array: the effect's values
    OnSceneEffect = 517, // array: type of effect, three floats
    OnEnableReflectionTex = 518, // array: true to turn the reflections on
    OnMusicPause = 519, // long: 1 pause, 0 resume
    OnMusicChange = 520, // long: 1 on, 0 off
    OnAudioChange = 521, // long: 1 on, 0 off
    OnMaxPlayerChange = 522, // long: other players to show
    OnEffectChange = 523, // long: 1 on, 0 off
    OnShowPetChange = 524, // long: 1 on, 0 off
    OnPlaySource = 525, // (int, int): channel, sound id
    OnPlaySourceAsync = 526, // (int, int): channel, sound id
    OnStopSource = 527, // long: channel
    OnPlayLoginBgm = 528, // long: sound id
    OnSkillLock = 529, // long: 1 on, 0 off
    OnSetBgSourceVolume = 530, // long: volume
    OnSetSourceVolume = 531, // (int, int): channel, volume
}
