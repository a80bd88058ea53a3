/*
 * Checks how JsonHelper reads, converts, changes and deletes members of JSON data, and what
 * callers get when a member is missing or has the wrong type. Most tests parse a short text, call
 * the helper and compare either the value or the text from ToJson, which also fixes the order of
 * the members. Where the helper reports a problem instead of throwing, CountErrors looks for its
 * message, so both the fallback value and the report are part of the expected behaviour.
 */
using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;
using Xunit;

namespace Kestrun.Tests.Util;

public class JsonHelperTests : WorldTest
{
    // The messages for members of the wrong type.
    private const string NOT_A_FLOAT = "JsonHelper GetFloat 参数jsonData必须是int或者double类型";
    private const string NOT_AN_ARRAY = "JsonHelper GetArray 对应的key值不是array类型";
    private const string NOT_A_VECTOR = "JsonHelper:ConvertToVector3 failure";

    private static JsonValue Parse(string text) => JsonValue.Parse(text)!;

    [Fact]
    public void Members_are_read_as_the_type_that_the_caller_needs()
    {
        JsonValue data = Parse("""
            {
                "integer": 3, "fraction": 1.5, "flag": true, "date": "2026-01-02T03:04:05",
                "array": [1, 2.5, 3], "nothing": null
            }
            """);

        Assert.Equal(3, JsonHelper.GetInt(data, "integer"));
        Assert.Equal(3, JsonHelper.GetFloat(data, "integer"));
        Assert.Equal(1.5, JsonHelper.GetDouble(data, "fraction"));
        Assert.True(JsonHelper.GetBool(data, "flag"));
        // The date must come back as exactly the text it was, because some JSON readers turn such
        // a string into a date.
        Assert.Equal("2026-01-02T03:04:05", JsonHelper.GetString(data, "date"));
        Assert.Equal(new Vector3(1, 2.5f, 3), JsonHelper.GetVector3(data, "array"));
        Assert.Equal([1, 2.5f, 3], JsonHelper.GetFloatArray(data, "array")!);
        Assert.Equal<IEnumerable<string?>>(["1", "2.5", "3"], JsonHelper.ConvertStringArray(data, "array"));
        // An explicit null gives the same result as a missing member.
        Assert.Null(JsonHelper.GetString(data, "nothing"));
    }

    [Fact]
    public void An_integer_of_more_than_64_bits_is_read_as_a_double() =>
        Assert.Equal(1e20, JsonHelper.GetDouble(Parse("""{"n":100000000000000000000}"""), "n"));

    [Fact]
    public void Each_type_has_its_own_default_for_a_missing_member()
    {
        JsonValue data = Parse("{}");

        // Only the float getter returns -1; the int and double getters return 0. Switching a
        // caller from one to another therefore changes what it sees for a missing member.
        Assert.Equal(-1, JsonHelper.GetFloat(data, "k"));
        Assert.Equal(0, JsonHelper.GetInt(data, "k"));
        Assert.Equal(0, JsonHelper.GetDouble(data, "k"));
        Assert.False(JsonHelper.GetBool(data, "k"));
        Assert.Null(JsonHelper.GetString(data, "k"));
        Assert.Null(JsonHelper.GetObject(data, "k"));
        Assert.Null(JsonHelper.GetArray(data, "k"));
        Assert.Null(JsonHelper.GetIntArray(data, "k"));
        Assert.Equal(Vector3.Zero, JsonHelper.GetVector3(data, "k"));
    }

    [Fact]
    public void A_member_of_the_wrong_type_is_reported_and_converted_if_possible()
    {
        JsonValue data = Parse("""
            {
                "longInteger": 5000000000, "twoNumbers": [1, 2], "vectorObject": { "x": 1, "y": 2, "z": 3 }, "text": "x"
            }
            """);

        // An integer must fit into 32 bits.
        Assert.Equal(0, JsonHelper.GetFloat(data, "longInteger"));
        // A number that is too large gives 0 and a report, unlike a missing member, which gives
        // -1.
        Assert.Equal(1, CountErrors(NOT_A_FLOAT));

        Assert.Equal(Vector3.Zero, JsonHelper.GetVector3(data, "twoNumbers"));
        // The message names ConvertToVector3 although GetVector3 was called, so an array that is
        // too short is rejected in the conversion.
        Assert.Equal(1, CountErrors(NOT_A_VECTOR));

        // GetVector3 expects an array, but can also convert an object.
        Assert.Equal(new Vector3(1, 2, 3), JsonHelper.GetVector3(data, "vectorObject"));
        Assert.Equal(1, CountErrors(NOT_AN_ARRAY));

        // Not all getters fall back to a default: these two throw for a text, while GetIntArray,
        // which gets the value itself here, returns null.
        Assert.Throws<InvalidOperationException>(() => JsonHelper.GetBool(data, "text"));
        Assert.Throws<InvalidOperationException>(() => JsonHelper.GetFloatArray(data, "text"));
        Assert.Null(JsonHelper.GetIntArray(data["text"]));
    }

    /// <summary>
    /// Elements after the third are ignored, and coordinates that an object lacks become 0. Neither
    /// case counts as an error, though an array of only two numbers does.
    /// </summary>
    [Theory]
    [InlineData("[1,2,3,4]", 1, 2, 3)]
    [InlineData("""{"x":1}""", 1, 0, 0)]
    public void A_JsonValue_and_a_JToken_are_converted_to_the_same_vector(string text, float x, float y, float z)
    {
        Vector3 expected = new(x, y, z);

        Assert.Equal(expected, JsonHelper.ConvertToVector3(Parse(text)));
        Assert.Equal(expected, JsonHelper.ConvertToVector3(JToken.Parse(text)));
        Assert.Equal(0, CountErrors(NOT_A_VECTOR));
    }

