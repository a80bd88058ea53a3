/*
 * Checks the nodes that hold message values: conversions between kinds of values, members of
 * tables and arrays, and the pool that nodes come from and return to. Most tests take an empty
 * table from the SpCache singleton, fill it with Insert or Append, and read it back through the
 * indexer or AsTable. The pool tests then call DestroyObj on the root and count what has come
 * back. Since the singleton outlives a single test, these counts depend on a clean pool at the
 * start.
 */
namespace Kestrun.Tests.Net;

public class SpObjectTests : WorldTest
{
    /// <summary>
    /// xUnit creates a new instance for each test, so this runs before each of them. Without it,
    /// nodes returned by one test would be counted in the next.
    /// </summary>
    public SpObjectTests() => SpCache.Instance.DoClean();

    [Fact]
    public void An_int_can_be_read_as_a_long_but_not_the_other_way_round()
    {
        // Without the cast, the constructor would create an empty table.
        Assert.Equal(7, new SpObject((object)7).AsLong());
        // The stored type decides, not the value: 7 would fit into an int, but it is held as a
        // long.
        Assert.Throws<InvalidDataException>(() => new SpObject(7L).AsInt());
    }

    [Fact]
    public void Booleans_and_texts_are_converted_to_a_long_if_possible()
    {
        Assert.Equal(1, new SpObject(true).AsLong());
        Assert.Equal(-12, new SpObject("-12").AsLong());
        Assert.Throws<FormatException>(() => new SpObject("twelve").AsLong());
        // A null value counts as 0, whereas a table has no numeric value and throws.
        Assert.Equal(0, new SpObject((object?)null).AsLong());
        // This constructor creates a table.
        Assert.Throws<InvalidDataException>(() => new SpObject(cacheType: SpCache.SEND).AsLong());
    }

    [Fact]
    public void A_number_is_not_a_text_and_a_text_is_not_a_table()
    {
        Assert.Null(new SpObject((object)7).AsString());
        Assert.Null(new SpObject("x").AsTable());
    }

    [Fact]
    public void Members_keep_their_order_when_their_values_are_replaced()
    {
        SpObject table = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        table.Insert("b", 1);
        table.Insert("a", "x");
        // This replaces the int by a long under the same name. "b" keeps its first place instead
        // of moving behind "a".
        table.Insert("b", 2L);

        Assert.Equal(["b", "a"], table.AsTable()!.Select(member => member.Key));
        Assert.Equal(2, table["b"]!.AsLong());
    }

    [Fact]
    public void A_missing_node_is_stored_as_an_empty_member_but_a_missing_value_is_ignored()
    {
        SpObject table = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        // The casts choose between the overload for nodes and the one for plain values, which
        // treat null differently.
        table.Insert("empty", (SpObject?)null);
        table.Insert("ignored", (object?)null);

        Assert.Equal("empty", Assert.Single(table.AsTable()!).Key);
        // The indexer also returns null for a name that doesn't exist, so only the list of members
        // shows that "empty" is there.
        Assert.Null(table["empty"]);
    }

    [Fact]
    public void A_number_has_no_members() => Assert.Null(new SpObject((object)7)["x"]);

    [Fact]
    public void An_appended_element_is_named_after_the_number_of_members()
    {
        SpObject table = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        foreach (string name in (string[])["a", "b", "c"])
            table.Insert(name, 1);

        // Three members exist, so the new one is called "3", although the others have no numeric
        // names.
        table.Append(5);
        // Unlike Insert, Append ignores a missing node, so the count stays at 3 + 1 = 4.
        table.Append((SpObject?)null);

        Assert.Equal(5, table["3"]!.AsInt());
        Assert.Equal(4, table.AsTable()!.Count);
    }

    [Fact]
    public void The_elements_of_an_array_are_members_with_their_indexes_as_names()
    {
        SpObject array = CreateArrayOf2000();

        Assert.Equal(1999, array["1999"]!.AsInt());
        Assert.Null(array["2000"]);
        // An index must be written without leading zeros, so "01" doesn't find the element "1".
        Assert.Null(array["01"]);
    }

    [Fact]
    public void Elements_keep_their_names_when_a_named_member_turns_the_array_into_a_table()
    {
        SpObject array = CreateArrayOf2000();

        array["5"] = new SpObject("five");
        // "name" is no index, so the array becomes a table here. The 2000 elements come first,
        // which puts the new member at position 2000.
        array.Insert("name", true);

        Assert.Equal("five", array["5"]!.AsString());
        string[] names = [.. array.AsTable()!.Select(member => member.Key)];
        Assert.Equal("0", names[0]);
        Assert.Equal("1999", names[1999]);
        Assert.Equal("name", names[2000]);
    }

    [Fact]
    public void A_tree_returns_to_the_pool_with_all_its_nodes()
    {
        SpCache pool = SpCache.Instance;
        SpObject tree = pool.GetCacheSpObj(SpCache.SEND);
        // The child comes from the other kind of table, so the counts below show that each node
        // returns to where it belongs.
        SpObject child = pool.GetCacheSpObj(SpCache.RECEIVE);
        child.Insert("x", pool.GetSimpleSpObj(1));
        child.Insert("y", "text");
        tree.Insert("child", child);
        tree.Insert("empty", (SpObject?)null);

        tree.DestroyObj();

        Assert.Equal(1, pool.GetSendCount());
        Assert.Equal(1, pool.GetRecvCount());
        // The text "y" has no node, so only the number returns.
        Assert.Equal(1, pool.GetSimpleCount());
        // The pool hands out the same table again, so its old members must be gone by then.
        Assert.Same(tree, pool.GetCacheSpObj(SpCache.SEND));
        Assert.Empty(tree.AsTable()!);
        Assert.Equal(9, pool.GetSimpleSpObj(9).AsInt());
    }

    [Fact]
    public void A_node_stays_valid_for_its_reader_when_its_member_is_replaced()
    {
        SpObject table = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        table.Insert("x", 1);
        // Insert stored only the number. Reading it yields a node, and the table keeps that node,
        // so a second read returns the same one.
        SpObject node = table["x"]!;
        Assert.Same(node, table["x"]);

        table["x"] = null;
        table.DestroyObj();
        // The pool returns the same table. Its new value must not replace the one in the old node.
        SpCache.Instance.GetCacheSpObj(SpCache.SEND).Insert("x", 2);

        Assert.Equal(1, node.AsInt());
    }

    [Fact]
    public void A_simple_value_that_has_become_a_table_does_not_return_to_the_pool()
    {
        SpObject node = SpCache.Instance.GetSimpleSpObj("text");
        // Inserting a member turns the text node into a table and drops its text.
        node.Insert("x", SpCache.Instance.GetSimpleSpObj(1));
        Assert.Null(node.AsString());

        node.DestroyObj();

        // Only its member returns. The pool accepts no table that it hasn't created as a table, and logs an error about
        // it.
        Assert.Equal(1, SpCache.Instance.GetSimpleCount());
        Assert.Equal(1, CountErrors("AddCache :: error type  !!  type = 0"));
    }

    /// <summary>Creates an array of numbers. It has more elements than the 1024 whose names are cached.</summary>
    private static SpObject CreateArrayOf2000()
    {
        // Elements that are only appended to an empty table form an array. Each is named after the
        // current count, from "0" to "1999".
        SpObject array = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        for (int i = 0; i < 2000; i++)
            array.Append(i);
        return array;
    }
}
