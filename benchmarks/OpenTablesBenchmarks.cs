using BenchmarkDotNet.Attributes;
using Kestrun.Config;
using Stream;

namespace Kestrun.Benchmarks;

/// <summary>
/// Opens all tables of a large game: 40 tables with 50 MB in total. The game does this between two frames, so it must take
/// much less than the 33 ms of a frame.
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
        const int RECORD_SIZE = 140;
        for (int id = 1; id * RECORD_SIZE < TABLE_SIZE; id++)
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
