using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using Lua;

namespace Kestrun.Benchmarks;

/// <summary>
/// Crossing between C# and Lua, compared with the NLua package. Each process holds one of the two, since both bring the
/// same symbols.
/// </summary>
[MemoryDiagnoser]
[GroupBenchmarksBy(BenchmarkLogicalGroupRule.ByCategory)]
[CategoriesColumn]
public class ScriptBenchmarks
{
    private const int ROUNDS = 1000;
    private const int VALUES = 20;

    private const string SCRIPT = """
        local thing = thing
        function callMany() for i = 1, 1000 do thing:Move(i, 2.5, true) end end
        function readMany() local sum = 0 for i = 1, 1000 do sum = sum + thing.Level end return sum end
        function hear(a, b) heard = a end
        data = {}
        function GetOnDataTable() return data end
        """;

    private readonly Thing mThing = new();
    private readonly KxListValue mRecords = new();

    private LuaMachine? mOurs;
    private LuaFunction? mCallMany, mReadMany, mHear, mGetTable;
    private Action<int, float> mHearDelegate = null!;

    private NLua.Lua? mTheirs;
    private NLua.LuaFunction? mTheirCallMany, mTheirReadMany, mTheirHear, mTheirGetTable;

    public sealed class Thing
    {
        public int Level { get; set; } = 7;
        public float Way { get; private set; }
        public int Move(int steps, float speed, bool quick) => (int)(Way = quick ? steps * speed : steps);
    }

    [GlobalSetup(Targets = [nameof(Call), nameof(Read), nameof(Delegate), nameof(HandOff)])]
    public void StartOurs()
    {
        mOurs = new LuaMachine();
        using LuaTable globals = mOurs.GetGlobals();
        globals["thing"] = mThing;
        mOurs.Run(SCRIPT);
        mCallMany = globals.Get<LuaFunction>("callMany");
        mReadMany = globals.Get<LuaFunction>("readMany");
        mHear = globals.Get<LuaFunction>("hear");
        mHearDelegate = (Action<int, float>)mHear.ToDelegate(typeof(Action<int, float>));
        mGetTable = globals.Get<LuaFunction>("GetOnDataTable");
        FillRecords();
    }

    [GlobalSetup(Targets = [nameof(CallNLua), nameof(ReadNLua), nameof(DelegateNLua), nameof(HandOffNLua)])]
    public void StartTheirs()
    {
        mTheirs = new NLua.Lua();
        mTheirs["thing"] = mThing;
        mTheirs.DoString(SCRIPT);
        mTheirCallMany = mTheirs.GetFunction("callMany");
        mTheirReadMany = mTheirs.GetFunction("readMany");
        mTheirHear = mTheirs.GetFunction("hear");
        mTheirGetTable = mTheirs.GetFunction("GetOnDataTable");
        FillRecords();
    }

    [Benchmark(OperationsPerInvoke = ROUNDS), BenchmarkCategory("call with 3 arguments")]
    public void Call() => mCallMany!.Call();

    [Benchmark(Baseline = true, OperationsPerInvoke = ROUNDS), BenchmarkCategory("call with 3 arguments")]
    public void CallNLua() => mTheirCallMany!.Call();

    [Benchmark(OperationsPerInvoke = ROUNDS), BenchmarkCategory("property read")]
    public void Read() => mReadMany!.Call();

    [Benchmark(Baseline = true, OperationsPerInvoke = ROUNDS), BenchmarkCategory("property read")]
    public void ReadNLua() => mTheirReadMany!.Call();

    [Benchmark, BenchmarkCategory("delegate into Lua")]
    public void Delegate() => mHearDelegate(3, 1.5f);

    [Benchmark(Baseline = true), BenchmarkCategory("delegate into Lua")]
    public void DelegateNLua() => mTheirHear!.Call(3, 1.5f);

    [Benchmark, BenchmarkCategory("hand-off of 20 values")]
    public bool HandOff()
    {
        using TableWriter table = mGetTable!.OpenReturnedTable();
        bool isDone = table.IsOpen;
        foreach (KxKeyValue record in mRecords.GetList())
            isDone &= table.Write(record.key, record.value);
        return isDone;
    }

    [Benchmark(Baseline = true), BenchmarkCategory("hand-off of 20 values")]
    public void HandOffNLua()
    {
        using var table = (NLua.LuaTable)mTheirGetTable!.Call()[0];
        foreach (KxKeyValue record in mRecords.GetList())
            table[record.key] = record.value;
    }

    private void FillRecords()
    {
        mRecords.UpdateID(5L);
        for (int i = 1; i < VALUES; i++)
            mRecords.AddValue(i % 2 == 0 ? i : i + 0.5f);
    }
}
