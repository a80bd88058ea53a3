/*
 * Checks how StreamCfgTool.ParseStream turns a row, a dictionary from column names to values, into
 * an object by writing to the fields of the same names. Each test passes only the columns it needs
 * and looks at the fields of AllFields afterwards. Values that can't be converted must end in an
 * InvalidDataException that begins with the field and the value.
 */
using Kestrun.Config;

namespace Kestrun.Tests.Config;

public class RecordFillingTests
{
    public sealed class AllFields
    {
        /// <summary>
        /// The 7 here and the text below differ from the defaults of their types, so a test can
        /// tell an untouched field from one that was overwritten with 0 or null.
        /// </summary>
        public int number = 7;
        public long big;
        public float real;
        public double exact;
        public bool flag;
        public string? text = "as made";
        public int[]? numbers;
        public float[]? reals;
        public string[]? texts;
        public float[][]? points;
        public HitBoxStruct[]? hits;
        public SelectType choice;
        public Version? alien;
    }

    /// <summary>
    /// Each row has a field, the value of its column and the expected result. Halves go to the even
    /// neighbour, so 2.5 becomes 2 but 3.5 becomes 4. An empty text and "[]" both become null, and
    /// a quotation mark inside a listed text needs no escape.
    /// </summary>
    public static TheoryData<string, object, object?> Conversions => new()
    {
        { "number", " -12 ", -12 },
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
    public void A_column_value_becomes_what_its_field_holds(string field, object value, object? expected)
    {
        var record = StreamCfgTool.ParseStream<AllFields>(new Dictionary<string, object?> { [field] = value });

        Assert.Equal(expected, typeof(AllFields).GetField(field)!.GetValue(record));
    }

    [Fact]
    public void Columns_without_a_field_and_fields_without_a_column_are_left_alone()
    {
        // "Number" differs from the field only in its case. If case were ignored, its 2 would
        // replace the 7. The null under the exact name must not overwrite the 7 either.
        var row = new Dictionary<string, object?> { ["unknown"] = 1, ["Number"] = 2, ["number"] = null };

        var record = StreamCfgTool.ParseStream<AllFields>(row);

        Assert.Equal((7, "as made"), (record.number, record.text));
    }

    [Fact]
    public void Frame_entries_are_read_from_json_and_keep_their_defaults()
    {
        var row = new Dictionary<string, object?>
        {
            ["hits"] = """[{"time":0.2,"flyParams":{"dis":3}},{"time":0.4,"hurtRate":2}]""",
        };

        var hits = StreamCfgTool.ParseStream<AllFields>(row).hits!;

        // The first entry has no hurtRate and keeps 1, while the second has no flyParams and keeps
        // null.
        Assert.Equal([(0.2f, 1f, 3f), (0.4f, 2f, null)], hits.Select(h => (h.time, h.hurtRate, h.flyParams?.dis)));
    }

    [Theory]
    [InlineData("numbers", "[1,x]")]
    [InlineData("texts", "[a]")]
    [InlineData("hits", "[{")]
    [InlineData("choice", "NOBODY")]
    [InlineData("alien", "1.0")]
    public void A_value_that_does_not_convert_names_its_field(string field, string value)
    {
        var row = new Dictionary<string, object?> { [field] = value };

        var error = Assert.Throws<InvalidDataException>(() => StreamCfgTool.ParseStream<AllFields>(row));

        Assert.StartsWith($"{field} can't be read from '{value}'", error.Message);
    }
}
