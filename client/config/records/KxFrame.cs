namespace Kestrun.Config;

/// <summary>An event at a certain time of an action or a bullet.</summary>
[Given]
public abstract class KxFrame : KxConfig
{
    /// <summary>The time in seconds since the start of the action or bullet.</summary>
    public float time;

    /// <summary>Returns a copy that shares no list and no parameter object with this one.</summary>
    public virtual KxFrame Clone() => MathHelper.DeepClone<KxFrame>(this);
}
