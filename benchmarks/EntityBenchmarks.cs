using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of the client without window and scripts, for a flock in view. Hovering must allocate nothing; on the
/// meadow one after another flies to another place.
/// </summary>
[MemoryDiagnoser]
public class EntityBenchmarks
{
    private const float HALF_MEADOW = 12;

    private readonly List<BaseEntity> mFlock = [];
    private readonly Random mDice = new(1);
    private Host mHost = null!;

    [Params(100, 400)]
    public int Windlings { get; set; }

    [GlobalSetup]
    public void Gather()
    {
        mHost = new Host(new() { PackagePath = Stage.Package });
        var stage = new Stage(Until);
        stage.OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        Scenes.Load("valley");
        mHost.Step();
        // Whoever has no camera sees everybody.
        Camera.Main!.SceneObject.SetActive(false);
        WindowHelper.InitSceen();
        GlobalContext.luaManager = null!;
        GlobalContext.loginManager.playerInfo.entityId = 1;
        stage.Scene.CreateHero();
        long[] ids = [.. Enumerable.Range(0, Windlings).Select(_ => stage.Scene.CreateEntity(new MonsterCoreData
        {
            etype = EntityType.Monster,
            configID = 22,
            position = SomePlace(),
            rotation = Quaternion.Identity,
        }))];
        Until(() => ids.All(id => stage.Scene.GetObjectById<BaseEntity>(id) is { isActive: true }));
        mFlock.AddRange(ids.Select(id => stage.Scene.GetObjectById<BaseEntity>(id)!));
        Vector3[] places = [.. mFlock.Select(one => one.position)];
        for (int i = 0; i < 5 * Windlings; i++)
            Fly();
        if (mFlock.Where((one, i) => one.position == places[i]).Count() > Windlings / 10)
            throw new InvalidOperationException("They don't fly.");
        for (int i = 0; i < 300; i++)
            Hover();
    }

    [GlobalCleanup]
    public void End() => mHost.Dispose();

    [Benchmark]
    public void Hover() => mHost.Step(1 / 30f);

    [Benchmark]
    public void Fly()
    {
        mFlock[mDice.Next(mFlock.Count)].MoveToPoint(SomePlace(), true, false);
        mHost.Step(1 / 30f);
    }

    private Vector3 SomePlace() => CommonHelper.GetGroundPosition(
        new((mDice.NextSingle() - 0.5f) * 2 * HALF_MEADOW, 0, 12 + (mDice.NextSingle() - 0.5f) * 2 * HALF_MEADOW), 20);

    private void Until(Func<bool> isDone)
    {
        while (!isDone())
            mHost.Step();
    }
}
