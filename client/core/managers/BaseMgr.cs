using Kestrun.Game;

namespace Kestrun;

/// <summary>Base class of the managers that the <see cref="SceneManager"/> owns and updates.</summary>
public abstract class BaseMgr
{
    protected readonly SceneManager? sceneMgr;
    private readonly string mName;
    private Listeners<MgrEvent>? mSceneEvents;

    protected BaseMgr() : this(null, "") { }

    protected BaseMgr(SceneManager? manager, string name)
    {
        sceneMgr = manager;
        mName = name;
    }

    public string name => mName;

    // The handlers for events of the whole client and for events of the scene. They are removed when the manager ends.

    protected Listeners<KxEventType> events { get; } = EventDispatcher.CreateListeners();
    protected Listeners<MgrEvent> sceneEvents => mSceneEvents ??= sceneMgr!.CreateListeners();

    public virtual void OnInit() { }
    public virtual void OnUninit() { }
    public virtual void OnLoop() { }
    /// <summary>Called before the scene changes.</summary>
    public virtual void OnBefore() { }
    /// <summary>Called after the scene has changed.</summary>
    public virtual void OnAfter() { }

    /// <summary>Ends the manager. The <see cref="SceneManager"/> calls this.</summary>
    internal void End()
    {
        events.RemoveAll();
        mSceneEvents?.RemoveAll();
        OnUninit();
    }
}
