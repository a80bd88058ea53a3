namespace Kestrun;

/// <summary>
/// Base class of singletons that are plain objects. The instance is created at its first use, on any thread.
/// </summary>
public abstract class Singleton<T> where T : class, new()
{
    private static readonly Lock mLock = new();
    private static volatile T? mInstance;

    [Given] public static bool Exists => mInstance is not null;

    public static T Instance
    {
        get
        {
            if (mInstance is { } instance)
                return instance;
            lock (mLock)
                return mInstance ??= new T();
        }
    }
}
