using Xunit;

namespace Engine.Tests.Navigation;

public sealed class NavAgentTests : WorldTest
{
    private NavAgent mAgent = null!;

    [Fact]
    public void It_stands_on_a_thousand_random_targets_and_never_leaves_the_mesh()
    {
        NavMesh.Active = Ground.Rough();
        AddAgent(new(1, 0, 1));
        mAgent.Speed = 20;
        mAgent.Acceleration = 500;
        var random = new Random(7);
        for (int reached = 0; reached < 1000;)
        {
            if (!NavMesh.Sample(Ground.RandomPoint(random, 20), 10, NavMesh.ALL_AREAS, out NavHit target))
                continue;
            mAgent.Destination = target.Position;
            if (mAgent.PathStatus != NavPathStatus.Complete)
                continue;
            for (int i = 0; mAgent.HasPath; i++)
            {
                Assert.True(i < 200, $"never came to {target.Position}");
                Step(1, 0.1f);
                Vector3 place = mAgent.Transform.Position;
                Assert.True(NavMesh.Sample(place, 0.001f, NavMesh.ALL_AREAS, out _), $"left the mesh at {place}");
            }
            Assert.True(Vector3.Distance(target.Position, mAgent.Transform.Position) < 1e-4f);
            Assert.Equal(mAgent.Transform.Position, mAgent.Destination);
            reached++;
        }
    }

    [Fact]
    public void It_speeds_up_slows_down_and_turns()
    {
        NavMesh.Active = Ground.Flat(40);
        AddAgent(default);
        mAgent.Destination = new(10, 3, 0);
        Assert.Equal(new(10, 0, 0), mAgent.Destination);
        Step(1, 0.1f);
        Assert.Equal(0.8f, mAgent.Velocity.X, 1e-3f);
        Assert.Equal(12, mAgent.Transform.EulerAngles.Y, 0.1f);
        Step(10, 0.1f);
        Assert.Equal(3.5f, mAgent.Velocity.Length(), 1e-3f);
        mAgent.IsStopped = true;
        float left = mAgent.RemainingDistance;
        Step(5);
        Assert.Equal(left, mAgent.RemainingDistance);
        mAgent.IsStopped = false;
        Step(200);
        Assert.Equal(new(10, 0, 0), mAgent.Transform.Position);
        Assert.Equal((false, Vector3.Zero), (mAgent.HasPath, mAgent.Velocity));
        Assert.Equal(90, mAgent.Transform.EulerAngles.Y, 0.1f);

        mAgent.Velocity = new(0, 0, 4);
        Step(60);
        // It coasts for half a second.
        Assert.Equal(1, mAgent.Transform.Position.Z, 0.1f);
    }

    [Fact]
    public void Walls_hold_the_next_position_and_a_jump_passes_them()
    {
        NavMesh.Active = Ground.Bake(20, (center, _) => center.X is > 3 and < 4 ? float.NaN : 0, 0);
        AddAgent(new(1, 0, 0));
        mAgent.UpdatePosition = false;
        mAgent.NextPosition = new(6, 5, 4);
        Assert.Equal(new(3, 0, 4), mAgent.NextPosition);
        Assert.Equal(new(1, 0, 0), mAgent.Transform.Position);
        mAgent.NextPosition = new(2.125f, 1, -3.7f);
        Assert.Equal(new(2.125f, 0, -3.7f), mAgent.NextPosition);

        mAgent.Enabled = false;
        mAgent.NextPosition = new(6, 0.5f, 4);
        mAgent.Enabled = true;
        Assert.Equal(new(6, 0, 4), mAgent.NextPosition);

        mAgent.Enabled = false;
        mAgent.Transform.Position = new(8, 0, 1);
        mAgent.Enabled = true;
        Assert.Equal(new(8, 0, 1), mAgent.NextPosition);
        mAgent.Move(new(5, 0, 1));
        Assert.Equal(new(10, 0, 2), mAgent.NextPosition);
    }

