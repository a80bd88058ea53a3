using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// Frames in which 200 agents walk over the valley's meadow. They must allocate nothing. In the second benchmark a wall
/// also moves in each frame, so that the navigation mesh changes and all agents need new paths.
/// </summary>
[MemoryDiagnoser]
public class AgentBenchmarks
{
    private const int AGENTS = 200;

    private readonly NavAgent[] mAgents = new NavAgent[AGENTS];
    private readonly Random mRandom = new(1);
    private NavObstacle mWall = null!;
    private Host mHost = null!;

    [GlobalSetup(Target = nameof(Frame))]
    public void CreateAgents()
    {
        mHost = new Host(new());
        NavMesh.Active = NavBaker.Bake(Meadow.ReadGround(), new() { Radius = 0.25f });
        for (int i = 0; i < AGENTS; i++)
        {
            var agent = new SceneObject("agent");
            agent.Transform.Position = GetRandomPosition();
            mAgents[i] = agent.AddComponent<NavAgent>();
        }
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    /// <summary>Agents that have arrived get a new destination.</summary>
    [Benchmark]
    public void Frame()
    {
        foreach (NavAgent agent in mAgents)
            if (!agent.HasPath)
                agent.Destination = GetRandomPosition();
        mHost.Step();
    }

    [GlobalSetup(Target = nameof(FrameWithMovingWall))]
    public void CreateAgentsAndWall()
    {
        CreateAgents();
        mWall = new SceneObject("wall").AddComponent<NavObstacle>();
        mWall.Size = new(4, 2, 1);
    }

    [Benchmark]
    public void FrameWithMovingWall()
    {
        mWall.Transform.Position = GetRandomPosition();
        Frame();
    }

    private Vector3 GetRandomPosition() => new(GetRandomCoordinate(), 0, GetRandomCoordinate());
    private float GetRandomCoordinate() => mRandom.NextSingle() * Meadow.SIZE - Meadow.SIZE / 2;
}
