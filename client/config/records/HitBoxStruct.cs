namespace Kestrun.Config;

/// <summary>The time at which an attack hits, and what it does to its targets.</summary>
public sealed class HitBoxStruct : KxFrame
{
    public string? targetMotion;
    public float hurtRate = 1;
    [RowOf(ResourceDefine.EffectCfg)]
    public int hitEffectId;
    public BeHitFlyParams? flyParams;
    public ShakeParams? shakeParams;
    public FlickWhiteParams? flickParams;
    public BlurParams? blurParams;
    public int mDelayCount;

    /// <summary>Sets the number of frames that the client waits before it shows the damage of this hit.</summary>
    public void SetDelayCount(int count) => mDelayCount = count;

    public int GetDelayCount() => mDelayCount;
}

public sealed class BeHitFlyParams
{
    public float dis;
    public float duration;
}

public sealed class ShakeParams
{
    public int id;
}

public sealed class FlickWhiteParams
{
    public float duration;
}

public sealed class BlurParams
{
    public float duration;
    public float dist;
    public float strength;
}
