using Engine;

namespace Kestrun;

/// <summary>The base of scripts that stand on objects of a scene.</summary>
public abstract class ScriptBehaviour : Behaviour
{
    public virtual void Loop() { }
    public virtual void Breath() { }

    protected override void OnFrame() => Loop();
    protected override void OnFixed() => Breath();
}
