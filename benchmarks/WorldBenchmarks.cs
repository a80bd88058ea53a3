using System.Numerics;
using BenchmarkDotNet.Attributes;
using Engine;
using Kestrun.Data;

namespace Kestrun.Benchmarks;

/// <summary>
/// A frame of a scene in which all stand, or all walk: who is in view, and the step of each tree. It must cost no more
/// than in proportion to their number, and allocate nothing.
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
    public void Gather()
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
            LongBuffs.Give(ram);
            mScene.Enter(ram.id);
        }
        mScene.Step();
        if (mScene.InView < Fighters)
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
