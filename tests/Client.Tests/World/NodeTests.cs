using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The nodes of a data tree, and when they call their handlers.</summary>
public sealed class NodeTests : WorldTest
{
    /// <summary>The names of the nodes or handlers that were called, in this order.</summary>
    private readonly List<string> mCalls = [];

    private KxData CreateNode(string name, bool isAtOnce = true, bool isUpNotify = false)
    {
        var node = new KxData(name, isAtOnce, isUpNotify);
        node.Bind(changed => mCalls.Add(changed.name));
        return node;
    }

    [Fact]
    public void A_node_calls_its_handlers_at_once_or_in_the_next_loop()
    {
        // Only the root waits for the next loop. A change of "value" also counts as a change of its parent, which is "set". A
        // change of "set" doesn't count as one of the root.
        KxData root = CreateNode("root", isAtOnce: false);
        KxData set = CreateNode("set", isAtOnce: true, isUpNotify: false);
        KxData value = CreateNode("value", isAtOnce: true, isUpNotify: true);
        root.Create();
        root.AddData(set);
        set.AddData(value);

        value.DirtyData();
        Assert.Equal(["value", "set"], mCalls);

        mCalls.Clear();
        root.DirtyData();
        root.DirtyData();
        Assert.Empty(mCalls);

        // Two changes cause only one call, in the next loop. The second call comes without a change, because the handlers of a
        // root are called in every loop.
        root.Loop();
        root.Loop();
        Assert.Equal(["root", "root"], mCalls);
    }

    [Fact]
    public void A_handler_that_always_changes_its_own_node_is_stopped()
    {
        KxData node = CreateNode("node");
        node.Bind(changed => changed.DirtyData());

        node.DirtyData();

        Assert.Equal(1, CountErrors("The handlers of \"node\" of entity 0 change it again and again."));
    }

    /// <summary>
    /// The node has the handlers "first", "second" and "third". During the first change, "second" adds a handler named
    /// "late" and does one more thing. During the second change, it only tries to add "late" again.
    /// </summary>
    /// <param name="calls">The handlers that the first change calls.</param>
    /// <param name="nextCalls">The handlers that the second change calls.</param>
    [Theory]
    [InlineData("unbinds itself", "first second third late", "first third late")]
    [InlineData("unbinds first", "first second third late", "second third late")]
    [InlineData("unbinds third", "first second late", "first second late")]
    [InlineData("unbinds and binds itself", "first second third late", "first second third late")]
    [InlineData("unbinds itself and changes the node", "first second first third late third late", "first third late")]
    [InlineData("destroys the node", "first second late", "late")]
    public void Handlers_can_be_added_and_removed_while_the_node_calls_them(string action, string calls, string nextCalls)
    {
        var node = new KxData("node", isAtOnce: true, isUpNotify: false);
        OnDataNotify first = CreateHandler("first"), third = CreateHandler("third"), late = CreateHandler("late");
        node.Bind(first);
        node.Bind(Second);
        node.Bind(third);

        node.DirtyData();
        Assert.Equal(calls.Split(' '), mCalls);

        mCalls.Clear();
        action = "";
        node.DirtyData();
        Assert.Equal(nextCalls.Split(' '), mCalls);

        OnDataNotify CreateHandler(string name) => _ => mCalls.Add(name);

        void Second(KxData _)
        {
            mCalls.Add("second");
            switch (action)
            {
                case "unbinds first":
                    node.UnBind(first);
                    break;
                case "unbinds third":
                    node.UnBind(third);
                    break;
                case "destroys the node":
                    node.Destroy();
                    break;
                case "unbinds itself" or "unbinds and binds itself" or "unbinds itself and changes the node":
                    node.UnBind(Second);
                    break;
            }
            if (action == "unbinds and binds itself")
                node.Bind(Second);
            node.Bind(late);
            if (action == "unbinds itself and changes the node")
                node.DirtyData();
        }
    }

    [Fact]
    public void After_an_error_in_a_handler_only_another_change_calls_the_handlers_again()
    {
        KxData root = new("root", isAtOnce: false, isUpNotify: false), node = CreateNode("node");
        root.AddData(node);
        node.Bind(_ => throw new IOException());

        Assert.Throws<IOException>(node.DirtyData);
        Assert.Equal(["node"], mCalls);

        // The loop doesn't call the handlers again.
        root.Loop();
        Assert.Equal(["node"], mCalls);

        Assert.Throws<IOException>(node.DirtyData);
        Assert.Equal(["node", "node"], mCalls);
    }

    [Fact]
    public void A_node_finds_its_descendants_and_destroys_them_with_itself()
    {
        const long ROOT_ID = 7;
        var root = new KxData("root", isAtOnce: false, isUpNotify: false) { id = ROOT_ID };
        KxData branch = CreateNode("branch"), leaf = CreateNode("leaf");

        root.AddData(branch);
        branch.AddData(leaf);
        Assert.Equal(ROOT_ID, leaf.id);
        Assert.Same(leaf, root.GetData("leaf"));
        Assert.Null(leaf.GetData("leaf"));

        // A node can remove only its own children.
        Assert.False(root.RemoveData(leaf));
        Assert.True(root.RemoveData(branch));
        Assert.Null(leaf.parent);
        // The leaf was destroyed together with the branch, so it has no handlers any more.
        leaf.DirtyData();
        Assert.Empty(mCalls);
    }
}
