using Kestrun.Server;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>The sample game's scripts speak with the server in the schemas that both read.</summary>
[Collection("messages of scripts")]
public sealed class SampleMessageTests : IDisposable
{
    private readonly List<string> mErrors = [];
    private readonly LuaMachine mMachine;

    public SampleMessageTests()
    {
        mMachine = new LuaMachine(mErrors.Add);
        Lua3rdDLL.open(mMachine);
        foreach (string script in (string[])["base64", "schema", "events", "server"])
            Run($"package.preload.{script} = function() {File.ReadAllText($"{SampleContent.Folder}/scripts/lib/{script}.lua")}\nend");
    }

    public void Dispose() => mMachine.Close();

    [Fact]
    public void What_they_write_the_server_reads()
    {
        using LuaTable globals = mMachine.GetGlobals();
        globals["text"] = LogicSchema.ReadSchemas();
        Run("""
            local core, base64 = require("sproto.core"), require("base64")
            local proto = core.newproto(require("schema").compile(text))
            tag, request, reply = core.protocol(proto, "move")
            assert(reply)
            body = core.pack(core.encode(request, { curpos = { x = 1, y = -2, z = 3 << 33 }, speed = 450 }))
            assert(base64.decode(base64.encode(body)) == body)
            """);
        var schema = new LogicSchema();
        SpProtocol move = schema.FindProtocol(globals.Get<int>("tag"))!;
        SpObject args = schema.ReadRequest(move, globals.Get<byte[]>("body"));
        Assert.Equal(("move", 450, 3L << 33, -2),
            (move.Name, args["speed"]!.AsInt(), args["curpos"]!["z"]!.AsLong(), args["curpos"]!["y"]!.AsInt()));
    }

    [Fact]
    public void They_hear_of_what_the_server_leaves_to_them_and_log_what_nobody_knows()
    {
        SpObject thing = ProtoHelper.GetObj();
        thing.Insert("itemId", 7);
        using LuaTable globals = mMachine.GetGlobals();
        globals["number"] = ScriptEvents.ReadNumbers()[Server.ScriptEvent.Got];
        globals["record"] = new LogicSchema().EncodeAsText("Got", thing);
        globals["resources"] = $"{SampleContent.Folder}/resources/";
        Run("""
            local heard = ""
            Engine = {}
            Kestrun = { KxLuaCore = {}, KxLuaHelper = {} }
            function Kestrun.KxLuaHelper.LoadResource(file) return { Text = io.open(resources .. file):read("a") } end
            function Kestrun.KxLuaHelper.LogError(text) heard = heard .. text end

            require("server").listen("Got", function(got) heard = heard .. got.itemId .. " " end)
            Kestrun.KxLuaCore.onPush(number, record)
            Kestrun.KxLuaCore.onPush(99, record)
            Kestrun.KxLuaCore.onPush(99, record)
            assert(heard == "7 the server tells of something with the number 99, which nobody knows", heard)
            """);
    }

    [Theory]
    [InlineData("")]
    [InlineData("f")]
    [InlineData("fo")]
    [InlineData("foo\0\xff")]
    public void Bytes_become_the_text_that_everybody_knows(string bytes)
    {
        string text = Convert.ToBase64String(System.Text.Encoding.Latin1.GetBytes(bytes));
        using LuaTable globals = mMachine.GetGlobals();
        globals["bytes"] = new LuaBytes(System.Text.Encoding.Latin1.GetBytes(bytes));
        Run($"local base64 = require('base64') assert(base64.encode(bytes) == '{text}' and base64.decode('{text}') == bytes)");
    }

    private void Run(string code) => Assert.True(mMachine.Run(code), string.Join("\n", mErrors));
}
