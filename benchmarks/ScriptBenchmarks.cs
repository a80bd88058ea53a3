/*
 * Times four kinds of traffic between C# and Lua, each once with LuaMachine and once with NLua as
 * the baseline. Each of the two setup methods is bound to its own benchmarks by name, so a
 * benchmark starts just the library that it needs. Both run the same script on the same kind of
 * object and keep the script's functions in fields, so the benchmarks time the calls and not the
 * search for a function by its name.
 */
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using Lua;

namespace Kestrun.Benchmarks;

/// <summary>
/// Calls between C# and Lua, compared with the package NLua. The two can't be in the same process, because both contain
/// native functions with the same names.
/// </summary>
[MemoryDiagnoser]
[GroupBenchmarksBy(BenchmarkLogicalGroupRule.ByCategory)]
[CategoriesColumn]
public class ScriptBenchmarks
{
    /// <summary>
    /// Must equal the loop count that is written out in the script, because the measured time is
    /// divided by it.
    /// </summary>
    private const int ROUNDS = 1000;
    private const int VALUES = 20;

    /// <summary>
    /// The script copies the global horse into a local when it runs, so the object must be set
    /// before that. GetOnDataTable returns the same table each time, so the first run adds the keys
    /// and later runs overwrite them.
    /// </summary>
    private const string SCRIPT = """
        local horse = horse
        function callMany() for i = 1, 1000 do horse:Move(i, 2.5, true) end end
        function readMany() local sum = 0 for i = 1, 1000 do sum = sum + horse.Level end return sum end
        function handle(a, b) received = a end
        data = {}
        function GetOnDataTable() return data end
        """;

    private readonly Horse mHorse = new();
    private readonly KxListValue mRecords = new();

    private LuaMachine? mMachine;
    private LuaFunction? mCallMany, mReadMany, mGetTable;
    private Action<int, float> mHandler = null!;

    private NLua.Lua? mNLua;
    private NLua.LuaFunction? mNLuaCallMany, mNLuaReadMany, mNLuaHandler, mNLuaGetTable;

    /// <summary>The object that the script uses.</summary>
    public sealed class Horse
    {
        public int Level { get; set; } = 7;
        public float Distance { get; private set; }

        /// <summary>
        /// Lua calls it with isFast true: 3 steps at a speed of 2.5 set the distance to 7.5 and
        /// return 7, as the cast drops the fraction.
        /// </summary>
        public int Move(int steps, float speed, bool isFast)
        {
            Distance = isFast ? steps * speed : steps;
            return (int)Distance;
        }
    }

    [GlobalSetup(Targets = [nameof(Call), nameof(Read), nameof(Delegate), nameof(WriteTable)])]
    public void StartMachine()
    {
        mMachine = new LuaMachine();
        using LuaTable globals = mMachine.GetGlobals();
        globals["horse"] = mHorse;
        mMachine.Run(SCRIPT);
        mCallMany = globals.Get<LuaFunction>("callMany");
        mReadMany = globals.Get<LuaFunction>("readMany");
        mHandler = (Action<int, float>)globals.Get<LuaFunction>("handle").ToDelegate(typeof(Action<int, float>));
        mGetTable = globals.Get<LuaFunction>("GetOnDataTable");
        FillRecords();
    }

    [GlobalSetup(Targets = [nameof(CallNLua), nameof(ReadNLua), nameof(DelegateNLua), nameof(WriteTableNLua)])]
    public void StartNLua()
    {
        mNLua = new NLua.Lua();
        mNLua["horse"] = mHorse;
        mNLua.DoString(SCRIPT);
        mNLuaCallMany = mNLua.GetFunction("callMany");
        mNLuaReadMany = mNLua.GetFunction("readMany");
        mNLuaHandler = mNLua.GetFunction("handle");
        mNLuaGetTable = mNLua.GetFunction("GetOnDataTable");
        FillRecords();
    }

    [Benchmark(OperationsPerInvoke = ROUNDS), BenchmarkCategory("call with 3 arguments")]
    public void Call() => mCallMany!.Call();

    [Benchmark(Baseline = true, OperationsPerInvoke = ROUNDS), BenchmarkCategory("call with 3 arguments")]
    public void CallNLua() => mNLuaCallMany!.Call();

    [Benchmark(OperationsPerInvoke = ROUNDS), BenchmarkCategory("property read")]
    public void Read() => mReadMany!.Call();

    [Benchmark(Baseline = true, OperationsPerInvoke = ROUNDS), BenchmarkCategory("property read")]
    public void ReadNLua() => mNLuaReadMany!.Call();

    [Benchmark, BenchmarkCategory("delegate into Lua")]
    public void Delegate() => mHandler(3, 1.5f);

    [Benchmark(Baseline = true), BenchmarkCategory("delegate into Lua")]
    public void DelegateNLua() => mNLuaHandler!.Call(3, 1.5f);

    [Benchmark, BenchmarkCategory("20 values written to a table")]
    public bool WriteTable()
    {
        using TableWriter table = mGetTable!.CallAndOpenReturnedTable();
        // The operator &= doesn't stop at a failure, so each record is still passed to Write after
        // one has failed.
        bool hasWrittenAll = table.IsOpen;
        foreach (KxKeyValue record in mRecords.GetList())
            hasWrittenAll &= table.Write(record.key, record.value);
        return hasWrittenAll;
    }

    [Benchmark(Baseline = true), BenchmarkCategory("20 values written to a table")]
    public void WriteTableNLua()
    {
        // NLua returns the results of a call as an array, even if there is just one. Disposing the
        // table in each run releases the reference that NLua holds to it.
        using var table = (NLua.LuaTable)mNLuaGetTable!.Call()[0];
        foreach (KxKeyValue record in mRecords.GetList())
            table[record.key] = record.value;
    }

    private void FillRecords()
    {
        // The ID is the first of the 20 values, so the loop starts at 1 and adds 19.
        mRecords.UpdateID(5L);
        // The conditional expression has the type float for even numbers, too: 1 is added as 1.5
        // and 2 as 2.0, not as an integer.
        for (int i = 1; i < VALUES; i++)
            mRecords.AddValue(i % 2 == 0 ? i : i + 0.5f);
    }
}
