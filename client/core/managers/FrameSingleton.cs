using Engine;

namespace Kestrun;

/// <summary>
/// The base of managers that take part in logins and scene changes: one for the whole process, made at its first use.
/// </summary>
public abstract class FrameSingleton<T> : FrameBehaviour where T : FrameSingleton<T>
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
    [Given] public static bool Exists => mInstance != null;

    /// <summary>Ends the manager and its object. The next use makes a new one, even in this frame.</summary>
    public override void Destroy()
    {
        if (mIsOver)
            return;
        mIsOver = true;
        try
        {
            base.Destroy();
        }
        finally
        {
            if (ReferenceEquals(mInstance, this))
                mInstance = null;
            Destroy(SceneObject);
        }
    }

    protected sealed override void OnCreated()
    {
        if (mInstance == null)
            mInstance = (T)this;
    }
}
