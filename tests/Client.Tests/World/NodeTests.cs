using Kestrun.Data;

namespace Kestrun.Tests;

public sealed class NodeTests : WorldTest
{
    private readonly List<string> mCalls = [];

    private KxData Node(string name, bool isAtOnce = true, bool isUpNotify = false)
    {
        var node = new KxData(name, isAtOnce, isUpNotify);
        node.Bind(changed => mCalls.Add(changed.name));
        return node;
    }

    [Fact]
    public void A_change_is_told_before_the_writer_goes_on_or_in_the_next_loop()
    {
        KxData root = Node("root", isAtOnce: false), set = Node("set"), value = Node("value", isUpNotify: true);
        root.Create();
        root.AddData(set);
        set.AddData(value);

        value.DirtyData();
        Assert.Equal(["value", "set"], mCalls);

        mCalls.Clear();
        root.DirtyData();
        root.DirtyData();
        Assert.Empty(mCalls);
        root.Loop();
        root.Loop();
        Assert.Equal(["root", "root"], mCalls);
    }

    [Fact]
    public void A_handler_that_changes_its_own_node_again_and_again_is_stopped()
    {
        KxData node = Node("restless");
        node.Bind(changed => changed.DirtyData());

        node.DirtyData();

        Assert.Equal(1, CountErrors("The handlers of \"restless\" of entity 0 change it again and again."));
    }

    [Fact]
    public void A_handler_that_fails_is_only_asked_again_after_another_change()
    {
        KxData root = new("root", false, false), node = Node("node");
        root.AddData(node);
        node.Bind(_ => throw new IOException());

        Assert.Throws<IOException>(node.DirtyData);
        root.Loop();
        Assert.Throws<IOException>(node.DirtyData);

        Assert.Equal(["node", "node"], mCalls);
    }

    [Fact]
    public void Nodes_are_found_below_and_go_with_all_that_hangs_on_them()
    {
        var root = new KxData("root", false, false) { id = 7 };
        KxData branch = Node("branch"), leaf = Node("leaf");
        root.AddData(branch);
        branch.AddData(leaf);

        Assert.Equal(7, leaf.id);
        Assert.Same(leaf, root.GetData("leaf"));
        Assert.Null(leaf.GetData("leaf"));
        Assert.False(root.RemoveData(leaf));
        Assert.True(root.RemoveData(branch));
        Assert.Null(leaf.parent);
        leaf.DirtyData();
        Assert.Empty(mCalls);
    }
}
