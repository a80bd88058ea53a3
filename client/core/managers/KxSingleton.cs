using Engine;

namespace Kestrun;

/// <summary>
/// The base of most managers: one for the whole process, made at its first use. <see cref="Init"/> has run when
/// <see cref="Instance"/> returns it.
/// </summary>
public abstract class KxSingleton<T> : Behaviour where T : KxSingleton<T>
{
    private static T? mInstance;
    private bool mIsOver;

    /// <summary>None (see <see cref="EngineObject"/>) once the client has been cleaned up for quitting.</summary>
    public static T Instance
    {
        get
        {
            if (mInstance == null)
                mInstance = ManagerRoot.FindOrCreate<T>();
            return mInstance!;
        }
    }

    /// <summary>There is one, and asking so makes none.</summary>
    public static bool Exists => mInstance != null;

    /// <summary>What the manager hears of, until it ends.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.NewListeners();

    public virtual void Init() { }
    public virtual void Loop() { }
    public virtual void Uninit() { }

    /// <summary>Forgets what belongs to the player or the session; the manager itself goes on.</summary>
    public virtual void DoClean() { }

    /// <summary>Ends the manager and its object. The next use makes a new one, even in this frame.</summary>
    public void Destroy()
    {
        if (mIsOver)
            return;
        mIsOver = true;
        events.End();
        try
        {
            Uninit();
        }
        finally
        {
            // A second one, found in some scene, must not take the real one with it.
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
