using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The valley of a player who plays alone: its rules are the scripts' own.</summary>
public sealed class SinglePlayerJourney : GameJourney
{
    private const int ARCHER = 2;
    private const int MOSSRAM = 21;
    private const int WINDLING = 22;
    private const int TRADER = 41;
    private const int HAT = 1;
    private const int SPEAR = 2;
    private const int KITE = 14;
    private const int STUNNED = 201;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Own => Scene.GetHeroData()!;

    [Fact]
    public void A_beast_grazes_fights_falls_leaves_something_behind_and_comes_again()
    {
        HeroEntity hero = Enter();
        FightData ram = Nearest(MOSSRAM);
        Vector3 home = ram.coreData.position;
        Assert.Equal(360, ram.coreProp.GetLongProp(PropDefine.hpMax));
        Until(() => Vector3.Distance(home, ram.coreData.position) > 0.5f, "its first steps");

        // Another one was in view before, far away.
        HeroControl.RunScript($"""
            local entities, target = require("entities"), require("play.target")
            local ram, other = entities.all[{ram.id}], nil
            for _, entity in pairs(entities.all) do
                if target.isFoe(entity) and entity ~= ram and entities.getDistance(entities.getHero(), entity) < 20
                    and (not other or entities.getDistance(ram, entity) > entities.getDistance(ram, other)) then other = entity end
            end
            target.choose(other)
            assert(target.get() == other and entities.getDistance(ram, other) > 6)
            """);
        FightUntil(() => LifeOf(ram) < 1, "a blow");
        HeroControl.RunScript($"assert(require('play.target').get().id == {ram.id})");
        Until(() => LifeOf(Own) < 1, "the ram's answer");
        FightUntil(() => LifeOf(ram) < 0.5f && ram.buffData.IsHaveBuff(301, 0), "its anger");
        FightUntil(() => ram.isDead, "its fall");
        Until(() => FindNearby<DropData>().Any(), "what it leaves behind");
        Assert.True(Vector3.Distance(FindNearby<DropData>().First().coreData.position, ram.coreData.position) < 2);
        Until(() => Scene.GetEntityData(ram.id) is null, "its end");
        bool IsAnother(MonsterData other) => other.id > ram.id && Vector3.Distance(other.coreData.position, home) < 4;
        Until(() => FindNearby<MonsterData>().Any(IsAnother), "another one");

        void FightUntil(Func<bool> isDone, string what) => Until(() =>
        {
            Attack(hero, ram);
            return isDone();
        }, what);
    }

    /// <summary>Where it becomes slow again and again, the simpler picture stays.</summary>
    [Fact]
    public void What_slow_frames_have_left_out_comes_back_after_a_smooth_minute_twice()
    {
        Enter();
        PerformManager governor = GlobalContext.performManager;
        for (int time = 1; time <= 3; time++)
        {
            int players = governor.GetMaxPlayer();
            Until(() =>
            {
                Step(1, 0.1f);
                return governor.GetQuality() == PerformManager.LOW && governor.GetMaxPlayer() < players;
            }, "a simpler picture");
            Step(66 * 25, 1 / 25f);
            bool isBack = time <= 2;
            Assert.Equal((isBack, isBack, isBack),
                (governor.GetQuality() == PerformManager.MID, governor.GetMaxPlayer() == players, governor.CanShowPet()));
        }
    }

    [Fact]
    public void What_the_player_has_switched_on_himself_stays_on_however_slow_it_is()
    {
        HeroEntity hero = Enter();
        PerformManager governor = GlobalContext.performManager;
        Until(() =>
        {
            Step(1, 0.1f);
            return !governor.CanShowTittle();
        }, "a picture without names");
        // Only other players have lost theirs.
        Assert.True(SceneObject.Find($"HudCamera/{hero.id}/name")!.GetComponent<HudRenderer>()!.Enabled);
        HeroControl.RunScript("local settings = require('settings') settings.set('showNames', 0) settings.set('showNames', 1)");
        for (int second = 0; second < 60; second++)
        {
            Step(10, 0.1f);
            Assert.True(governor.CanShowTittle());
        }
        Assert.Equal(PerformManager.LOW, governor.GetQuality());

        QuitAndRestart();
        Enter();
        governor = GlobalContext.performManager;
        Until(() =>
        {
            Step(1, 0.1f);
            Assert.True(governor.CanShowTittle());
            return governor.GetQuality() == PerformManager.LOW;
        }, "a simpler picture the next day");
    }

