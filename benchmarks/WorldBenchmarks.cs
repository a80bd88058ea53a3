using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Data;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of a scene with the data of many fighters, who all stand or all walk. The scene checks which of them are in
/// view, and updates their data. The time may only grow in proportion to their number, and nothing may be allocated.
/// </summary>
[MemoryDiagnoser]
public class WorldBenchmarks
{
    private readonly List<MonsterData> mRams = [];
    private FighterScene mScene = null!;
    private float mStep = 0.1f;

    [Params(100, 400)]
    public int Fighters { get; set; }

    [GlobalSetup]
    public void CreateFighters()
    {
        mScene = new FighterScene(LongBuffs.Tables);
        WindowHelper.InitSceen();
        new SceneObject("camera", typeof(Camera)).Tag = "MainCamera";
        mScene.AddHero();
        for (int i = 0; i < Fighters; i++)
        {
            MonsterData ram = mScene.AddRam();
            ram.coreData.position = new(i % 20 - 10, i / 20 - 10, 40);
            mRams.Add(ram);
            LongBuffs.AddTo(ram);
            mScene.Activate(ram.id);
        }
        mScene.Step();
        if (mScene.VisibleCount < Fighters)
            throw new InvalidOperationException("Some fighters are out of view.");
    }

    [GlobalCleanup]
    public void Dispose() => mScene.Dispose();

    [Benchmark]
    public void Stand() => mScene.Step();

    [Benchmark]
    public void Walk()
    {
        mStep = -mStep;
        foreach (MonsterData ram in mRams)
            ram.coreData.position += new Vector3(mStep, 0, 0);
        mScene.Step();
    }
}
