namespace Kestrun;

/// <summary>
/// What the managers of a scene tell one another. Those below 500 have the same numbers for the whole client, and the
/// scripts hear of them too. Beside each stands what it brings along.
/// </summary>
public enum MgrEvent
{
    OnShakeCamera = 18, // array: the effect's values
    OnVoiceMessage = 19, // array: file id, duration, perhaps the text
    OnMicLevelChange = 20, // long: level
    OnTestRecvPush = 21, // array: int, long, text
    OnTestRecvAoi = 22, // array: int, long, text
    OnRoleCreate = 51, // long: entity id
    OnRoleClear = 52, // long: entity id
    OnRoleRemove = 53, // long: entity id
    OnRoleDamage = 54, // (long, long, int, int, bool) or an array: attacker, target, amount, DamageType, the hero is involved
    OnTouchEntity = 55, // long: entity id
    OnTouchGround = 56, // array: x, y and z in the scene
    OnHeroOutlookChange = 57, // empty array
    OnHeroCosplay = 58, // long: the monster that the hero becomes
    OnHeroCosplayRevert = 59, // empty array
    OnFightBackUpdate = 60, // (long, bool): entity id, added
    OnHeroMoveEnd = 61, // empty array
    OnHeroTransmited = 62, // (float, float, float): position
    OnEntityDead = 64, // array: entity id, killer's id
    OnDeputyCreate = 65, // array: entity id, list of its skills
    OnBossBeAttack = 101, // long: entity id
    OnChangeJumpCamera = 102, // long: part of the jump, from 1
    OnTouchScreen = 103, // array: place on the screen
    OnTouchDrag = 128, // array: by how much
    OnTouchZoom = 129, // array: by how much
    OnNone = 500,
    OnRegEntity = 501, // (long, bool): entity id, only somebody's looks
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
    OnSceneEffect = 517, // array: kind, three floats
    OnEnableReflectionTex = 518, // array: on
    OnMusicPause = 519, // long: 1 pause, 0 go on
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
