using Kestrun.Game;
using Kestrun.Node;
using Xunit;

namespace Kestrun.Tests.Flow;

/// <summary>Chains made of steps that each test supplies.</summary>
public sealed class ChainTests : ClientTest
{
    private readonly List<string> mRuns = [];
    private readonly ChainNodeManager mChains;

    public ChainTests()
    {
        GlobalContext.Init(GlobalContext.ContextType.Start);
        mChains = GlobalContext.chainNodeMgr;
    }

    [Fact]
    public void A_sequence_runs_one_child_after_another()
    {
        Define("a", isDone: false);
        Define("b");
        Define("root", new SNode("root"), "a", "b");
        Start("root");
        Step(5);
        Assert.Equal(["a"], mRuns);

        GetStep("a").Finish();
        // The group hears of it after the step has left, and goes on in its next update.
        Step(2);
        Assert.Equal(["a", "b"], mRuns);
        Assert.Empty(mChains.activeNodes);
        Assert.True(mChains.GetNode("root", null)!.isDone);
    }

    [Fact]
    public void A_parallel_node_starts_all_children_in_a_frame_and_waits_for_each()
    {
        Define("a", isDone: false);
        Define("b", isDone: false);
        Define("root", new TNode("root"), "a", "b");
        Start("root");
        Step(2);
        Assert.Equal(["a", "b"], mRuns.Order());

        GetStep("b").Finish();
        Step(3);
        Assert.Equal(["root", "a"], mChains.activeNodes);
        GetStep("a").Finish();
        Step();
        Assert.Empty(mChains.activeNodes);
    }

    [Theory]
    [InlineData(CheckNodeState.SUCCESS, "good", true)]
    [InlineData(CheckNodeState.FAILED, "bad", false)]
    public void A_check_starts_the_child_of_its_outcome(CheckNodeState outcome, string child, bool isDone)
    {
        Define("good");
        Define("bad");
        var check = new Outcomes("check");
        Define("check", check, "good", "bad");
        Start("check");
        Step(3);
        Assert.Empty(mRuns);

        check.Outcome = outcome;
        Step(3);
        Assert.Equal([child], mRuns);
        Assert.Equal(isDone, check.isDone);
    }

    [Fact]
    public void The_common_node_runs_each_time_what_it_is_given()
    {
        foreach (string name in (string[])["a", "b", "c"])
            Define(name);
        Start(NodeDefine.CommonTNode, "a", "b");
        Step(3);
        Start(NodeDefine.CommonTNode, "c");
        Step(3);
        Start(NodeDefine.CommonTNode);
        Step(3);
        Assert.Equal(["b", "a", "c"], mRuns);
    }

    [Fact]
    public void A_chain_that_was_broken_off_runs_again_from_its_beginning()
    {
        Define("a");
        Define("b", isDone: false);
        Define("c");
        Define("root", new SNode("root"), "a", "b", "c");
        Start("root");
        Step(4);
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeBreak, 0);
        Assert.Empty(mChains.activeNodes);

        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, "root");
        Start("root");
        Step(4);
        GetStep("b").Finish();
        Step(3);
        Assert.Equal(["a", "b", "a", "b", "c"], mRuns);
    }

    /// <summary>The player may want to log in again after all.</summary>
    [Fact]
    public void A_whole_chain_begins_anew_when_it_is_asked_for_again()
    {
        Define("a");
        Define("root", new Whole("root"), "a");
        for (int i = 0; i < 2; i++)
        {
            Start("root");
            Step(3);
            Assert.Empty(mChains.activeNodes);
        }
        Assert.Equal(["a", "a"], mRuns);
    }

    [Fact]
    public void Steps_from_before_a_relogin_finish_none_of_the_new_ones()
    {
        Define("a", isDone: false);
        Define(NodeDefine.LoginOutGame);
        Start("a");
        Step();
        Waiting old = GetStep("a");
        mChains.Relogin();
        Start("a");
        Step();

        GlobalContext.eventDispatcher.Execute(KxEventType.OnUpdateFileComplete, 0);
        Assert.Equal(1, GetStep("a").Heard);
        Assert.Equal(0, old.Heard);
    }

    [Fact]
    public void A_name_that_nobody_knows_is_an_error_and_runs_nothing()
    {
        Start("nowhere");
        Assert.Equal(1, CountErrors("ChainNodeManager can't find node .. name = nowhere"));
        Assert.Empty(mChains.activeNodes);
    }

    private static void Start(string name, params string[] children) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute,
            children.Length == 0 ? [name] : [name, children.ToList()]);

    private void Define(string name, bool isDone = true) =>
        mChains.SetFactory(name, () => new Waiting(name, isDone, mRuns));

    private void Define(string name, KxNode node, params string[] children)
    {
        foreach (string child in children)
            node.AddNode(child);
        mChains.SetFactory(name, () => node);
    }

    private Waiting GetStep(string name) => (Waiting)mChains.GetNode(name, null)!;

    /// <summary>A step that notes when it begins, and ends at once or when told to.</summary>
    private sealed class Waiting(string name, bool isDoneAtOnce, List<string> runs) : PNode(name)
    {
        public int Heard { get; private set; }

        public override void Enter() => events.Listen(KxEventType.OnUpdateFileComplete, Hear);

        public override void Excute()
        {
            if (!TryBeginWork())
                return;
            runs.Add(name);
            if (isDoneAtOnce)
                Done();
        }

        public void Finish() => Done();
        private void Hear(long nouse) => Heard++;
    }

    private sealed class Whole(string name) : RootNode(name);

    private sealed class Outcomes(string name) : CNode(name)
    {
        public CheckNodeState Outcome { get; set; } = CheckNodeState.WAITING;

        public override CheckNodeState Check() => Outcome;
    }
}
