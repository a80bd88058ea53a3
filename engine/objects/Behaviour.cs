using System.Collections;

namespace Engine;

/// <summary>
/// A component that lives: the engine calls its hooks, of which a type overrides those that it needs. A hook that
/// throws is logged, and everything else goes on.
/// </summary>
public class Behaviour : Component
{
    private bool mEnabled = true;
    private bool mIsCreated;
    private bool mIsAwake;

    protected Behaviour() => Hooks = HookKinds.Of(GetType());

    public bool Enabled
    {
        get => mEnabled;
        set
        {
            if (mEnabled == value)
                return;
            mEnabled = value;
            if (SceneObject is not null)
                SettleEnabled();
        }
    }

    public bool IsActiveAndEnabled => mEnabled && !IsDestroyed && SceneObject.ActiveInHierarchy;

    /// <summary>The hooks that its type overrides.</summary>
    internal HookKind Hooks { get; }
    /// <summary>The lists that it stands in; see <see cref="HookList"/>.</summary>
    internal HookKind Listed { get; set; }
    internal bool HasStarted { get; set; }
    /// <summary>Enabled, on an active object, and told so: the state in which its frame hooks run.</summary>
    internal bool IsAwake => mIsAwake && !IsDestroyed;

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
    /// <summary>
    /// On any object, for each camera that draws its layer: adds lines and the like to what the camera has drawn.
    /// </summary>
    protected internal virtual void OnAfterScene(Camera camera) { }
    /// <summary>This and the next two on a camera's own object.</summary>
    protected internal virtual void OnBeforeRender(Camera camera) { }
    protected internal virtual void OnAfterRender(Camera camera) { }
    /// <summary>Changes the finished picture on its way from source to destination.</summary>
    protected internal virtual void OnImage(RenderTexture source, RenderTexture? destination) { }
    protected internal virtual void OnGui() { }

    /// <summary>
    /// Runs the steps at once up to their first wait, then one a frame, also while the behaviour is switched off.
    /// </summary>
    public Routine StartRoutine(IEnumerator steps) => Routines.Start(this, steps);
    public void StopRoutine(Routine? routine) => routine?.Stop();
    public void StopRoutines() => Routines.StopAll(this);

    /// <summary>Calls back again and again by real time, at most once a frame; goes on after exceptions.</summary>
    public Repeat Every(float delay, float period, Action call) => Repeats.Start(this, delay, period, call);

    internal override void Create()
    {
        mIsCreated = true;
        try
        {
            OnCreated();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }

    internal override void SettleEnabled()
    {
        // A destroyed behaviour hears of it at the frame's end, one that is being created afterwards.
        if (IsDestroyed || !mIsCreated || mIsAwake == IsActiveAndEnabled)
            return;
        mIsAwake = !mIsAwake;
        if (!mIsAwake)
        {
            RunOnDisabled();
            return;
        }
        try
        {
            OnEnabled();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
        Behaviours.Join(this);
    }

    internal override void Withdraw()
    {
        base.Withdraw();
        StopRoutines();
        Repeats.StopAll(this);
        Behaviours.Leave(this);
    }

    internal override void RunDisabled()
    {
        if (!mIsAwake)
            return;
        mIsAwake = false;
        RunOnDisabled();
    }

    private protected override void RunLastHook()
    {
        if (!mIsCreated)
            return;
        try
        {
            OnDestroyed();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }

    private void RunOnDisabled()
    {
        Behaviours.Leave(this);
        try
        {
            OnDisabled();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }
}
