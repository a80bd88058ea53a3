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

    /// <summary>"late" is bound on the way, and hears of the same change.</summary>
    [Theory]
    [InlineData("unbinds itself", "first second third late", "first third late")]
    [InlineData("unbinds an earlier one", "first second third late", "second third late")]
    [InlineData("unbinds a later one", "first second late", "first second late")]
    [InlineData("binds itself anew", "first second third late", "first second third late")]
    [InlineData("unbinds itself and changes the node", "first second first third late third late", "first third late")]
    [InlineData("destroys the node", "first second late", "late")]
    public void Whoever_comes_or_goes_while_a_change_is_told_the_others_hear_of_it_once(string what, string told, string next)
    {
        var node = new KxData("node", true, false);
        OnDataNotify first = Hear("first"), third = Hear("third"), late = Hear("late");
        node.Bind(first);
        node.Bind(Second);
        node.Bind(third);

        node.DirtyData();
        Assert.Equal(told.Split(' '), mCalls);
        mCalls.Clear();
        what = "";
        node.DirtyData();
        Assert.Equal(next.Split(' '), mCalls);

        OnDataNotify Hear(string name) => _ => mCalls.Add(name);

        void Second(KxData _)
        {
            mCalls.Add("second");
            if (what == "unbinds an earlier one")
                node.UnBind(first);
            else if (what == "unbinds a later one")
                node.UnBind(third);
            else if (what == "destroys the node")
                node.Destroy();
            else if (what != "")
                node.UnBind(Second);
            if (what == "binds itself anew")
                node.Bind(Second);
            node.Bind(late);
            if (what == "unbinds itself and changes the node")
                node.DirtyData();
        }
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
