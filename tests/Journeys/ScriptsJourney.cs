using System.Numerics;
using System.Reflection;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Lua;

namespace Kestrun.Journeys;

/// <summary>What scripts can do in the open valley, whatever they ask for.</summary>
public sealed class ScriptsJourney : GameJourney
{
    /// <summary>
    /// Those who are there, and a way to call an operation that answers with its result, or with what is wrong.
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

    /// <summary>In place of an argument. The last ones are what no text of a script could mean.</summary>
    private static readonly string[] mWrong =
        ["nil", "'wrong'", "{}", "{'a'}", "0/0", "1/0", "-1", "1e30", "2147483647", "123456789012", "1.5", "object", "print"];

    /// <summary>
    /// Each operation with arguments that are right, and the beginning of its answer. They are called in this order.
    /// </summary>
    private static readonly (string Call, string Answer)[] mOperations =
    [
        ("GetThumbData hero", "table"), ("GetPlayerBriefsCount", "0"), ("GetPlayerBrief 0", "Kestrun"),
        ("Locate hero", "true"), ("GetPlayerId", "1"), ("GetPlayerLevel", ""), ("GetServerTime", ""),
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

        ("CreateEntityHudMesh 'name' ram 0 7", ""), ("ShowHudMesh 1 true", ""), ("GetHudMeshSize 1", ""), ("GetNamedAt 5 5", "0"),
        ("IsNameRead ram", ""),
        ("FindRoom 5 5 9 9", ""), ("IsInSight x y z", ""),
        ("SetTextMeshProperties 1 'text' Engine.Color() nil 20 0 0 Engine.Color() 1", ""),
        ("SetSpriteMeshProperties 1 nil", ""), ("AddSpriteMeshSprite 1 nil 0 1 1 0 0 1", ""), ("SetSpriteImage 1 0 nil", ""),
        ("SetSpriteFillAmount 1 0 1", ""), ("SetSpritePixelOffset 1 0 0 0", ""), ("SetHudMeshAnchorOffset 1 0 0", ""),
        ("SetHudMeshAnchorPos 1 x y z", ""), ("SetHudMeshPixelOffset 1 0 0", ""),
        ("SetActiveEntityHudMeshes ram true", ""), ("DestroyEntityHudMeshes ram", ""),
        ("DestroyHudMesh 1", ""), ("CheckIsOpenMultipleMount", ""),
    ];

    private LuaMachine mMachine = null!;

    [Fact]
    public void Every_operation_answers_to_any_argument()
    {
        EnterAlone();
        IEnumerable<string> all = typeof(KxLuaWrapper).GetMethods(BindingFlags.Static | BindingFlags.Public | BindingFlags.DeclaredOnly)
            .Select(operation => operation.Name).Distinct();
        Assert.Equal([], all.Except(mOperations.Select(row => row.Call.Split(' ')[0])));

        // Rows, properties and meshes that there aren't stand in the log.
        ExpectErrors("can't find", "must define", "not found", "needs its row", "font is null", "Mesh failed");
        List<string> problems = CallAll();
        Assert.True(problems.Count == 0, string.Join('\n', problems));
        Settle();
        // What greets a new hero ends meanwhile.
        CallAll();
        Settle();
        (int handles, int references) = (mMachine.HandleCount, mMachine.ReferenceCount);
        CallAll();
        Settle();
        // Something else may have ended.
        Assert.InRange(mMachine.HandleCount, 0, handles);
        Assert.InRange(mMachine.ReferenceCount, 0, references);
    }

    [Fact]
    public void What_players_say_is_not_lost_among_news_which_pass_soon()
    {
        EnterAlone();
        HeroControl.RunScript("""
            local messages = require("messages")
            messages.addTalk("Hello!")
            messages.add("You run faster.", 20, "blessing")
            messages.add("You hit harder.", 20, "blessing")
            """);
        Step(3);
        Assert.Equal("Hello!\nYou hit harder.", MessageText);
        HeroControl.RunScript("for i = 1, 20 do require('messages').add('Something has happened: ' .. i) end");
        Step(3);
        Assert.StartsWith("Hello!\n", MessageText);
        Assert.EndsWith(": 20", MessageText);
        Until(() => MessageText == "Hello!", "the end of the news");
        // Nor does it hide them, however much there is of it.
        HeroControl.RunScript("""
            local messages = require("messages")
            for i = 1, 30 do messages.addTalk("And then: " .. i) end
            messages.add("You run faster.")
            messages.addTalk("And so on.")
            """);
        Step(3);
        Assert.EndsWith(": 30\nYou run faster.\nAnd so on.", MessageText);
    }

