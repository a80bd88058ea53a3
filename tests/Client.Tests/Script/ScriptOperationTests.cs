using Engine.Tests.Platform;
using Kestrun.Config;
using Lua;
using Stream;

namespace Kestrun.Tests.Script;

/// <summary>What scripts can ask of the client.</summary>
public sealed class ScriptOperationTests : ScriptHostTest
{
    private const string HELPER = "local H, R, P = Kestrun.KxLuaHelper, Kestrun.KxLuaResource, Kestrun.KxLuaPlatform\n";

    [Theory]
    [InlineData("H.GetMD5('')", "D41D8CD98F00B204E9800998ECF8427E")]
    [InlineData("H.IsSettingOn('SCENE_MASK')", "true")]
    [InlineData("H.IsSettingOn('ANYTHING')", "false")]
    [InlineData("H.GetTimeTickInUs() // 1000000 - H.GetTimeTick() // 1000 < 2", "true")]
    [InlineData("H.CreateKVData('a', 5).value", "5")]
    [InlineData("H.ReadText('/no/such/file')", "")]
    [InlineData("H.DeleteDirectory('') or H.DeleteDirectory('/') or H.ClearDirectory('/', false)", "false")]
    [InlineData("H.GetLogoTexture() == nil", "true")]
    [InlineData("select('#', R.GetDownloadedInfo())", "3")]
    [InlineData("R.DownLoadAbList({'', ''})", "0")]
    [InlineData("select('#', P.GetSDKLoginData())", "3")]
    [InlineData("P.IsHairScreen()", "false")]
    [InlineData("Kestrun.ConnectParams().prof", "0")]
    [InlineData("Kestrun.KxLuaCore.SendProto(5, nil)", "0")]
    [InlineData("type(require('cjson').encode) .. type(require('lpeg').P)", "functionfunction")]
    [InlineData("pcall(require, 'socket.core')", "false")]
    public void Operations_answer(string code, string expected)
    {
        StartScripts(HELPER + $"answer = tostring(({code}))");
        Assert.Equal(expected, Ask<string>("answer"));
        if (code.Contains("Directory"))
            Assert.Equal(3, Errors.Count);
    }

    [Theory]
    [InlineData("H.HttpPost(1, 'http://127.0.0.1/', {a = 5})", "KxLuaHelper.HttpPost: the table may hold only texts, not 5")]
    [InlineData("R.DownLoadAbList({{}})", "KxLuaResource.DownLoadAbList: the table may hold only texts")]
    [InlineData("H.SetConnectParam({})", "KxLuaHelper.SetConnectParam: argument 1: ConnectParams expected, got a table")]
    [InlineData("Kestrun.KxLuaCore.SendProto(5, '?')", "KxLuaCore.SendProto: FormatException")]
    public void Wrong_arguments_are_errors_of_the_script(string code, string error)
    {
        StartScripts(HELPER + $"fine, problem = pcall(function() {code} end)");
        Assert.Contains(error, Ask<string>("problem"));
    }

    [Fact]
    public void The_connection_is_chosen_by_a_copy()
    {
        StartScripts("""
            local H = Kestrun.KxLuaHelper
            local chosen = H.GetConnectParam()
            chosen.serverName, chosen.prof = "Kestrun", 2
            before = H.GetConnectParam().serverName == "Kestrun"
            H.SetConnectParam(chosen)
            """);
        Assert.False(Ask<bool>("before"));
        Assert.Equal(("Kestrun", 2), (ConnectHelper.connectParams.serverName, ConnectHelper.connectParams.prof));
    }

    [Fact]
    public void The_answer_to_a_request_comes_as_an_event()
    {
        using var server = new AnswerServer("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
        StartScripts($"Kestrun.KxLuaHelper.HttpPost(7, '{server.Address}', {{ name = 'Ann' }})");
        string heard = "";
        StepUntil(() => (heard += TakeCalls()).Contains("onEvent 30 7 hello"));
        Assert.EndsWith("name=Ann", server.Asked);
    }

    [Fact]
    public void Rows_of_tables_become_tables_of_the_scripts()
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.Int);
        writer.AddColumn("name", StreamType.String);
        writer.AddRecord("1", [1, "one"]);
        writer.AddRecord("2", [2, "two"]);
        var table = new StreamCfgData(writer.ToArray());
        Assert.Null(table.GetLuaConfig("1"));

        StartScripts("function describe(row) text = math.type(row.id) .. row.name end");
        using LuaTable globals = Scripts.Machine!.GetGlobals();
        globals.Get<LuaFunction>("describe").Call(table.GetLuaConfig("2"));
        Assert.Equal("integertwo", Ask<string>("text"));
        Assert.Null(table.GetLuaConfig("3"));
    }
}
