/*
 * Moves agents over small baked meshes, frame by frame, and checks where the agents, their paths
 * and their scene objects end up. Each test sets the shared NavMesh.Active and then calls
 * AddAgent, which leaves the new agent in mAgent. It then sets a destination, a velocity or a
 * position and advances the world with Step, whose optional arguments are the number of frames and
 * the seconds per frame. Tests that compare several agents collect them in a list, because mAgent
 * refers to just the last one. Obstacles are added while the agents exist, so that their paths
 * have to adapt.
 */
using Xunit;

namespace Engine.Tests.Navigation;

public sealed class NavAgentTests : WorldTest
{
    // The settings of a new agent, in metres and degrees per second.
    private const float SPEED = 3.5f;
    private const float ACCELERATION = 8;
    private const float ANGULAR_SPEED = 120;

    /// <summary>
    /// Turns a walking time in seconds into the number of frames that Step needs when it gets no
    /// frame time.
    /// </summary>
    private const int FRAMES_PER_SECOND = 30;

    /// <summary>The agent that was added last.</summary>
    private NavAgent mAgent = null!;

    /// <summary>
    /// The position of the scene object. It can differ from the agent's NextPosition, for example
    /// by BaseOffset or while UpdatePosition is false.
    /// </summary>
    private Vector3 AgentPosition => mAgent.Transform.Position;

    [Fact]
    public void An_agent_reaches_random_targets_exactly_and_never_leaves_the_mesh()
    {
        NavMesh.Active = Ground.CreateRough();
        AddAgent(new(1, 0, 1));
        mAgent.Speed = 20;
        mAgent.Acceleration = 500;
        // The fixed seed gives the same series of targets in each run, so a failure can be
        // repeated.
        var random = new Random(7);

        int reachedCount = 0;
        while (reachedCount < 1000)
        {
            // The random point has a height of 0 and may lie in a wall or below the hill. The
            // sample moves it onto the mesh, so that the agent can reach it exactly.
            if (!NavMesh.Sample(Ground.GetRandomPoint(random, 20), distance: 10, NavMesh.ALL_AREAS, out NavHit target))
                continue;
            mAgent.Destination = target.Position;
            // No path leads across the moat, so such targets are skipped. The next destination is
            // set before another step, so the agent never walks along an incomplete path.
            if (mAgent.PathStatus != NavPathStatus.Complete)
                continue;

            for (int frame = 0; mAgent.HasPath; frame++)
            {
                // The limit is 20 seconds. At 20 metres per second, this is enough for 400 metres.
                Assert.True(frame < 200, $"The agent hasn't reached {target.Position}.");
                Step(1, 0.1f);
                // The agent can move 2 metres in one frame, which is more than the thickness of a
                // wall. It would leave the mesh if it cut a corner.
                bool isOnMesh = NavMesh.Sample(AgentPosition, distance: 0.001f, NavMesh.ALL_AREAS, out _);
                Assert.True(isOnMesh, $"The agent has left the mesh at {AgentPosition}.");
            }
            Assert.True(Vector3.Distance(target.Position, AgentPosition) < 1e-4f);
            // Once the path has ended, the destination is the agent's own position, so these two
            // have to be exactly equal.
            Assert.Equal(AgentPosition, mAgent.Destination);
            reachedCount++;
        }
    }

    [Fact]
    public void An_agent_accelerates_and_turns_towards_its_destination_and_stops_there()
    {
        NavMesh.Active = Ground.CreateFlat(size: 40);
        AddAgent(default);

        mAgent.Destination = new(10, 3, 0);
        // The destination is put onto the ground.
        Assert.Equal(new(10, 0, 0), mAgent.Destination);

        Step(1, 0.1f);
        // After a tenth of a second, the speed is 0.8 metres per second and the agent has turned
        // by 12 of the 90 degrees.
        Assert.Equal(ACCELERATION * 0.1f, mAgent.Velocity.X, 1e-3f);
        Assert.Equal(ANGULAR_SPEED * 0.1f, mAgent.Transform.EulerAngles.Y, 0.1f);

        // The full speed is reached after about 0.44 seconds. After 1.1 seconds, the agent has
        // that speed but is still too far from its destination to brake.
        Step(10, 0.1f);
        Assert.Equal(SPEED, mAgent.Velocity.Length(), 1e-3f);

        Step(200);
        Assert.Equal(new(10, 0, 0), AgentPosition);
        Assert.Equal(90, mAgent.Transform.EulerAngles.Y, 0.1f);
        Assert.False(mAgent.HasPath);
        Assert.Equal(Vector3.Zero, mAgent.Velocity);
    }