    /// <summary>While the window lies in the task bar.</summary>
    [Fact]
    public void The_valley_waits_for_its_player_and_places_load_without_him()
    {
        Enter();
        Assert.False(App.RunInBackground);
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        Until(() => App.RunInBackground, "the way to the hollow");
        WaitForPlace(HOLLOW);
        Until(() => !App.RunInBackground, "the hollow");
    }

    [Fact]
    public void Who_comes_out_of_the_hollow_sees_how_bright_it_is()
    {
        Enter();
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        Until(() => GlobalContext.flowManager.isRunning, "the way");
        WaitForPlace(HOLLOW);
        KxLuaHelper.DoSchemeChangeScene(VALLEY, 0, 0, 0, 0);
        Until(() => CurrentPlace == VALLEY && SceneObject.Find("Curtain/sheet").OrNull()?.GetComponent<CanvasGroup>()!.Alpha < 1,
            "the valley");
        Assert.InRange(EffectMgr.Current!.screenEffect!.GetImageEffectMaterial()!.GetFloat("_Brightness"), 1.5f, 1.6f);
    }

    [Fact]
    public void Among_his_heroes_the_player_finds_the_one_chosen_with_whom_he_played_last()
    {
        foreach (string name in (ReadOnlySpan<string>)["Wren", "Robin", "Wren"])
        {
            ToHeroes(name);
            HeroControl.RunScript($"require('heroes').select('{name}', 1)");
            KxLuaHelper.DoSchemeEnterGame();
            WaitForPlace(null);
            Step(5);
            QuitAndRestart();
        }
        ToHeroes("somebody");
        HeroControl.RunScript("""
            local heroes = require("heroes")
            local all = heroes.getAll()
            assert(#all == 2 and all[2].name == "Robin" and heroes.findLastPlayed(all) == all[1])
            """);

        void ToHeroes(string name)
        {
            GlobalConstant.IS_NETWORK = false;
            StartGame();
            LogIn(name);
            WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        }
    }

    [Fact]
    public void Who_comes_again_another_day_is_who_and_where_he_was()
    {
        HeroEntity hero = Enter(ARCHER);
        Vector3 aim = hero.position + new Vector3(3, 0, 0);
        hero.MoveToPoint(aim, false, false);
        Until(() => hero.IsStateOn(State.RUN), "his way");
        Until(() => hero.IsStateOn(State.STAND), "its end");
        Vector3 last = hero.position;

        QuitAndRestart();
        hero = Enter(ARCHER);
        Assert.True(Vector3.Distance(last, hero.position) < 0.1f, $"at {hero.position}, not {last}");
        Until(() => SceneObject.Find("Windows/valley/own/name").OrNull()?.GetComponent<Text>()!.Value == "Wren", "his name");
        Assert.Equal(ARCHER, Own.coreData.configID);
    }

    /// <summary>What lies on the disk some seconds later is all that a power cut leaves.</summary>
    [Fact]
    public void Who_is_killed_has_his_level_his_things_and_his_place()
    {
        const int HOOD = 7;
        HeroEntity hero = Enter();
        Vector3 aim = hero.position + new Vector3(3, 0, 0);
        hero.MoveToPoint(aim, false, false);
        HeroControl.RunScript($"""
            require("heroes").setExperience(1000)
            require("offline.wardrobe").putOn({HOOD})
            """);
        Until(() => hero.IsStateOn(State.RUN), "his way");
        Until(() => hero.IsStateOn(State.STAND), "its end");
        Vector3 last = hero.position;
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        Step(5 * 30);
        Until(() => File.ReadAllText(file).Contains($"{last.X}", StringComparison.Ordinal), "his place on the disk");
        string kept = File.ReadAllText(file);

        hero.UpdateToPoint(last - new Vector3(6, 0, 0));
        QuitAndRestart();
        File.WriteAllText(file, kept);
        hero = Enter();
        Assert.True(Vector3.Distance(last, hero.position) < 0.1f, $"at {hero.position}, not {last}");
        Assert.Contains(HOOD, Own.coreData.magicalList!);
        HeroControl.RunScript("assert(require('heroes').getExperience() == 1000)");
    }

