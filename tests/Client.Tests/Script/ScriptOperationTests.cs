/*
 * Runs short Lua scripts in the started client and checks what its classes and functions return,
 * which errors they raise and which events they cause. Most tests pass their code to StartScripts,
 * which returns after the entry module has run, so the code leaves its outcome in global variables
 * that Evaluate reads. Evaluate runs as a chunk of its own and can't see the locals of the entry
 * module. Events are read with TakeCalls, which also empties the record.
 */
using Engine.Tests.Platform;
using Kestrun.Config;
using Lua;
using Stream;

namespace Kestrun.Tests.Script;

/// <summary>Tests the classes and functions of the client that scripts can use.</summary>
public sealed class ScriptOperationTests : ScriptHostTest
{
    /// <summary>
    /// The text ends with a line break, so appended code starts on a new line. The names are locals
    /// and reach only code in the same chunk. Each start creates a new, empty list.
    /// </summary>
    private const string SHORT_NAMES = """
        local helper, resources, platform = Kestrun.KxLuaHelper, Kestrun.KxLuaResource, Kestrun.KxLuaPlatform
        local list = ListInt()

        """;

    /// <summary>
    /// In the clock case, microseconds and milliseconds are both cut to whole seconds, and a
    /// difference of 1 is accepted because a second may end between the two readings. The missing
    /// file gives an empty text and not nil, which would appear as "nil".
    /// </summary>
    [Theory]
    [InlineData("helper.GetMD5('')", "D41D8CD98F00B204E9800998ECF8427E")]
    [InlineData("helper.IsSettingOn('SCENE_MASK')", "true")]
    [InlineData("helper.IsSettingOn('ANYTHING')", "false")]
    [InlineData("helper.GetTimeTickInUs() // 1000000 - helper.GetTimeTick() // 1000 < 2", "true")]
    [InlineData("helper.CreateKVData('a', 5).value", "5")]
    [InlineData("helper.ReadText('/no/such/file')", "")]
    [InlineData("helper.GetLogoTexture() == nil", "true")]
    [InlineData("resources.DownLoadAbList({'', ''})", "0")]
    [InlineData("platform.IsHairScreen()", "false")]
    [InlineData("Kestrun.ConnectParams().prof", "0")]
    [InlineData("Kestrun.KxLuaCore.SendProto(5, nil)", "0")]
    public void Functions_of_the_client_return_their_results(string expression, string expected)
    {
        // The inner parentheses cut the expression to its first result. The text also tells number
        // types apart: the integer 5 becomes "5", while a float would become "5.0".
        StartScripts(SHORT_NAMES + $"result = tostring(({expression}))");

        Assert.Equal(expected, Evaluate<string>("result"));
    }

    [Theory]
    [InlineData("resources.GetDownloadedInfo()", 3)]
    [InlineData("platform.GetSDKLoginData()", 3)]
    public void Functions_can_return_several_results(string expression, int resultCount)
    {
        // select('#') counts nil results too, so the number is right even if some of the results
        // have no value.
        StartScripts(SHORT_NAMES + $"resultCount = select('#', {expression})");

        Assert.Equal(resultCount, Evaluate<int>("resultCount"));
    }

    [Fact]
    public void Deleting_the_root_of_a_disk_or_an_empty_path_is_refused()
    {
        ExpectErrors();
        // "or" goes on only after a false result, so the second and third calls run only if the
        // calls before them were refused.
        StartScripts(SHORT_NAMES + """
            isDeleted = helper.DeleteDirectory('') or helper.DeleteDirectory('/') or helper.ClearDirectory('/', false)
            """);

        Assert.False(Evaluate<bool>("isDeleted"));
        Assert.Equal(3, Errors.Count);
    }

    [Fact]
    public void Scripts_can_load_exactly_three_modules_that_are_not_written_in_Lua()
    {
        StartScripts("""
            assert(type(require("cjson").encode) == "function")
            assert(type(require("lpeg").P) == "function")
            assert(type(require("sproto.core").encode) == "function")
            assert(not pcall(require, "socket.core"))
            moduleCount = 0
            for _ in pairs(package.preload) do moduleCount = moduleCount + 1 end
            """);

        // The count finds a preloaded module that the checks by name don't mention.
        Assert.Equal(3, Evaluate<int>("moduleCount"));
    }

