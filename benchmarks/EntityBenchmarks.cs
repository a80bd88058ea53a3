using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of the client without a window and scripts, with a flock of windlings in view. In the first benchmark they
/// hover at their positions, which must allocate nothing. In the second one a windling starts to fly to another position
/// in each frame.
/// </summary>
[MemoryDiagnoser]
public class EntityBenchmarks
{
    private const float HALF_MEADOW = 12;

    private readonly List<BaseEntity> mFlock = [];
    private readonly Random mRandom = new(1);
    private Host mHost = null!;

    [Params(100, 400)]
    public int Windlings { get; set; }

    [GlobalSetup]
    public void CreateFlock()
    {
        mHost = new Host(new() { PackagePath = Stage.Package });
        var stage = new Stage(Until);
        stage.OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        Scenes.Load("valley");
        mHost.Step();
        // Without a camera, all entities count as visible.
        Camera.Main!.SceneObject.SetActive(false);
        WindowHelper.InitSceen();
        GlobalContext.luaManager = null!;
        GlobalContext.loginManager.playerInfo.entityId = 1;
        stage.Scene.CreateHero();
        long[] ids = [.. Enumerable.Range(0, Windlings).Select(_ => stage.Scene.CreateEntity(new MonsterCoreData
        {
            etype = EntityType.Monster,
            configID = 22,
            position = GetRandomPosition(),
            rotation = Quaternion.Identity,
        }))];
        Until(() => ids.All(id => stage.Scene.GetObjectById<BaseEntity>(id) is { isActive: true }));
        mFlock.AddRange(ids.Select(id => stage.Scene.GetObjectById<BaseEntity>(id)!));

        Vector3[] startPositions = [.. mFlock.Select(windling => windling.position)];
        for (int i = 0; i < 5 * Windlings; i++)
            Fly();
        int unmoved = mFlock.Where((windling, i) => windling.position == startPositions[i]).Count();
        if (unmoved > Windlings / 10)
            throw new InvalidOperationException($"{unmoved} windlings don't fly.");
        // Let all of them arrive.
        for (int i = 0; i < 300; i++)
            Hover();
    }

    [GlobalCleanup]
    public void Dispose() => mHost.Dispose();

    [Benchmark]
    public void Hover() => mHost.Step(1 / 30f);

    [Benchmark]
    public void Fly()
    {
        mFlock[mRandom.Next(mFlock.Count)].MoveToPoint(GetRandomPosition(), true, false);
        mHost.Step(1 / 30f);
    }

    private Vector3 GetRandomPosition() => CommonHelper.GetGroundPosition(
        new((mRandom.NextSingle() - 0.5f) * 2 * HALF_MEADOW, 0, 12 + (mRandom.NextSingle() - 0.5f) * 2 * HALF_MEADOW), 20);

    private void Until(Func<bool> isDone)
    {
        while (!isDone())
            mHost.Step();
    }
}
