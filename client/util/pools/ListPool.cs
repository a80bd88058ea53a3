namespace Kestrun;

/// <summary>Empty lists to borrow, for code that needs one for a moment in every frame.</summary>
public static class ListPool<T>
{
    private static readonly ObjectPool<List<T>> mPool = new(null, list => list.Clear());

    public static List<T> Get() => mPool.Get();

    public static void Release(List<T> toRelease) => mPool.Release(toRelease);
}