    [Fact]
    public void A_step_begins_where_the_object_was_carried()
    {
        NavMesh.Active = Ground.Bake(20, (center, _) => center.X is > 3 and < 4 ? float.NaN : 0, 0);
        AddAgent(new(1, 0, 0));
        mAgent.UpdatePosition = false;
        for (int i = 0; i < 10; i++)
        {
            Step();
            mAgent.Transform.Position += Vector3.UnitX * 0.5f;
        }
        mAgent.UpdatePosition = true;
        mAgent.NextPosition = mAgent.Transform.Position + Vector3.UnitX * 0.1f;
        Step();
        Assert.Equal(6.1f, mAgent.Transform.Position.X, 1e-4f);
    }

    [Fact]
    public void Told_each_frame_where_its_object_stands_it_arrives_all_the_same()
    {
        NavMesh.Active = Ground.Rough();
        Transform parent = new SceneObject("parent").Transform;
        parent.Position = new(31, 2, -77);
        parent.EulerAngles = new(0, 33, 0);
        AddAgent(new(1, 0, 1));
        mAgent.Transform.SetParent(parent);
        mAgent.Acceleration = 500;
        mAgent.Destination = new(-15, 2, -10);
        int frames = 0;
        while (Vector3.Distance(mAgent.Destination, mAgent.Transform.Position) > 1e-4f)
        {
            Step();
            mAgent.NextPosition = mAgent.Transform.Position;
            Assert.True(frames++ < 500);
        }
        // At 3.5 metres a second.
        Assert.Equal(mAgent.Path.Length / 3.5f * 30, frames, 2f);
    }

    [Fact]
    public void Pushed_on_each_frame_it_carries_its_object_as_far_as_walls_let_it()
    {
        NavMesh.Active = Ground.Flat(20);
        AddAgent(default);
        for (int i = 0; i < 60; i++)
        {
            Step();
            mAgent.NextPosition = mAgent.Transform.Position + new Vector3(0.3f, 0, 0.1f);
        }
        Step();
        Assert.Equal(10, mAgent.Transform.Position.X, 1e-4f);
        Assert.Equal(6, mAgent.Transform.Position.Z, 1e-3f);
    }

    [Fact]
    public void It_follows_its_object_when_others_move_that()
    {
        NavMesh.Active = Ground.Flat(20);
        AddAgent(default);
        mAgent.Destination = new(0, 0, 8);
        mAgent.Transform.Position = new(5, 1, 0);
        Step();
        Assert.Equal(0, mAgent.Transform.Position.Y);
        Assert.Equal(5, mAgent.Transform.Position.X, 0.1f);
        Step(200);
        Assert.Equal(new(0, 0, 8), mAgent.Transform.Position);

        mAgent.Transform.Position = new(0, 0, 50);
        Step();
        Assert.Equal((false, new(0, 0, 50)), (mAgent.IsOnMesh, mAgent.Transform.Position));
        Assert.False(mAgent.SetDestination(default));
        mAgent.Transform.Position = new(0, 0, 9);
        Step();
        Assert.True(mAgent.IsOnMesh);
    }

    [Fact]
    public void It_walks_around_what_gets_in_its_way_and_leaves_ground_that_is_taken()
    {
        NavMesh.Active = Ground.Flat(20);
        AddAgent(new(0, 0, -8));
        mAgent.Destination = new(0, 0, 8);
        Step(10);
        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(8, 2, 2);
        for (int i = 0; i < 400; i++)
        {
            Step();
            Vector3 place = Vector3.Abs(mAgent.Transform.Position);
            Assert.False(place.X < 3.99f && place.Z < 0.99f);
        }
        Assert.Equal(new(0, 0, 8), mAgent.Transform.Position);
        wall.Transform.Position = new(0, 0, 8.5f);
        Step();
        Assert.Equal(new(0, 0, 7.5f), mAgent.Transform.Position);
    }

