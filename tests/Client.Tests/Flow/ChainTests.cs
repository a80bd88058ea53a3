/*
 * Runs chains through the real chain manager by sending flow events, and checks in which order the
 * test steps begin. A test first registers a factory under each name it uses, then StartNode sends
 * the start event and Step lets frames pass. A TestStep writes its name into the shared list
 * mStarted when its work begins, so this list is the record that the tests compare. Steps that
 * aren't done at once hold their chain until the test calls Finish.
 */
using Kestrun.Game;
using Kestrun.Node;

namespace Kestrun.Tests.Flow;

/// <summary>Tests of chains that consist of test steps.</summary>
public sealed class ChainTests : ClientTest
{
    /// <summary>The names of the steps that have begun, in their order.</summary>
    private readonly List<string> mStarted = [];
    private readonly ChainNodeManager mChains;

    public ChainTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        mChains = GlobalContext.chainNodeMgr;
    }

    [Fact]
    public void A_sequence_runs_one_child_after_another()
    {
        // "a" stays open, so the five frames below show that "b" really waits for it.
        DefineStep("a", isDoneAtOnce: false);
        DefineStep("b");
        DefineNode("root", new SNode("root"), "a", "b");

        StartNode("root");
        Step(5);
        Assert.Equal(["a"], mStarted);

        GetStep("a").Finish();
        // The sequence starts the next child in the frame after that.
        Step(2);
        Assert.Equal(["a", "b"], mStarted);
        Assert.Empty(mChains.activeNodes);
        Assert.True(mChains.GetNode("root", null)!.isDone);
    }

    [Fact]
    public void A_parallel_node_starts_all_children_at_once_and_waits_for_each()
    {
        DefineStep("a", isDoneAtOnce: false);
        DefineStep("b", isDoneAtOnce: false);
        DefineNode("root", new TNode("root"), "a", "b");

        StartNode("root");
        Step(2);
        // Sorted, so that the check doesn't depend on the order in which siblings are updated.
        Assert.Equal(["a", "b"], mStarted.Order());

        GetStep("b").Finish();
        Step(3);
        // "b" has left the active nodes, while the parent stays there because "a" is still open.
        Assert.Equal(["root", "a"], mChains.activeNodes);

        GetStep("a").Finish();
        Step();
        Assert.Empty(mChains.activeNodes);
    }

    /// <summary>After a failure the node isn't done, because the started child decides how to continue.</summary>
    [Theory]
    [InlineData(CheckNodeState.SUCCESS, "afterSuccess", true)]
    [InlineData(CheckNodeState.FAILED, "afterFailure", false)]
    public void A_check_starts_the_child_for_its_result(CheckNodeState result, string startedChild, bool isDone)
    {
        DefineStep("afterSuccess");
        DefineStep("afterFailure");
        var check = new TestCheck("check");
        // The order of the names matters: the first child belongs to success, the second to
        // failure.
        DefineNode("check", check, "afterSuccess", "afterFailure");
        StartNode("check");
        Step(3);
        // The check still returns WAITING, so neither child may begin.
        Assert.Empty(mStarted);

        check.Result = result;
        Step(3);

        Assert.Equal([startedChild], mStarted);
        Assert.Equal(isDone, check.isDone);
    }

    [Fact]
    public void The_common_node_runs_the_children_that_it_receives_at_each_start()
    {
        foreach (string name in (string[])["a", "b", "c"])
            DefineStep(name);

        // The children travel in the start event itself, so this node needs no DefineNode.
        StartNode(NodeDefine.CommonTNode, "a", "b");
        Step(3);
        // Children that run at the same time are updated in reverse order.
        Assert.Equal(["b", "a"], mStarted);

        StartNode(NodeDefine.CommonTNode, "c");
        Step(3);
        // A start without children must not run "c" of the previous start again.
        StartNode(NodeDefine.CommonTNode);
        Step(3);
        Assert.Equal(["b", "a", "c"], mStarted);
    }

    [Fact]
    public void An_interrupted_chain_runs_again_from_the_beginning()
    {
        DefineStep("a");
        DefineStep("b", isDoneAtOnce: false);
        DefineStep("c");
        DefineNode("root", new SNode("root"), "a", "b", "c");
        StartNode("root");
        // "a" ends by itself and "b" doesn't, so the break comes in the middle of the chain,
        // before "c".
        Step(4);
        Assert.Equal(["a", "b"], mStarted);

        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeBreak, 0);
        // No frame passes in between: the break itself empties the active nodes.
        Assert.Empty(mChains.activeNodes);

        mStarted.Clear();
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, "root");
        StartNode("root");
        Step(4);
        GetStep("b").Finish();
        Step(3);
        Assert.Equal(["a", "b", "c"], mStarted);
    }

    /// <summary>For example, the player may start the login again.</summary>
    [Fact]
    public void A_root_node_can_be_started_again_without_a_reset()
    {
        DefineStep("a");
        DefineNode("root", new TestRoot("root"), "a");

        for (int i = 0; i < 2; i++)
        {
            StartNode("root");
            Step(3);
            Assert.Empty(mChains.activeNodes);
        }

        Assert.Equal(["a", "a"], mStarted);
    }

    [Fact]
    public void Steps_from_before_a_relogin_receive_no_more_events()
    {
        DefineStep("a", isDoneAtOnce: false);
        // A relogin starts this step. The usual one would open the loading scene.
        DefineStep(NodeDefine.LoginOutGame);
        StartNode("a");
        Step();
        // Keep the object now, because after the relogin GetStep returns a different one for the
        // same name.
        TestStep oldStep = GetStep("a");

        mChains.Relogin();
        StartNode("a");
        Step();
        // Each test step counts the events of this type.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnUpdateFileComplete, 0);

        // The new step's count proves that the event was sent, so the old step's zero means
        // something.
        Assert.Equal(1, GetStep("a").EventCount);
        Assert.Equal(0, oldStep.EventCount);
    }

    [Fact]
    public void An_unknown_name_causes_an_error_and_starts_nothing()
    {
        StartNode("unknown");

        Assert.Equal(1, CountErrors("ChainNodeManager can't find node .. name = unknown"));
        Assert.Empty(mChains.activeNodes);
    }

    /// <summary>
    /// Sends the start event as the manager expects it. Without children its arguments are just the
    /// name; for "a" and "b" there is a second argument, one list with both names.
    /// </summary>
    private static void StartNode(string name, params string[] children)
    {
        object?[] args = children.Length == 0 ? [name] : [name, children.ToList()];
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, args);
    }

    private void DefineStep(string name, bool isDoneAtOnce = true) =>
        mChains.SetFactory(name, () => new TestStep(name, isDoneAtOnce, mStarted));

    /// <summary>
    /// The factory hands out the same node object at each call, unlike that of DefineStep, which
    /// builds a new step. So a test can keep the node and change it after the start, as with the
    /// result of the check.
    /// </summary>
    private void DefineNode(string name, KxNode node, params string[] children)
    {
        foreach (string child in children)
            node.AddNode(child);
        mChains.SetFactory(name, () => node);
    }

    /// <summary>
    /// Only for names from DefineStep, because the cast throws for another kind of node.
    /// </summary>
    private TestStep GetStep(string name) => (TestStep)mChains.GetNode(name, null)!;

    /// <summary>A step that adds its name to a list when it begins. It is done at once, or when the test says so.</summary>
    private sealed class TestStep(string name, bool isDoneAtOnce, List<string> started) : PNode(name)
    {
        public int EventCount { get; private set; }

        /// <summary>
        /// Listens through the node's own events, which lets a test see whether a relogin ends the
        /// subscription.
        /// </summary>
        public override void Enter() => events.Listen(KxEventType.OnUpdateFileComplete, CountEvent);

        public override void Excute()
        {
            // Without this guard, a call that doesn't begin the work would add the name again.
            if (!TryBeginWork())
                return;
            started.Add(name);
            if (isDoneAtOnce)
                Done();
        }

        public void Finish() => Done();
        private void CountEvent(long nouse) => EventCount++;
    }

    private sealed class TestRoot(string name) : RootNode(name);

    /// <summary>A check whose result the test sets.</summary>
    private sealed class TestCheck(string name) : CNode(name)
    {
        /// <summary>
        /// WAITING at first, so that the check holds the chain until the test chooses a result.
        /// </summary>
        public CheckNodeState Result { get; set; } = CheckNodeState.WAITING;

        public override CheckNodeState Check() => Result;
    }
}
