/*
 * Runs the sample game's Lua modules in a bare machine, without a client, and checks that they and
 * the server's .NET code understand each other's data. Values cross between the two sides as Lua
 * globals: a test sets some, runs a script and reads others back. Checks within a script are Lua
 * asserts, which Run turns into failures of the test.
 */
using Kestrun.Server;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>Tests the messages between the sample game's scripts and the server. Both read the same schemas.</summary>
[Collection("messages of scripts")]
public sealed class SampleMessageTests : IDisposable
{
    private readonly List<string> mErrors = [];
    /// <summary>
    /// xUnit creates an instance for each test, so no test sees the globals or loaded modules of
    /// another.
    /// </summary>
    private readonly LuaMachine mMachine;

    public SampleMessageTests()
    {
        mMachine = new LuaMachine(mErrors.Add);
        Lua3rdDLL.open(mMachine);
        foreach (string module in (string[])["base64", "schema", "events", "server"])
        {
            string code = File.ReadAllText($"{SampleContent.Folder}/scripts/lib/{module}.lua");
            // Code in package.preload runs only when the module is first required, so the modules
            // may be registered in any order. The line break before "end" keeps a comment in the
            // file's last line from swallowing it.
            Run($"package.preload.{module} = function() {code}\nend");
        }
    }

    public void Dispose() => mMachine.Close();

    [Fact]
    public void The_server_can_read_a_request_of_the_scripts()
    {
        using LuaTable globals = mMachine.GetGlobals();
        globals["text"] = LogicSchema.ReadSchemas();
        // "tag" and "body" are left global, so that the server's side below can read them.
        Run("""
            local core, base64 = require("sproto.core"), require("base64")
            local proto = core.newproto(require("schema").compile(text))
            tag, request, reply = core.protocol(proto, "move")
            assert(reply)
            body = core.pack(core.encode(request, { curpos = { x = 1, y = -2, z = 3 << 33 }, speed = 450 }))
            assert(base64.decode(base64.encode(body)) == body)
            """);

        var schema = new LogicSchema();
        // The message has no name in it. The server finds the protocol by the number that the
        // scripts got for "move".
        SpProtocol protocol = schema.FindProtocol(globals.Get<int>("tag"))!;
        SpObject arguments = schema.ReadRequest(protocol, globals.Get<byte[]>("body"));

        Assert.Equal("move", protocol.Name);
        Assert.Equal(450, arguments["speed"]!.AsInt());
        Assert.Equal(-2, arguments["curpos"]!["y"]!.AsInt());
        // 3 << 33 is 25769803776, which doesn't fit into 32 bits, so a side that cut the number
        // would be noticed.
        Assert.Equal(3L << 33, arguments["curpos"]!["z"]!.AsLong());
    }

    [Fact]
    public void Scripts_receive_their_events_from_the_server_and_log_an_unknown_one_once()
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("itemId", 7);
        using LuaTable globals = mMachine.GetGlobals();
        globals["eventNumber"] = ScriptEvents.ReadNumbers()[Server.ScriptEvent.Got];
        globals["record"] = new LogicSchema().EncodeAsText("Got", record);
        globals["resources"] = $"{SampleContent.Folder}/resources/";
        // The replaced client must exist before "server" is required, because that module puts its
        // onPush into the empty KxLuaCore. The unknown number is sent twice to show that only the
        // first one is logged.
        Run("""
            Engine = {}
            Kestrun = { KxLuaCore = {}, KxLuaHelper = {} }
            function Kestrun.KxLuaHelper.LoadResource(file) return { Text = io.open(resources .. file):read("a") } end
            local errors = {}
            function Kestrun.KxLuaHelper.LogError(text) errors[#errors + 1] = text end
            local itemIds = {}
            require("server").listen("Got", function(event) itemIds[#itemIds + 1] = event.itemId end)

            Kestrun.KxLuaCore.onPush(eventNumber, record)
            assert(#itemIds == 1 and itemIds[1] == 7)

            local UNKNOWN_EVENT = 99
            Kestrun.KxLuaCore.onPush(UNKNOWN_EVENT, record)
            Kestrun.KxLuaCore.onPush(UNKNOWN_EVENT, record)
            assert(#itemIds == 1)
            assert(#errors == 1)
            assert(errors[1] == "the server has sent an event with the unknown number 99", errors[1])
            """);
    }

    /// <summary>
    /// Base64 works on groups of three bytes. One and two bytes leave an incomplete group, which
    /// needs padding, and the last case adds the byte values 0 and 255.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData("f")]
    [InlineData("fo")]
    [InlineData("foo\0\xff")]
    public void Scripts_encode_and_decode_base64_in_the_same_way_as_dotnet(string characters)
    {
        // Latin1 turns each of these characters into one byte, so "\xff" becomes the single byte
        // 255. UTF-8 would make two bytes of it.
        byte[] bytes = System.Text.Encoding.Latin1.GetBytes(characters);
        using LuaTable globals = mMachine.GetGlobals();
        globals["bytes"] = new LuaBytes(bytes);
        globals["text"] = Convert.ToBase64String(bytes);

        Run("""
            local base64 = require("base64")
            assert(base64.encode(bytes) == text)
            assert(base64.decode(text) == bytes)
            """);
    }

    /// <summary>
    /// A failed assert in Lua makes the machine's Run return false, and the logged errors become
    /// the message of the test.
    /// </summary>
    private void Run(string code) => Assert.True(mMachine.Run(code), string.Join("\n", mErrors));
}
