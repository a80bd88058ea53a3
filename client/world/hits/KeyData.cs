namespace Kestrun.Com;

/// <summary>An event at a certain moment of a motion.</summary>
public sealed class KeyData
{
    public KeyFrameType type;
    /// <summary>Seconds after the motion's start.</summary>
    public float time;
    /// <summary>True if the event has already happened.</summary>
    public bool check;
    /// <summary>The index of this event in the table that defines it, or -1 without a table.</summary>
    public int index;
}

/// <summary>
/// The kinds of events in a motion. The times of the kinds up to <see cref="OFFSET"/> are in the tables "frame_action"
/// and "frame_bullet". The times of the next four kinds are in the skill's own record. Kinds without a comment have no
/// effect.
/// </summary>
public enum KeyFrameType
{
    /// <summary>Finds the targets that the attack hits, and computes the total damage for each.</summary>
    CHECK_BOX = 0,
    /// <summary>Deals a share of the damage that the last <see cref="CHECK_BOX"/> has computed.</summary>
    HIT_BOX = 1,
    /// <summary>Plays effects on the entity.</summary>
    EFFECT = 2,
    /// <summary>Shakes the camera.</summary>
    CAMERA_SHAKE = 3,
    BULLET_TIME = 4,
    /// <summary>Turns the screen white for a moment.</summary>
    WHITE_COVER = 5,
    /// <summary>Blurs the screen outwards.</summary>
    RADIAL_BLUR = 6,
    ENDURE = 7,
    INVINCIBLE = 8,
    WEAPON_HIDE = 9,
    /// <summary>Fires a bullet.</summary>
    BULLET = 10,
    FLICK_COLOR = 11,
    /// <summary>Plays a sound, only for the hero and its bullets.</summary>
    AUDIO = 12,
    FACE_TARGET = 13,
    /// <summary>Moves the entity.</summary>
    OFFSET = 14,
    /// <summary>From this moment on, the player can request the next skill of the chain.</summary>
    RECORD_NEXT = 15,
    /// <summary>Starts the next skill of the chain if it was requested.</summary>
    HITBACK = 16,
    /// <summary>From this moment on, the fighter can start any other action.</summary>
    TRIGGER_ACTION = 17,
    /// <summary>Starts the next part of the skill.</summary>
    NEXT_PART = 18,
    COUTER_ENTER = 19,
    COUTER_EXIT = 20,
}
