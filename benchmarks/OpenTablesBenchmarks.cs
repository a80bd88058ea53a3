using BenchmarkDotNet.Attributes;
using Kestrun.Config;
using Stream;

namespace Kestrun.Benchmarks;

/// <summary>
/// Opening all tables of a grown game, 40 of them with 50 MB together. It happens between two frames, so it must stay
/// well below the 33 ms of one.
/// </summary>
[MemoryDiagnoser]
public class OpenTablesBenchmarks
{
    private const int TABLES = 40;
    private const int TABLE_SIZE = 50_000_000 / TABLES;

    private readonly byte[][] mTables = new byte[TABLES][];

    [GlobalSetup]
    public void WriteTables()
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.Int);
        writer.AddColumn("name", StreamType.String);
        writer.AddColumn("path", StreamType.String);
        string path = new('p', 100);
        for (int id = 1; id * 140 < TABLE_SIZE; id++)
            writer.AddRecord($"{100_000 + id}", [id, $"material {id}", path]);
        for (int i = 0; i < TABLES; i++)
            mTables[i] = writer.ToArray();
    }

    [Benchmark]
    public int OpenAll()
    {
        int records = 0;
        foreach (byte[] table in mTables)
            records += new StreamCfgData(table, nameof(MaterialConfig)).IndexList.Count;
        return records;
    }
}
