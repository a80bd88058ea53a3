using System.Reflection;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Lua;

namespace Kestrun.Journeys;

/// <summary>What the client's functions for scripts do in the open valley, and what scripts show the player.</summary>
public sealed partial class ScriptsJourney : GameJourney
{
    /// <summary>
    /// Creates values for the calls below, and a function that calls an operation. This function returns "fine" and the result, or the
    /// error. The first two arguments of CreateEntity are the type for monsters and the row of the mossram.
    /// </summary>
    private const string PREPARE = """
        local W = Kestrun.KxLuaWrapper
        local place = W.GetThumbData(hero)
        x, y, z = place.posX, place.posY, place.posZ
        V, Q = Engine.Vector3(x, y, z), Engine.Quaternion.Identity
        ram, spare = W.CreateEntity(2, 21, x + 4, y, z), W.CreateEntity(2, 21, x, y, z + 4)
        object = Engine.SceneObject("thing")
        function call(name, ...)
            local fine, result = pcall(W[name], ...)
            return fine and "fine " .. tostring(result) or result
        end
        """;

    /// <summary>Values that each operation receives in place of each argument, besides the right ones.</summary>
    private static readonly string[] mWrongArguments =
        ["nil", "'wrong'", "{}", "{'a'}", "0/0", "1/0", "-1", "1e30", "2147483647", "123456789012", "1.5", "object", "print"];

