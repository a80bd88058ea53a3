namespace Kestrun.Config;

/// <summary>Something that happens at a moment on the timeline of an action or a bullet.</summary>
[Given]
public abstract class KxFrame : KxConfig
{
    /// <summary>Seconds from the start of the timeline.</summary>
    public float time;

    /// <summary>A copy that shares no list and no parameter object with this one.</summary>
    public virtual KxFrame Clone() => MathHelper.DeepClone<KxFrame>(this);
}
