namespace Kestrun.Com;

/// <summary>
/// The events that the components of an entity or effect exchange through its <see cref="IListener"/>. The comments
/// list the types and meanings of their arguments. Some handlers need an argument although there is nothing to say. It
/// is always 0 then.
/// </summary>
public enum ComEvent
{
    MODEL_CHANGE_EVENT = 1, // array: the new model object, ready for use
    MODEL_CREATED_EVENT = 2, // array: the new model object, not placed yet
    MODEL_RENDER_EVENT = 3, // long: 0; the model has other renderers now
    MODEL_VISIBLE_EVENT = 4, // long: 1 shown, 0 hidden
    LOAD_COMPLETE = 5, // string: path of the asset, which the owner has requested
    LOAD_NO_EXIST_ERROR = 6,
    LOAD_NULL_ERROR = 7, // long: 0; the model object can't be created, perhaps only because its file isn't loaded yet
    LOAD_RIDE_COMPLETE = 8, // long: 0; the mount has been loaded
    MOTION_LOAD_COMPELTE = 9, // long: always 1; the model doesn't have to wait for its motions any more
    MOTION_KEY_EVENT = 10, // (long, int): KeyFrameType, index
    MOTION_BREAK_EVENT = 11, // string: name of the motion that was interrupted by another one
    MOTION_PLAY_END_EVENT = 12, // string: name of the motion that has ended
    STATE_CHANGE_EVENT = 13, // long: the new state
    PARAM_CHANGE_EVENT = 14,
    MOVE_POINT_END_EVENT = 15, // long: 0; the end of a walk to a point
    MOVE_DIR_END_EVENT = 16, // long: 0; the end of a movement in a direction
    MOVE_ANGLE_CHANGE_EVENT = 17,
    ATTACK_READY_EVENT = 18, // long: ID of a skill that may start now
    ATTACK_OVER_EVENT = 19, // long: 0; the skill is over
    ATTACK_HIT_BACK_EVENT = 20, // long: ID of the next skill in the chain, which was requested during the current one
    ATTACK_USE_NEXT_EVENT = 21, // long: ID of the skill that follows by itself
    ATTACK_TRIGGER_ACTION = 22, // long: 0; the current skill allows other actions from now on
    ATTACK_CD_EVENT = 23, // (long, int): skill ID, 1 when its cooldown starts, 0 when it ends
    TRACK_ON_FORWARD = 24, // array: the point to face
    EFFECT_CREATE_EVENT = 25, // (int, long, int): effect ID of a hit, attacker ID, BindType.Behit
    SPECIAL_EFFECT_CREATE_EVENT = 26, // array: SpecialEffect, attacker ID, parameters of the effect
    BEHIT_BOX_UPDATE_EVENT = 27, // long: 0; the collider for hits has changed
    FADED_EVENT = 28, // long: 0; a dead entity has faded out
    MODEL_REMOVE_EVENT = 29, // array: the model object, before it returns to the pool; components remove what they have added
    MODEL_SHADOW_EVENT = 30, // array: the shadow's object, which can be loaded later than the model
}
