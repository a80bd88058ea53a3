namespace Kestrun.Com;

/// <summary>Something that happens at a moment of a motion.</summary>
public sealed class KeyData
{
    public KeyFrameType type;
    /// <summary>Seconds after the motion's start.</summary>
    public float time;
    /// <summary>It has happened already.</summary>
    public bool check;
    /// <summary>The place of its entry in the table that it comes from; -1 without one.</summary>
    public int index;
}

/// <summary>
/// What happens then. Up to <see cref="OFFSET"/> the entries of "frame_action" and "frame_bullet" say when; those without a
/// note do nothing. The next four come from the skill's own points.
/// </summary>
public enum KeyFrameType
{
    /// <summary>Finds whom the blow meets, and what each of them is to suffer in all.</summary>
    CHECK_BOX = 0,
    /// <summary>Hands them a share of it.</summary>
    HIT_BOX = 1,
    /// <summary>Plays effects on the entity.</summary>
    EFFECT = 2,
    /// <summary>Shakes the view.</summary>
    CAMERA_SHAKE = 3,
    BULLET_TIME = 4,
    /// <summary>Turns the picture white for a moment.</summary>
    WHITE_COVER = 5,
    /// <summary>Blurs the picture outwards.</summary>
    RADIAL_BLUR = 6,
    ENDURE = 7,
    INVINCIBLE = 8,
    WEAPON_HIDE = 9,
    /// <summary>Sends a bullet off.</summary>
    BULLET = 10,
    FLICK_COLOR = 11,
    /// <summary>Plays a sound, for the hero and his bullets alone.</summary>
    AUDIO = 12,
    FACE_TARGET = 13,
    /// <summary>Moves the entity along.</summary>
    OFFSET = 14,
    /// <summary>From here on the next skill of the chain can be asked for.</summary>
    RECORD_NEXT = 15,
    /// <summary>It begins here, if it has been asked for.</summary>
    HITBACK = 16,
    /// <summary>From here on the fighter may do anything else.</summary>
    TRIGGER_ACTION = 17,
    /// <summary>The next part of the skill begins.</summary>
    NEXT_PART = 18,
    COUTER_ENTER = 19,
    COUTER_EXIT = 20,
}
