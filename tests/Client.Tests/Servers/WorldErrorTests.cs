using Kestrun.Data;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests that errors of single entities and actions don't stop the rest of the world.</summary>
public sealed class WorldErrorTests : ServerWorldTest
{
    private readonly List<string> mErrors;

    public WorldErrorTests() : this([])
    {
    }

    private WorldErrorTests(List<string> errors) : base(errors.Add) => mErrors = errors;

    [Fact]
    public void An_entity_that_fails_in_each_step_is_reported_once_and_does_not_stop_the_others()
    {
        TestEntity failing = new(1, step => throw new InvalidOperationException($"no ground at step {step}"));
        TestEntity other = new(2, _ => { });
        AddPlayer("Wren");
        Valley.Add(failing);
        Valley.Add(other);

        Wait(1);

        Assert.Equal(failing.Steps, other.Steps);
        string error = Assert.Single(mErrors);
        Assert.StartsWith($"Error in TestEntity 1 in place {VALLEY}: ", error);
        Assert.Contains("no ground at step 1", error);
    }

    [Fact]
    public void Failing_actions_and_entities_that_cannot_be_described_do_not_stop_the_world()
    {
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna");
        // Nobody sees this entity at first, so nobody needs its description.
        TestEntity undescribable = new(1, _ => { }) { FailsToDescribe = true, Position = new(1000, 0, 0) };
        TestEntity lateEntity = new(2, _ => { });
        Valley.Add(undescribable);
        World.Schedule.RunEvery(0.2, () => throw new InvalidOperationException("first action"));
        World.Schedule.RunEvery(0.2, () => throw new InvalidOperationException("second action"));
        World.Schedule.RunAfter(0.3, () => Valley.Add(lateEntity));

        Wait(0.5);
        undescribable.Position = player.Hero!.Position;
        Wait(0.5);

        Assert.All([player, friend], viewer => Assert.NotEmpty(viewer.GetEvents("EntityAdd", lateEntity)));
        // Each action has failed several times, but only its first error is reported.
        Assert.Single(mErrors, error => error.Contains("first action"));
        Assert.Single(mErrors, error => error.Contains("second action"));
        // The description fails for each of the two players.
        Assert.Equal(2, mErrors.Count(error => error.Contains("no description")));
    }

    /// <summary>
    /// All threads of the pool may be waiting for the world, which is locked while the hero arrives. So the ground can't
    /// be loaded by one of these threads.
    /// </summary>
    [Fact]
    public void A_hero_arrives_in_a_new_place_even_if_all_threads_of_the_pool_are_waiting()
    {
        FakePlayer player = AddPlayer("Wren");
        ManualResetEventSlim end = new();
        for (int i = 0; i < 1000; i++)
            ThreadPool.QueueUserWorkItem(_ => end.Wait());

        var arrival = new Thread(() =>
        {
            GoTo(player, HOLLOW);
            player.Hero!.Movement.TryMoveTo(player.Hero.Position);
        });
        arrival.Start();
        bool hasArrived = arrival.Join(TimeSpan.FromSeconds(20));
        end.Set();

        Assert.True(hasArrived);
    }

    /// <param name="onStep">Is called in each step, with the number of the step.</param>
    private sealed class TestEntity(long id, Action<int> onStep) : WorldEntity(id)
    {
        public int Steps { get; private set; }
        public bool FailsToDescribe { get; init; }
        public override string Name => "test";
        protected override int Kind => EntityType.Npc;
        protected override long ConfigId => 41;

        public override void Step(float seconds)
        {
            Steps++;
            onStep(Steps);
        }

        public override void Describe(SpObject record)
        {
            if (FailsToDescribe)
                throw new InvalidOperationException("no description");
            base.Describe(record);
        }
    }
}