    [Fact]
    public void A_stopped_agent_keeps_its_path_and_can_continue()
    {
        NavMesh.Active = Ground.CreateFlat(size: 40);
        AddAgent(default);
        mAgent.Destination = new(10, 0, 0);
        Step(10, 0.1f);

        mAgent.IsStopped = true;
        // The distance is read before the next step. As it must stay exactly equal, the agent may
        // not roll on with the speed it had.
        float remainingDistance = mAgent.RemainingDistance;
        Step(5);
        Assert.Equal(remainingDistance, mAgent.RemainingDistance);

        mAgent.IsStopped = false;
        Step(200);
        Assert.Equal(new(10, 0, 0), AgentPosition);
    }

    [Fact]
    public void An_agent_with_a_velocity_but_no_path_slows_down_until_it_stops()
    {
        const float START_SPEED = 4;
        NavMesh.Active = Ground.CreateFlat(size: 40);
        AddAgent(default);

        mAgent.Velocity = new(0, 0, START_SPEED);
        Step(60);

        // This is v² / 2a = 16 / 16 = 1 metre. Braking in whole frames can change it by about 0.07
        // metres, hence the tolerance. The start speed is higher than SPEED; if it were limited to
        // that, the agent would stop after 0.77 metres and the test would fail.
        float stoppingDistance = START_SPEED * START_SPEED / (2 * ACCELERATION);
        Assert.Equal(stoppingDistance, AgentPosition.Z, 0.1f);
    }

    [Fact]
    public void The_next_position_slides_along_walls_and_leaves_the_object_where_it_is()
    {
        NavMesh.Active = CreateGroundWithWall();
        AddAgent(new(1, 0, 0));
        // This separates the agent's position from that of its object, so that both can be checked
        // on their own.
        mAgent.UpdatePosition = false;

        // The wall begins at x = 3.
        mAgent.NextPosition = new(6, 5, 4);
        // The wall stops the movement along x, but the whole movement along z is kept. The height
        // comes from the ground and not from the given 5.
        Assert.Equal(new(3, 0, 4), mAgent.NextPosition);
        Assert.Equal(new(1, 0, 0), AgentPosition);

        mAgent.NextPosition = new(2.125f, 1, -3.7f);
        Assert.Equal(new(2.125f, 0, -3.7f), mAgent.NextPosition);
    }

    [Fact]
    public void An_agent_can_pass_a_wall_while_it_is_disabled()
    {
        NavMesh.Active = CreateGroundWithWall();
        AddAgent(new(1, 0, 0));
        mAgent.UpdatePosition = false;

        mAgent.Enabled = false;
        // From x = 1, an enabled agent would be stopped at x = 3. A disabled one takes the
        // position as it is, and is put onto the ground when it is enabled.
        mAgent.NextPosition = new(6, 0.5f, 4);
        mAgent.Enabled = true;
        Assert.Equal(new(6, 0, 4), mAgent.NextPosition);

        mAgent.Enabled = false;
        // A position given to the object while the agent is disabled counts as well, even though
        // UpdatePosition is false.
        mAgent.Transform.Position = new(8, 0, 1);
        mAgent.Enabled = true;
        Assert.Equal(new(8, 0, 1), mAgent.NextPosition);
    }

    [Fact]
    public void A_disabled_agent_also_gives_the_position_of_the_ground_below_a_floating_object()
    {
        const float HEIGHT = 1.5f;
        NavMesh.Active = Ground.CreateFlat(20);
        AddAgent(new(1, 0, 2));
        mAgent.BaseOffset = HEIGHT;
        // The step lifts the object by the offset. The position that is read below must not
        // contain this offset.
        Step();
        Assert.Equal(new(1, HEIGHT, 2), mAgent.Transform.Position);

        mAgent.Enabled = false;

        Assert.Equal(new(1, 0, 2), mAgent.NextPosition);
    }