    /// <summary>
    /// Each operation with valid arguments, and the beginning of its result. They are called in this order, as some need what others have
    /// created.
    /// </summary>
    private static readonly (string Call, string Result)[] mOperations =
    [
        ("GetThumbData hero", "table"), ("GetPlayerBriefsCount", "0"), ("GetPlayerBrief 0", "Kestrun"),
        ("TryGetPosition hero", "true"), ("GetPlayerId", "1"), ("GetPlayerLevel", ""), ("GetServerTime", ""),
        ("CreateEntity 2 '1'", "2"), ("CreateEntity 2 21 x y z", "2"), ("CreatePlayerEntityByHero x y z", "2"),
        ("CopyTargetEntity ram x y z", "2"), ("RemoveEntity spare", ""),
        ("CreateSinglePet {configId=401,level=1} {atk=5}", ""), ("CreateLootEntity 1 V '' V hero 1 1", ""),
        ("CreateRoleOutlookEntity hero {} 0 true 0", "2"), ("CreateNewOutlookEntity 1 {} 0", "2"),
        ("GetOutlookEntityObj ram", "nil"), ("GetRoleModelsById hero {}", "System"),
        ("GetRoleModelsByProfession 1 {}", "System"),

        ("UpdateEntityProp ram 'level' 2", ""), ("RoleSpeed ram 2.5", "true"), ("RoleJump hero 0", ""),
        ("RoleMotion ram 1 'stand' ''", ""), ("RoleBuff hero 101 true", ""), ("RoleFeature hero 101 true", ""),
        ("AddGestSkill hero 101 1", ""), ("RoleFightState hero true", ""), ("RoleHideState ram false", ""),
        ("OnSetFollowerId hero ram", ""), ("OnUpdateCollectState hero false", ""), ("OnSetEntityName ram 'Ram'", ""),
        ("OnSetEntityCampId ram 2", ""), ("RoleUpdateMode ram 0", ""), ("HeroRide", ""), ("HeroRide", ""),
        ("RoleSlide hero 3", ""), ("RoleRevive hero", ""),

        ("JoystickControl 0 0 0", ""), ("SetHeroLocked false", ""), ("TouchScene 5 5 0", ""), ("GetEntitiesAt 5 5", "System"),
        ("TouchLock false", ""),
        ("GetGyroVector", "false"), ("RoleMove ram x y z 0 false", "true"), ("RolePosition ram x y z", ""),
        ("RoleStop ram", ""), ("Transmit ram 0 x y z", ""), ("RoleCanReach hero x y z", "true"),
        ("CanReach V V 0", "true"), ("RoleSkill hero 101 0 0 1 1 -1 false", "true"), ("RoleStopSkill hero", ""),
        ("PlayMotion ram 'stand' ''", ""), ("PlayDanceMotion hero 'stand'", ""), ("PauseSM ram false", ""),
        ("FaceToPoint ram x y z false 0", ""), ("RoleRotation ram 0 90 0 false 0", ""), ("GetRoleRotation ram", "{"),
        ("QuaternionMultiply Q Q", "{"),

        ("UpdateCamera x y z true 0 0 0 1", ""), ("LerpCameraRot 0 0 0 1 0.5", ""), ("SetChunkLoadParams nil 0 0", ""),
        ("KeepInSight {ram}", ""),
        ("SetPhaseMode false", ""), ("SetStoryMode false true", ""), ("SetServerLevel 39", ""), ("UpdateSetting 12 1", ""),
        ("SetGOLayer object 'Entity'", ""), ("AddEffectToEntity hero 1 0", ""),
        ("AddEffectFacePoint hero 1 0 x y z false", ""), ("RemoveEffectToEntity hero 1", ""),
        ("AddEffectToScene 3 x y z 7 true", ""), ("SetAllSceneEffectHide false", ""), ("RemoveSceneEffect 3 7", ""),
        ("RemoveEffectToScene 1", ""), ("SetEntityMaterialEffect hero 0 {}", ""), ("GetSceneRenderTexture", ""),
        ("SetCustomScreenEffect false false", ""), ("ScreenEffectFadeIn 0.1", ""), ("SetScreenEffect 0 0 0 0", ""),
        ("PlaySceneMaskEffect 0.1 0.1 0.1", ""), ("StopSceneMaskEffect", ""),
        ("EnableReflectionTex false", ""), ("EnableModelRTBloom nil true", ""),

        ("PlayAudio hero 6", ""), ("AudioPlayAndStop 3 6 false", ""), ("AudioPlayAndStopAsync 3 6 false", ""),
        ("SetSourceVolume 3 50", ""), ("SetBgSourceVolume 50", ""), ("TurnOffBgm false", ""),

        ("CreateEntityHudMesh 'name' ram 0 7", ""), ("ShowHudMesh 1 true", ""), ("GetHudMeshSize 1", ""), ("FindEntityByLabel 5 5", "0"),
        ("IsNameReadable ram", ""),
        ("FindFreePosition 5 5 9 9", ""), ("IsInSight x y z", ""), ("FindVisiblePoint x y z", "<"),
        ("SetTextMeshProperties 1 'text' Engine.Color() nil 20 0 0 Engine.Color() 1", ""),
        ("SetSpriteMeshProperties 1 nil", ""), ("AddSpriteMeshSprite 1 nil 0 1 1 0 0 1", ""), ("SetSpriteImage 1 0 nil", ""),
        ("SetSpriteFillAmount 1 0 1", ""), ("SetSpritePixelOffset 1 0 0 0", ""), ("SetHudMeshAnchorOffset 1 0 0", ""),
        ("SetHudMeshAnchorPos 1 x y z", ""), ("SetHudMeshPixelOffset 1 0 0", ""),
        ("SetActiveEntityHudMeshes ram true", ""), ("DestroyEntityHudMeshes ram", ""),
        ("DestroyHudMesh 1", ""), ("CheckIsOpenMultipleMount", ""),
    ];

    private LuaMachine mMachine = null!;

    [Fact]
    public void The_table_of_calls_contains_every_operation()
    {
        IEnumerable<string> operations = typeof(KxLuaWrapper)
            .GetMethods(BindingFlags.Static | BindingFlags.Public | BindingFlags.DeclaredOnly)
            .Select(operation => operation.Name).Distinct();
        IEnumerable<string> calledOperations = mOperations.Select(row => row.Call.Split(' ')[0]);

        Assert.Equal([], operations.Except(calledOperations));
    }

