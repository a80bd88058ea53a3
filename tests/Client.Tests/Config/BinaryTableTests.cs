using Kestrun.Config;
using Stream;

namespace Kestrun.Tests.Config;

public class BinaryTableTests
{
    [Fact]
    public void A_table_has_the_layout_that_other_tools_write_and_read()
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.Int);
        writer.AddColumn("name", StreamType.String);
        writer.AddRecord("1", [1, "ab"]);

        Assert.Equal(
            "00010000001E0000000201026964" + "05046E616D65" + "01000000" + "020000006162" + "140000000131",
            Convert.ToHexString(writer.ToArray()));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void What_is_read_from_a_table_and_written_again_is_the_same_byte_for_byte(bool isArray)
    {
        var bytes = AllTypes(isArray);

        var table = new StreamCfgData(bytes);
        var copy = new StreamCommonWriter(table.IsArray);
        foreach (var (name, type) in table.TypeList)
            copy.AddColumn(name, type);
        foreach (var (key, value) in table.GetAllObject())
        {
            var rows = value as List<StreamRow> ?? [(StreamRow)value];
            copy.AddRecord(key, [.. rows.Select(row => row.Values.ToArray())]);
        }

        Assert.Equal(bytes, copy.ToArray());
        Assert.True(table.IsCacheOver);
    }

    [Fact]
    public void A_record_leaves_the_undecoded_ones_when_somebody_asks_for_it()
    {
        var table = new StreamCfgData(Materials(3), nameof(MaterialConfig));

        var second = Assert.IsType<MaterialConfig>(table.GetConfig("2"));
        Assert.Equal((2, "material 2", null), (second.id, second.name, second.path));
        Assert.Null(table.GetConfig("4"));
        Assert.Null(table.GetConfig(""));
        Assert.Equal(["1", "3"], table.UnLoadList);
        Assert.False(table.IsCacheOver);

        Assert.Equal(["1", "3"], table.GetLeftConfig().Keys);
        Assert.True(table.IsCacheOver);
        Assert.Null(table.GetConfig("2"));
    }

    [Fact]
    public void All_records_of_a_table_are_new_ones()
    {
        var table = new StreamCfgData(Materials(2), nameof(MaterialConfig));
        var first = table.GetConfig("1");

        var all = table.GetAllConfig();

        Assert.Equal(["1", "2"], all.Keys);
        Assert.NotSame(first, all["1"]);
    }

    [Fact]
    public void Thousands_of_keys_are_each_found()
    {
        var table = new StreamCfgData(Materials(5000));

        for (int i = 1; i <= 5000; i++)
            Assert.Equal(i, ((StreamRow)table.GetObject(i.ToString())!)["id"]);
        Assert.Null(table.GetObject("5001"));
        Assert.Null(table.GetObject(new string('1', 300)));
    }

    [Fact]
    public void A_table_without_a_record_class_still_gives_its_rows()
    {
        var table = new StreamCfgData(Materials(1), "NoSuchConfig");

        Assert.Null(table.GetConfig("1"));
        Assert.Equal("material 1", ((StreamRow)table.GetObject("1")!)["name"]);
    }

    [Fact]
    public void An_empty_table_is_never_cache_over()
    {
        var table = new StreamCfgData(Materials(0), nameof(MaterialConfig));

        Assert.Empty(table.GetLeftConfig());
        Assert.False(table.IsCacheOver);
    }

    [Fact]
    public void One_record_that_cannot_be_read_takes_no_other_with_it()
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.String);
        writer.AddRecord("1", ["1"]);
        writer.AddRecord("2", ["two"]);
        writer.AddRecord("3", ["3"]);
        var table = new StreamCfgData(writer.ToArray(), nameof(MaterialConfig));

        var error = Assert.Throws<InvalidDataException>(() => table.GetLeftConfig());

        Assert.Contains("MaterialConfig '2': id can't be read from 'two'", error.Message);
        Assert.Equal(["1", "3"], table.GetLeftConfig().Keys);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_table_cut_short_anywhere_fails_with_a_clear_line(bool isArray)
    {
        var whole = AllTypes(isArray);
        for (int length = 0; length < whole.Length; length++)
            Assert.Contains("damaged table", Assert.Throws<InvalidDataException>(() => ReadAll(whole[..length])).Message);
    }

    /// <summary>Whatever single bytes say, reading ends, and ends with rows or with one kind of error.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_table_whose_bytes_lie_is_refused_or_read_but_never_hangs(bool isArray)
    {
        var whole = AllTypes(isArray);
        foreach (byte lie in new byte[] { 0, 1, 0x7F, 0x80, 0xFF })
        {
            for (int i = 0; i < whole.Length; i++)
            {
                var bytes = whole.ToArray();
                bytes[i] = lie;
                long before = GC.GetAllocatedBytesForCurrentThread();
                if (Record.Exception(() => ReadAll(bytes)) is { } error)
                    Assert.IsType<InvalidDataException>(error);
                Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1 << 20);
            }
        }
    }

    [Fact]
    public void A_key_or_column_that_stands_twice_is_an_error()
    {
        var twoKeys = Materials(2);
        twoKeys[^1] = (byte)'1';
        Assert.Contains("'1' occurs twice", Assert.Throws<InvalidDataException>(() => ReadAll(twoKeys)).Message);

        var writer = new StreamCommonWriter();
        writer.AddColumn("a", StreamType.Int);
        writer.AddColumn("b", StreamType.Int);
        var twoColumns = writer.ToArray();
        twoColumns[^1] = (byte)'a';
        Assert.Contains("'a' occurs twice", Assert.Throws<InvalidDataException>(() => ReadAll(twoColumns)).Message);
    }

    [Fact]
    public void The_writer_grows_as_needed_and_clones_what_was_written()
    {
        var writer = new StreamCfgWriter(1);
        writer.Write((string?)"");
        Assert.Equal(0, writer.Postion);
        writer.Write(new long[] { 7, -8 });
        writer.Write(12, (short)0x0102);
        Assert.Equal(16, writer.Postion);

        writer.Clone();

        Assert.Equal((16, 0, 17), (writer.Length, writer.Postion, writer.Buffer.Length));
        var reader = new StreamCfgReader(writer.Buffer, writer.Length);
        Assert.Equal(7, reader.ReadInt64(0));
        Assert.Equal(0x0102, reader.ReadInt16(12));
        Assert.Null(reader.ReadBytes(10, 7));
    }

    private static void ReadAll(byte[] bytes) => new StreamCfgData(bytes).GetAllObject();

    private static byte[] Materials(int count)
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.Int);
        writer.AddColumn("name", StreamType.String);
        writer.AddColumn("path", StreamType.String);
        for (int i = 1; i <= count; i++)
            writer.AddRecord(i.ToString(), [i, $"material {i}", ""]);
        return writer.ToArray();
    }

    private static byte[] AllTypes(bool isArray)
    {
        var writer = new StreamCommonWriter(isArray);
        foreach (var type in Enum.GetValues<StreamType>())
            writer.AddColumn(type.ToString(), type);
        object[] row = [-1, long.MaxValue, 0.5f, true, "云上的山谷", Math.PI];
        writer.AddRecord("1", row);
        writer.AddRecord("ключ", isArray ? [row, row] : [row]);
        return writer.ToArray();
    }
}