    [Fact]
    public void Items_that_an_update_has_removed_from_the_game_stay_saved_and_the_hero_wears_the_others()
    {
        const int REMOVED_ITEM = 999, HOOD = 7;
        // Without items, a hero of the first level has a health of 1000. The hat adds 50.
        const long HEALTH_WITH_HAT = 1050;
        // The window with the heroes opens before the game, and shows this hero.
        Prefs.Set("heroes_alone", """[{ "name": "Wren", "prof": 1 }]""");
        // The hood was missing in the game when the hero put on the hat. The newer item stays on.
        Prefs.Set("worn_alone_Wren", $"[{REMOVED_ITEM},{HOOD},{HAT}]");
        Prefs.Set("had_alone_Wren", $"[{REMOVED_ITEM},{HOOD},{HAT}]");
        Prefs.Set("won_alone_Wren", $"[{REMOVED_ITEM},{SPEAR}]");

        Enter();
        Until(() => Own.coreData.magicalList?.SequenceEqual([HAT, SPEAR]) == true, "the known items");

        Assert.Equal(HEALTH_WITH_HAT, Own.coreProp.GetLongProp(PropDefine.hp));
        Assert.Equal($"[{REMOVED_ITEM},{HAT},{SPEAR}]", Prefs.GetText("worn_alone_Wren"));
        Assert.Equal($"[{REMOVED_ITEM}]", Prefs.GetText("won_alone_Wren"));
    }

    [Fact]
    public void Arrows_reach_whom_an_archer_aims_at_and_bring_back_what_he_had_stolen()
    {
        HeroEntity hero = Enter(ARCHER);
        hero.UpdateToPoint(new(17, 3.6f, -4));
        Nearest(WINDLING);
        // The scripts hear where he is.
        Step(5);
        HeroControl.RunScript("""
            local horn = 12
            for _, thief in pairs(require("entities").all) do
                for _ = 1, thief.row == 22 and 12 or 0 do
                    require("offline.theft").trySteal({ row = 21, x = thief.x, y = thief.y, z = thief.z }, horn)
                end
            end
            """);
        Step(5);
        HeroControl.RunScript("local events = require('events') assert(events.raise(events.RESIZED))");
        // However much he has, a thief bears one sign: a tile with a picture on it. A window of another shape doesn't take it away.
        Assert.All(FindNearby<MonsterData>().Where(beast => beast.coreData.configID == WINDLING), thief =>
        {
            Transform above = SceneObject.Find($"HudCamera/{thief.id}")!.Transform;
            Assert.Equal(2, Enumerable.Range(0, above.ChildCount).Count(i => above.GetChild(i).SceneObject.Name == "mark"));
        });
        Until(() => HeroControl.IsGameVisible, "his view of them");
        Input.Simulate.Press(Key.D1, down: true);
        // He may have chosen another one than the nearest.
        Until(() => FindNearby<MonsterData>().Any(beast => beast.coreData.configID == WINDLING && beast.isDead), "a windling's fall");
        Input.Simulate.Press(Key.D1, down: false);
        Until(() => MessageText.Contains("Drinking Horn") || Own.coreData.magicalList?.Contains(KITE) == true, "what it had");
    }

