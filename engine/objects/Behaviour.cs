using System.Collections;

namespace Engine;

/// <summary>
/// A component with hooks: methods such as <see cref="OnFrame"/> that the engine calls. A class overrides the hooks
/// that it needs. If a hook throws an exception, the engine logs it and continues.
/// </summary>
public class Behaviour : Component
{
    private bool mEnabled = true;
    private bool mIsCreated;
    private bool mIsAwake;

    protected Behaviour() => OverriddenHooks = HookKinds.FindOverridden(GetType());

    public bool Enabled
    {
        get => mEnabled;
        set
        {
            if (mEnabled == value)
                return;
            mEnabled = value;
            if (SceneObject is not null)
                RunHookIfEnabledChanged();
        }
    }

    public bool IsActiveAndEnabled => mEnabled && !IsDestroyed && SceneObject.ActiveInHierarchy;

    /// <summary>The hooks that the class of this behaviour overrides.</summary>
    internal HookKind OverriddenHooks { get; }
    /// <summary>The hook lists that contain this behaviour; see <see cref="HookList"/>.</summary>
    internal HookKind JoinedHookLists { get; set; }
    internal bool HasStarted { get; set; }
    /// <summary>
    /// True from the call of <see cref="OnEnabled"/> to that of <see cref="OnDisabled"/>. Frame hooks run only in this
    /// state.
    /// </summary>
    internal bool IsAwake => mIsAwake && !IsDestroyed;

    /// <summary>Called once, before <c>AddComponent</c> returns. Runs on inactive objects too.</summary>
    protected internal virtual void OnCreated() { }
    protected internal virtual void OnEnabled() { }
    /// <summary>Runs once, before the frame hooks of the first frame in which the behaviour is enabled.</summary>
    protected internal virtual void OnStart() { }
    protected internal virtual void OnFixedStep() { }
    protected internal virtual void OnFrame() { }
    /// <summary>Called in each frame after animations have moved the objects, and before the frame is drawn.</summary>
    protected internal virtual void OnLate() { }
    protected internal virtual void OnDisabled() { }
    protected internal virtual void OnDestroyed() { }
    protected internal virtual void OnAppPause(bool paused) { }
    protected internal virtual void OnAppQuit() { }
    /// <summary>
    /// Called once for each camera that draws the layer of this object, after the camera has drawn the scene. Can draw
    /// additional lines and the like.
    /// </summary>
    protected internal virtual void OnAfterScene(Camera camera) { }
    /// <summary>
    /// Called only for the camera on the same object, as are <see cref="OnAfterRender"/> and <see cref="OnImage"/>.
    /// </summary>
    protected internal virtual void OnBeforeRender(Camera camera) { }
    protected internal virtual void OnAfterRender(Camera camera) { }
    /// <summary>
    /// Can change the finished image of a camera. Reads the image from the source, and must write the result to the
    /// destination. The destination is null if the result goes to the window.
    /// </summary>
    protected internal virtual void OnImage(RenderTexture source, RenderTexture? destination) { }
    protected internal virtual void OnGui() { }

    /// <summary>
    /// Starts a routine and runs it up to its first wait. The routine continues in later frames, even while the
    /// behaviour is disabled.
    /// </summary>
    public Routine StartRoutine(IEnumerator steps) => Routines.Start(this, steps);
    public void StopRoutine(Routine? routine) => routine?.Stop();
    public void StopRoutines() => Routines.StopAll(this);

    /// <summary>
    /// Calls a method after a delay, and then once in each period. Both are in seconds of real time. The method is
    /// called at most once per frame. If it throws an exception, it is still called again.
    /// </summary>
    public Repeat CallRepeatedly(float delay, float period, Action call) => Repeats.Start(this, delay, period, call);

    internal override void FinishCreation()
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

    internal override void RunHookIfEnabledChanged()
    {
        // A destroyed behaviour runs its disabled hook at the end of the frame. A new one runs its enabled hook only
        // after its creation hook.
        if (IsDestroyed || !mIsCreated || mIsAwake == IsActiveAndEnabled)
            return;
        mIsAwake = !mIsAwake;
        if (!mIsAwake)
        {
            CallDisabledHook();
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
        Behaviours.Add(this);
    }

    internal override void Unregister()
    {
        base.Unregister();
        StopRoutines();
        Repeats.StopAll(this);
        Behaviours.Remove(this);
    }

    internal override void RunDisabledHook()
    {
        if (!mIsAwake)
            return;
        mIsAwake = false;
        CallDisabledHook();
    }

    private protected override void RunDestroyedHook()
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

    private void CallDisabledHook()
    {
        Behaviours.Remove(this);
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