    /// <summary>Of whom the client knows nothing himself the server tells, and when that ends he is gone.</summary>
    [Fact]
    public void Friends_far_away_and_elsewhere_are_pointed_at_by_name()
    {
        EnterAlone();
        HeroControl.RunScript("""
            local server, routines, own = require("server"), require("routines"), require("entities").getHero()
            local pos = { x = own.x * 100 + 6000, y = 0, z = own.z * 100 }
            routines.start(function()
                while not areGone do
                    server.raise("Roams", { eid = 7, name = "Dov", place = 1001, pos = pos })
                    server.raise("Roams", { eid = 8, name = "Anna", place = 5001, pos = pos })
                    routines.wait(1)
                end
            end)
            """);
        Until(() => Signs.SequenceEqual(["Anna (The Hollow)", "Dov (60 m)"]), "both signs");
        // Who leaves the game is gone at once.
        HeroControl.RunScript("areGone = true require('server').raise('Went', { name = 'Anna', place = 0 })");
        Step(2);
        Assert.Equal(["Dov (60 m)"], Signs);
        Until(() => !Signs.Any(), "nobody");
    }

    /// <summary>Of who stands right before the camera the name above his head may be all that the player has in the picture.</summary>
    [Fact]
    public void Whose_name_is_read_above_him_is_not_pointed_at_too()
    {
        const float HEAD = 1.6f, NAME = 2.1f;
        EnterAlone();
        Camera eye = Camera.Main!;
        Vector3 own = SceneHelper.GetHeroData()!.coreData.position, back = eye.Transform.Forward with { Y = 0 };
        Vector3 place = own;
        while (eye.WorldToViewport(place + HEAD * Vector3.UnitY).Y > 0)
            place -= Vector3.Normalize(back) * 0.05f;
        Assert.True(eye.WorldToViewport(place + NAME * Vector3.UnitY).Y > 0.03f);
        long id = InviteFriend(place);
        Until(() => KxLuaWrapper.IsNameRead(id), "his name");
        for (int i = 0; i < 90; i++)
        {
            Step();
            Assert.Empty(Signs);
        }
        // He goes where nothing of him is left in it.
        Vector3 behind = place - Vector3.Normalize(back) * 6;
        KxLuaWrapper.RolePosition(id, behind.X, behind.Y, behind.Z);
        Until(() => Signs.SequenceEqual(["Dov"]), "his sign");
        Assert.False(KxLuaWrapper.IsNameRead(id));
        // A shade can go to him, too.
        HeroControl.Data.coreProp.SetProp(PropDefine.isSoul, 1);
        HeroControl.RunScript($"local friends = require('play.friends') friends.goTo(friends.all[{id}])");
        Step(5);
        // He comes to meet her, which is no reason to refuse her anything.
        HeroControl.RunScript("require('play.actions').refuse = function() error('refused') end");
        Vector3 shade = SceneHelper.GetHeroData()!.coreData.position, near = shade + Vector3.Normalize(behind - shade) * 2.5f;
        KxLuaWrapper.RolePosition(id, near.X, near.Y, near.Z);
        Until(() => Vector3.Distance(SceneHelper.GetHeroData()!.coreData.position, near) < 2.2f, "the shade beside him");
    }

    [Fact]
    public void Who_is_half_beside_the_picture_has_his_sign_at_his_head_and_its_arrow_leads_there()
    {
        const float HEAD = 1.6f, EDGE = 1.01f;
        EnterAlone();
        Camera eye = Camera.Main!;
        Vector3 own = SceneHelper.GetHeroData()!.coreData.position, place = own;
        Vector2 See() => eye.WorldToViewport(place + HEAD * Vector3.UnitY).AsVector2();
        while (See().X < EDGE)
            place += eye.Transform.Right * 0.05f;
        InviteFriend(place);
        Until(() => Signs.Any(), "his sign");
        Step(30);
        Transform arrow = SceneObject.Find("Windows/valley/signs")!.GetInChildren<Text>()!.Transform.Parent!.Find("arrow")!;
        Assert.InRange(arrow.Position.Y / Screen.Height - See().Y, 0, 0.1f);
        Click(arrow.SceneObject);
        Until(() => Vector3.Distance(SceneHelper.GetHeroData()!.coreData.position, place) < 2.5f, "the hero beside him");
    }

