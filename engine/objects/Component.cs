namespace Engine;

/// <summary>A part of a scene object. Shares its name.</summary>
public class Component : EngineObject
{
    private bool mIsLive;
    private bool mIsBuried;

    public SceneObject SceneObject { get; internal set; } = null!;
    public Transform Transform => SceneObject.Transform;
    public override string Name { get => SceneObject.Name; set => SceneObject.Name = value; }

    public T? GetComponent<T>() where T : class => SceneObject.GetComponent<T>();

    /// <summary>
    /// The object became active in the hierarchy (or the component was added to an active one): where renderers,
    /// colliders and lights enter the lists that the engine walks. Comes before the hooks of behaviours.
    /// </summary>
    internal virtual void Activated() { }

    /// <summary>The object was switched off or destroyed; comes at once, not at the frame's end.</summary>
    internal virtual void Deactivated() { }

    /// <summary>Takes over what the public settings of the source don't say; comes after these.</summary>
    internal virtual void CopyFrom(Component source, Copier copier) { }

    /// <summary>Runs the creation hook, once.</summary>
    internal virtual void Create() { }

    /// <summary>Tells the component whether its object is active, if it doesn't know yet.</summary>
    internal void SettleLive()
    {
        bool live = !IsDestroyed && SceneObject.ActiveInHierarchy;
        if (live == mIsLive)
            return;
        mIsLive = live;
        try
        {
            if (live)
                Activated();
            else
                Deactivated();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }

    /// <summary>Runs the enabled or disabled hook, if its turn has come.</summary>
    internal virtual void SettleEnabled() { }

    internal sealed override void Doom()
    {
        base.Doom();
        Withdraw();
    }

    /// <summary>Takes it, once destroyed, out of everything that the engine runs.</summary>
    internal virtual void Withdraw() => SettleLive();

    internal sealed override void Bury()
    {
        RunDisabled();
        RunDestroyed();
        SceneObject.Forget(this);
    }

    /// <summary>The disabled hook of a destroyed component, unless it ran before.</summary>
    internal virtual void RunDisabled() { }

    /// <summary>The destroyed hook, once.</summary>
    internal void RunDestroyed()
    {
        if (mIsBuried)
            return;
        mIsBuried = true;
        RunLastHook();
        try
        {
            Released();
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
    }

    private protected virtual void RunLastHook() { }
}
