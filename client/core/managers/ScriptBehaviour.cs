using Engine;

namespace Kestrun;

/// <summary>The base of scripts that stand on objects of a scene.</summary>
public abstract class ScriptBehaviour : Behaviour
{
    /// <summary>What the script hears of, until its object goes.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.NewListeners();

    public virtual void Loop() { }
    public virtual void Breath() { }

    protected override void OnFrame() => Loop();
    protected override void OnFixed() => Breath();
    protected override void OnDestroyed() => events.End();
}
