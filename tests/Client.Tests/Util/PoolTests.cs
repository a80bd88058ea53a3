using Xunit;

namespace Kestrun.Tests.Util;

public class PoolTests : WorldTest
{
    private sealed class Thing
    {
        public int Taken;
        public int Returned;
    }

    [Fact]
    public void The_last_object_returned_is_the_first_handed_out()
    {
        var pool = new ObjectPool<Thing>(t => t.Taken++, t => t.Returned++);
        Thing a = pool.Get(), b = pool.Get();
        Assert.Equal((2, 2, 0), (pool.countAll, pool.countActive, pool.countInactive));

        pool.Release(a);
        pool.Release(b);
        Assert.Equal((2, 0, 2), (pool.countAll, pool.countActive, pool.countInactive));
        Assert.Same(b, pool.Get());
        Assert.Same(a, pool.Get());
        Assert.Equal((2, 1), (a.Taken, a.Returned));
    }

    [Fact]
    public void An_object_returned_twice_in_a_row_is_kept_once()
    {
        var pool = new ObjectPool<Thing>();
        Thing thing = pool.Get();
        pool.Release(thing);
        pool.Release(thing);

        Assert.Equal(1, CountErrors("Internal error. Trying to destroy object that is already released to pool."));
        Assert.Same(thing, pool.Get());
        Assert.NotSame(thing, pool.Get());
    }

    [Fact]
    public void A_list_comes_back_empty()
    {
        List<Thing> list = ListPool<Thing>.Get();
        list.Add(new Thing());
        ListPool<Thing>.Release(list);

        Assert.Same(list, ListPool<Thing>.Get());
        Assert.Empty(list);
    }
}
