/*
 * Compares sproto, protobuf and MessagePack on the same batch of moves, in groups for writing,
 * reading, and reading with use of the values, plus packing for sproto alone. CreateMessages must
 * run first: it builds the inputs for each format and fills the buffers that the read and pack
 * methods take as their input. It also checks that the formats agree, by comparing sums over the
 * decoded values. The sproto methods share mPlain, which WriteSproto fills and DecodeSproto
 * rewinds.
 */
using BenchmarkDotNet.Attributes;
using BenchmarkDotNet.Configs;
using Google.Protobuf;
using MessagePack;

namespace Kestrun.Benchmarks;

/// <summary>
/// Writes and reads a message with 250 moves, as the server sends it in a crowd. Each of the three formats writes the same
/// values into a buffer that is used again.
/// </summary>
[MemoryDiagnoser]
[GroupBenchmarksBy(BenchmarkLogicalGroupRule.ByCategory)]
[CategoriesColumn]
public class MessageBenchmarks
{
    private const int RECORDS = 250;
    /// <summary>
    /// The field names must equal the keys that Move.ToSproto inserts, and "records" the one that
    /// CreateMessages uses.
    /// </summary>
    private const string SCHEMA = """
        .Batch {
            records 0 : *Record
        }
        .Record {
            eid 0 : integer
            curx 1 : integer
            cury 2 : integer
            curz 3 : integer
            tarx 4 : integer
            tary 5 : integer
            tarz 6 : integer
            speed 7 : integer
            isSkilling 8 : boolean
            name 9 : string
        }

        """;

    private readonly SpTypeManager mTypes = SpTypeManager.Import(SCHEMA);
    private readonly SpStream mPlain = new(65536);
    private readonly SpStream mPacked = new(65536);
    private readonly SpStream mUnpacked = new(65536);
    private readonly byte[] mBuffer = new byte[65536];
    private readonly System.Buffers.ArrayBufferWriter<byte> mWriter = new(65536);
    private readonly MoveBatch mBatch = new() { records = [.. Enumerable.Range(0, RECORDS).Select(Move.Create)] };
    private readonly Protobuf.Batch mProtobuf = new();
    /// <summary>
    /// This and the tree stay null until CreateMessages sets them.
    /// </summary>
    private SpType mType = null!;
    private SpObject mTree = null!;
    private byte[] mProtobufBytes = [];
    private byte[] mMessagePackBytes = [];

    [GlobalSetup]
    public void CreateMessages()
    {
        mType = mTypes.GetType("Batch")!;
        // The same moves go into both trees in the same order, so that the sizes and sums can be
        // compared.
        SpObject records = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        foreach (Move move in mBatch.records)
        {
            records.Append(move.ToSproto());
            mProtobuf.Records.Add(move.ToProtobuf());
        }

        mTree = SpCache.Instance.GetCacheSpObj(SpCache.SEND);
        mTree.Insert("records", records);
        mProtobufBytes = mProtobuf.ToByteArray();
        mMessagePackBytes = MessagePackSerializer.Serialize(mBatch);
        // Fills mPlain, which the sproto benchmarks for reading and packing need even when
        // WriteSproto isn't measured.
        WriteSproto();
        // This line does more than print: the call of PackSproto in it fills mPacked, the input of
        // UnpackSproto. Without it, that benchmark would have nothing to unpack.
        Console.WriteLine($"// bytes: sproto {mPlain.Length}, packed {PackSproto()}; " +
            $"protobuf {mProtobufBytes.Length}; MessagePack {mMessagePackBytes.Length}");
        // Two comparisons are enough for three formats, as both have the sproto sum on one side. A
        // difference stops the setup before anything is measured.
        bool areEqual = ReadAndSumSproto() == ReadAndSumProtobuf() && ReadAndSumSproto() == ReadAndSumMessagePack();
        if (!areEqual)
            throw new InvalidOperationException("The formats contain different values.");
    }

    [Benchmark(Baseline = true), BenchmarkCategory("write")]
    public int WriteSproto()
    {
        mPlain.Reset();
        mTypes.Codec.Encode(mType, mTree, mPlain);
        return mPlain.Length;
    }

