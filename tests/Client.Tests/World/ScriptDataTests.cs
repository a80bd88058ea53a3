using Kestrun.Data;
using Lua;

namespace Kestrun.Tests;

/// <summary>
/// The data that scripts receive when something changes. A small script records it as text: the number of the
/// <see cref="KxDataType"/>, and then all names and values.
/// </summary>
public sealed class ScriptDataTests : EntityDataTest
{
    private const string RECORDER = """
        local data, records = {}, {}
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
            records[#records + 1] = kind .. ": " .. table.concat(parts, " ")
        end
        Kestrun.KxLuaCore.onPush = function(id, text) records[#records + 1] = "push " .. id .. ": " .. text end
        function takeRecords()
            local all = table.concat(records, "\n")
            records = {}
            return all
        end
        """;

    public ScriptDataTests()
    {
        Folder.Write("data/Lua/Main.lua", RECORDER);
        Folder.Write("platform.txt", "{}");
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => GlobalContext.luaManager.IsComplete, "the scripts");
        CreateHero();
        TakeRecords();
    }

    [Fact]
    public void Scripts_receive_push_events_that_the_client_does_not_know()
    {
        const int UNKNOWN_TYPE = 110;
        SpObject unknown = ServerEvents.CreateRecord(("type", UNKNOWN_TYPE), ("msg", "aGk="));
        SpObject known = ServerEvents.CreateRecord(("type", (int)PushMgr.PushType.EntityDrawBox), ("msg", "AAAA"));

        GlobalContext.protoManager.DoCallbackByName(ServerEvents.PUSH_MESSAGE,
            ServerEvents.CreateRecord(("msgList", ServerEvents.CreateList(unknown, known))));
        Scene.Loop();

        Assert.Equal([$"push {UNKNOWN_TYPE}: aGk="], TakeRecords().Where(record => record.StartsWith("push")));
    }

    [Fact]
    public void Scripts_receive_the_positions_states_and_models_of_entities()
    {
        MonsterData monster = CreateMonster(10);
        Assert.Equal([$"{(int)KxDataType.Entity}: id=10 state={State.NONE}"], TakeRecords());

        // Scripts receive positions only while this is true.
        monster.GetPosData().aysnState = true;
        monster.coreData.position = new(1, 2.5f, 3);
        monster.stateData.state = State.RUN;
        monster.modelData.modelId = 21;
        monster.modelData.DirtyData();
        Scene.GetHeroData()!.coreData.forward = new(0, 0, 1);

        Assert.Equal(
            [
                $"{(int)KxDataType.Pos}: 1=1.0 2=2.5 3=3.0 id=10",
                $"{(int)KxDataType.Entity}: id=10 state={State.RUN}",
                $"{(int)KxDataType.Entity}: id=10 modelId=21",
                $"{(int)KxDataType.Forward}: 1=0.0 2=0.0 3=1.0 id={HERO}",
            ],
            TakeRecords());
    }

    [Fact]
    public void Scripts_receive_the_cooldowns_of_the_hero_and_of_simulated_fighters()
    {
        const int SKILL = 5;
        MonsterData fromServer = CreateMonster(10), simulated = CreateSimulatedMonster();
        SkillCDData heroCooldowns = Scene.GetHeroData()!.skillCDData;
        TakeRecords();

        fromServer.skillCDData.Change(SKILL, CDHandleType.START);
        simulated.skillCDData.Change(SKILL, CDHandleType.START);
        heroCooldowns.SpeedUp(1.5f, CDHandleType.SPEED);
        // Scripts don't receive changes of this type.
        heroCooldowns.Change(SKILL, CDHandleType.CLEAR);

        // The value in "skillCds" is the type of the change. Its key is the skill whose cooldown has started, or the new speed of
        // all cooldowns.
        Assert.Equal(
            [
                $"{(int)KxDataType.Entity}: id={simulated.id} skillCds={{{SKILL}={(int)CDHandleType.START}}}",
                $"{(int)KxDataType.Hero}: id={HERO} skillCds={{1.5={(int)CDHandleType.SPEED}}}",
            ],
            TakeRecords());
    }

    [Fact]
    public void Scripts_receive_the_heros_level_and_dungeon()
    {
        const int LEVEL = 1001;

        Assert.True(Scene.UpdateLevelData(LEVEL, dungeonId: 7));
        Assert.True(Scene.UpdateLevelData(LEVEL, dungeonId: 8));

        Assert.Equal(
            [
                $"{(int)KxDataType.Scene}: dungeonId=7 levelId={LEVEL}",
                $"{(int)KxDataType.Scene}: dungeonId=8 levelId={LEVEL}",
            ],
            TakeRecords());
    }

    /// <summary>Returns what the script has recorded since the last call.</summary>
    private static string[] TakeRecords()
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using LuaFunction take = globals.Get<LuaFunction>("takeRecords");
        return take.CallWithResult<string>().Split('\n', StringSplitOptions.RemoveEmptyEntries);
    }
}
