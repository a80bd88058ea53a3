using Kestrun.Game;

namespace Kestrun;

/// <summary>The base of the managers that the scene hub owns and steps.</summary>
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

    // What the manager hears, from its start to its end: the whole client's events, and those of its scene.

    protected Listeners<KxEventType> events { get; } = EventDispatcher.NewListeners();
    protected Listeners<MgrEvent> sceneEvents => mSceneEvents ??= sceneMgr!.NewListeners();

    public virtual void OnInit() { }
    public virtual void OnUninit() { }
    public virtual void OnLoop() { }
    /// <summary>Before the scene changes.</summary>
    public virtual void OnBefore() { }
    /// <summary>After the scene has changed.</summary>
    public virtual void OnAfter() { }

    /// <summary>The hub takes the manager down.</summary>
    internal void End()
    {
        events.End();
        mSceneEvents?.End();
        OnUninit();
    }
}
