using BenchmarkDotNet.Attributes;
using Kestrun.Data;

namespace Kestrun.Benchmarks;

/// <summary>
/// Frequent operations on a fighter's data: writing and reading a property, and a frame of a fighter with ten buffs,
/// which must allocate nothing.
/// </summary>
[MemoryDiagnoser]
public class FighterBenchmarks
{
    /// <summary>The values that the property gets in turn, so that each write is a change.</summary>
    private readonly object[] mValues = [100, 101];
    private FighterScene mScene = null!;
    private MonsterData mRam = null!;
    private PropData mProps = null!;
    private PropBaseData mAttack = null!;
    private int mValueIndex;

    [GlobalSetup]
    public void AddFighter()
    {
        mScene = new FighterScene(LongBuffs.Tables);
        mRam = mScene.AddRam();
        mProps = mRam.coreProp;
        mAttack = mProps.GetProp(PropDefine.atk)!;
        LongBuffs.AddTo(mRam);
    }

    [GlobalCleanup]
    public void Dispose() => mScene.Dispose();

    [Benchmark]
    public int WriteAndRead()
    {
        mValueIndex = 1 - mValueIndex;
        mProps.SetProp(PropDefine.atk, mValues[mValueIndex]);
        return mProps.GetIntProp(PropDefine.atk, true);
    }

    [Benchmark]
    public int ReadUnchanged() => mAttack.GetIntWithVariation();

    [Benchmark]
    public void Loop() => mRam.Loop();
}
