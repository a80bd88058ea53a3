using System.Collections;

namespace Engine;

/// <summary>
/// A component that lives: the engine calls its hooks, of which a type overrides those that it needs. A hook that
/// throws is logged, and everything else goes on.
/// </summary>
public class Behaviour : Component
{
    public bool Enabled { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public bool IsActiveAndEnabled => throw new NotImplementedException();

    /// <summary>Runs inside AddComponent, on inactive objects too.</summary>
    protected internal virtual void OnCreated() { }
    protected internal virtual void OnEnabled() { }
    /// <summary>Once, before the first frame in which the behaviour is enabled.</summary>
    protected internal virtual void OnStart() { }
    protected internal virtual void OnFixed() { }
    protected internal virtual void OnFrame() { }
    protected internal virtual void OnLate() { }
    protected internal virtual void OnDisabled() { }
    protected internal virtual void OnDestroyed() { }
    protected internal virtual void OnAppPause(bool paused) { }
    protected internal virtual void OnAppQuit() { }
    protected internal virtual void OnBeforeRender(Camera camera) { }
    protected internal virtual void OnAfterScene(Camera camera) { }
    protected internal virtual void OnAfterRender(Camera camera) { }
    /// <summary>On a camera's object: changes the finished picture on its way from source to destination.</summary>
    protected internal virtual void OnImage(RenderTexture source, RenderTexture? destination) { }
    protected internal virtual void OnGui() { }

    /// <summary>Runs the steps at once up to their first wait, then one a frame.</summary>
    public Routine StartRoutine(IEnumerator steps) => throw new NotImplementedException();
    public void StopRoutine(Routine? routine) => throw new NotImplementedException();
    public void StopRoutines() => throw new NotImplementedException();

    /// <summary>Calls back again and again by real time, at most once a frame; goes on after exceptions.</summary>
    public Repeat Every(float delay, float period, Action call) => throw new NotImplementedException();
}
