namespace Kestrun.Com;

/// <summary>When an effect on an entity goes or rests.</summary>
public enum EffectType
{
    DEFAULT = 0,
    UI = 1,
    /// <summary>In questions: whatever it is.</summary>
    NULL = 2,
    /// <summary>Goes when the entity's motion is cut off.</summary>
    MOTION_BREAK_REMOVE = 3,
    /// <summary>Goes when the entity's motion is over.</summary>
    MOTION_END_REMOVE = 4,
    /// <summary>Plays only while the entity moves.</summary>
    MOVE_PLAY = 5,
}
