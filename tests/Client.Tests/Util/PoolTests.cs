/*
 * Checks by reference which objects a pool hands out again: each test takes some out, releases
 * them, and takes them out once more.
 */
using Xunit;

namespace Kestrun.Tests.Util;

public class PoolTests : WorldTest
{
    private sealed class PooledObject
    {
        public int GetCount;
        public int ReleaseCount;
    }

    [Fact]
    public void The_object_that_was_released_last_is_returned_first()
    {
        var pool = new ObjectPool<PooledObject>(actionOnGet: o => o.GetCount++, actionOnRelease: o => o.ReleaseCount++);
        PooledObject first = pool.Get();
        PooledObject second = pool.Get();
        AssertCounts(pool, active: 2, inactive: 0);

        pool.Release(first);
        pool.Release(second);
        AssertCounts(pool, active: 0, inactive: 2);

        // The second object went in last, so it comes out before the first. The first one has then
        // been taken out twice, with one release in between.
        Assert.Same(second, pool.Get());
        Assert.Same(first, pool.Get());
        Assert.Equal(2, first.GetCount);
        Assert.Equal(1, first.ReleaseCount);
    }

    private static void AssertCounts(ObjectPool<PooledObject> pool, int active, int inactive)
    {
        Assert.Equal(active, pool.countActive);
        Assert.Equal(inactive, pool.countInactive);
        Assert.Equal(active + inactive, pool.countAll);
    }

    [Fact]
    public void An_object_that_is_released_twice_in_a_row_is_in_the_pool_once()
    {
        var pool = new ObjectPool<PooledObject>();
        PooledObject released = pool.Get();

        pool.Release(released);
        pool.Release(released);

        Assert.Equal(1, CountErrors("Internal error. Trying to destroy object that is already released to pool."));
        // If the repeated release had stored the object again, both calls would return it, and two
        // users would share one object.
        Assert.Same(released, pool.Get());
        Assert.NotSame(released, pool.Get());
    }

    [Fact]
    public void A_released_list_is_empty_when_it_is_used_again()
    {
        // The element type is private to this class, so other test classes can't take or release
        // lists of this type between these calls.
        List<PooledObject> list = ListPool<PooledObject>.Get();
        list.Add(new PooledObject());

        ListPool<PooledObject>.Release(list);

        Assert.Same(list, ListPool<PooledObject>.Get());
        Assert.Empty(list);
    }
}