    [Fact]
    public void There_is_always_something_worth_doing_until_nothing_makes_the_hero_stronger()
    {
        HeroEntity hero = Enter();
        Vector3 home = hero.position;
        Expect("rams");
        hero.UpdateToPoint(new(17, 3.6f, -4));
        Nearest(WINDLING);
        HeroControl.RunScript("for _ = 1, 3 do require('offline.theft').trySteal({ row = 21, x = 0, y = 0, z = 0 }, 12) end");
        Expect("thief");
        HeroControl.RunScript("""
            for _, thief in pairs(require("entities").all) do
                if thief.signHeight then require("offline.drops").dropItems(thief) end
            end
            """);
        Expect("grow");
        long life = Own.coreProp.GetLongProp(PropDefine.hpMax);
        // As a buff does.
        Own.coreProp.AddVar(PropDefine.hpMax, 200);
        Step(10);
        HeroControl.RunScript(
            $"for _ = 1, 2 do require('offline.experience').gain({{ row = 23 }}) end require('offline.wardrobe').putOn({HAT})");
        Expect("enter");
        // Levels bring 100 each, and a hat 50.
        Assert.Equal(life + 250, Own.coreProp.GetLongProp(PropDefine.hpMax));
        Assert.InRange(Own.coreProp.GetLongProp(PropDefine.hp), life + 200 + 200, life + 250 + 200);
        HeroControl.RunScript($"require('offline.wardrobe').putOn({SPEAR})");
        Expect("show");
        hero.UpdateToPoint(home);
        NpcData? trader = null;
        Until(() => (trader = FindNearby<NpcData>().FirstOrDefault()) is not null, "the trader");
        // Of one who has been robbed again he doesn't hear it yet.
        HeroControl.RunScript("require('server').raise('Stolen', { eid = 1, itemId = 12 })");
        Expect("thief");
        Talk();
        HeroControl.RunScript("require('server').raise('Robbed', { eid = 1, itemId = 0 })");
        Expect("show");
        Talk();
        // He has his feast before he reads what is left to do.
        Until(() => SceneObject.Find("Windows/valley/place/name")!.GetComponent<Text>()!.Value == "Hero of the valley", "large letters");
        Until(() => hero.IsStateOn(State.EMOJI), "his dance");
        Until(() => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value.StartsWith("So ends the story") == true,
            "the last words");
        Expect("master", 10);
        HeroControl.RunScript("for _ = 1, 25 do require('offline.experience').gain({ row = 23 }) end");
        Expect("nothing");

        void Talk()
        {
            HeroControl.RunScript($"require('play.task').approach(require('entities').all[{trader!.id}])");
            Until(() => SceneObject.Find("Windows/talk") != null, "his words");
            Step(30);
            Input.Simulate.Press(Key.Escape, down: true);
            Step();
            Input.Simulate.Press(Key.Escape, down: false);
            Until(() => SceneObject.Find("Windows/talk") == null, "the end of the talk");
        }

        void Expect(string step, int level = 3) => Until(() =>
        {
            HeroControl.RunScript($"""
                local now, wanted = require('play.quest').getNext(), require('texts').quest['{step}']
                isThere = now == nil and wanted == nil or now ~= nil and wanted ~= nil and now.words.text == wanted.text:format({level})
                """);
            using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            return (bool)globals["isThere"]!;
        }, step);
    }

    /// <summary>He has 3 metres a second more than 4.5. His blows are as heavy as they would be on the server.</summary>
    [Fact]
    public void A_blessing_says_by_how_much_it_makes_the_hero_faster_and_none_makes_him_stronger()
    {
        const int TAILWIND = 101, WEIGHT = 102;
        HeroEntity hero = Enter();
        KxLuaWrapper.RoleBuff(hero.id, TAILWIND, true);
        Until(() => MessageText.Contains("you run 67% faster"), "the news");
        KxLuaWrapper.RoleBuff(hero.id, WEIGHT, true);
        Until(() => MessageText.Contains("a stone falls"), "other news");
        HeroControl.RunScript("assert(require('play.strength').getAttack() == 92)");
    }

    [Fact]
    public void Who_clicks_a_foe_while_his_charge_rests_charges_as_soon_as_he_can()
    {
        const int RAM = 103;
        HeroEntity hero = Enter();
        KxLuaWrapper.RoleBuff(hero.id, RAM, true);
        Until(() => hero.IsStateOn(State.STAND) && HeroControl.CheckScript("require('play.blessings').getMonsterShape()"), "another shape");
        FightData foe = Nearest(MOSSRAM);
        for (int charge = 1; charge <= 2; charge++)
        {
            hero.UpdateToPoint(foe.coreData.position + 1.2f * Vector3.UnitX);
            Step();
            HeroControl.RunScript($"""
                local entities, hero = require("entities"), require("play.hero")
                assert((hero.getCooldown(hero.getSkill(1)) > 0) == {(charge == 2 ? "true" : "false")})
                require("play.task").approach(entities.all[{foe.id}])
                """);
            Until(() => hero.IsStateOn(State.SKILL), "his charge");
            Until(() => !hero.IsStateOn(State.SKILL), "its end");
        }
    }

    [Fact]
    public void A_talk_ends_when_the_hero_goes_away()
    {
        HeroEntity hero = Enter();
        Vector3 start = hero.position;
        NpcData? trader = null;
        Until(() => (trader = FindNearby<NpcData>().FirstOrDefault()) is not null, "the trader");
        void Talk()
        {
            HeroControl.RunScript($"require('play.task').approach(require('entities').all[{trader!.id}])");
            Until(() => SceneObject.Find("Windows/talk") != null, "his words");
            Step(30);
        }
        Talk();
        Talk();
        // His trade is to lend horses, and nobody else's.
        HeroControl.RunScript($$"""
            local server = require('server')
            server.request('lendHorse', { eid = {{Nearest(MOSSRAM).id}} }, function(reply) assert(reply.retcode ~= 0) end)
            server.request('lendHorse', { eid = {{trader!.id}} }, function(reply) assert(reply.retcode == 0) end)
            """);
        // The valley's window, and only one talk.
        Assert.Equal(2, SceneObject.Find("Windows")!.Transform.ChildCount);
        hero.MoveToPoint(start, false, false);
        Until(() => SceneObject.Find("Windows/talk") == null, "the end");

        Talk();
        Input.Simulate.Press(Key.W, down: true);
        Until(() => SceneObject.Find("Windows/talk") == null, "the end by key");
        Until(() => hero.IsStateOn(State.RUN), "his way");
        Input.Simulate.Press(Key.W, down: false);
    }