    [Fact]
    public void Every_operation_checks_its_arguments_and_keeps_no_references_to_them()
    {
        EnterValley();
        // Missing rows, properties and meshes are logged.
        ExpectErrors("can't find", "must define", "not found", "needs its row", "font is null", "Mesh failed");

        List<string> problems = CallAll();
        Assert.True(problems.Count == 0, string.Join('\n', problems));
        CollectGarbage();

        // The numbers of references can be compared only after a second round, because the greeting for a new hero ends during it.
        CallAll();
        CollectGarbage();
        int handlesBefore = mMachine.HandleCount, referencesBefore = mMachine.ReferenceCount;
        CallAll();
        CollectGarbage();
        Assert.InRange(mMachine.HandleCount, 0, handlesBefore);
        Assert.InRange(mMachine.ReferenceCount, 0, referencesBefore);
    }

    [Fact]
    public void An_error_in_one_script_doesnt_stop_others_and_a_window_can_close_itself()
    {
        const int LOW_HEALTH = 10;
        EnterValley();
        ExpectErrors("for a test");
        // The routine belongs to the window, so it ends when it closes the window.
        Assert.True(mMachine.Run("""
            local Question = require("ui.question")
            local window = Question:open("Really?", {})
            window:run(function()
                window:close()
                require("routines").wait()
                hasContinued = true
            end)
            """));
        // The camera's script calls this function in each frame, before another script restores the hero's health.
        Assert.True(mMachine.Run($$"""
            require("play.task").getFoe = function() error("for a test") end
            Kestrun.KxLuaWrapper.UpdateEntityProp(hero, "hp", {{LOW_HEALTH}})
            """));

        Step(60);

        using LuaTable globals = mMachine.GetGlobals();
        Assert.Null(globals["hasContinued"]);
        Assert.True(HeroControl.Data.coreProp.GetLongProp(PropDefine.hp) > LOW_HEALTH);
    }

    /// <summary>Calls all operations with valid arguments, and then with one wrong argument at a time.</summary>
    /// <returns>The calls with another result than expected, each with that.</returns>
    private List<string> CallAll()
    {
        List<string> problems = [];
        foreach ((string call, string expected) in mOperations)
        {
            string[] parts = call.Split(' ');
            string result = Call(parts);
            if (!result.StartsWith("fine " + expected, StringComparison.Ordinal))
                problems.Add($"{call}: {result}");
            for (int i = 1; i < parts.Length; i++)
            {
                foreach (string wrongArgument in mWrongArguments)
                {
                    string[] changedParts = [.. parts];
                    changedParts[i] = wrongArgument;
                    result = Call(changedParts);
                    // An error must name the operation, and must not be an exception from within it.
                    bool isFine = result.StartsWith("fine ", StringComparison.Ordinal);
                    bool isClearError = result.Contains($"KxLuaWrapper.{parts[0]}: ") && !result.Contains("Exception");
                    if (!isFine && !isClearError)
                        problems.Add($"{string.Join(' ', changedParts)}: {result}");
                }
            }
            Step();
        }
        return problems;
    }

    /// <summary>Waits for what the calls have started, and releases all references that nobody uses any more.</summary>
    private void CollectGarbage()
    {
        for (int i = 0; i < 3; i++)
        {
            Step(60);
            mMachine.CollectGarbage();
            GC.Collect();
            GC.WaitForPendingFinalizers();
        }
        mMachine.CollectGarbage();
    }

    /// <param name="parts">The operation's name and its arguments, as Lua code.</param>
    private string Call(string[] parts)
    {
        string arguments = string.Concat(parts.Skip(1).Select(argument => ", " + argument));
        Assert.True(mMachine.Run($"answer = call('{parts[0]}'{arguments})"));
        using LuaTable globals = mMachine.GetGlobals();
        return globals.Get<string>("answer");
    }

    private void EnterValley()
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        connection.rolename = "Wren";
        connection.prof = 1;
        KxLuaHelper.SetConnectParam(connection);
        EnterWithRole();
        WaitForScene("valley");
        Until(() => SceneHelper.GetObjectById<HeroEntity>(GlobalContext.sceneManager.GetHeroID()) is { isActive: true }, "the hero");
        mMachine = GlobalContext.luaManager.Machine!;
        Assert.True(mMachine.Run($"hero = {GlobalContext.sceneManager.GetHeroID()}") && mMachine.Run(PREPARE));
        Step(30);
    }
}
