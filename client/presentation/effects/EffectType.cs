namespace Kestrun.Com;

/// <summary>Decides when an effect on an entity is removed or paused.</summary>
public enum EffectType
{
    DEFAULT = 0,
    UI = 1,
    /// <summary>Only for queries: matches every type.</summary>
    NULL = 2,
    /// <summary>The effect is removed when the entity's animation is interrupted.</summary>
    MOTION_BREAK_REMOVE = 3,
    /// <summary>The effect is removed when the entity's animation has ended.</summary>
    MOTION_END_REMOVE = 4,
    /// <summary>The effect is paused while the entity doesn't move.</summary>
    MOVE_PLAY = 5,
}
