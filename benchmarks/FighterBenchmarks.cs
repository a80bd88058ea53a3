using BenchmarkDotNet.Attributes;
using Kestrun.Data;

namespace Kestrun.Benchmarks;

/// <summary>
/// What is asked of a fighter's data all the time: a property is written and read, and a frame passes for one with ten
/// buffs, which must allocate nothing.
/// </summary>
[MemoryDiagnoser]
public class FighterBenchmarks
{
    private readonly object[] mValues = [100, 101];
    private FighterScene mScene = null!;
    private MonsterData mRam = null!;
    private PropData mProps = null!;
    private PropBaseData mAttack = null!;
    private int mTurn;

    [GlobalSetup]
    public void AddFighter()
    {
        mScene = new FighterScene(LongBuffs.Tables);
        mRam = mScene.AddRam();
        mProps = mRam.coreProp;
        mAttack = mProps.GetProp(PropDefine.atk)!;
        LongBuffs.Give(mRam);
    }

    [GlobalCleanup]
    public void Dispose() => mScene.Dispose();

    [Benchmark]
    public int WriteAndRead()
    {
        mProps.SetProp(PropDefine.atk, mValues[mTurn ^= 1]);
        return mProps.GetIntProp(PropDefine.atk, true);
    }

    [Benchmark]
    public int ReadKept() => mAttack.GetIntTotal();

    [Benchmark]
    public void Loop() => mRam.Loop();
}
