namespace Kestrun;

/// <summary>The one object of a plain class, made at its first use by whichever thread comes first.</summary>
public abstract class Singleton<T> where T : class, new()
{
    private static readonly Lock mLock = new();
    private static volatile T? mInstance;

    [Given] public static bool Exists => mInstance is not null;

    public static T Instance
    {
        get
        {
            if (mInstance is { } made)
                return made;
            lock (mLock)
                return mInstance ??= new T();
        }
    }
}
