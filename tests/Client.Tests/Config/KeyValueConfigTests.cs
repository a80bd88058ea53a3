/*
 * Tests the table of named settings that KeyValueConfig fills from JSON objects. Parse merges an
 * object into an empty table, and the getters convert a value to the requested type when it is
 * read.
 */
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Config;

public class KeyValueConfigTests
{
    [Fact]
    public void A_setting_can_be_read_as_any_type_to_which_it_can_be_converted()
    {
        // Spaces around a number are ignored, so " 12 " gives 12. A fraction is not rounded: 0.5
        // as an integer is an error, and the default value doesn't hide it.
        KeyValueConfig table = Parse("""{ "one": 1, "half": 0.5, "text": " 12 ", "no": false }""");

        Assert.Equal(1, table.GetInt("one", -1));
        Assert.Equal("1", table.GetValue("one"));
        Assert.Equal(1f, table.GetFloat("one"));
        Assert.True(table.GetBool("one"));

        Assert.Equal(0.5f, table.GetFloat("half"));
        Assert.Equal(12, table.GetInt("text", 0));
        Assert.False(table.GetBool("no"));
        Assert.Throws<FormatException>(() => table.GetInt("half", 0));
    }

    [Theory]
    [InlineData("--")]
    [InlineData("empty")]
    [InlineData("object")]
    [InlineData("null")]
    [InlineData("missing")]
    public void Without_a_usable_value_the_getters_return_their_default_values(string key)
    {
        // The key "--" marks a comment, so its text is not returned even though it is there.
        KeyValueConfig table = Parse("""{ "--": "a comment", "empty": "", "object": {}, "null": null }""");

        Assert.Equal(-1, table.GetInt(key, -1));
        Assert.Equal("", table.GetValue(key));
    }

    [Fact]
    public void A_missing_float_is_0_and_a_missing_flag_is_false()
    {
        KeyValueConfig table = Parse("{}");

        Assert.Equal(0, table.GetFloat("missing"));
        Assert.False(table.GetBool("missing"));
    }

    [Fact]
    public void A_list_that_begins_with_a_number_keeps_only_numbers()
    {
        KeyValueConfig table = Parse("""{ "numbers": [1, 2.5, "x", null], "nested": [[1], [2, 3]], "flags": [true, false] }""");

        // Without a requested type, whole numbers come out as long and others as double. GetFloats
        // converts both, and "x" and null are gone in either case.
        Assert.Equal([1L, 2.5], (List<object>)table.GetObj("numbers")!);
        Assert.Equal([1, 2.5f], table.GetFloats("numbers"));
        Assert.Equal([true, false], table.GetBools("flags"));
        Assert.Empty(table.GetInts("missing"));

        var nested = (List<object>)table.GetObj("nested")!;
        Assert.Equal([2L, 3L], (List<object>)nested[1]);
    }

    [Fact]
    public void Merge_adds_new_settings_but_does_not_replace_old_ones()
    {
        KeyValueConfig table = Parse("""{ "a": 1 }""");

        // The key "a" exists and keeps its 1, while "b" is new and is added.
        table.Merge(JObject.Parse("""{ "a": 2, "b": 3 }"""));

        Assert.Equal(1, table.GetInt("a", 0));
        Assert.Equal(3, table.GetInt("b", 0));
    }

    [Fact]
    public void SetValue_replaces_a_setting()
    {
        KeyValueConfig table = Parse("""{ "a": 1 }""");

        table.SetValue("a", "4");

        // The new value was given as text and is converted only here.
        Assert.Equal(4, table.GetInt("a", 0));
    }

    private static KeyValueConfig Parse(string json)
    {
        var table = new KeyValueConfig();
        table.Merge(JObject.Parse(json));
        return table;
    }
}
