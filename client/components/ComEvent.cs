namespace Kestrun.Com;

/// <summary>
/// What the components of one owner tell one another through its <see cref="IListener"/>. Beside each stands what it
/// brings along.
/// </summary>
public enum ComEvent
{
    MODEL_CHANGE_EVENT = 1, // array: the new model object, ready for use
    MODEL_CREATED_EVENT = 2, // array: the new model object, not placed yet
    MODEL_RENDER_EVENT = 3, // long: 0; the model's renderers are others now
    MODEL_VISIBLE_EVENT = 4, // long: 1 shown, 0 hidden
    LOAD_COMPLETE = 5, // string: path of an asset that was asked for
    LOAD_NO_EXIST_ERROR = 6,
    LOAD_NULL_ERROR = 7, // long: 0; there is no model object, or not yet
    LOAD_RIDE_COMPLETE = 8, // long: 0; the mount is there
    MOTION_LOAD_COMPELTE = 9, // long: 1
    MOTION_KEY_EVENT = 10, // (long, int): KeyFrameType, index
    MOTION_BREAK_EVENT = 11, // string: name of the motion that another one cut off
    MOTION_PLAY_END_EVENT = 12, // string: name of the motion that is over
    STATE_CHANGE_EVENT = 13, // long: the state just entered
    PARAM_CHANGE_EVENT = 14,
    MOVE_POINT_END_EVENT = 15, // long: 0
    MOVE_DIR_END_EVENT = 16, // long: 0
    MOVE_ANGLE_CHANGE_EVENT = 17,
    ATTACK_READY_EVENT = 18, // long: skill id
    ATTACK_OVER_EVENT = 19, // long: 0
    ATTACK_HIT_BACK_EVENT = 20, // long: record id
    ATTACK_USE_NEXT_EVENT = 21, // long: the next part's skill id
    ATTACK_TRIGGER_ACTION = 22, // long: 0
    ATTACK_CD_EVENT = 23, // (long, int): skill id, 1 when its cooldown starts, 0 when it ends
    TRACK_ON_FORWARD = 24, // array: the point to face
    EFFECT_CREATE_EVENT = 25, // (int, long, int): hit effect id, hit id, 1
    SPECIAL_EFFECT_CREATE_EVENT = 26, // array: special effect, hit id, the effect's own values
    BEHIT_BOX_UPDATE_EVENT = 27, // long: 0
    FADED_EVENT = 28, // long: 0
    MODEL_REMOVE_EVENT = 29, // array: the model object, which now goes to the pool; take off what you put on it
    MODEL_SHADOW_EVENT = 30, // array: the shadow's object, which may come later than the model
}