    [Fact]
    public void Who_goes_elsewhere_while_he_bends_down_stands_there_and_the_flower_is_forgotten()
    {
        HeroEntity hero = Enter();
        Own.coreProp.SetProp(PropDefine.hp, 500L);
        PlantData? flower = null;
        Until(() => (flower = FindNearby<PlantData>().FirstOrDefault()) is not null, "a flower");
        KxLuaWrapper.RolePosition(hero.id, flower!.coreData.position.X + 1, flower.coreData.position.Y, flower.coreData.position.Z);
        Step(5);
        HeroControl.RunScript($"require('play.items').take(require('entities').all[{flower.id}])");
        Until(() => hero.IsStateOn(State.COLLECT), "his reach for it");
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        Step(60);
        Assert.True(Scene.GetObjectById<HeroEntity>(Own.id)!.IsStateOn(State.STAND));
    }

    [Fact]
    public void Who_has_fallen_gets_up_at_the_shrine()
    {
        HeroEntity hero = Enter();
        // Whoever keeps a key down through a stun walks on after it.
        Input.Simulate.Press(Key.S, down: true);
        Until(() => hero.IsStateOn(State.RUN), "his way");
        KxLuaWrapper.RoleBuff(hero.id, STUNNED, true);
        Until(() => hero.IsStateOn(State.STUN), "a stun");
        Until(() => hero.IsStateOn(State.RUN), "his way after it");
        Input.Simulate.Press(Key.S, down: false);

        // A blow that would kill him is told of before it lands. This one misses.
        Own.dieHandler.killerID = Nearest(MOSSRAM).id;
        Step(90);
        Assert.False(IsShown("valley/defeat"));
        Assert.Equal(1, LifeOf(Own));
        Own.dieHandler.ClearKiller();

        Own.coreProp.SetProp(PropDefine.hp, 0);
        Until(() => Own.IsSoulState() && hero.IsStateOn(State.STAND), "his shade");
        Input.Simulate.Press(Key.D1, down: true);
        Until(() => IsShown("valley/defeat/getUp"), "the way back");
        Input.Simulate.Press(Key.D1, down: false);
        Assert.Equal("0", SceneObject.Find("Windows/valley/own/figure")!.GetComponent<Text>()!.Value);
        Assert.NotEmpty(SceneObject.Find("Windows/valley/defeat/shade")!.GetComponent<Text>()!.Value);
        Vector3 shrine = new(-9, 0.6f, 19);
        SceneHelper.CreateEntity(EntityType.Npc, TRADER, shrine, null, false, "");
        Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
        Step(3);
        Assert.False(IsShown("valley/defeat"));
        // Whoever is in a hurry presses once more, and doesn't mean to talk.
        Press(Key.E);
        Until(() => LifeOf(Own) == 1 && hero.IsStateOn(State.STAND) && Vector3.Distance(hero.position, shrine) < 2.5f, "his new life");
        Until(() => hero.IsStateOn(State.STAND) && Vector3.Distance(hero.position, shrine) > 1, "room beside who stands there");
        Assert.False(IsShown("talk"));
    }

    private HeroEntity Enter(int calling = 1)
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter(calling: calling);
        HeroEntity? hero = null;
        Until(() => (hero = Scene.GetObjectById<HeroEntity>(Own.id)) is not null, "the hero");
        return hero!;
    }

    private static float LifeOf(FightData fighter) =>
        (float)fighter.propertyData.GetLongProp(PropDefine.hp) / fighter.propertyData.GetLongProp(PropDefine.hpMax);

    private FightData Nearest(int kind)
    {
        FightData? found = null;
        Until(() => (found = FindNearby<FightData>().Where(data => data.coreData.configID == kind)
            .MinBy(data => Vector3.Distance(data.coreData.position, Own.coreData.position))) is not null, "a beast");
        return found!;
    }
}
