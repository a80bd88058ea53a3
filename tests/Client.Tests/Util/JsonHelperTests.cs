using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;
using Xunit;

namespace Kestrun.Tests.Util;

public class JsonHelperTests : WorldTest
{
    private static JsonValue Json(string text) => JsonValue.Parse(text)!;

    [Fact]
    public void Members_are_read_by_their_type()
    {
        JsonValue data = Json("""{"i":3,"f":1.5,"b":true,"s":"2026-01-02T03:04:05","a":[1,2.5,3],"n":null}""");
        Assert.Equal(3, JsonHelper.GetInt(data, "i"));
        Assert.Equal(3, JsonHelper.GetFloat(data, "i"));
        Assert.Equal(1.5, JsonHelper.GetDouble(data, "f"));
        Assert.True(JsonHelper.GetBool(data, "b"));
        Assert.Equal("2026-01-02T03:04:05", JsonHelper.GetString(data, "s"));
        Assert.Equal(new Vector3(1, 2.5f, 3), JsonHelper.GetVector3(data, "a"));
        Assert.Equal([1, 2.5f, 3], JsonHelper.GetFloatArray(data, "a")!);
        Assert.Equal("1 2.5 3", string.Join(" ", JsonHelper.ConvertStringArray(data, "a")!));
        Assert.Null(JsonHelper.GetString(data, "n"));
    }

    [Fact]
    public void An_integer_beyond_64_bits_is_read_as_a_broken_number() =>
        Assert.Equal(1e20, JsonHelper.GetDouble(Json("""{"n":100000000000000000000}"""), "n"));

    [Fact]
    public void A_missing_member_has_a_default_of_its_own()
    {
        JsonValue data = Json("{}");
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
    public void A_member_of_the_wrong_kind_is_logged()
    {
        JsonValue data = Json("""{"big":5000000000,"short":[1,2],"v":{"x":1,"y":2,"z":3},"s":"x"}""");

        Assert.Equal(0, JsonHelper.GetFloat(data, "big"));
        Assert.Equal(1, CountErrors("JsonHelper GetFloat 参数jsonData必须是int或者double类型"));
        Assert.Equal(Vector3.Zero, JsonHelper.GetVector3(data, "short"));
        Assert.Equal(1, CountErrors("JsonHelper:ConvertToVector3 failure"));
        Assert.Equal(new Vector3(1, 2, 3), JsonHelper.GetVector3(data, "v"));
        Assert.Equal(1, CountErrors("JsonHelper GetArray 对应的key值不是array类型"));
        Assert.Throws<InvalidOperationException>(() => JsonHelper.GetBool(data, "s"));
        Assert.Throws<InvalidOperationException>(() => JsonHelper.GetFloatArray(data, "s"));
        Assert.Null(JsonHelper.GetIntArray(data["s"]));
    }

    [Theory]
    [InlineData("[1,2,3,4]", 1, 2, 3)]
    [InlineData("""{"x":1}""", 1, 0, 0)]
    [InlineData("[1,2]", 0, 0, 0)]
    [InlineData("7", 0, 0, 0)]
    public void Both_kinds_of_JSON_give_the_same_vector(string text, float x, float y, float z)
    {
        bool isVector = new Vector3(x, y, z) != Vector3.Zero;
        Assert.Equal(new Vector3(x, y, z), JsonHelper.ConvertToVector3(Json(text)));
        Assert.Equal(new Vector3(x, y, z), JsonHelper.ConvertToVector3(JToken.Parse(text)));
        Assert.Equal(isVector ? 0 : 2, CountErrors("JsonHelper:ConvertToVector3 failure"));
    }

    [Fact]
    public void Saving_makes_the_objects_on_the_way()
    {
        JsonValue root = Json("{}");
        JsonHelper.SaveJsonData(root, "a/b/c", 5);
        Assert.Equal("""{"a":{"b":{"c":5}}}""", root.ToJson());
        JsonHelper.SaveJsonData(root, "a/b/c", "six");
        JsonHelper.SaveJsonData(root, "a/d", 0.5);
        Assert.Equal("""{"a":{"b":{"c":"six"},"d":0.5}}""", root.ToJson());
    }

    [Theory]
    [InlineData("""{"a":1,"b":2}""", "b", """{"a":1}""")]
    [InlineData("""{"b":2,"a":1}""", "b", """{"a":1}""")]
    [InlineData("""{"b":2}""", "b", "{}")]
    [InlineData("""{"a":1}""", "b", """{"a":1}""")]
    [InlineData("""{"q\"b":2,"a":1}""", "q\"b", """{"a":1}""")]
    public void Deleting_a_member_gives_a_copy_without_it(string text, string key, string expected) =>
        Assert.Equal(expected, JsonHelper.DeleteKey(Json(text), key)!.ToJson());

    [Fact]
    public void The_object_that_lost_a_member_keeps_a_mark()
    {
        JsonValue data = Json("""{"a":1,"b":2}""");
        JsonHelper.DeleteKey(data, "b");
        Assert.Equal("[b] deleted", JsonHelper.GetString(data, "b"));
    }

    [Fact]
    public void Deletions_at_every_depth_hold_whatever_their_order()
    {
        const string TEXT = """{"a":1,"b":{"c":2,"d":{"e":3,"f":4,"g":5}},"h":6}""";
        string[] paths = ["a", "b/c", "b/d/e", "nowhere/x", "b/d/f", "h/deeper"];
        foreach (string[] order in new string[][] { paths, [.. Enumerable.Reverse(paths)] })
            Assert.Equal("""{"b":{"d":{"g":5}},"h":6}""", JsonHelper.DeleteKeyPaths(Json(TEXT), order)!.ToJson());
    }

    [Fact]
    public void Elements_are_found_and_left_out_by_a_member()
    {
        JsonValue data = Json("""[{"id":1},null,{"id":"2"},{"id":3}]""");
        Assert.Equal(2, JsonHelper.GetArrDataIndex(data, "id", "2"));
        Assert.Equal(-1, JsonHelper.GetArrDataIndex(data, "id", "9"));
        Assert.Equal("""[null,{"id":"2"}]""", JsonHelper.DeleteArrKey(data, ["1", "3"], "id").ToJson());
        Assert.Same(data, JsonHelper.DeleteArrKey(data, [], "id"));
    }

    [Fact]
    public void Text_resources_become_dictionaries()
    {
        ResourceHelper.Loader = (path, _, _) => path switch
        {
            "good.txt" => new TextAsset("good", """{"b":[1],"a":2}"""u8.ToArray()),
            "bad.txt" => new TextAsset("bad", """{"b":"""u8.ToArray()),
            _ => null,
        };
        Assert.Equal(["b", "a"], JsonHelper.ParseJsonFile("good.txt").Keys);
        Assert.Equal(2, (int)JsonHelper.ParseJsonFileEx("good.txt")["a"]);
        Assert.Empty(JsonHelper.ParseJsonFile("missing.txt"));
        Assert.Empty(JsonHelper.ParseJsonFile("bad.txt"));
        Assert.Empty(JsonHelper.ParseJsonFileEx("bad.txt"));
        Assert.Equal(1, CountErrors("JsonHelper: ParseJsonFile bad.txt error "));
        Assert.Equal(1, CountErrors("JsonHelper: ParseJsonFileEx bad.txt error "));
    }
}