    [Fact]
    public void A_moved_agent_slides_along_the_border_of_the_ground()
    {
        // The ground ends at x = 10.
        NavMesh.Active = Ground.CreateFlat(size: 20);
        AddAgent(new(8, 0, 1));

        // Without the border, the agent would get to (13, 0, 2). It loses the 3 metres beyond the
        // border but keeps its movement along z.
        mAgent.Move(new(5, 0, 1));

        Assert.Equal(new(10, 0, 2), mAgent.NextPosition);
    }

    [Fact]
    public void An_agent_can_be_moved_on_from_where_other_code_has_put_its_object()
    {
        NavMesh.Active = CreateGroundWithWall();
        AddAgent(new(1, 0, 0));
        mAgent.UpdatePosition = false;
        // Other code moves the object through the wall, to x = 6.
        for (int i = 0; i < 10; i++)
        {
            Step();
            mAgent.Transform.Position += Vector3.UnitX * 0.5f;
        }

        // The object is now at x = 6, behind the wall. If the agent moved from its old place at x
        // = 1, the wall would stop it at x = 3.
        mAgent.UpdatePosition = true;
        mAgent.NextPosition = AgentPosition + Vector3.UnitX * 0.1f;
        Step();

        Assert.Equal(6.1f, AgentPosition.X, 1e-4f);
    }

    /// <summary>The parent's transform causes small rounding errors in the object's position.</summary>
    [Fact]
    public void An_agent_arrives_in_time_even_if_its_position_is_set_to_that_of_its_object_in_each_frame()
    {
        NavMesh.Active = Ground.CreateRough();
        Transform parent = new SceneObject("parent").Transform;
        parent.Position = new(31, 2, -77);
        parent.EulerAngles = new(0, 33, 0);
        AddAgent(new(1, 0, 1));
        mAgent.Transform.SetParent(parent);
        // With this acceleration, the full speed is reached within the first frame, so the
        // expected time is simply length divided by speed.
        mAgent.Acceleration = 500;

        mAgent.Destination = new(-15, Ground.TERRACE_HEIGHT, -10);
        int frames = 0;
        while (Vector3.Distance(mAgent.Destination, AgentPosition) > 1e-4f)
        {
            Step();
            // This should change nothing, but the position has gone through the parent's transform
            // and back. The small error must not hold the agent up or make it lose its way.
            mAgent.NextPosition = AgentPosition;
            frames++;
            Assert.True(frames <= 500);
        }

        // A path of 35 metres, for example, would take 10 seconds or 300 frames.
        float expectedFrames = mAgent.Path.Length / SPEED * FRAMES_PER_SECOND;
        Assert.Equal(expectedFrames, frames, 2f);
    }

    [Fact]
    public void Setting_the_next_position_in_each_frame_moves_the_object_and_stops_it_at_walls()
    {
        const int FRAMES = 60;
        // The ground ends at x = 10 and z = 10.
        NavMesh.Active = Ground.CreateFlat(size: 20);
        AddAgent(default);

        for (int i = 0; i < FRAMES; i++)
        {
            Step();
            // Along x, this adds up to 18 metres, so the border stops the object at 10. Along z,
            // it is 6 metres, which stays on the ground and must not be lost at the border.
            mAgent.NextPosition = AgentPosition + new Vector3(0.3f, 0, 0.1f);
        }
        // Like the others, the last position that was set is followed by a step, so that the
        // object has taken it over.
        Step();

        Assert.Equal(10, AgentPosition.X, 1e-4f);
        Assert.Equal(FRAMES * 0.1f, AgentPosition.Z, 1e-3f);
    }

    [Fact]
    public void An_agent_continues_to_its_destination_from_where_other_code_has_moved_its_object()
    {
        NavMesh.Active = Ground.CreateFlat(size: 20);
        AddAgent(default);
        mAgent.Destination = new(0, 0, 8);

        mAgent.Transform.Position = new(5, 1, 0);
        Step();
        Assert.Equal(0, AgentPosition.Y);
        // In its first frame, the agent walks about a centimetre. So this shows that it starts
        // from the new place and isn't pulled back to x = 0.
        Assert.Equal(5, AgentPosition.X, 0.1f);

        Step(200);
        Assert.Equal(new(0, 0, 8), AgentPosition);
    }

