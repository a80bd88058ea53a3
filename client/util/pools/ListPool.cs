namespace Kestrun;

/// <summary>A pool of empty lists, for code that needs a list for a short time in every frame.</summary>
public static class ListPool<T>
{
    private static readonly ObjectPool<List<T>> mPool = new(actionOnRelease: list => list.Clear());

    public static List<T> Get() => mPool.Get();

    public static void Release(List<T> toRelease) => mPool.Release(toRelease);
}
