using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Tests;
using Kestrun.Tests.Entities;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of the whole client except for scripts and drawing, with one player for every four monsters in view of the
/// camera. In the first benchmark they only play their idle motions, which must allocate nothing. In the second one they
/// fight, and are healed so that none of them dies.
/// </summary>
[MemoryDiagnoser]
public class BattleBenchmarks
{
    private Host mHost = null!;
    private Battle mBattle = null!;

    [Params(100, 400)]
    public int Fighters { get; set; }

    [GlobalSetup(Target = nameof(Stand))]
    public void CreateFighters()
    {
        mHost = new Host(new() { PackagePath = Stage.Package });
        var stage = new Stage(Until);
        stage.OpenBundles("resources_prefab*", "resources_shader*");
        Battle.CreateGroundAndCamera();
        mBattle = new Battle(stage.Scene, Until, Fighters / 5, Fighters * 4 / 5, health: 10_000, seed: 1);
        for (int i = 0; i < 100; i++)
            Stand();
        if (stage.Scene.GetInViewCount() < Fighters)
            throw new InvalidOperationException($"Only {stage.Scene.GetInViewCount()} fighters are in view.");
    }

    [GlobalSetup(Target = nameof(Fight))]
    public void StartFight()
    {
        CreateFighters();
        for (int i = 0; i < 600; i++)
            Fight();
        if (mBattle.Hits.Count < 5 * Fighters || mBattle.AliveCount < Fighters)
            throw new InvalidOperationException($"The fight has {mBattle.Hits.Count} hits and {mBattle.AliveCount} living fighters.");
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public void Stand() => mHost.Step(1 / 30f);

    [Benchmark]
    public void Fight()
    {
        mBattle.HealFighters();
        mBattle.ControlFighters();
        mHost.Step(1 / 30f);
    }

    private void Until(Func<bool> isDone)
    {
        while (!isDone())
            mHost.Step();
    }
}
