/*
 * Checks that an error in one entity or timed action is reported and doesn't stop the others. The
 * private constructor gives the base class the Add method of a list, so the tests can read in
 * mComplaints what World.ReportError receives. Walker is an entity whose step runs a delegate and
 * whose description can fail. The last test checks instead that a request is carried out while the
 * thread pool is blocked.
 */
using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

public sealed class StumblingTests : ValleyTest
{
    private readonly List<string> mComplaints;

    /// <summary>
    /// The list is made here, because the base constructor and mComplaints must both get the same
    /// one.
    /// </summary>
    public StumblingTests() : this([])
    {
    }

    private StumblingTests(List<string> complaints) : base(complaints.Add) => mComplaints = complaints;

    [Fact]
    public void Whoever_can_not_go_on_is_named_once_and_holds_up_nobody()
    {
        Walker first = new(1, steps => throw new InvalidOperationException($"no ground at step {steps}")), second = new(2, _ => { });
        Enter("Wren");
        World.StartPlace.Add(first);
        World.StartPlace.Add(second);
        Pass(1);
        // Walker counts a step before it runs the delegate, so equal counts show that the first
        // one is still stepped after its error.
        Assert.Equal(first.Steps, second.Steps);
        Assert.StartsWith($"Error in Walker 1 in place {VALLEY}: ", Assert.Single(mComplaints));
        Assert.Contains("no ground at step 1", mComplaints[0]);
    }

    [Fact]
    public void What_cant_happen_or_be_seen_holds_up_nobody_either()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Walker ghost = new(1, _ => { }) { HasNoLooks = true, Position = new(1000, 0, 0) }, late = new(2, _ => { });
        World.StartPlace.Add(ghost);
        World.Schedule.RunEvery(0.2, () => throw new InvalidOperationException("no such blow"));
        World.Schedule.RunEvery(0.2, () => throw new InvalidOperationException("no such word"));
        World.Schedule.RunAfter(0.3, () => World.StartPlace.Add(late));
        Pass(0.5);
        ghost.Position = wren.Hero!.Position;
        Pass(0.5);
        Assert.All([wren, anna], player => Assert.Contains(player.All("EntityAdd"), told => told["eid"]!.AsLong() == late.Id));
        Assert.Single(mComplaints, complaint => complaint.Contains("no such blow"));
        Assert.Single(mComplaints, complaint => complaint.Contains("no such word"));
        Assert.Equal(2, mComplaints.Count(complaint => complaint.Contains("no looks")));
    }

    /// <summary>He may be the one in whose way they all are.</summary>
    [Fact]
    public void Nobody_waits_for_threads_that_others_have_to_find_his_ground()
    {
        Listener wren = Enter("Wren");
        ManualResetEventSlim free = new();
        for (int i = 0; i < 1000; i++)
            ThreadPool.QueueUserWorkItem(_ => free.Wait());
        // This thread isn't from the pool, whose threads the 1000 waiting items occupy.
        var way = new Thread(() =>
        {
            SetOut(wren, HOLLOW);
            Ask(wren, "enterComplete");
            wren.Hero!.Movement.TryMoveTo(wren.Hero.Position);
        });
        way.Start();
        bool isThere = way.Join(TimeSpan.FromSeconds(20));
        // Releases the waiting items before the assertion, so that they end even if it fails.
        free.Set();
        Assert.True(isThere);
    }

    private sealed class Walker(long id, Action<int> go) : WorldEntity(id)
    {
        public int Steps { get; private set; }
        public bool HasNoLooks { get; init; }
        public override string Name => "Walker";
        protected override int Kind => EntityType.Npc;
        protected override long ConfigId => 41;

        public override void Step(float seconds) => go(++Steps);

        public override void Describe(SpObject record)
        {
            if (HasNoLooks)
                throw new InvalidOperationException("no looks");
            base.Describe(record);
        }
    }
}
