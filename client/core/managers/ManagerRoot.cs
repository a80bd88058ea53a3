using Engine;

namespace Kestrun;

/// <summary>
/// Brings managers to life, each on an object of its own below the persistent object "Managers". After the client has
/// been cleaned up for quitting there are no new ones, so that late destructions can't start the world again.
/// </summary>
internal static class ManagerRoot
{
    private static Host? mClosedHost;

    /// <summary>Quitting has destroyed the managers of this run; the next context opens this again.</summary>
    public static bool IsClosed
    {
        get => mClosedHost is not null && mClosedHost == Host.Current;
        set => mClosedHost = value ? Host.Current : null;
    }

    /// <summary>The manager of this class that stands in a scene, or a new one; null while closed.</summary>
    public static T? FindOrCreate<T>() where T : Behaviour
    {
        if (IsClosed)
            return null;
        var found = SceneObject.FindComponent<T>();
        if (found != null)
            return found;

        var home = new SceneObject(typeof(T).FullName!);
        T manager = home.AddComponent<T>();
        // A creation hook may have destroyed it again, or the world.
        if (home != null)
            home.Transform.SetParent(Managers().Transform);
        return manager;
    }

    /// <summary>Ends every manager at once.</summary>
    public static void Close()
    {
        IsClosed = true;
        EngineObject.DestroyNow(SceneObject.Find(GlobalConstant.MANAGERS_GAMEOBJECT_NAME));
    }

    private static SceneObject Managers() => PersistentRoot.FindOrCreate(GlobalConstant.MANAGERS_GAMEOBJECT_NAME);
}
