namespace Kestrun.Config;

public sealed class BuffConfig : KxConfig
{
    [OwnKey]
    public int id;
    public string? name;
    public int type;
    public OverlayType overlayType;
    public int maxLayer;
    public float waitTime;
    public float duration;
    public string? isRemovePropertyZero;
    public bool isRemoveBeHit;
    public bool isRemoveEnterChange;
    public bool isRemoveQuitChange;
    [RowOf(ResourceDefine.EffectCfg)]
    public int beginEffectId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int removeEffectId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int keepEffectId;
    public int mutexId;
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
