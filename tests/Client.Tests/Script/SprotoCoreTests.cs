/*
 * Runs the module "sproto.core" in a Lua machine of its own. The constructor registers the module,
 * passes it a schema compiled in C# and leaves core, proto and person as globals for the tests'
 * scripts. Many checks are asserts in Lua: a failed one makes the machine's Run return false, and
 * the helper Run then fails the test with the collected errors. One test decodes in C# what Lua
 * has encoded, so both sides must agree on the format.
 */
using Kestrun.Tests.Net;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>Tests the module "sproto.core", with which scripts encode and decode messages.</summary>
[Collection("messages of scripts")]
public sealed class SprotoCoreTests : SprotoTest, IDisposable
{
    /// <summary>The message types of a compiled schema, which is a message itself.</summary>
    private const string COMPILED_SCHEMA = """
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

    /// <summary>
    /// The machine adds its errors here. xUnit creates a new object for each test, so the list and
    /// the machine aren't shared between tests.
    /// </summary>
    private readonly List<string> mErrors = [];
    private readonly LuaMachine mMachine;

    public SprotoCoreTests()
    {
        mMachine = new LuaMachine(mErrors.Add);
        // This must come before the script below, whose require looks for the module.
        mMachine.RegisterModule("sproto.core", SprotoCore.Opener);
        using LuaTable globals = mMachine.GetGlobals();
        globals["schema"] = new LuaBytes(CompileSchema());
        // The variables are deliberately not local, because later calls of Run are separate chunks
        // and reach them only as globals.
        Run("core = require('sproto.core') proto = core.newproto(schema) person = core.querytype(proto, 'Person')");
    }

    public void Dispose() => mMachine.Close();

    /// <summary>
    /// The age 1 &lt;&lt; 40 doesn't fit into 32 bits, so it tests the large integers. The unpacked
    /// text may be longer than the original, so only its first #bytes bytes are compared.
    /// </summary>
    [Fact]
    public void A_decoded_message_has_the_same_content_as_the_original() => Run("""
        local message = { name = "Ann", age = 1 << 40, married = true, scores = { 3, 4 }, friends = { { name = "好" }, { age = 5 } } }
        local bytes = core.encode(person, message)