    [Benchmark, BenchmarkCategory("write")]
    public int WriteProtobuf()
    {
        // The span must have exactly the size of the message, so the size is calculated first, and
        // that is part of the measured time.
        int size = mProtobuf.CalculateSize();
        mProtobuf.WriteTo(mBuffer.AsSpan(0, size));
        return size;
    }

    [Benchmark, BenchmarkCategory("write")]
    public int WriteMessagePack()
    {
        // Sets the count back without clearing the old bytes, so that clearing isn't measured.
        mWriter.ResetWrittenCount();
        MessagePackSerializer.Serialize(mWriter, mBatch);
        return mWriter.WrittenCount;
    }

    /// <summary>
    /// The release of the tree belongs to the measured work, as each decoded tree has to be given
    /// back.
    /// </summary>
    [Benchmark(Baseline = true), BenchmarkCategory("read")]
    public void ReadSproto() => DecodeSproto().DestroyObj();

    /// <summary>
    /// Returning the message lets BenchmarkDotNet consume it, so the parsing can't be optimized
    /// away.
    /// </summary>
    [Benchmark, BenchmarkCategory("read")]
    public object ReadProtobuf() => Protobuf.Batch.Parser.ParseFrom(mProtobufBytes);

    [Benchmark, BenchmarkCategory("read")]
    public object ReadMessagePack() => MessagePackSerializer.Deserialize<MoveBatch>(mMessagePackBytes);

    [Benchmark(Baseline = true), BenchmarkCategory("read and use every value")]
    public long ReadAndSumSproto()
    {
        SpObject batch = DecodeSproto();
        long sum = 0;
        foreach (var (_, move) in batch["records"]!.AsTable()!)
        {
            // Each sum method must add the same terms, or the check in CreateMessages fails. The
            // first move gives 70,000,009,883: its ID 70,000,000,000, coordinates adding up to
            // 9,369, speed 500, 1 for isSkilling and 13 for the length of "Rune archer 0".
            sum += move!["eid"]!.AsLong() + move["curx"]!.AsLong() + move["cury"]!.AsLong() + move["curz"]!.AsLong() +
                move["tarx"]!.AsLong() + move["tary"]!.AsLong() + move["tarz"]!.AsLong() + move["speed"]!.AsInt() +
                (move["isSkilling"]!.AsBoolean() ? 1 : 0) + move["name"]!.AsString()!.Length;
        }

        // Only now, because the loop reads the values out of this tree.
        batch.DestroyObj();
        return sum;
    }

    [Benchmark, BenchmarkCategory("read and use every value")]
    public long ReadAndSumProtobuf()
    {
        long sum = 0;
        foreach (Protobuf.Record move in Protobuf.Batch.Parser.ParseFrom(mProtobufBytes).Records)
        {
            sum += move.Eid + move.Curx + move.Cury + move.Curz + move.Tarx + move.Tary + move.Tarz + move.Speed +
                (move.IsSkilling ? 1 : 0) + move.Name.Length;
        }

        return sum;
    }

    [Benchmark, BenchmarkCategory("read and use every value")]
    public long ReadAndSumMessagePack()
    {
        long sum = 0;
        foreach (Move move in MessagePackSerializer.Deserialize<MoveBatch>(mMessagePackBytes).records)
        {
            sum += move.eid + move.curx + move.cury + move.curz + move.tarx + move.tary + move.tarz + move.speed +
                (move.isSkilling ? 1 : 0) + move.name.Length;
        }

        return sum;
    }

    // Before a message is sent, most of its zero bytes are left out. The other formats have no such step.

    [Benchmark, BenchmarkCategory("pack")]
    public int PackSproto()
    {
        // Starts the output afresh, so that the returned length is that of one message.
        mPacked.Reset();
        SpPacker.Pack(mPlain, mPacked);
        return mPacked.Length;
    }

    [Benchmark, BenchmarkCategory("pack")]
    public int UnpackSproto()
    {
        mUnpacked.Reset();
        SpPacker.Unpack(mPacked, mUnpacked);
        return mUnpacked.Length;
    }

    /// <summary>
    /// The caller owns the returned tree and must call DestroyObj on it.
    /// </summary>
    private SpObject DecodeSproto()
    {
        // Goes back to the first byte, so that the same message can be decoded again and again.
        mPlain.Position = 0;
        return mTypes.Codec.Decode(mType, mPlain)!;
    }
}
