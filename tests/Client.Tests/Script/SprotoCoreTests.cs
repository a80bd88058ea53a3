using Kestrun.Tests.Net;
using Lua;

namespace Kestrun.Tests.Script;

[Collection("messages of scripts")]
public sealed class SprotoCoreTests : SprotoTest, IDisposable
{
    /// <summary>In which scripts compile their schemas.</summary>
    private const string COMPILED = """
        .field {
            name 0 : string
            buildin 1 : integer
            type 2 : integer
            tag 3 : integer
            array 4 : boolean
            key 5 : integer
        }
        .type {
            name 0 : string
            fields 1 : *field
        }
        .protocol {
            name 0 : string
            tag 1 : integer
            request 2 : integer
            response 3 : integer
        }
        .group {
            type 0 : *type
            protocol 1 : *protocol
        }

        """;

    private readonly List<string> mErrors = [];
    private readonly LuaMachine mMachine;

    public SprotoCoreTests()
    {
        mMachine = new LuaMachine(mErrors.Add);
        mMachine.Preload("sproto.core", SprotoCore.Opener);
        using LuaTable globals = mMachine.GetGlobals();
        globals["schema"] = new LuaBytes(Schema());
        Run("core = require('sproto.core') proto = core.newproto(schema) person = core.querytype(proto, 'Person')");
    }

    public void Dispose() => mMachine.Close();

    [Fact]
    public void Messages_come_back_as_they_went() => Run("""
        local sent = { name = "Ann", age = 1 << 40, married = true, scores = { 3, 4 }, friends = { { name = "好" }, { age = 5 } } }
        local text = core.encode(person, sent)
        local got = core.decode(person, text)
        assert(got.name == "Ann" and got.age == 1 << 40 and got.married and got.scores[2] == 4 and #got.friends == 2)
        assert(got.friends[1].name == "好" and math.type(got.friends[2].age) == "integer" and got.home == nil)
        local packed = core.pack(text)
        assert(#packed < #text and core.unpack(packed):sub(1, #text) == text)
        """);

    [Fact]
    public void A_header_is_read_into_a_table_that_is_there_and_tells_where_the_rest_begins() => Run("""
        local header = core.encode(person, { age = 10 / 2 })
        local place = { name = "old" }
        local got, size = core.decode(person, header .. core.encode(person, { name = "Ann" }), place)
        assert(got == place and place.age == 5 and place.name == "old" and size == #header)
        assert(not pcall(core.encode, person, { age = 2.5 }))
        """);

    [Fact]
    public void A_record_that_came_damaged_leaves_the_others() => Run("""
        local text = core.encode(person, { name = "Ann", friends = { { name = "Bo" }, { name = "Cid" }, { name = "Dee" } } })
        -- A word of the second one's says that there is a number where it has its name.
        local word = text:find("Cid", 1, true) - 6
        local got = core.decode(person, text:sub(1, word - 1) .. "\4" .. text:sub(word + 1))
        assert(got.name == "Ann" and #got.friends == 2 and got.friends[2].name == "Dee")
        """);

    [Fact]
    public void Scripts_and_client_read_each_other()
    {
        Run("text = core.encode(person, { name = 'Ann', age = 30, scores = { 1 } })");
        using LuaTable globals = mMachine.GetGlobals();
        byte[] bytes = globals.Get<byte[]>("text");
        SpObject read = Types.Codec.Decode("Person", new SpStream(bytes, 0, bytes.Length, bytes.Length))!;
        Assert.Equal(("Ann", 30), (read["name"]!.AsString(), read["age"]!.AsInt()));
    }

    [Fact]
    public void Protocols_are_found_by_name_and_tag() => Run("""
        local tag, request, response = core.protocol(proto, "greet")
        assert(tag == 7 and request and not response and core.protocol(proto, 7) == "greet" and not core.protocol(proto, 8))
        """);

    [Theory]
    [InlineData("core.encode(person, { name = 5 })", "the field name of type string can't hold 5")]
    [InlineData("core.decode(person, 'nonsense')", "the message isn't a valid Person")]
    [InlineData("assert(core.newproto('nonsense') == nil) error('none')", "none")]
    public void What_is_wrong_is_an_error_of_the_script(string code, string error)
    {
        Assert.False(mMachine.Run(code));
        Assert.Contains(error, Assert.Single(mErrors));
    }

    private void Run(string code) => Assert.True(mMachine.Run(code), string.Join("\n", mErrors));

    private static byte[] Schema()
    {
        SpObject group = NewTable(
            ("type", NewArray(NewTable(("name", "Person"), ("fields", NewArray(
                NewTable(("name", "name"), ("buildin", 2), ("tag", 0)),
                NewTable(("name", "age"), ("buildin", 0), ("tag", 1)),
                NewTable(("name", "married"), ("buildin", 1), ("tag", 2)),
                NewTable(("name", "friends"), ("type", 0), ("tag", 3), ("array", true)),
                NewTable(("name", "scores"), ("buildin", 0), ("tag", 5), ("array", true))))))),
            ("protocol", NewArray(NewTable(("name", "greet"), ("tag", 7), ("request", 0)))));
        SpTypeManager types = SpTypeManager.Import(COMPILED);
        var stream = new SpStream(4096);
        Assert.True(types.Codec.Encode(types.GetType("group"), group, stream));
        return stream.Buffer[..stream.Position];
    }
}