    /// <summary>
    /// Positions in the list start at 0, unlike in Lua tables. For example, {1, 2, 3} becomes {1,
    /// 9, 2, 3} after Insert(1, 9). RemoveAll then takes out 1 and 2 and returns 2, and 9 and 3
    /// remain. On an empty list, Exists is false and TrueForAll is true, whatever the function
    /// returns.
    /// </summary>
    [Theory]
    [InlineData("list:Add(3) list:AddRange({1, 2}) list:Sort() return list:IndexOf(3)", "2")]
    [InlineData("list:AddRange({1, 2, 3}) list:Insert(1, 9) return list:RemoveAll(function(x) return x < 3 end)", "2")]
    [InlineData("list:AddRange({1, 2, 3}) list:Insert(1, 9) list:RemoveAll(function(x) return x < 3 end) return #list", "2")]
    [InlineData("list:AddRange({1, 2, 3}) list:Reverse() list:RemoveRange(0, 1) return list:ToArray()[0]", "2")]
    [InlineData("list:AddRange({1, 2}) return list:BinarySearch(9) < 0", "true")]
    [InlineData("return list:Exists(function() return true end)", "false")]
    [InlineData("return list:TrueForAll(function() return false end)", "true")]
    [InlineData("list:AddRange({4, 5}) return list:FindIndex(function(x) return x == 5 end)", "1")]
    [InlineData("list:AddRange({4, 5}) return list:FindLastIndex(function(x) return x > 3 end)", "1")]
    [InlineData("return list:AsReadOnly().Count + list.Count + list:GetRange(0, 0).Count", "0")]
    public void Scripts_can_use_the_methods_of_a_list(string functionBody, string expected)
    {
        // The body becomes a function that is called at once, so a case can hold several
        // statements and a return.
        StartScripts(SHORT_NAMES + $"result = tostring((function() {functionBody} end)())");

        Assert.Equal(expected, Evaluate<string>("result"));
    }

    [Fact]
    public void A_warning_about_a_missing_asset_contains_the_line_of_the_script()
    {
        var lines = new List<string>();
        // The handler is added before the start, because the script makes its call while
        // StartScripts waits.
        Engine.Log.Received += line => lines.Add(line.Text);

        StartScripts("\nisMissing = Kestrun.KxLuaHelper.LoadResource('UI/nothing.png', Engine.Texture) == nil");
        Step();

        Assert.True(Evaluate<bool>("isMissing"));
        string warning = Assert.Single(lines, line => line.StartsWith("there is no asset \"UI/nothing.png\"", StringComparison.Ordinal));
        // The call is in the second line of this script, which comes after the lines of the recorder.
        Assert.Contains($"Main:{RECORDER_LINES + 2}: in main chunk", warning);
    }

