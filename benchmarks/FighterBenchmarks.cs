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
    private const int BUFFS = 10;

    /// <summary>Long ones: a state, and a change of a property that the fighter must have to keep it.</summary>
    private static readonly Dictionary<string, string> mTables = new()
    {
        ["buff"] = Join(id => $$"""
            { "id": {{id}}, "maxLayer": 1, "duration": 1e6, "isRemovePropertyZero": "hp", "buffEffectId": {{id}} }
            """),
        ["buff_effect"] = Join(id => $$"""
            [ { "buffEffectId": {{id}}, "layer": 1, "effectType": 8 },
              { "buffEffectId": {{id}}, "layer": 1, "effectType": 2, "effectValue1": "atk = 1", "heartbeat": 1e5 } ]
            """),
    };

    private readonly object[] mValues = [100, 101];
    private FighterScene mScene = null!;
    private MonsterData mRam = null!;
    private PropData mProps = null!;
    private PropBaseData mAttack = null!;
    private int mTurn;

    [GlobalSetup]
    public void AddFighter()
    {
        mScene = new FighterScene(mTables);
        mRam = mScene.AddRam();
        mProps = mRam.coreProp;
        mAttack = mProps.GetProp(PropDefine.atk)!;
        for (int id = 1; id <= BUFFS; id++)
            mRam.buffData.AddBuff(id);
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

    private static string Join(Func<int, string> write) =>
        $"{{ {string.Join(",", Enumerable.Range(1, BUFFS).Select(id => $"\"{id}\": {write(id)}"))} }}";
}
