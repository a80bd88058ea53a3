namespace Kestrun.Config;

/// <summary>A state that a fighter is in for a while. What it does to him stands in its <see cref="BuffEffectConfig"/>.</summary>
public sealed class BuffConfig : KxConfig
{
    [OwnKey]
    public int id;
    public string? name;

    /// <summary>Any number: some effects and conditions concern all buffs of a type.</summary>
    public int type;
    public OverlayType overlayType;
    public int maxLayer;

    /// <summary>Seconds before its effects begin.</summary>
    public float waitTime;

    /// <summary>Seconds from then on.</summary>
    public float duration;

    /// <summary>A property such as "hp": without any of that left, the buff ends.</summary>
    [RowOf(ResourceDefine.PropsType)]
    public string? isRemovePropertyZero;

    /// <summary>It ends with the next blow that hurts.</summary>
    public bool isRemoveBeHit;

    /// <summary>It ends when the fighter takes another shape.</summary>
    public bool isRemoveEnterChange;

    /// <summary>It ends when he takes his own again.</summary>
    public bool isRemoveQuitChange;
    [RowOf(ResourceDefine.EffectCfg)]
    public int beginEffectId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int removeEffectId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int keepEffectId;

    /// <summary>A fighter has one buff of each such group; 0 for none.</summary>
    public int mutexId;

    /// <summary>Within the group a lighter one doesn't take the place of this one.</summary>
    public int weight;
    [RowOf(ResourceDefine.BuffEffectCfg)]
    public int buffEffectId;
}

/// <summary>What a buff does when it is given again: it stacks up, or its time starts anew.</summary>
public enum OverlayType
{
    LAYER = 1,
    TIME = 2,
}
