using Engine;

namespace Kestrun;

/// <summary>
/// Base class of most managers. There is one instance in the whole process. It is created at its first use, and
/// <see cref="Init"/> has been called when <see cref="Instance"/> returns it.
/// </summary>
public abstract class KxSingleton<T> : Behaviour where T : KxSingleton<T>
{
    private static T? mInstance;
    private bool mHasEnded;

    /// <summary>
    /// The instance. It equals null (see <see cref="EngineObject"/>) after the client has been cleaned up to quit.
    /// </summary>
    public static T Instance
    {
        get
        {
            if (mInstance == null)
                mInstance = ManagerRoot.FindOrCreate<T>();
            return mInstance!;
        }
    }

    /// <summary>
    /// True if there is an instance. Unlike <see cref="Instance"/>, this property doesn't create one.
    /// </summary>
    public static bool Exists => mInstance != null;

    /// <summary>The event handlers of this manager. They are removed when it ends.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.CreateListeners();

    public virtual void Init() { }
    public virtual void Loop() { }
    public virtual void Uninit() { }

    /// <summary>Removes the data of the player and the session. The manager itself continues to exist.</summary>
    public virtual void DoClean() { }

    /// <summary>
    /// Ends the manager and destroys its object. The next use creates a new one, even in the same frame.
    /// </summary>
    public void Destroy()
    {
        if (mHasEnded)
            return;
        mHasEnded = true;
        events.RemoveAll();
        try
        {
            Uninit();
        }
        finally
        {
            // This object can be a second instance, which a scene contained. In that case the first instance must
            // continue to exist.
            if (ReferenceEquals(mInstance, this))
                mInstance = null;
            Destroy(SceneObject);
        }
    }

    protected sealed override void OnCreated()
    {
        if (mInstance == null)
            mInstance = (T)this;
        Init();
    }

    protected sealed override void OnFrame() => Loop();
    protected sealed override void OnDestroyed() => Destroy();
}
