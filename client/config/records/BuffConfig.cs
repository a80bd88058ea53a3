namespace Kestrun.Config;

/// <summary>
/// A temporary state of a fighter. Its <see cref="BuffEffectConfig"/> says what it does to the fighter.
/// </summary>
public sealed class BuffConfig : KxConfig
{
    [OwnKey]
    public int id;
    public string? name;

    /// <summary>A number that groups buffs. Some effects and conditions apply to all buffs of a type.</summary>
    public int type;
    public OverlayType overlayType;
    public int maxLayer;

    /// <summary>The time in seconds from the start of the buff until its effects begin.</summary>
    public float waitTime;

    /// <summary>The time in seconds for which the effects last.</summary>
    public float duration;

    /// <summary>
    /// The name of a property, such as "hp". The buff ends when the fighter has nothing left of that property.
    /// </summary>
    [RowOf(ResourceDefine.PropsType)]
    public string? isRemovePropertyZero;

    /// <summary>True if the buff ends with the next hit that does damage to the fighter.</summary>
    public bool isRemoveBeHit;

    /// <summary>True if the buff ends when the fighter transforms.</summary>
    public bool isRemoveEnterChange;

    /// <summary>True if the buff ends when the fighter's transformation ends.</summary>
    public bool isRemoveQuitChange;
    [RowOf(ResourceDefine.EffectCfg)]
    public int beginEffectId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int removeEffectId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int keepEffectId;

    /// <summary>
    /// A group of buffs that exclude each other: a fighter has at most one buff of each group. 0 if the buff is in no
    /// group.
    /// </summary>
    public int mutexId;

    /// <summary>The buff's rank in its group: a buff with less weight doesn't replace this one.</summary>
    public int weight;
    [RowOf(ResourceDefine.BuffEffectCfg)]
    public int buffEffectId;
}

/// <summary>
/// What happens when a fighter gets a buff that it already has: the buff gains a layer, or its time starts again.
/// </summary>
public enum OverlayType
{
    LAYER = 1,
    TIME = 2,
}
