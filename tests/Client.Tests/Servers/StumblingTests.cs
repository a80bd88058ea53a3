using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

public sealed class StumblingTests : ValleyTest
{
    private readonly List<string> mComplaints;

    public StumblingTests() : this([])
    {
    }

    private StumblingTests(List<string> complaints) : base(complaints.Add) => mComplaints = complaints;

    [Fact]
    public void Whoever_can_not_go_on_is_named_once_and_holds_up_nobody()
    {
        Walker first = new(1, steps => throw new InvalidOperationException($"no ground at step {steps}")), second = new(2, _ => { });
        Enter("Wren");
        World.Home.Enter(first);
        World.Home.Enter(second);
        Pass(1);
        Assert.Equal(first.Steps, second.Steps);
        Assert.StartsWith($"Walker 1 in place {VALLEY} can't go on: ", Assert.Single(mComplaints));
        Assert.Contains("no ground at step 1", mComplaints[0]);
    }

    private sealed class Walker(long id, Action<int> go) : Being(id)
    {
        public int Steps { get; private set; }
        public override string Name => "Walker";
        protected override int Kind => EntityType.Npc;
        protected override long Row => 41;

        public override void Step(float seconds) => go(++Steps);
    }
}
