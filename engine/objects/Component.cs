namespace Engine;

/// <summary>A part of a scene object. The component has the same name as its object.</summary>
public class Component : EngineObject
{
    private bool mIsActivated;
    private bool mHasRunLastHooks;

    public SceneObject SceneObject { get; internal set; } = null!;
    public Transform Transform => SceneObject.Transform;
    public override string Name { get => SceneObject.Name; set => SceneObject.Name = value; }

    public T? GetComponent<T>() where T : class => SceneObject.GetComponent<T>();

    /// <summary>
    /// Called when the object becomes active in the hierarchy, or when the component is added to an active object.
    /// Renderers, colliders and lights then add themselves to the lists that the engine loops over. Called before the
    /// hooks of behaviours.
    /// </summary>
    internal virtual void OnActivated() { }

    /// <summary>Called as soon as the object is deactivated or destroyed, not only at the end of the frame.</summary>
    internal virtual void OnDeactivated() { }

    /// <summary>
    /// Copies the state that isn't in public fields or properties. Called after these have been copied.
    /// </summary>
    internal virtual void CopyFrom(Component source, Copier copier) { }

    /// <summary>
    /// Called once, after the component was added to its object. Behaviours then run their creation hook.
    /// </summary>
    internal virtual void FinishCreation() { }

    /// <summary>
    /// Calls <see cref="OnActivated"/> or <see cref="OnDeactivated"/> if the object's state has changed since the last
    /// call.
    /// </summary>
    internal void UpdateActivated()
    {
        bool isActive = !IsDestroyed && SceneObject.ActiveInHierarchy;
        if (isActive == mIsActivated)
            return;
        mIsActivated = isActive;
        try
        {
            if (isActive)
                OnActivated();
            else
                OnDeactivated();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }

    /// <summary>
    /// If the component is a behaviour that was enabled or disabled since the last call, runs the hook for this.
    /// </summary>
    internal virtual void RunHookIfEnabledChanged() { }

    internal sealed override void MarkDestroyed()
    {
        base.MarkDestroyed();
        Unregister();
    }

    /// <summary>
    /// Removes a destroyed component from the lists of the engine, so that it is no longer updated or drawn.
    /// </summary>
    internal virtual void Unregister() => UpdateActivated();

    internal sealed override void RunLastHooks()
    {
        RunDisabledHook();
        FinishDestruction();
        SceneObject.RemoveComponent(this);
    }

    /// <summary>Runs the disabled hook of a destroyed behaviour, unless it has run already.</summary>
    internal virtual void RunDisabledHook() { }

    /// <summary>
    /// Runs the destroyed hook and frees the component's resources. Does nothing if that has happened already.
    /// </summary>
    internal void FinishDestruction()
    {
        if (mHasRunLastHooks)
            return;
        mHasRunLastHooks = true;
        RunDestroyedHook();
        try
        {
            OnReleased();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }

    private protected virtual void RunDestroyedHook() { }
}