        local decoded = core.decode(person, bytes)
        assert(decoded.name == "Ann" and decoded.age == 1 << 40 and decoded.married)
        assert(decoded.scores[2] == 4 and decoded.home == nil)
        assert(#decoded.friends == 2 and decoded.friends[1].name == "好")
        assert(math.type(decoded.friends[2].age) == "integer")

        local packed = core.pack(bytes)
        assert(#packed < #bytes)
        assert(core.unpack(packed):sub(1, #bytes) == bytes)
        """);

    /// <summary>
    /// The second message stands directly behind the first. If it were read too, existing.name
    /// would be "Ann" and not "old". The returned size tells where the rest begins.
    /// </summary>
    [Fact]
    public void Decoding_can_fill_an_existing_table_and_returns_the_size_of_the_header() => Run("""
        -- Lua's division returns 5.0, which is accepted as an integer.
        local header = core.encode(person, { age = 10 / 2 })
        local rest = core.encode(person, { name = "Ann" })
        local existing = { name = "old" }

        local decoded, size = core.decode(person, header .. rest, existing)

        assert(decoded == existing)
        assert(existing.age == 5 and existing.name == "old")
        assert(size == #header)
        """);

    [Fact]
    public void A_number_with_a_fraction_does_not_fit_an_integer_field() =>
        Run("assert(not pcall(core.encode, person, { age = 2.5 }))");

    /// <summary>
    /// The changed byte leaves all lengths as they were, so the decoder can still find the record
    /// after the damaged one. Three friends become two, and "Dee" moves from index 3 to 2.
    /// </summary>
    [Fact]
    public void A_damaged_record_in_an_array_is_left_out() => Run("""
        local bytes = core.encode(person, { name = "Ann", friends = { { name = "Bo" }, { name = "Cid" }, { name = "Dee" } } })
        -- Before the letters of a name are 4 bytes with its length, and before these the 2 bytes of the name's word.
        -- The word 0 says that a text follows. A number n is stored as 2 * n + 2, so the word 4 is the number 1, which is no
        -- name. The two words differ only in their first byte.
        local position = bytes:find("Cid", 1, true) - 4 - 2
        local damaged = bytes:sub(1, position - 1) .. "\4" .. bytes:sub(position + 1)

        local decoded = core.decode(person, damaged)

        assert(decoded.name == "Ann")
        assert(#decoded.friends == 2 and decoded.friends[2].name == "Dee")
        """);

    [Fact]
    public void The_client_can_decode_a_message_of_the_scripts()
    {
        Run("bytes = core.encode(person, { name = 'Ann', age = 30, scores = { 1 } })");

        using LuaTable globals = mMachine.GetGlobals();
        // The message is fetched as bytes, because a conversion to text could change it.
        byte[] bytes = globals.Get<byte[]>("bytes");
        // Types is not built from CompileSchema, so the fields of Person need the same tags in
        // both schemas.
        SpObject decoded = Types.Codec.Decode("Person", new SpStream(bytes, 0, bytes.Length, bytes.Length))!;

        Assert.Equal("Ann", decoded["name"]!.AsString());
        Assert.Equal(30, decoded["age"]!.AsInt());
    }

    [Fact]
    public void Protocols_are_found_by_name_and_by_tag() => Run("""
        -- The schema gives "greet" the tag 7 and a request, but no response.
        local tag, request, response = core.protocol(proto, "greet")
        assert(tag == 7 and request and not response)

        assert(core.protocol(proto, 7) == "greet")
        assert(not core.protocol(proto, 8))
        """);

    [Fact]
    public void An_invalid_schema_is_nil() => Run("assert(core.newproto('nonsense') == nil)");

    [Theory]
    [InlineData("core.encode(person, { name = 5 })", "the field name of type string can't hold 5")]
    [InlineData("core.decode(person, 'nonsense')", "the message isn't a valid Person")]
    public void Invalid_messages_cause_an_error_in_the_script(string code, string expectedError)
    {
        // The helper Run can't be used here, since it asserts success.
        Assert.False(mMachine.Run(code));
        Assert.Contains(expectedError, Assert.Single(mErrors));
    }

    /// <summary>
    /// The arguments are evaluated from left to right, so the text is joined after the script has
    /// run and includes its errors.
    /// </summary>
    private void Run(string code) => Assert.True(mMachine.Run(code), string.Join("\n", mErrors));

    /// <summary>Returns a compiled schema with the type Person and the protocol "greet".</summary>
    private static byte[] CompileSchema()
    {
        // The numbers of the built-in types, and the index of the type Person in this schema.
        const int INTEGER = 0, BOOLEAN = 1, STRING = 2, PERSON = 0;
        // A field has either "buildin" or "type", which is an index into the list of types. With
        // PERSON, friends refers to the type that contains it. Tags may have gaps: 4 is not used.
        SpObject fields = NewArray(
            NewTable(("name", "name"), ("buildin", STRING), ("tag", 0)),
            NewTable(("name", "age"), ("buildin", INTEGER), ("tag", 1)),
            NewTable(("name", "married"), ("buildin", BOOLEAN), ("tag", 2)),
            NewTable(("name", "friends"), ("type", PERSON), ("tag", 3), ("array", true)),
            NewTable(("name", "scores"), ("buildin", INTEGER), ("tag", 5), ("array", true)));
        // The names must match those in COMPILED_SCHEMA. "greet" gets no response, which the test
        // of the protocols relies on.
        SpObject schema = NewTable(
            ("type", NewArray(NewTable(("name", "Person"), ("fields", fields)))),
            ("protocol", NewArray(NewTable(("name", "greet"), ("tag", 7), ("request", PERSON)))));

        SpTypeManager types = SpTypeManager.Import(COMPILED_SCHEMA);
        var stream = new SpStream(4096);
        Assert.True(types.Codec.Encode(types.GetType("group"), schema, stream));
        // Only the part up to Position has been written, so the unused rest of the 4096 bytes is
        // cut off.
        return stream.Buffer[..stream.Position];
    }
}
