using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame in which 200 agents walk over the valley's meadow, which must allocate nothing, and one in which a wall moves
/// as well, so that its ground is cut anew and they all look for new paths.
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
    public void FillMeadow()
    {
        mHost = new Host(new());
        NavMesh.Active = NavBaker.Bake(Meadow.ReadGround(), new() { Radius = 0.25f });
        for (int i = 0; i < AGENTS; i++)
        {
            var thing = new SceneObject("agent");
            thing.Transform.Position = RandomPlace();
            mAgents[i] = thing.AddComponent<NavAgent>();
        }
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    /// <summary>Who has arrived gets a new destination.</summary>
    [Benchmark]
    public void Frame()
    {
        foreach (NavAgent agent in mAgents)
            if (!agent.HasPath)
                agent.Destination = RandomPlace();
        mHost.Step();
    }

    [GlobalSetup(Target = nameof(FrameWithMovingWall))]
    public void AddWall()
    {
        FillMeadow();
        mWall = new SceneObject("wall").AddComponent<NavObstacle>();
        mWall.Size = new(4, 2, 1);
    }

    [Benchmark]
    public void FrameWithMovingWall()
    {
        mWall.Transform.Position = RandomPlace();
        Frame();
    }

    private Vector3 RandomPlace() => new(mRandom.NextSingle() * 60 - 30, 0, mRandom.NextSingle() * 60 - 30);
}
