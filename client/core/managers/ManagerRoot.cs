using Engine;

namespace Kestrun;

/// <summary>
/// Creates the managers. Each one has its own object below the persistent object "Managers". After the client has been
/// cleaned up to quit, no more managers are created, so that late calls during the clean-up can't start them again.
/// </summary>
internal static class ManagerRoot
{
    private static Host? mClosedHost;

    /// <summary>
    /// True after all managers were destroyed to quit. The next <see cref="GlobalContext.Init"/> sets it to false.
    /// </summary>
    public static bool IsClosed
    {
        get => mClosedHost is not null && mClosedHost == Host.Current;
        set => mClosedHost = value ? Host.Current : null;
    }

    /// <summary>
    /// Returns the manager of this class that a scene contains, or creates one. Returns null while
    /// <see cref="IsClosed"/> is true.
    /// </summary>
    public static T? FindOrCreate<T>() where T : Behaviour
    {
        if (IsClosed)
            return null;
        var found = SceneObject.FindComponent<T>();
        if (found != null)
            return found;

        var managerObject = new SceneObject(typeof(T).FullName!);
        T manager = managerObject.AddComponent<T>();
        // The manager's own code may have destroyed this object while the manager was being created.
        if (managerObject != null)
            managerObject.Transform.SetParent(GetManagersObject().Transform);
        return manager;
    }

    /// <summary>Destroys all managers immediately.</summary>
    public static void Close()
    {
        IsClosed = true;
        EngineObject.DestroyNow(SceneObject.Find(GlobalConstant.MANAGERS_GAMEOBJECT_NAME));
    }

    private static SceneObject GetManagersObject() => PersistentRoot.FindOrCreate(GlobalConstant.MANAGERS_GAMEOBJECT_NAME);
}
