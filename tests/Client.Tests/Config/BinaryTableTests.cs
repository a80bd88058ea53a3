/*
 * Checks the binary form of configuration tables from both sides: StreamCommonWriter turns columns
 * and records into bytes, and StreamCfgData opens such bytes and decodes rows or records on
 * request. The helpers at the end build the tables, which the tests read as they are, cut short or
 * with changed bytes. Damage has to surface as an InvalidDataException, whether it shows while the
 * table is opened or while it is decoded. The last test works one level lower, with single values
 * at byte positions.
 */
using Kestrun.Config;
using Stream;

namespace Kestrun.Tests.Config;

public class BinaryTableTests
{
    /// <summary>Other programs read and write these files, so no byte may change.</summary>
    [Fact]
    public void A_table_has_exactly_these_bytes()
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.Int);
        writer.AddColumn("name", StreamType.String);
        writer.AddRecord("1", [1, "ab"]);

        // Numbers have their lowest byte first. A name has its length before it, in one byte.
        string header = "00" + "01000000" + "1E000000" + "02"; // no array table, 1 record, index at 0x1E, 2 columns
        // The header takes 1 + 4 + 4 + 1 = 10 bytes and the columns 4 + 6 = 10, so the first row
        // starts at 20 = 0x14. The row has 4 + 4 + 2 = 10 bytes and ends at 30 = 0x1E, where the
        // index starts. A longer column name would move both offsets.
        string columns = "01" + "026964" + "05" + "046E616D65"; // Int "id", String "name"
        string row = "01000000" + "020000006162"; // 1, "ab" with its length in four bytes
        string index = "14000000" + "0131"; // row at 0x14, key "1"
        Assert.Equal(header + columns + row + index, Convert.ToHexString(writer.ToArray()));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_table_that_is_read_and_written_again_has_the_same_bytes(bool isArray)
    {
        byte[] bytes = CreateTableWithAllTypes(isArray);

        var table = new StreamCfgData(bytes);
        var copy = new StreamCommonWriter(table.IsArray);
        foreach ((string name, StreamType type) in table.TypeList)
            copy.AddColumn(name, type);
        foreach ((string key, object record) in table.GetAllObject())
        {
            // A key stands for a list of rows in an array table, but for a single row otherwise.
            // Both forms are passed on as an array of rows.
            List<StreamRow> rows = isArray ? (List<StreamRow>)record : [(StreamRow)record];
            copy.AddRecord(key, [.. rows.Select(row => row.Values.ToArray())]);
        }

        Assert.Equal(bytes, copy.ToArray());
        // The table knows that all records have been decoded.
        Assert.True(table.IsCacheOver);
    }

    [Fact]
    public void A_request_for_one_record_does_not_decode_the_others()
    {
        var table = new StreamCfgData(CreateMaterials(3), nameof(MaterialConfig));

        var second = Assert.IsType<MaterialConfig>(table.GetConfig("2"));
        Assert.Equal(2, second.id);
        Assert.Equal("material 2", second.name);
        // The cell holds an empty text, which leaves the field null rather than "".
        Assert.Null(second.path);
        Assert.Equal(["1", "3"], table.UnLoadList);
        Assert.False(table.IsCacheOver);

        // Only records that are still undecoded are returned, so "2" is missing here. A caller
        // that needs all of them has to keep those it got earlier.
        Assert.Equal(["1", "3"], table.GetLeftConfig().Keys);
        Assert.True(table.IsCacheOver);
        // GetLeftConfig has closed the table.
        Assert.Null(table.GetConfig("2"));
    }

    [Fact]
    public void GetAllConfig_creates_a_new_record_for_every_key()
    {
        var table = new StreamCfgData(CreateMaterials(2), nameof(MaterialConfig));
        KxConfig? earlierRecord = table.GetConfig("1");

        Dictionary<string, KxConfig> all = table.GetAllConfig();

        Assert.Equal(["1", "2"], all.Keys);
        Assert.NotSame(earlierRecord, all["1"]);
    }

    [Fact]
    public void Each_of_thousands_of_keys_is_found_and_no_other()
    {
        const int COUNT = 5000;
        // The length of a key is stored in one byte, so 255 is the limit. The longer key below
        // must simply not be found; cut to a byte, its length of 256 would become 0.
        const int MAX_KEY_LENGTH = byte.MaxValue;
        var table = new StreamCfgData(CreateMaterials(COUNT), nameof(MaterialConfig));

        for (int i = 1; i <= COUNT; i++)
            Assert.Equal(i, ((StreamRow)table.GetObject(i.ToString())!)["id"]);

        Assert.Null(table.GetConfig($"{COUNT + 1}"));
        Assert.Null(table.GetConfig(""));
        Assert.Null(table.GetObject($"{COUNT + 1}"));
        Assert.Null(table.GetObject(new string('1', MAX_KEY_LENGTH + 1)));
    }

    [Fact]
    public void A_table_without_a_record_class_has_rows_but_no_records()
    {
        var table = new StreamCfgData(CreateMaterials(1), "NoSuchConfig");

        Assert.Null(table.GetConfig("1"));
        Assert.Equal("material 1", ((StreamRow)table.GetObject("1")!)["name"]);
    }

    [Fact]
    public void An_empty_table_never_counts_as_decoded()
    {
        var table = new StreamCfgData(CreateMaterials(0), nameof(MaterialConfig));

        Assert.Empty(table.GetLeftConfig());
        // This holds even after GetLeftConfig, so waiting for IsCacheOver would not end for a
        // table without records.
        Assert.False(table.IsCacheOver);
    }

    [Fact]
    public void A_record_that_cannot_be_decoded_does_not_affect_the_others()
    {
        var writer = new StreamCommonWriter();
        // The column is text although the field is a number, so each value has to be converted:
        // "1" and "3" succeed, "two" fails.
        writer.AddColumn("id", StreamType.String);
        writer.AddRecord("1", ["1"]);
        writer.AddRecord("2", ["two"]);
        writer.AddRecord("3", ["3"]);
        var table = new StreamCfgData(writer.ToArray(), nameof(MaterialConfig));

        var error = Assert.Throws<InvalidDataException>(() => table.GetLeftConfig());
        Assert.Contains("MaterialConfig '2': id can't be read from 'two'", error.Message);

        // The second call leaves out the faulty record.
        Assert.Equal(["1", "3"], table.GetLeftConfig().Keys);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_incomplete_table_is_an_error_wherever_it_ends(bool isArray)
    {
        byte[] table = CreateTableWithAllTypes(isArray);

        // The index with the keys is at the end, so even a table that lacks one byte has an
        // incomplete last key.
        for (int length = 0; length < table.Length; length++)
        {
            byte[] incompleteTable = table[..length];
            var error = Assert.Throws<InvalidDataException>(() => ReadAll(incompleteTable));
            Assert.Contains("damaged table", error.Message);
        }
    }

    /// <summary>
    /// Whichever single byte is wrong, reading the table ends, either without an error or with an
    /// <see cref="InvalidDataException"/>, and never needs much memory.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_table_with_a_wrong_byte_can_always_be_read_safely(bool isArray)
    {
        // A wrong byte can make a count huge: 0x7F in the highest byte of the record count turns 2
        // records into more than 2 billion. Memory must not be reserved on the strength of such a
        // number alone.
        const int MAX_ALLOCATED_BYTES = 1 << 20;
        byte[] table = CreateTableWithAllTypes(isArray);

        foreach (byte wrongByte in new byte[] { 0, 1, 0x7F, 0x80, 0xFF })
        {
            for (int i = 0; i < table.Length; i++)
            {
                byte[] damagedTable = [.. table];
                damagedTable[i] = wrongByte;

                // This counter covers only the current thread and includes memory that has already
                // been collected, so neither parallel tests nor a garbage collection distort the
                // difference.
                long allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
                Exception? error = Record.Exception(() => ReadAll(damagedTable));
                long allocated = GC.GetAllocatedBytesForCurrentThread() - allocatedBefore;

                if (error is not null)
                    Assert.IsType<InvalidDataException>(error);
                Assert.InRange(allocated, 0, MAX_ALLOCATED_BYTES);
            }
        }
    }

    [Fact]
    public void A_key_that_occurs_twice_is_an_error()
    {
        byte[] table = CreateMaterials(2);
        // The last byte is the key "2".
        table[^1] = (byte)'1';

        var error = Assert.Throws<InvalidDataException>(() => ReadAll(table));
        Assert.Contains("'1' occurs twice", error.Message);
    }

    [Fact]
    public void A_column_that_occurs_twice_is_an_error()
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("a", StreamType.Int);
        // Both names have one letter, so a single changed byte makes them equal without disturbing
        // a length or an offset.
        writer.AddColumn("b", StreamType.Int);
        byte[] table = writer.ToArray();
        // Without records, the last byte is the name of the column "b".
        table[^1] = (byte)'a';

        var error = Assert.Throws<InvalidDataException>(() => ReadAll(table));
        Assert.Contains("'a' occurs twice", error.Message);
    }

    [Fact]
    public void The_writer_grows_its_buffer_and_Clone_cuts_it()
    {
        var writer = new StreamCfgWriter(capacity: 1);
        // An empty text needs no bytes.
        writer.Write((string?)"");
        Assert.Equal(0, writer.Postion);

        // The second value overwrites a part of the first one, so it doesn't move the position.
        const int TWO_LONGS = 2 * sizeof(long);
        writer.Write(new long[] { 7, -8 });
        // The second long fills bytes 8 to 15, so this changes only bytes 12 and 13, and the 7 in
        // bytes 0 to 7 stays readable.
        writer.Write(pos: 12, (short)0x0102);
        Assert.Equal(TWO_LONGS, writer.Postion);

        writer.Clone();
        Assert.Equal(TWO_LONGS, writer.Length);
        Assert.Equal(0, writer.Postion);
        // The buffer has one zero byte at its end.
        Assert.Equal(TWO_LONGS + 1, writer.Buffer.Length);

        // The reader gets the length separately because the buffer is one byte longer than the
        // data. The 7 bytes requested below at position 10 would end at 17, which fits into the
        // buffer but not into the 16 bytes of data, so the result is null.
        var reader = new StreamCfgReader(writer.Buffer, writer.Length);
        Assert.Equal(7, reader.ReadInt64(0));
        Assert.Equal(0x0102, reader.ReadInt16(12));
        // Only 6 bytes are left from there on.
        Assert.Null(reader.ReadBytes(TWO_LONGS - 6, len: 7));
    }

    private static void ReadAll(byte[] table) => new StreamCfgData(table).GetAllObject();

    /// <summary>Creates a table with the keys "1", "2" and so on.</summary>
    private static byte[] CreateMaterials(int count)
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.Int);
        writer.AddColumn("name", StreamType.String);
        writer.AddColumn("path", StreamType.String);
        for (int i = 1; i <= count; i++)
            writer.AddRecord(i.ToString(), [i, $"material {i}", ""]);
        return writer.ToArray();
    }

    private static byte[] CreateTableWithAllTypes(bool isArray)
    {
        var writer = new StreamCommonWriter(isArray);
        // Each member of StreamType becomes a column, so the row below needs one value for each,
        // in the same order. A new type needs a new value there.
        foreach (StreamType type in Enum.GetValues<StreamType>())
            writer.AddColumn(type.ToString(), type);
        object[] row = [-1, long.MaxValue, 0.5f, true, "云上的山谷", Math.PI];
        writer.AddRecord("1", row);
        writer.AddRecord("ключ", isArray ? [row, row] : [row]);
        return writer.ToArray();
    }
}
