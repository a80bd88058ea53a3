using Engine.Tests.Platform;
using Kestrun.Config;
using Lua;
using Stream;

namespace Kestrun.Tests.Script;

/// <summary>What scripts can ask of the client.</summary>
public sealed class ScriptOperationTests : ScriptHostTest
{
    private const string HELPER =
        "local H, R, P = Kestrun.KxLuaHelper, Kestrun.KxLuaResource, Kestrun.KxLuaPlatform\nlocal L = ListInt()\n";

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
    [InlineData("(function() local n = 0 for _ in pairs(package.preload) do n = n + 1 end return n end)()", "3")]
    [InlineData("L:Add(3) or L:AddRange({1, 2}) or L:Sort() or L:IndexOf(3)", "2")]
    [InlineData("L:AddRange({1, 2, 3}) or L:Insert(1, 9) or L:RemoveAll(function(x) return x < 3 end) + #L * 10", "22")]
    [InlineData("L:AddRange({1, 2, 3}) or L:Reverse() or L:RemoveRange(0, 1) or L:BinarySearch(9) < 0 and L:ToArray()[0]", "2")]
    [InlineData("L:Exists(function() return true end) or L:TrueForAll(function() return false end)", "true")]
    [InlineData("L:AddRange({4, 5}) or L:FindIndex(function(x) return x == 5 end) + L:FindLastIndex(function(x) return x > 3 end)", "2")]
    [InlineData("L:AsReadOnly().Count + L.Count + L:GetRange(0, 0).Count", "0")]
    public void Operations_answer(string code, string expected)
    {
        if (code.Contains("Directory"))
            ExpectErrors();
        StartScripts(HELPER + $"answer = tostring(({code}))");
        Assert.Equal(expected, Ask<string>("answer"));
        if (code.Contains("Directory"))
            Assert.Equal(3, Errors.Count);
    }

    [Fact]
    public void An_asset_that_does_not_exist_is_logged_with_the_line_that_asks_for_it()
    {
        var lines = new List<string>();
        Engine.Log.Received += line => lines.Add(line.Text);
        StartScripts("\nanswer = Kestrun.KxLuaHelper.LoadResource('UI/nothing.png', Engine.Texture) == nil");
        Assert.True(Ask<bool>("answer"));
        Step();
        string line = Assert.Single(lines, line => line.StartsWith("there is no asset \"UI/nothing.png\"", StringComparison.Ordinal));
        Assert.Matches("Main:\\d+: in main chunk", line);
    }

    [Fact]
    public void Scripts_find_the_clients_types_by_their_names()
    {
        StartScripts("""
            missing = ""
            for name in ([[
                Kestrun.UI.ShaderOutline Kestrun.UI.SpriteAsset Kestrun.UI.KxLinkText
                Kestrun.UI.KxLinkText.KxLinkClickEvent Kestrun.UI.KxSpriteGraphic Kestrun.Effect.PostEffect
                Kestrun.Effect.BloomEffect Kestrun.Effect.CatlikeBloomEffect Kestrun.Effect.RapidBlurEffect
                Kestrun.KxLuaCore Kestrun.KxLuaHelper Kestrun.KxLuaPlatform Kestrun.KxLuaResource Kestrun.KxLuaView
                Kestrun.KxLuaVoice Kestrun.KxEngineEvent Kestrun.UIEventTrigger Kestrun.KxLuaWrapper
                Kestrun.Game.PlayerBrief Kestrun.Game.EffectMgr Kestrun.Effect.ScreenEffect
                ListInt ListLong DictIntStr ListKeyValue Kestrun.ConnectParams
            ]]):gmatch("%S+") do
                local found = _G
                for part in name:gmatch("[^.]+") do found = found and found[part] end
                if not found then missing = missing .. name .. " " end
            end
            """);
        Assert.Equal("", Ask<string>("missing"));
    }

    [Fact]
    public void Scripts_slow_time_and_change_the_picture()
    {
        StartScripts("""
            function slow()
                local effects = Kestrun.Game.EffectMgr.Current
                effects:EnableBulletTime(0, 0.25)
                effects.screenEffect:EnableGrayScale(1, false)
                return effects.screenEffect.CurType == Kestrun.Effect.ScreenEffectType.None
            end
            """);
        Step();
        Assert.True(Ask<bool>("slow()"));
        Assert.Equal(0.25f, Engine.Time.Scale);
    }

    [Theory]
    [InlineData("DoSchemeLoginGame", "LoginGame")]
    [InlineData("DoSchemeEnterGame", "EnterGame")]
    public void Without_a_network_a_flow_of_the_game_starts_at_once(string operation, string flow)
    {
        StartScripts();
        TakeCalls();
        GlobalConstant.IS_NETWORK = false;
        Assert.True(Scripts.Machine!.Run($"Kestrun.KxLuaHelper.{operation}()"));
        GlobalConstant.IS_NETWORK = true;
        Assert.Contains($"onEvent 110 {flow}", TakeCalls());
    }

    [Theory]
    [InlineData("H.HttpPost(1, 'http://127.0.0.1/', {a = 5})", "KxLuaHelper.HttpPost: the table may hold only texts, not 5")]
    [InlineData("R.DownLoadAbList({{}})", "KxLuaResource.DownLoadAbList: the table may hold only texts")]
    [InlineData("R.DownLoadAbList(nil)", "KxLuaResource.DownLoadAbList: argument 1: a table expected, got nothing")]
    [InlineData("H.ReadText(nil)", "KxLuaHelper.ReadText: argument 1: a text expected, got nothing")]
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
        using var server = new FixedResponseServer("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
        StartScripts($"Kestrun.KxLuaHelper.HttpPost(7, '{server.Address}', {{ name = 'Ann' }})");
        string heard = "";
        Until(() => (heard += TakeCalls()).Contains("onEvent 30 7 hello"));
        Assert.EndsWith("name=Ann", server.LastRequest);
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
