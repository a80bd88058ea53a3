/*
 * Checks which changes of entities, cooldowns, levels and server messages reach Lua, and in what
 * form. The constructor installs a Lua recorder as the main script, starts the client's context
 * and lets the hero enter. After that, each call of onData or onPush becomes one text line in the
 * recorder. A test changes something on the C# side and compares the lines that TakeHeard fetches,
 * so both the content and the order of the calls count.
 */
using Kestrun.Data;
using Lua;

namespace Kestrun.Tests;

/// <summary>What the scripts get when somebody's data changes.</summary>
public sealed class ToldScriptsTests : CastTest
{
    /// <summary>
    /// The values arrive in the table that GetOnDataTable returns, and onData gets only the number
    /// of the kind. The recorder empties the table after each call, so that no value shows up again
    /// in a later line. It sorts the parts because pairs has no fixed order. For example, kind 1
    /// with levelId 1001 and dungeonId 7 becomes "1: dungeonId=7 levelId=1001".
    /// </summary>
    private const string RECORDER = """
        local data, heard = {}, {}
        local function show(value)
            if type(value) ~= "userdata" then return tostring(value) end
            local parts = {}
            for i = 0, value.Count - 1 do parts[#parts + 1] = value[i].key .. "=" .. tostring(value[i].value) end
            return "{" .. table.concat(parts, " ") .. "}"
        end
        function GetOnDataTable() return data end
        Kestrun.KxLuaCore.onData = function(kind)
            local parts = {}
            for key, value in pairs(data) do
                parts[#parts + 1] = key .. "=" .. show(value)
                data[key] = nil
            end
            table.sort(parts)
            heard[#heard + 1] = kind .. ": " .. table.concat(parts, " ")
        end
        Kestrun.KxLuaCore.onPush = function(id, text) heard[#heard + 1] = "push " .. id .. ": " .. text end
        function takeHeard()
            local all = table.concat(heard, "\n")
            heard = {}
            return all
        end
        """;

    public ToldScriptsTests()
    {
        Folder.Write("data/Lua/Main.lua", RECORDER);
        Folder.Write("platform.txt", "{}");
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => GlobalContext.luaManager.IsComplete, "the scripts");
        EnterHero();
        // Drops the lines that the hero's entry caused, so that each test starts with an empty
        // record.
        TakeHeard();
    }

    [Fact]
    public void They_get_what_the_server_says_and_the_client_has_no_use_for()
    {
        SpObject message = ServerEvents.Record(("msgList", ServerEvents.List(
            ServerEvents.Record(("type", 110), ("msg", "aGk=")), ServerEvents.Record(("type", 101), ("msg", "AAAA")))));
        GlobalContext.protoManager.DoCallbackByName(ServerEvents.PUSH, message);
        Scene.Loop();
        // Of the two messages, only the one of type 110 reaches onPush, with its text unchanged.
        // The filter leaves out lines of onData.
        Assert.Equal(["push 110: aGk="], TakeHeard().Where(line => line.StartsWith("push")));
    }

    [Fact]
    public void They_know_where_everybody_is_and_what_he_does()
    {
        MonsterData monster = EnterMonster(10);
        Assert.Equal(["4: id=10 state=0"], TakeHeard());

        monster.GetPosData().aysnState = true;
        monster.coreData.position = new(1, 2.5f, 3);
        monster.stateData.state = State.RUN;
        monster.modelData.modelId = 21;
        monster.modelData.DirtyData();
        Scene.GetHeroData()!.coreData.forward = new(0, 0, 1);

        Assert.Equal(["6: 1=1.0 2=2.5 3=3.0 id=10", "4: id=10 state=2", "4: id=10 modelId=21", "7: 1=0.0 2=0.0 3=1.0 id=1"],
            TakeHeard());
    }

    [Fact]
    public void They_hear_of_the_cooldowns_that_the_client_minds()
    {
        // The monster with ID 10 causes no line for its cooldown, but the one that was entered
        // with 0 does. The latter gets its ID from the client, so the expected text reads it back.
        MonsterData driven = EnterMonster(10), simulated = EnterMonster(0);
        TakeHeard();

        driven.skillCDData.Change(5, CDHandleType.START);
        simulated.skillCDData.Change(5, CDHandleType.START);
        Scene.GetHeroData()!.skillCDData.SpeedUp(1.5f, CDHandleType.SPEED);
        Scene.GetHeroData()!.skillCDData.Change(5, CDHandleType.CLEAR);

        // The braces come from show, which writes a list of pairs as key=value. The first string
        // is interpolated and needs doubled braces, the second is not.
        Assert.Equal([$"4: id={simulated.id} skillCds={{5=1}}", "2: id=1 skillCds={1.5=2}"], TakeHeard());
    }

    [Fact]
    public void They_hear_of_the_place_where_the_hero_goes()
    {
        Assert.True(Scene.UpdateLevelData(1001, 7));
        Assert.True(Scene.UpdateLevelData(1001, 8));

        Assert.Equal(["1: dungeonId=7 levelId=1001", "1: dungeonId=8 levelId=1001"], TakeHeard());
    }

    /// <summary>
    /// Returns the lines since the last call, because takeHeard also clears the record. Without any
    /// lines, Lua returns an empty string, which becomes an empty array here.
    /// </summary>
    private static string[] TakeHeard()
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using LuaFunction take = globals.Get<LuaFunction>("takeHeard");
        return take.CallWithResult<string>().Split('\n', StringSplitOptions.RemoveEmptyEntries);
    }
}