    /// <summary>He stands there, and the server tells of him.</summary>
    private static long InviteFriend(Vector3 place)
    {
        long id = SceneHelper.CreateEntity(EntityType.Player, 1, place, "Dov", false, "");
        HeroControl.RunScript($$"""
            local server, routines = require("server"), require("routines")
            local pos = { x = {{(int)(place.X * 100)}}, y = 0, z = {{(int)(place.Z * 100)}} }
            routines.start(function()
                while true do
                    server.raise("Roams", { eid = {{id}}, name = "Dov", place = 1001, pos = pos })
                    routines.wait(1)
                end
            end)
            """);
        return id;
    }

    /// <summary>The client shows no more of what others do than the picture can bear.</summary>
    [Fact]
    public void Beasts_tell_their_blows_whatever_else_is_left_out()
    {
        EnterAlone();
        for (int i = 0; i < 100; i++)
            GlobalContext.performManager.EffectChange(isActive: true);
        Assert.False(SceneHelper.CanShowEffect());
        foreach ((string beast, int skill, string[] lights) in
            ((string, int, string[])[])[("ram", 301, ["warning_ram"]), ("windling", 302, ["warning_gust", "warning_gust_on"])])
        {
            HeroControl.RunScript($$"""
                local W = Kestrun.KxLuaWrapper
                windling = windling or W.CreateEntity(2, 22, x - 4, y, z)
                """);
            Step(5);
            HeroControl.RunScript($"Kestrun.KxLuaWrapper.RoleSkill({beast}, {skill}, 0, 0, 1, 1, -1, false)");
            foreach (string light in lights)
                Until(() => SceneObject.Find("EffectContainer/" + light).OrNull()?.ActiveInHierarchy == true, light);
        }
    }

    /// <summary>The client uses texts again, which are still as far aside as they were.</summary>
    [Fact]
    public void Whom_a_thief_has_robbed_stands_above_it_wherever_such_words_have_hung_before()
    {
        EnterAlone();
        HeroControl.RunScript("""
            local wrapper = Kestrun.KxLuaWrapper
            for _ = 1, 50 do
                local words = wrapper.CreateEntityHudMesh("mark", 0, 0, 7)
                wrapper.SetHudMeshAnchorOffset(words, 0, 3)
                wrapper.DestroyHudMesh(words)
            end
            require("server").raise("Robbed", { eid = ram, itemId = 12, name = "Dov" })
            """);
        Step(2);
        using LuaTable globals = mMachine.GetGlobals();
        Transform above = SceneObject.Find($"HudCamera/{globals["ram"]}")!.Transform;
        Assert.Single(Enumerable.Range(0, above.ChildCount).Select(above.GetChild)
            .Where(part => part.SceneObject.Name == "mark").Select(mark => mark.Position).Distinct());
    }

    [Fact]
    public void Signs_leave_the_hero_free_also_when_the_player_has_switched_names_off()
    {
        EnterAlone();
        foreach (int areShown in (int[])[1, 0])
        {
            HeroControl.RunScript($"require('settings').set('showNames', {areShown})");
            Step(5);
            Vector3 breast = Camera.Main!.WorldToViewport(SceneHelper.GetHeroData()!.coreData.position + Vector3.UnitY);
            Vector2 place = breast.AsVector2() * new Vector2(Engine.Screen.Width, Engine.Screen.Height);
            Assert.True(Vector2.Distance(place, KxLuaWrapper.FindRoom(place.X, place.Y, 10, 10)) > 5, $"names: {areShown}");
        }
    }

    /// <summary>Six such lines took more than a gigabyte, and a second each.</summary>
    [Fact]
    public void Of_a_name_or_a_message_without_end_only_the_beginning_is_shown()
    {
        EnterAlone();
        string endless = new('好', 40_000);
        long id = SceneHelper.CreateEntity(EntityType.Player, 1, new(10, 0, 5), endless, false, "");
        Until(() => GlobalContext.sceneManager.GetObjectById<PlayerEntity>(id) is { isActive: true }, "another player");
        HeroControl.RunScript($$"""
            assert(utf8.len(require("entities").all[{{id}}].name) == 200)
            require("server").raise("Said", { eid = 1, name = "Ann", text = "{{endless}}" })
            """);
        Until(() => MessageText.Contains("好", StringComparison.Ordinal), "the message");
        Assert.Equal(200, MessageText.Count(letter => letter == '好'));
        HeroControl.RunScript("require('server').raise('Fell', { eid = 1, name = '<size=90>Ann' })");
        Until(() => MessageText.Contains("‹size=90>Ann", StringComparison.Ordinal), "a name as it is written");
    }