    [Fact]
    public void An_agent_far_from_the_mesh_stays_there_until_its_object_comes_back()
    {
        NavMesh.Active = Ground.CreateFlat(size: 20);
        AddAgent(default);
        Vector3 farAway = new(0, 0, 50);

        // The ground ends at z = 10, so the nearest ground is 40 metres away. The agent must not
        // be pulled back over such a distance.
        mAgent.Transform.Position = farAway;
        Step();
        Assert.False(mAgent.IsOnMesh);
        Assert.Equal(farAway, AgentPosition);
        Assert.False(mAgent.SetDestination(default));

        mAgent.Transform.Position = new(0, 0, 9);
        Step();
        Assert.True(mAgent.IsOnMesh);
    }

    [Fact]
    public void An_agent_walks_around_a_new_obstacle()
    {
        NavMesh.Active = Ground.CreateFlat(size: 20);
        AddAgent(new(0, 0, -8));
        mAgent.Destination = new(0, 0, 8);
        // The agent is already on its way but still far from the origin, where the wall will
        // appear. So its existing path has to change.
        Step(10);

        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(8, 2, 2);
        for (int i = 0; i < 400; i++)
        {
            Step();
            AssertIsOutside(wall, AgentPosition);
        }
        Assert.Equal(new(0, 0, 8), AgentPosition);
    }

    [Fact]
    public void An_agent_leaves_the_ground_that_an_obstacle_covers()
    {
        NavMesh.Active = Ground.CreateFlat(size: 20);
        AddAgent(new(0, 0, 8));
        Step();

        // The wall covers the ground from z = 7.5 to z = 9.5.
        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(8, 2, 2);
        wall.Transform.Position = new(0, 0, 8.5f);
        Step();

        // The nearest free ground is half a metre away at z = 7.5. The other side of the wall
        // would be 1.5 metres away.
        Assert.Equal(new(0, 0, 7.5f), AgentPosition);
    }

    /// <summary>
    /// The obstacle isn't in the agent's way, but it divides the polygon on which the agent walks into new ones. The agent's
    /// path still refers to the old polygon. After the reset, the agent has to move on the new ones.
    /// </summary>
    [Fact]
    public void An_agent_that_was_stopped_beside_a_new_obstacle_can_be_moved_in_all_directions()
    {
        NavMesh.Active = Ground.CreateFlat(size: 20);
        AddAgent(new(0, 0, -8));
        mAgent.Destination = new(0, 0, 8);
        Step();
        new SceneObject("wall").AddComponent<NavObstacle>().Transform.Position = new(6, 0, 0);
        Step(100);

        mAgent.ResetPath();

        Vector3 expected = mAgent.NextPosition;
        // The four moves form a square with sides of one metre, which ends where it began. The
        // agent is near z = 3 by now, so neither the border nor the wall is in the way.
        foreach (Vector3 offset in (Vector3[])[Vector3.UnitX, -Vector3.UnitZ, -Vector3.UnitX, Vector3.UnitZ])
        {
            mAgent.Move(offset);
            expected += offset;
            Assert.True(Vector3.Distance(expected, mAgent.NextPosition) < 1e-3f, $"{mAgent.NextPosition} instead of {expected}");
        }
    }

    [Fact]
    public void While_an_obstacle_moves_all_paths_stay_the_shortest_and_most_agents_need_no_new_search()
    {
        const int AGENTS = 10, ROUNDS = 200;
        NavMesh.Active = Ground.CreateRough();
        var random = new Random(5);
        var agents = new List<(NavAgent Agent, Vector3 Target)>();
        while (agents.Count < AGENTS)
        {
            AddAgent(Ground.GetRandomPoint(random, 20));
            // At this speed, an agent walks little more than 3 metres in all rounds. With over 10
            // metres to go, none arrives before the end.
            mAgent.Speed = 0.5f;
            Vector3 target = Ground.GetRandomPoint(random, 20);
            if (mAgent.SetDestination(target) && mAgent.RemainingDistance > 10)
                agents.Add((mAgent, target));
        }
        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(4, 4, 1);

        var newPath = new NavPath();
        // There are 2000 comparisons of an old start with a new one. At least half of them must
        // show a kept path, and at least one a new search, as otherwise the wall would never have
        // been in the way.
        int keptPathCount = 0;
        for (int round = 0; round < ROUNDS; round++)
        {
            Vector3[] oldStarts = [.. agents.Select(item => GetPathStart(item.Agent))];
            wall.Transform.Position = Ground.GetRandomPoint(random, 20);
            Step();

            // A new search lets the path begin at the agent's current position. So a path with its old start was kept.
            keptPathCount += agents.Where((item, i) => GetPathStart(item.Agent) == oldStarts[i]).Count();
            foreach ((NavAgent agent, Vector3 target) in agents)
            {
                // A fresh search gives the length to compare with. It also reveals a kept path
                // that has become too long because the wall has moved away and opened a shorter
                // one.
                NavMesh.CalculatePath(agent.NextPosition, target, NavMesh.ALL_AREAS, newPath);
                Assert.Equal(newPath.Length, agent.RemainingDistance, 0.02f);
            }
        }

        // The obstacle is in the way of some paths, but most are kept.
        Assert.InRange(keptPathCount, AGENTS * ROUNDS / 2, AGENTS * ROUNDS - 1);
    }

