using Engine;

namespace Kestrun;

/// <summary>
/// Base class of managers that are notified of logins and scene changes. There is one instance in the whole process. It
/// is created at its first use.
/// </summary>
public abstract class FrameSingleton<T> : FrameBehaviour where T : FrameSingleton<T>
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
    [Given] public static bool Exists => mInstance != null;

    /// <summary>
    /// Ends the manager and destroys its object. The next use creates a new one, even in the same frame.
    /// </summary>
    public override void Destroy()
    {
        if (mHasEnded)
            return;
        mHasEnded = true;
        try
        {
            base.Destroy();
        }
        finally
        {
            // This can be a second instance. In that case the first one must continue to exist.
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