    [Fact]
    public void Scripts_can_use_the_clients_types_by_their_names()
    {
        // Each name is split at its dots and followed step by step from _G. After a missing part,
        // value stays nil and is not indexed, so the loop goes on. The missing names are
        // collected, so a failure shows them all at once.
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
                local value = _G
                for part in name:gmatch("[^.]+") do value = value and value[part] end
                if not value then missing = missing .. name .. " " end
            end
            """);

        Assert.Equal("", Evaluate<string>("missing"));
    }

    [Fact]
    public void Scripts_can_slow_down_time_and_call_the_methods_of_screen_effects()
    {
        StartScripts("""
            function startEffects()
                local effects = Kestrun.Game.EffectMgr.Current
                effects:EnableBulletTime(0, 0.25)
                effects.screenEffect:EnableGrayScale(1, false)
                return effects.screenEffect.CurType == Kestrun.Effect.ScreenEffectType.None
            end
            """);
        // So far startEffects is only defined. It runs in the Evaluate call below, one step later.
        Step();

        // There is no camera in this test, so the call of EnableGrayScale succeeds, but no effect becomes active.
        Assert.True(Evaluate<bool>("startEffects()"));
        // 0.25 is exact both in Lua's numbers and in a float, so the comparison needs no
        // tolerance.
        Assert.Equal(0.25f, Engine.Time.Scale);
    }

    [Theory]
    [InlineData("DoSchemeLoginGame", "LoginGame")]
    [InlineData("DoSchemeEnterGame", "EnterGame")]
    public void Login_and_entering_the_game_start_immediately_in_single_player_mode(string function, string chain)
    {
        const int CHAIN_EVENT = 110;
        StartScripts();
        // This drops the calls recorded during the start, so the check below sees only what the
        // function causes.
        TakeCalls();

        // The flag is static and thus shared with other tests, so it is false only around the
        // call.
        GlobalConstant.IS_NETWORK = false;
        Assert.True(Scripts.Machine!.Run($"Kestrun.KxLuaHelper.{function}()"));
        GlobalConstant.IS_NETWORK = true;

        // There is no Step between the call and this check, so the event must be sent during the
        // call itself.
        Assert.Contains($"onEvent {CHAIN_EVENT} {chain}", TakeCalls());
    }

    /// <summary>
    /// The messages name the class and the function, and some also the position of the argument.
    /// The last case shows that a .NET exception reaches the script as a Lua error as well.
    /// </summary>
    [Theory]
    [InlineData("helper.HttpPost(1, 'http://127.0.0.1/', {a = 5})", "KxLuaHelper.HttpPost: the table may hold only texts, not 5")]
    [InlineData("resources.DownLoadAbList({{}})", "KxLuaResource.DownLoadAbList: the table may hold only texts")]
    [InlineData("resources.DownLoadAbList(nil)", "KxLuaResource.DownLoadAbList: argument 1: a table expected, got nothing")]
    [InlineData("helper.ReadText(nil)", "KxLuaHelper.ReadText: argument 1: a text expected, got nothing")]
    [InlineData("helper.SetConnectParam({})", "KxLuaHelper.SetConnectParam: argument 1: ConnectParams expected, got a table")]
    [InlineData("Kestrun.KxLuaCore.SendProto(5, '?')", "KxLuaCore.SendProto: FormatException")]
    public void Wrong_arguments_cause_an_error_in_the_script(string code, string expectedError)
    {
        // pcall catches the error, so the entry module runs to its end and both variables are set.
        StartScripts(SHORT_NAMES + $"isSuccess, errorText = pcall(function() {code} end)");

        Assert.False(Evaluate<bool>("isSuccess"));
        Assert.Contains(expectedError, Evaluate<string>("errorText"));
    }

    [Fact]
    public void Changes_to_the_connection_parameters_have_no_effect_until_they_are_set()
    {
        StartScripts("""
            local helper = Kestrun.KxLuaHelper
            local parameters = helper.GetConnectParam()
            parameters.serverName, parameters.prof = "Kestrun", 2
            isChangedTooEarly = helper.GetConnectParam().serverName == "Kestrun"
            helper.SetConnectParam(parameters)
            """);

        // The second GetConnectParam must still return the old name, although the script has
        // already changed the object from the first call. SetConnectParam is what puts the changes
        // into ConnectHelper.connectParams, which the next lines check.
        Assert.False(Evaluate<bool>("isChangedTooEarly"));
        Assert.Equal("Kestrun", ConnectHelper.connectParams.serverName);
        Assert.Equal(2, ConnectHelper.connectParams.prof);
    }

    [Fact]
    public void Scripts_receive_the_reply_to_a_web_request_as_an_event()
    {
        const int RESPONSE_EVENT = 30, REQUEST_ID = 7;
        // The Content-Length has to match the body: "hello" has 5 bytes.
        using var server = new FixedResponseServer("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");

        StartScripts($"Kestrun.KxLuaHelper.HttpPost({REQUEST_ID}, '{server.Address}', {{ name = 'Ann' }})");

        // Each poll empties the record of calls. That does no harm, because the test looks for a
        // single event: its number, the ID of the request and the body of the reply.
        Until(() => TakeCalls().Contains($"onEvent {RESPONSE_EVENT} {REQUEST_ID} hello"));
        // The Lua table { name = 'Ann' } is sent as name=Ann at the end of the request.
        Assert.EndsWith("name=Ann", server.LastRequest);
    }

    [Fact]
    public void Scripts_receive_the_row_of_a_table_as_a_Lua_table()
    {
        var writer = new StreamCommonWriter();
        writer.AddColumn("id", StreamType.Int);
        writer.AddColumn("name", StreamType.String);
        // The first argument is the key that GetLuaConfig looks up, and the values follow in the
        // order of the columns.
        writer.AddRecord("1", [1, "one"]);
        writer.AddRecord("2", [2, "two"]);
        var table = new StreamCfgData(writer.ToArray());
        // Without scripts, there is no machine that could create a Lua table.
        Assert.Null(table.GetLuaConfig("1"));

        StartScripts("function receive(row) idType, name = math.type(row.id), row.name end");
        using LuaTable globals = Scripts.Machine!.GetGlobals();
        globals.Get<LuaFunction>("receive").Call(table.GetLuaConfig("2"));

        // math.type would return "float" if the value of the Int column had become a Lua number
        // with a fraction part.
        Assert.Equal("integer", Evaluate<string>("idType"));
        Assert.Equal("two", Evaluate<string>("name"));
        // The machine exists now, so null here means that no row has this key.
        Assert.Null(table.GetLuaConfig("3"));
    }
}