    [Fact]
    public void Many_agents_walk_around_a_new_wall_although_only_a_few_search_a_new_path_in_each_frame()
    {
        const int MAX_NEW_PATHS = 20;
        NavMesh.Active = Ground.CreateFlat(size: 40);
        var agents = new List<NavAgent>();
        for (int i = 0; i < 100; i++)
        {
            // The agents stand between x = -5 and x = 4.9, and the wall will reach from -6 to 6.
            // So it blocks the straight path of each agent.
            float x = i * 0.1f - 5;
            AddAgent(new(x, 0, -3));
            mAgent.Destination = new(x, 0, 8);
            agents.Add(mAgent);
        }
        // The agents must have left their starting points before the wall appears. Otherwise a new
        // path would begin where the old one did, and couldn't be told from it.
        Step();
        Vector3[] oldStarts = [.. agents.Select(GetPathStart)];

        var wall = new SceneObject("wall").AddComponent<NavObstacle>();
        wall.Size = new(12, 2, 2);
        Step();
        // A new path begins where the agent is now.
        int newPathCount = agents.Where((agent, i) => GetPathStart(agent) != oldStarts[i]).Count();
        Assert.InRange(newPathCount, 1, MAX_NEW_PATHS);

        for (int i = 0; i < 300; i++)
        {
            // Agents that still wait for a new path must not walk into the wall either. They have
            // 2 metres to go before they reach it, which takes over 20 frames.
            Step();
            foreach (NavAgent agent in agents)
                AssertIsOutside(wall, agent.Transform.Position);
        }
        Assert.All(agents, agent => Assert.Equal(8, agent.Transform.Position.Z));
    }

    [Fact]
    public void Walking_agents_allocate_no_memory()
    {
        NavMesh.Active = Ground.CreateFlat(size: 40);
        for (int i = 0; i < 10; i++)
        {
            AddAgent(new(i, 0, 0));
            // The agents would need at least three minutes to arrive at this speed, so they are
            // still walking while the allocations are measured.
            mAgent.Speed = 0.1f;
            mAgent.Destination = new(0, 0, 18);
        }

        Allocations.AssertNone(() => Host.Step());
    }

    /// <summary>Creates a flat square of 20 × 20 metres with a wall from x = 3 to x = 4.</summary>
    private static NavMesh CreateGroundWithWall() =>
        Ground.Bake(size: 20, (center, _) => center.X is > 3 and < 4 ? float.NaN : 0, radius: 0);

    private void AddAgent(Vector3 position)
    {
        var sceneObject = new SceneObject("agent");
        // The position is set before the component is added, so that the agent starts there and
        // not at the origin.
        sceneObject.Transform.Position = position;
        mAgent = sceneObject.AddComponent<NavAgent>();
    }

    /// <summary>Returns the start of an agent's path. It only changes if the agent searches a new path.</summary>
    private static Vector3 GetPathStart(NavAgent agent) => agent.Path.Corners[0];

    /// <summary>Checks that a position isn't in an obstacle, apart from a centimetre at its border.</summary>
    private static void AssertIsOutside(NavObstacle obstacle, Vector3 position)
    {
        // Heights are ignored, and the obstacle must be parallel to the axes. With a size of (8,
        // 2, 2), a position counts as inside if x differs by less than 3.99 and z by less than
        // 0.99.
        Vector3 distance = Vector3.Abs(position - obstacle.Transform.Position);
        Vector3 halfSize = obstacle.Size / 2;
        Assert.False(distance.X < halfSize.X - 0.01f && distance.Z < halfSize.Z - 0.01f);
    }
}