    [Fact]
    public void What_the_player_has_to_read_stays_for_that_long_and_lesser_lines_stand_elsewhere_or_wait()
    {
        EnterAlone();
        const string TALE = "A windling has stolen something of yours!", NEXT = "And this is what came of it.";
        Assert.True(mMachine.Run($$"""
            local hint = require("hint")
            hint.showBrief("Too far away")
            hint.showImportant("{{TALE}}")
            hint.showImportant("{{NEXT}}")
            hint.showImportant("{{NEXT}}")
            hint.showBrief("No way leads there")
            """));
        Step(60);
        Assert.Equal(TALE, Hint());
        Assert.Contains("No way leads there", MessageText);
        Assert.Equal(0, PlaceName());
        Until(() => Hint() == NEXT, "the other tale");
        Assert.Equal(0, PlaceName());
        Until(() => Hint() is null, "peace");
        Until(() => PlaceName() == 1, "the place's name");

        static string? Hint() => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value;
        static float PlaceName() => SceneObject.Find("Windows/valley/place")!.GetComponent<CanvasGroup>()!.Alpha;
    }

    [Fact]
    public void A_window_may_be_closed_by_its_own_work_and_a_step_that_fails_holds_up_no_other()
    {
        EnterAlone();
        ExpectErrors("for a test");
        Assert.True(mMachine.Run("""
            local Question = require("ui.question")
            local window = Question:open("Really?", {})
            window:run(function()
                window:close()
                require("routines").wait()
                isLeft = true
            end)
            -- The camera asks for it before the hero gets his strength back.
            require("play.task").getFoe = function() error("for a test") end
            Kestrun.KxLuaWrapper.UpdateEntityProp(hero, "hp", 10)
            """));
        Step(60);
        using LuaTable globals = mMachine.GetGlobals();
        Assert.Null(globals["isLeft"]);
        Assert.True(GlobalContext.sceneManager.GetHeroData()!.coreProp.GetLongProp(Data.PropDefine.hp) > 10);
    }

    /// <returns>The calls that went wrong, with what they said.</returns>
    private List<string> CallAll()
    {
        List<string> problems = [];
        foreach ((string call, string answer) in mOperations)
        {
            string[] parts = call.Split(' ');
            string told = Call(parts);
            if (!told.StartsWith("fine " + answer, StringComparison.Ordinal))
                problems.Add($"{call}: {told}");
            for (int i = 1; i < parts.Length; i++)
                foreach (string wrong in mWrong)
                {
                    string[] changed = [.. parts];
                    changed[i] = wrong;
                    told = Call(changed);
                    if (!told.StartsWith("fine ", StringComparison.Ordinal) &&
                        (!told.Contains($"KxLuaWrapper.{parts[0]}: ") || told.Contains("Exception")))
                        problems.Add($"{string.Join(' ', changed)}: {told}");
                }
            Step();
        }
        return problems;
    }

    private void Settle()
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

    private string Call(string[] parts)
    {
        Assert.True(mMachine.Run($"answer = call('{parts[0]}'{string.Concat(parts.Skip(1).Select(part => ", " + part))})"));
        using LuaTable globals = mMachine.GetGlobals();
        return globals.Get<string>("answer");
    }

    private static IEnumerable<string> Signs
    {
        get
        {
            var texts = new List<Text>();
            SceneObject.Find("Windows/valley/signs")!.GetInChildren(texts);
            return texts.Select(text => text.Value).Order();
        }
    }

    private void EnterAlone()
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        (connection.rolename, connection.prof) = ("Wren", 1);
        KxLuaHelper.SetConnectParam(connection);
        KxLuaHelper.DoSchemeEnterGame();
        WaitForScene("valley");
        Until(() => SceneHelper.GetObjectById<Entity.HeroEntity>(GlobalContext.sceneManager.GetHeroID()) is { isActive: true },
            "the hero");
        mMachine = GlobalContext.luaManager.Machine!;
        Assert.True(mMachine.Run($"hero = {GlobalContext.sceneManager.GetHeroID()}") && mMachine.Run(PREPARE));
        Step(30);
    }
}
