/*
 * Compares three ways to get 1,000 rows out of a table of 50,000: the game's binary format,
 * MessagePack and JSON. The setup creates the rows once and writes them in each format to a byte
 * array, so no benchmark reads from the disk. Each benchmark starts from these bytes and adds up
 * the durations of the same rows, so opening or parsing is part of the measured time. EffectRow is
 * the form of a row for writing all three, while the binary table is read as EffectConfig.
 */
using System.Text;
using BenchmarkDotNet.Attributes;
using Kestrun.Config;
using MessagePack;
using Newtonsoft.Json;
using Stream;

namespace Kestrun.Benchmarks;

/// <summary>
/// Opens a table with 50,000 rows and reads 1,000 of them, as the game does. In the comparisons with JSON and MessagePack,
/// all rows must be read.
/// </summary>
[MemoryDiagnoser]
public class TableBenchmarks
{
    private const int ROWS = 50_000;
    private const int USED = 1_000;

    /// <summary>
    /// Every 50th id as text, spread over the whole table: 1, 51, 101 and so on up to 49951.
    /// </summary>
    private readonly string[] mKeys = [.. Enumerable.Range(0, USED).Select(i => $"{i * (ROWS / USED) + 1}")];
    private byte[] mTable = [];
    private byte[] mJson = [];
    private byte[] mPacked = [];

    [GlobalSetup]
    public void WriteTables()
    {
        var rows = Enumerable.Range(1, ROWS).ToDictionary(id => id.ToString(), EffectRow.Create);
        mJson = Encoding.UTF8.GetBytes(JsonConvert.SerializeObject(rows));
        mPacked = MessagePackSerializer.Serialize(rows);

        var writer = new StreamCommonWriter();
        // The order of the columns, here and below, must be that of the values passed to
        // AddRecord: five integers, three strings, a float and three Booleans.
        foreach (string name in new[] { "effectId", "modelId", "soundId", "effectType", "bindRoleType" })
            writer.AddColumn(name, StreamType.Int);
        foreach (string name in new[] { "effectName", "selfPos", "targetPos" })
            writer.AddColumn(name, StreamType.String);
        writer.AddColumn("duration", StreamType.Float);
        foreach (string name in new[] { "isStickFloor", "isMovePlay", "isBillboard" })
            writer.AddColumn(name, StreamType.Bool);
        foreach (var (key, row) in rows)
        {
            // The positions go into string columns as text in brackets: row 1 has "[0,1,0.5]" as
            // selfPos.
            writer.AddRecord(key,
            [
                row.effectId, row.modelId, row.soundId, row.effectType, row.bindRoleType,
                row.effectName, $"[{string.Join(',', row.selfPos!)}]", $"[{string.Join(',', row.targetPos!)}]",
                row.duration, row.isStickFloor, row.isMovePlay, row.isBillboard,
            ]);
        }

        mTable = writer.ToArray();
    }

    [Benchmark(Baseline = true)]
    public float BinaryTable()
    {
        // Created anew in each run, because opening the table is part of what is compared.
        var table = new StreamCfgData(mTable, nameof(EffectConfig));
        float sum = 0;
        foreach (string key in mKeys)
            sum += ((EffectConfig)table.GetConfig(key)!).duration;
        return sum;
    }

    [Benchmark]
    public float MessagePack() => Sum(MessagePackSerializer.Deserialize<Dictionary<string, EffectRow>>(mPacked));

    [Benchmark]
    public float JsonMapper()
    {
        using var reader = new JsonTextReader(new StreamReader(new MemoryStream(mJson)));
        return Sum(JsonSerializer.CreateDefault().Deserialize<Dictionary<string, EffectRow>>(reader)!);
    }

    /// <summary>
    /// Each key that is used leaves 1 when divided by 50, so each duration is 0.1 and the sum is
    /// about 100.
    /// </summary>
    private float Sum(Dictionary<string, EffectRow> rows)
    {
        float sum = 0;
        foreach (string key in mKeys)
            sum += rows[key].duration;
        return sum;
    }
}

/// <summary>A row of the table "effect", in the form that MessagePack needs.</summary>
[MessagePackObject]
public sealed class EffectRow
{
    /// <summary>
    /// The numbers are the positions of the values in the array that MessagePack writes for a row,
    /// so each must be used once.
    /// </summary>
    [Key(0)] public int effectId;
    [Key(1)] public int modelId;
    [Key(2)] public int soundId;
    [Key(3)] public int effectType;
    [Key(4)] public int bindRoleType;
    [Key(5)] public string? effectName;
    [Key(6)] public float[]? selfPos;
    [Key(7)] public float[]? targetPos;
    [Key(8)] public float duration;
    [Key(9)] public bool isStickFloor;
    [Key(10)] public bool isMovePlay;
    [Key(11)] public bool isBillboard;

    /// <summary>
    /// The remainders make values repeat at different intervals. Id 51 gets model 51, type 4 and
    /// duration 0.1; types go from 1 to 8 and durations from 0 to 4.9.
    /// </summary>
    public static EffectRow Create(int id) => new()
    {
        effectId = id,
        modelId = id % 700,
        soundId = id % 90,
        effectType = id % 8 + 1,
        bindRoleType = id % 4,
        effectName = $"Effect/Skill/skill_{id}.prefab",
        selfPos = [0, id % 3, 0.5f],
        targetPos = [0, 0, 0],
        duration = id % 50 / 10f,
        isStickFloor = id % 2 == 0,
        isMovePlay = id % 5 == 0,
        isBillboard = id % 7 == 0,
    };
}