    [Theory]
    [InlineData("[1,2]")]
    [InlineData("7")]
    public void A_value_that_isnt_a_vector_is_reported_and_converted_to_zero(string text)
    {
        Assert.Equal(Vector3.Zero, JsonHelper.ConvertToVector3(Parse(text)));
        Assert.Equal(Vector3.Zero, JsonHelper.ConvertToVector3(JToken.Parse(text)));
        // One report comes from the JsonValue and one from the JToken.
        Assert.Equal(2, CountErrors(NOT_A_VECTOR));
    }

    [Fact]
    public void SaveJsonData_creates_the_missing_objects_on_the_path()
    {
        JsonValue root = Parse("{}");

        JsonHelper.SaveJsonData(root, "a/b/c", 5);
        Assert.Equal("""{"a":{"b":{"c":5}}}""", root.ToJson());

        // Saving again replaces the value, even by one of another type, and "a/d" is added to the
        // existing object "a" without losing "b".
        JsonHelper.SaveJsonData(root, "a/b/c", "six");
        JsonHelper.SaveJsonData(root, "a/d", 0.5);
        Assert.Equal("""{"a":{"b":{"c":"six"},"d":0.5}}""", root.ToJson());
    }

    /// <summary>
    /// The member is last, first, alone, missing, or has a quote in its name that is escaped in the
    /// text. No comma may be left over in any of these cases.
    /// </summary>
    [Theory]
    [InlineData("""{"a":1,"b":2}""", "b", """{"a":1}""")]
    [InlineData("""{"b":2,"a":1}""", "b", """{"a":1}""")]
    [InlineData("""{"b":2}""", "b", "{}")]
    [InlineData("""{"a":1}""", "b", """{"a":1}""")]
    [InlineData("""{"q\"b":2,"a":1}""", "q\"b", """{"a":1}""")]
    public void DeleteKey_returns_a_copy_without_the_member(string text, string key, string expected) =>
        Assert.Equal(expected, JsonHelper.DeleteKey(Parse(text), key)!.ToJson());

    [Fact]
    public void DeleteKey_marks_the_member_as_deleted_in_the_original_object()
    {
        JsonValue data = Parse("""{"a":1,"b":2}""");

        JsonHelper.DeleteKey(data, "b");

        // The original object is changed as well: its value is replaced by this text. Callers must
        // go on with the returned copy.
        Assert.Equal("[b] deleted", JsonHelper.GetString(data, "b"));
    }

    [Fact]
    public void Members_at_any_depth_can_be_deleted_in_any_order()
    {
        const string TEXT = """{"a":1,"b":{"c":2,"d":{"e":3,"f":4,"g":5}},"h":6}""";
        // "missing/x" has no parent, and "h/deeper" leads through the number 6, so neither may
        // change anything or stop the other deletions.
        string[] paths = ["a", "b/c", "b/d/e", "missing/x", "b/d/f", "h/deeper"];

        // The text is parsed anew for each order, because deleting also changes the object that is
        // passed in.
        foreach (string[] order in new string[][] { paths, [.. Enumerable.Reverse(paths)] })
            Assert.Equal("""{"b":{"d":{"g":5}},"h":6}""", JsonHelper.DeleteKeyPaths(Parse(TEXT), order)!.ToJson());
    }

    [Fact]
    public void Array_elements_are_found_and_removed_by_the_value_of_a_member()
    {
        JsonValue data = Parse("""[{"id":1},null,{"id":"2"},{"id":3}]""");

        // The null element is skipped but keeps its place, so the match is at index 2, not 1.
        Assert.Equal(2, JsonHelper.GetArrDataIndex(data, "id", "2"));
        Assert.Equal(-1, JsonHelper.GetArrDataIndex(data, "id", "9"));

        // Values are compared as text: "1" and "3" match the numbers 1 and 3, just as "2" matches
        // a string above.
        Assert.Equal("""[null,{"id":"2"}]""", JsonHelper.DeleteArrKey(data, ["1", "3"], "id").ToJson());
        // Without keys there is no copy, so changes to the result would also change the data.
        Assert.Same(data, JsonHelper.DeleteArrKey(data, [], "id"));
    }

    [Fact]
    public void A_text_resource_is_read_as_a_dictionary_of_its_members()
    {
        ResourceHelper.Loader = (path, _, _) => path switch
        {
            "good.txt" => new TextAsset("good", """{"b":[1],"a":2}"""u8.ToArray()),
            "bad.txt" => new TextAsset("bad", """{"b":"""u8.ToArray()),
            _ => null,
        };

        Assert.Equal(["b", "a"], JsonHelper.ParseJsonFile("good.txt").Keys);
        Assert.Equal(2, (int)JsonHelper.ParseJsonFileEx("good.txt")["a"]);

        // The loader returns null for this path, which gives an empty dictionary rather than null.
        Assert.Empty(JsonHelper.ParseJsonFile("missing.txt"));

        Assert.Empty(JsonHelper.ParseJsonFile("bad.txt"));
        Assert.Empty(JsonHelper.ParseJsonFileEx("bad.txt"));
        // The space after the method's name keeps this message apart from that of ParseJsonFileEx,
        // so each is counted once.
        Assert.Equal(1, CountErrors("JsonHelper: ParseJsonFile bad.txt error "));
        Assert.Equal(1, CountErrors("JsonHelper: ParseJsonFileEx bad.txt error "));
    }
}
