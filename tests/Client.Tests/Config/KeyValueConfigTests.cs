using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Config;

public class KeyValueConfigTests
{
    [Fact]
    public void Settings_are_read_in_the_form_that_is_asked_for()
    {
        var table = Parse("""
            { "--": "a comment", "a": 1, "half": 0.5, "text": " 12 ", "no": false, "empty": "", "object": {}, "none": null }
            """);

        Assert.Equal((1, "1", 1f, true), (table.GetInt("a", -1), table.GetValue("a"), table.GetFloat("a"), table.GetBool("a")));
        Assert.Equal((0.5f, 12, false), (table.GetFloat("half"), table.GetInt("text", 0), table.GetBool("no")));
        foreach (string key in new[] { "--", "empty", "object", "none", "missing" })
            Assert.Equal((-1, ""), (table.GetInt(key, -1), table.GetValue(key)));
        Assert.Equal((0f, false), (table.GetFloat("missing"), table.GetBool("missing")));
        Assert.Throws<FormatException>(() => table.GetInt("half", 0));
    }

    [Fact]
    public void A_list_holds_the_kind_of_its_first_element()
    {
        var table = Parse("""{ "numbers": [1, 2.5, "x", null], "nested": [[1], [2, 3]], "flags": [true, false] }""");

        Assert.Equal([1L, 2.5], (List<object>)table.GetObj("numbers")!);
        Assert.Equal([1, 2.5f], table.GetFloats("numbers"));
        Assert.Equal([2L, 3L], (List<object>)((List<object>)table.GetObj("nested")!)[1]);
        Assert.Equal([true, false], table.GetBools("flags"));
        Assert.Empty(table.GetInts("missing"));
    }

    [Fact]
    public void What_is_merged_later_adds_keys_and_replaces_none()
    {
        var table = Parse("""{ "a": 1 }""");

        table.Merge(JObject.Parse("""{ "a": 2, "b": 3 }"""));
        Assert.Equal((1, 3), (table.GetInt("a", 0), table.GetInt("b", 0)));

        table.SetValue("a", "4");
        Assert.Equal(4, table.GetInt("a", 0));
    }

    private static KeyValueConfig Parse(string json)
    {
        var table = new KeyValueConfig();
        table.Merge(JObject.Parse(json));
        return table;
    }
}
