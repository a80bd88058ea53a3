/*
 * Tests how StreamCfgTool.ParseStream creates a record from a row, which maps column names to
 * values. Each column is matched to a field by name, and its value is converted to the type of
 * that field. TestRecord has fields with and without defaults, so the tests can tell a value that
 * was set from one that was left alone.
 */
using Kestrun.Config;

namespace Kestrun.Tests.Config;

public class RecordFieldTests
{
    /// <summary>A record class with a field of each supported type, and one of a type that isn't supported.</summary>
    public sealed class TestRecord
    {
        public const int DEFAULT_NUMBER = 7;
        public const string DEFAULT_TEXT = "default";

        /// <summary>
        /// This default differs from 0, so a field that was skipped can be told from one that was
        /// set to 0.
        /// </summary>
        public int number = DEFAULT_NUMBER;
        public long big;
        public float real;
        public double exact;
        public bool flag;
        public string? text = DEFAULT_TEXT;
        public int[]? numbers;
        public float[]? reals;
        public string[]? texts;
        public float[][]? points;
        public HitBoxStruct[]? hits;
        public SelectType choice;
        public Version? unsupported;
    }

    /// <summary>For each case the name of the field, the value of the column and the expected value of the field.</summary>
    public static TheoryData<string, object, object?> Conversions => new()
    {
        { "number", " -12 ", -12 },
        // Halves are rounded to the next even number.
        { "number", 2.5, 2 },
        { "number", 3.5f, 4 },
        { "number", true, 1 },
        { "big", 5, 5L },
        { "real", "1.5", 1.5f },
        { "exact", false, 0.0 },
        { "flag", 2, true },
        { "flag", "fAlSe", false },
        { "text", 1.5f, "1.5" },
        { "text", "", null },
        { "numbers", "[1, 2]", new[] { 1, 2 } },
        { "numbers", "[]", null },
        { "reals", "[0.5,-1]", new[] { 0.5f, -1 } },
        { "texts", "[\"a\",\"b \"c\"]", new[] { "a", "b \"c" } },
        { "texts", "[]", null },
        { "points", "[[1,2],[3]]", new float[][] { [1, 2], [3] } },
        { "choice", 3, SelectType.TEATM },
        { "choice", "SELF", SelectType.SELF },
    };

    [Theory]
    [MemberData(nameof(Conversions))]
    public void A_column_value_is_converted_to_the_type_of_its_field(string field, object value, object? expected)
    {
        // The row has just the one column under test. Lists arrive as text: "[1, 2]" becomes two
        // numbers, whereas "[]" gives null and not an empty array, so users of a record have to
        // expect null. A quotation mark inside an item is kept even without a backslash, which
        // strict JSON would not allow.
        var record = StreamCfgTool.ParseStream<TestRecord>(new Dictionary<string, object?> { [field] = value });

        object? converted = typeof(TestRecord).GetField(field)!.GetValue(record);
        Assert.Equal(expected, converted);
    }

    [Fact]
    public void Fields_without_a_value_keep_their_defaults_and_unknown_columns_are_ignored()
    {
        // Names are case-sensitive, so the 2 under "Number" doesn't reach the field "number". The
        // null leaves the default of 7 in place, unlike an empty text, which sets a text field to
        // null.
        var row = new Dictionary<string, object?> { ["unknown"] = 1, ["Number"] = 2, ["number"] = null };

        var record = StreamCfgTool.ParseStream<TestRecord>(row);

        Assert.Equal(TestRecord.DEFAULT_NUMBER, record.number);
        Assert.Equal(TestRecord.DEFAULT_TEXT, record.text);
    }

    [Fact]
    public void A_list_of_hits_is_read_from_json_and_missing_values_keep_their_defaults()
    {
        var row = new Dictionary<string, object?>
        {
            ["hits"] = """[{"time":0.2,"flyParams":{"dis":3}},{"time":0.4,"hurtRate":2}]""",
        };

        // The first hit has no "hurtRate" and gets the default of 1. The second has no
        // "flyParams", so that object stays null.
        HitBoxStruct[] hits = StreamCfgTool.ParseStream<TestRecord>(row).hits!;

        Assert.Equal(2, hits.Length);
        Assert.Equal(0.2f, hits[0].time);
        Assert.Equal(1, hits[0].hurtRate);
        Assert.Equal(3, hits[0].flyParams!.dis);
        Assert.Equal(0.4f, hits[1].time);
        Assert.Equal(2, hits[1].hurtRate);
        Assert.Null(hits[1].flyParams);
    }

    [Theory]
    [InlineData("numbers", "[1,x]")]
    [InlineData("texts", "[a]")]
    [InlineData("hits", "[{")]
    [InlineData("choice", "NO_SUCH_TYPE")]
    [InlineData("unsupported", "1.0")]
    public void If_a_value_cannot_be_converted_the_error_names_the_field(string field, string value)
    {
        var row = new Dictionary<string, object?> { [field] = value };

        // Whatever goes wrong in the conversion, the caller sees one type of exception. This
        // includes a field whose type has no conversion at all, such as Version.
        var error = Assert.Throws<InvalidDataException>(() => StreamCfgTool.ParseStream<TestRecord>(row));

        // The field and the value come first in the message, so a wrong cell can be found in a
        // large table.
        Assert.StartsWith($"{field} can't be read from '{value}'", error.Message);
    }
}
