using Engine;

namespace Kestrun;

/// <summary>Base class of scripts that are components of scene objects.</summary>
public abstract class ScriptBehaviour : Behaviour
{
    /// <summary>The event handlers of this script. They are removed when its object is destroyed.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.CreateListeners();

    public virtual void Loop() { }
    public virtual void Breath() { }

    protected override void OnFrame() => Loop();
    protected override void OnFixedStep() => Breath();
    protected override void OnDestroyed() => events.RemoveAll();
}
