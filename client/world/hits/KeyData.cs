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

public enum KeyFrameType
{
    CHECK_BOX = 0,
    HIT_BOX = 1,
    EFFECT = 2,
    CAMERA_SHAKE = 3,
    BULLET_TIME = 4,
    WHITE_COVER = 5,
    RADIAL_BLUR = 6,
    ENDURE = 7,
    INVINCIBLE = 8,
    WEAPON_HIDE = 9,
    BULLET = 10,
    FLICK_COLOR = 11,
    AUDIO = 12,
    FACE_TARGET = 13,
    OFFSET = 14,
    RECORD_NEXT = 15,
    HITBACK = 16,
    TRIGGER_ACTION = 17,
    NEXT_PART = 18,
    COUTER_ENTER = 19,
    COUTER_EXIT = 20,
}
