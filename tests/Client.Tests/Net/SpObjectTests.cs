namespace Kestrun.Tests.Net;

public class SpObjectTests : WorldTest
{
    public SpObjectTests() => SpCache.Instance.DoClean();

    [Fact]
    public void Readers_widen_but_never_narrow()
    {
        Assert.Equal(7, new SpObject((object)7).AsLong());
        Assert.Throws<InvalidDataException>(() => new SpObject(7L).AsInt());
        Assert.Equal(1, new SpObject(true).AsLong());
        Assert.Equal(-12, new SpObject("-12").AsLong());
        Assert.Throws<FormatException>(() => new SpObject("twelve").AsLong());
        Assert.Equal(0, new SpObject((object?)null).AsLong());
        Assert.Null(new SpObject((object)7).AsString());
        Assert.Null(new SpObject("x").AsTable());
        Assert.Throws<InvalidDataException>(() => new SpObject(1).AsLong());
    }

    [Fact]
    public void Members_keep_their_order_and_are_replaced_in_place()
    {
        SpObject table = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        table.Insert("b", 1);
        table.Insert("a", "x");
        table.Insert("b", 2L);
        table.Insert("gone", (SpObject?)null);
        table.Insert("never", (object?)null);
        Assert.Equal(["b", "a", "gone"], table.AsTable()!.Select(m => m.Key));
        Assert.Equal(2, table["b"]!.AsLong());
        Assert.Null(table["gone"]);
        Assert.Null(table["b"]!["x"]);

        // Further elements get the names that follow the count, whatever is there.
        table.Append(5);
        table.Append((SpObject?)null);
        Assert.Equal(5, table["3"]!.AsInt());
        Assert.Equal(4, table.AsTable()!.Count);
    }

    [Fact]
    public void An_array_is_a_table_of_places()
    {
        SpObject array = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        for (int i = 0; i < 2000; i++)
            array.Append(i);
        Assert.Equal(1999, array["1999"]!.AsInt());
        Assert.Null(array["2000"]);
        Assert.Null(array["01"]);
        array["5"] = new SpObject("five");
        array.Insert("name", true);
        Assert.Equal("five", array["5"]!.AsString());
        Assert.Equal(["0", "1999", "name"], new[] { 0, 1999, 2000 }.Select(i => array.AsTable()!.ElementAt(i).Key));
    }

    [Fact]
    public void A_tree_goes_back_to_the_pool_as_a_whole()
    {
        SpCache pool = SpCache.Instance;
        SpObject tree = pool.GetCacheSpObj(SpCache.SEND);
        SpObject child = pool.GetCacheSpObj(SpCache.RECEIVE);
        child.Insert("x", pool.GetSimpleSpObj(1));
        child.Insert("y", "text");
        tree.Insert("child", child);
        tree.Insert("none", (SpObject?)null);
        tree.DestroyObj();

        Assert.Equal((1, 1, 1), (pool.GetSimpleCount(), pool.GetSendCount(), pool.GetRecvCount()));
        Assert.Same(tree, pool.GetCacheSpObj(SpCache.SEND));
        Assert.Empty(tree.AsTable()!);
        Assert.Equal(9, pool.GetSimpleSpObj(9).AsInt());
    }

    [Fact]
    public void A_replaced_member_stays_with_whoever_took_it()
    {
        SpObject table = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        table.Insert("x", 1);
        SpObject taken = table["x"]!;
        Assert.Same(taken, table["x"]);
        table["x"] = null;
        table.DestroyObj();
        SpCache.Instance.GetCacheSpObj(SpCache.SEND).Insert("x", 2);
        Assert.Equal(1, taken.AsInt());
    }

    [Fact]
    public void A_scalar_that_became_a_table_is_dropped()
    {
        SpObject node = SpCache.Instance.GetSimpleSpObj("text");
        node.Insert("x", SpCache.Instance.GetSimpleSpObj(1));
        Assert.Null(node.AsString());
        node.DestroyObj();
        Assert.Equal(1, SpCache.Instance.GetSimpleCount());
        Assert.Equal(1, CountErrors("AddCache :: error type  !!  type = 0"));
    }
}