    [Fact]
    public void Stopped_on_its_way_past_something_new_it_can_be_led_anywhere()
    {
        NavMesh.Active = Ground.Flat(20);
        AddAgent(new(0, 0, -8));
        mAgent.Destination = new(0, 0, 8);
        Step();
        new SceneObject("wall").AddComponent<NavObstacle>().Transform.Position = new(6, 0, 0);
        Step(100);
        mAgent.ResetPath();
        Vector3 place = mAgent.NextPosition;
        foreach (Vector3 aside in (Vector3[])[Vector3.UnitX, -Vector3.UnitZ, -Vector3.UnitX, Vector3.UnitZ])
        {
            mAgent.Move(aside);
            place += aside;
            Assert.True(Vector3.Distance(place, mAgent.NextPosition) < 1e-3f, $"{mAgent.NextPosition} and not {place}");
        }
    }

    [Fact]
    public void While_walls_move_about_each_way_stays_the_shortest_and_only_those_concerned_are_looked_for_anew()
    {
        NavMesh.Active = Ground.Rough();
        var random = new Random(5);
        var agents = new List<(NavAgent Agent, Vector3 Target)>();
        while (agents.Count < 10)
        {
            AddAgent(Ground.RandomPoint(random, 20));
            mAgent.Speed = 0.5f;
            Vector3 target = Ground.RandomPoint(random, 20);
            if (mAgent.SetDestination(target) && mAgent.RemainingDistance > 10)
                agents.Add((mAgent, target));
        }
        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(4, 4, 1);
        var fresh = new NavPath();
        int kept = 0;
        for (int i = 0; i < 200; i++)
        {
            Vector3[] starts = [.. agents.Select(a => a.Agent.Path.Corners[0])];
            wall.Transform.Position = Ground.RandomPoint(random, 20);
            Step();
            kept += agents.Where((a, index) => a.Agent.Path.Corners[0] == starts[index]).Count();
            foreach ((NavAgent agent, Vector3 target) in agents)
            {
                NavMesh.CalculatePath(agent.NextPosition, target, NavMesh.ALL_AREAS, fresh);
                Assert.Equal(fresh.Length, agent.RemainingDistance, 0.02f);
            }
        }
        Assert.InRange(kept, 1000, 1999);
    }

    [Fact]
    public void A_wall_in_the_way_of_many_is_walked_around_by_all_though_they_take_turns()
    {
        NavMesh.Active = Ground.Flat(40);
        var agents = new List<NavAgent>();
        for (int i = 0; i < 100; i++)
        {
            AddAgent(new(i * 0.1f - 5, 0, -3));
            mAgent.Destination = new(i * 0.1f - 5, 0, 8);
            agents.Add(mAgent);
        }
        Step();
        Vector3[] starts = [.. agents.Select(agent => agent.Path.Corners[0])];
        new SceneObject("wall").AddComponent<NavObstacle>().Size = new(12, 2, 2);
        Step();
        Assert.InRange(agents.Where((agent, index) => agent.Path.Corners[0] != starts[index]).Count(), 1, 20);
        for (int i = 0; i < 300; i++)
        {
            Step();
            foreach (NavAgent agent in agents)
                Assert.False(Math.Abs(agent.Transform.Position.X) < 5.99f && Math.Abs(agent.Transform.Position.Z) < 0.99f);
        }
        Assert.All(agents, agent => Assert.Equal(8, agent.Transform.Position.Z));
    }

    [Fact]
    public void A_steady_frame_allocates_nothing()
    {
        NavMesh.Active = Ground.Flat(40);
        for (int i = 0; i < 10; i++)
        {
            AddAgent(new(i, 0, 0));
            mAgent.Speed = 0.1f;
            mAgent.Destination = new(0, 0, 18);
        }
        Allocations.AssertNone(() => Host.Step());
    }

    private void AddAgent(Vector3 place)
    {
        var thing = new SceneObject("agent");
        thing.Transform.Position = place;
        mAgent = thing.AddComponent<NavAgent>();
    }
}
