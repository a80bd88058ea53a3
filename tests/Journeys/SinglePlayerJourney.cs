using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The single-player valley, whose rules are in the game's scripts.</summary>
public sealed class SinglePlayerJourney : GameJourney
{
    private const int ARCHER = 2;
    /// <summary>Kinds of monsters and the trader.</summary>
    private const int MOSSRAM = 21, WINDLING = 22, OLD_CAIRN = 23, TRADER = 41;
    /// <summary>The health of a mossram for a hero of level 1, by the formula in the table "monster".</summary>
    private const long MOSSRAM_HEALTH = 360;
    /// <summary>What a hero can wear.</summary>
    private const int HAT = 1, SPEAR = 2, KITE = 14;
    /// <summary>The health that the hat adds.</summary>
    private const long HAT_HEALTH = 50;
    private const int STUNNED = 201;
    /// <summary>The length of a frame on a machine that is too slow for the game's graphics.</summary>
    private const float SLOW_FRAME = 0.1f;

    private static readonly Vector3 mShrine = new(-9, 0.6f, 19);
    /// <summary>A position on the ridge, where the windlings live.</summary>
    private static readonly Vector3 mRidge = new(17, 3.6f, -4);

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Own => Scene.GetHeroData()!;

    [Fact]
    public void The_monster_that_the_hero_hits_becomes_the_players_target()
    {
        HeroEntity hero = EnterValley();
        FightData ram = FindNearest(MOSSRAM);
        // After some frames, the scripts know the monsters.
        Step(5);
        ChooseOtherMonster(ram);

        Until(() =>
        {
            Attack(hero, ram);
            return GetHealthShare(ram) < 1;
        }, "the first hit");

        Assert.True(HeroControl.CheckScript($"require('play.target').get().id == {ram.id}"));
    }

    [Fact]
    public void A_monster_walks_about_fights_back_leaves_an_item_behind_and_is_replaced_by_another()
    {
        HeroEntity hero = EnterValley();
        FightData ram = FindNearest(MOSSRAM);
        Vector3 home = ram.coreData.position;
        Assert.Equal(MOSSRAM_HEALTH, ram.coreProp.GetLongProp(PropDefine.hpMax));
        Until(() => Vector3.Distance(home, ram.coreData.position) > 0.5f, "the ram's first steps");

        AttackUntil(() => GetHealthShare(ram) < 1, "the first hit");
        Until(() => GetHealthShare(Own) < 1, "the ram's hit");

        // At half of its health, a ram becomes angry.
        const int ANGER = 301;
        AttackUntil(() => GetHealthShare(ram) < 0.5f && ram.buffData.IsHaveBuff(ANGER, 0), "the ram's anger");
        AttackUntil(() => ram.isDead, "the ram's fall");

        Until(() => FindNearby<DropData>().Any(), "the item");
        Assert.True(Vector3.Distance(FindNearby<DropData>().First().coreData.position, ram.coreData.position) < 2);
        Until(() => Scene.GetEntityData(ram.id) is null, "the removal of the ram");
        Until(() => FindNearby<MonsterData>().Any(IsReplacement), "another ram");

        bool IsReplacement(MonsterData other) => other.id > ram.id && Vector3.Distance(other.coreData.position, home) < 4;

        void AttackUntil(Func<bool> condition, string what) => Until(() =>
        {
            Attack(hero, ram);
            return condition();
        }, what);
    }

    /// <summary>Chooses a target for the player: the monster that is farthest away from another one, but near the hero.</summary>
    private static void ChooseOtherMonster(FightData monster) => HeroControl.RunScript($"""
        local entities, target = require("entities"), require("play.target")
        local monster, other = entities.all[{monster.id}], nil
        for _, entity in pairs(entities.all) do
            if target.isFoe(entity) and entity ~= monster and entities.getDistance(entities.getHero(), entity) < 20
                and (not other or entities.getDistance(monster, entity) > entities.getDistance(monster, other)) then other = entity end
        end
        target.choose(other)
        assert(target.get() == other and entities.getDistance(monster, other) > 6)
        """);

    [Fact]
    public void After_a_minute_of_fast_frames_the_graphics_improve_again_but_only_twice()
    {
        // Seconds: a minute of fast frames, and some more until the game has reacted.
        const int MINUTE_AND_REACTION = 66;
        const int FAST_FRAMES_PER_SECOND = 25;
        EnterValley();
        PerformManager performance = GlobalContext.performManager;
        for (int round = 1; round <= 3; round++)
        {
            int maxPlayers = performance.GetMaxPlayer();
            Until(() =>
            {
                Step(1, SLOW_FRAME);
                return performance.GetQuality() == PerformManager.LOW && performance.GetMaxPlayer() < maxPlayers;
            }, "reduced graphics");

            Step(MINUTE_AND_REACTION * FAST_FRAMES_PER_SECOND, 1f / FAST_FRAMES_PER_SECOND);

            // The third time, the machine is considered too slow for good.
            bool isImproved = round <= 2;
            Assert.Equal(isImproved, performance.GetQuality() == PerformManager.MID);
            Assert.Equal(isImproved, performance.GetMaxPlayer() == maxPlayers);
            // Reduced graphics also hide pets.
            Assert.Equal(isImproved, performance.CanShowPet());
        }
    }

    [Fact]
    public void Slow_frames_dont_hide_what_the_player_has_switched_on()
    {
        HeroEntity hero = EnterValley();
        PerformManager performance = GlobalContext.performManager;
        Until(() =>
        {
            Step(1, SLOW_FRAME);
            return !performance.CanShowTittle();
        }, "the end of the names");
        // Only other players have lost their names.
        Assert.True(SceneObject.Find($"HudCamera/{hero.id}/name")!.GetComponent<HudRenderer>()!.Enabled);

        // The player switches the names off and on again. From now on, they stay.
        HeroControl.RunScript("local settings = require('settings') settings.set('showNames', 0) settings.set('showNames', 1)");
        for (int second = 0; second < 60; second++)
        {
            Step(10, SLOW_FRAME);
            Assert.True(performance.CanShowTittle());
        }
        Assert.Equal(PerformManager.LOW, performance.GetQuality());

        // They also stay after the next start of the game.
        QuitAndRestart();
        EnterValley();
        performance = GlobalContext.performManager;
        Until(() =>
        {
            Step(1, SLOW_FRAME);
            Assert.True(performance.CanShowTittle());
            return performance.GetQuality() == PerformManager.LOW;
        }, "reduced graphics after the restart");
    }

    [Fact]
    public void A_minimised_game_pauses_except_while_it_loads_a_place()
    {
        EnterValley();
        Assert.False(App.RunInBackground);

        RequestPlaceChange(HOLLOW);

        Until(() => App.RunInBackground, "the change of the place");
        WaitForPlace(HOLLOW);
        Until(() => !App.RunInBackground, "the hollow");
    }

    [Fact]
    public void Daylight_dazzles_a_hero_who_comes_out_of_the_hollow()
    {
        EnterValley();
        RequestPlaceChange(HOLLOW);
        Until(() => GlobalContext.flowManager.isRunning, "the change of the place");
        WaitForPlace(HOLLOW);

        RequestPlaceChange(VALLEY);
        Until(() => CurrentPlace == VALLEY && SceneObject.Find("Curtain/sheet").OrNull()?.GetComponent<CanvasGroup>()!.Alpha < 1,
            "the valley");

        // The brightness begins at 1.6, and falls to the normal value of 1.
        Assert.InRange(EffectMgr.Current!.screenEffect!.GetImageEffectMaterial()!.GetFloat("_Brightness"), 1.5f, 1.6f);
    }

    [Fact]
    public void Of_two_heroes_the_one_that_was_played_last_is_selected()
    {
        foreach (string name in (ReadOnlySpan<string>)["Wren", "Robin", "Wren"])
        {
            OpenRoleWindow(name);
            HeroControl.RunScript($"require('heroes').select('{name}', 1)");
            EnterWithRole();
            WaitForAnyPlace();
            Step(5);
            QuitAndRestart();
        }

        OpenRoleWindow("another name");
        HeroControl.RunScript("""
            -- Wren was created first and also played last.
            local heroes = require("heroes")
            local all = heroes.getAll()
            assert(#all == 2 and all[2].name == "Robin" and heroes.findLastPlayed(all) == all[1])
            """);

        void OpenRoleWindow(string role)
        {
            GlobalConstant.IS_NETWORK = false;
            StartGame();
            LogIn(role);
            WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        }
    }

    [Fact]
    public void After_a_restart_the_hero_has_the_same_name_calling_and_position()
    {
        HeroEntity hero = EnterValley(ARCHER);
        Vector3 position = Walk(hero);

        QuitAndRestart();
        hero = EnterValley(ARCHER);

        Assert.True(Vector3.Distance(position, hero.position) < 0.1f, $"at {hero.position}, not {position}");
        Until(() => SceneObject.Find("Windows/valley/own/name").OrNull()?.GetComponent<Text>()!.Value == "Wren", "the name");
        Assert.Equal(ARCHER, Own.coreData.configID);
    }

    /// <summary>After a power cut, only those preferences are left that are on the disk.</summary>
    [Fact]
    public void Experience_items_and_position_are_on_the_disk_some_seconds_later()
    {
        const int HOOD = 7;
        const int EXPERIENCE = 1000;
        HeroEntity hero = EnterValley();
        HeroControl.RunScript($"""
            require("heroes").setExperience({EXPERIENCE})
            require("offline.wardrobe").putOn({HOOD})
            """);
        Vector3 position = Walk(hero);
        string file = Path.Combine(App.PersistentPath, "prefs.json");
        Step(5 * 30);
        Until(() => File.ReadAllText(file).Contains($"{position.X}", StringComparison.Ordinal), "the position on the disk");
        string preferences = File.ReadAllText(file);

        // This later position is lost.
        hero.UpdateToPoint(position - new Vector3(6, 0, 0));
        QuitAndRestart();
        File.WriteAllText(file, preferences);
        hero = EnterValley();

        Assert.True(Vector3.Distance(position, hero.position) < 0.1f, $"at {hero.position}, not {position}");
        Assert.Contains(HOOD, Own.coreData.magicalList!);
        HeroControl.RunScript($"assert(require('heroes').getExperience() == {EXPERIENCE})");
    }

    /// <summary>Walks three metres, and returns the position.</summary>
    private Vector3 Walk(HeroEntity hero)
    {
        hero.MoveToPoint(hero.position + new Vector3(3, 0, 0), isForce: false, isIngroneObstruct: false);
        Until(() => hero.IsStateOn(State.RUN), "the walk");
        Until(() => hero.IsStateOn(State.STAND), "the end of the walk");
        return hero.position;
    }

    [Fact]
    public void Items_that_an_update_has_removed_from_the_game_stay_saved_and_the_hero_wears_the_others()
    {
        const int REMOVED_ITEM = 999, HOOD = 7;
        // Without items, a hero of the first level has a health of 1000.
        const long HEALTH_WITH_HAT = 1000 + HAT_HEALTH;
        // The window with the heroes opens before the game, and shows this hero.
        Prefs.Set("heroes_alone", """[{ "name": "Wren", "prof": 1 }]""");
        // What the hero wears. The hood and the hat are both for the head, so only the newer one, the hat, stays on.
        Prefs.Set("worn_alone_Wren", $"[{REMOVED_ITEM},{HOOD},{HAT}]");
        // What the hero has ever worn.
        Prefs.Set("had_alone_Wren", $"[{REMOVED_ITEM},{HOOD},{HAT}]");
        // What the hero has won but not taken yet. It gets these items at the start of the game.
        Prefs.Set("won_alone_Wren", $"[{REMOVED_ITEM},{SPEAR}]");

        EnterValley();
        Until(() => Own.coreData.magicalList?.SequenceEqual([HAT, SPEAR]) == true, "the known items");

        Assert.Equal(HEALTH_WITH_HAT, Own.coreProp.GetLongProp(PropDefine.hp));
        Assert.Equal($"[{REMOVED_ITEM},{HAT},{SPEAR}]", Prefs.GetText("worn_alone_Wren"));
        Assert.Equal($"[{REMOVED_ITEM}]", Prefs.GetText("won_alone_Wren"));
    }

    [Fact]
    public void A_thief_has_one_sign_however_many_items_it_has_stolen()
    {
        // A background and an icon.
        const int PARTS_OF_SIGN = 2;
        // Each windling can steal up to twelve items here.
        EnterRidgeWithThieves();

        // When the window's size changes, the scripts create all signs again. There must still be one for each thief.
        HeroControl.RunScript("local events = require('events') assert(events.raise(events.RESIZED))");

        Assert.All(FindNearby<MonsterData>().Where(monster => monster.coreData.configID == WINDLING), thief =>
        {
            Transform plate = SceneObject.Find($"HudCamera/{thief.id}")!.Transform;
            int parts = Enumerable.Range(0, plate.ChildCount).Count(i => plate.GetChild(i).SceneObject.Name == "mark");
            Assert.Equal(PARTS_OF_SIGN, parts);
        });
    }

    [Fact]
    public void An_archer_can_shoot_a_thief_and_gets_the_stolen_items_back()
    {
        EnterRidgeWithThieves();
        Until(() => HeroControl.IsGameVisible, "the game");

        Input.Simulate.Press(Key.D1, down: true);
        Until(() => FindNearby<MonsterData>().Any(monster => monster.coreData.configID == WINDLING && monster.isDead),
            "the fall of a windling");
        Input.Simulate.Press(Key.D1, down: false);

        // The first thief has stolen a kite, which the hero can wear, and the others have stolen drinking horns.
        Until(() => MessageText.Contains("Drinking Horn") || Own.coreData.magicalList?.Contains(KITE) == true, "a stolen item");
    }

    /// <summary>Plays the story to its end. The steps have their names in the texts of the script "play.quest".</summary>
    [Fact]
    public void The_game_always_suggests_a_next_step_until_nothing_makes_the_hero_stronger()
    {
        const long HEALTH_PER_LEVEL = 100;
        HeroEntity hero = EnterValley();
        Vector3 home = hero.position;
        WaitForSuggestion("rams");

        // Of the items that mossrams leave behind, a windling steals the third one. The player has to win it back.
        hero.UpdateToPoint(mRidge);
        FindNearest(WINDLING);
        HeroControl.RunScript("for _ = 1, 3 do require('offline.theft').trySteal({ row = 21, x = 0, y = 0, z = 0 }, 12) end");
        WaitForSuggestion("thief");
        HeroControl.RunScript("""
            for _, thief in pairs(require("entities").all) do
                if thief.signHeight then require("offline.drops").dropItems(thief) end
            end
            """);
        WaitForSuggestion("grow");

        // The Old Cairn gives 8 points of experience, and level 3 takes 16.
        // Two levels and a hat add to the health, also while a buff has changed it.
        const long BUFF_HEALTH = 200;
        const long GAINED_HEALTH = 2 * HEALTH_PER_LEVEL + HAT_HEALTH;
        long health = Own.coreProp.GetLongProp(PropDefine.hpMax);
        Own.coreProp.AddVar(PropDefine.hpMax, BUFF_HEALTH);
        Step(10);
        HeroControl.RunScript(
            $"for _ = 1, 2 do require('offline.experience').gain({{ row = {OLD_CAIRN} }}) end require('offline.wardrobe').putOn({HAT})");
        WaitForSuggestion("enter");
        Assert.Equal(health + GAINED_HEALTH, Own.coreProp.GetLongProp(PropDefine.hpMax));
        Assert.InRange(Own.coreProp.GetLongProp(PropDefine.hp),
            health + GAINED_HEALTH - HAT_HEALTH + BUFF_HEALTH, health + GAINED_HEALTH + BUFF_HEALTH);

        // The spear is the reward for the victory over the Old Cairn. The trader wants to see it.
        HeroControl.RunScript($"require('offline.wardrobe').putOn({SPEAR})");
        WaitForSuggestion("show");
        hero.UpdateToPoint(home);
        NpcData trader = FindTrader();
        // While a thief has something that the hero could wear, the trader doesn't praise it yet.
        HeroControl.RunScript($"require('server').raise('Stolen', {{ eid = 1, itemId = {KITE} }})");
        WaitForSuggestion("thief");
        TalkTo(trader);
        HeroControl.RunScript("require('server').raise('Robbed', { eid = 1, itemId = 0 })");
        WaitForSuggestion("show");
        TalkTo(trader);

        // The end of the story is celebrated, and then the game suggests what is left to do.
        Until(() => SceneObject.Find("Windows/valley/place/name")!.GetComponent<Text>()!.Value == "Hero of the valley", "the title");
        Until(() => hero.IsStateOn(State.EMOJI), "the dance");
        Until(() => HintText?.StartsWith("So ends the story") == true, "the last words");
        WaitForSuggestion("master", level: 10);
        // Items that would only heal the hero are stolen again and again. They aren't worth the way, so the suggestion stays.
        const int FRAMES_TO_NEXT_UPDATE = 20;
        HeroControl.RunScript($$"""
            require('server').raise('Stolen', { eid = {{FindNearest(MOSSRAM).id}}, itemId = 12, pos = { x = 0, y = 0, z = 0 } })
            """);
        Until(() => MessageText.Contains("snatched the Drinking Horn"), "the message about the theft");
        Step(FRAMES_TO_NEXT_UPDATE);
        Assert.True(IsSuggested("master", level: 10));

        // At the highest level, nothing is left to suggest.
        HeroControl.RunScript($"for _ = 1, 25 do require('offline.experience').gain({{ row = {OLD_CAIRN} }}) end");
        WaitForSuggestion("nothing");

        void TalkTo(NpcData npc)
        {
            OpenTalk(npc);
            Input.Simulate.Press(Key.Escape, down: true);
            Step();
            Input.Simulate.Press(Key.Escape, down: false);
            Until(() => SceneObject.Find("Windows/talk") == null, "the end of the talk");
        }

        void WaitForSuggestion(string step, int level = 3) => Until(() => IsSuggested(step, level), step);

        bool IsSuggested(string step, int level)
        {
            HeroControl.RunScript($"""
                local now, wanted = require('play.quest').getNext(), require('texts').quest['{step}']
                isThere = now == nil and wanted == nil or now ~= nil and wanted ~= nil and now.words.text == wanted.text:format({level})
                """);
            using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            return (bool)globals["isThere"]!;
        }
    }

    [Fact]
    public void The_tutorial_sends_the_hero_to_Odo_again_and_again_until_they_have_talked()
    {
        foreach (string lesson in (string[])["walk", "look", "strike"])
            Prefs.Set($"learned_{lesson}", 1);
        EnterValley();
        WaitForLesson("Odo lends horses");

        // After some time, the line shows the next quest instead. Later the lesson comes back.
        SkipMinute();
        WaitForLesson("Beat mossrams");
        SkipMinute();
        SkipMinute();
        WaitForLesson("Odo lends horses");

        OpenTalk(FindTrader());
        Assert.True(Prefs.Has("learned_talk"));

        void SkipMinute() => Host.Step(60, SLOW_FRAME);
    }

    [Fact]
    public void The_tutorial_explains_the_controls_only_to_beginners()
    {
        EnterValley();
        WaitForLesson("Walk");

        // Two victories over the Old Cairn lift the hero to level 3.
        HeroControl.RunScript($"for _ = 1, 2 do require('offline.experience').gain({{ row = {OLD_CAIRN} }}) end");

        WaitForLesson("Odo lends horses");
    }

    private void WaitForLesson(string text) => Until(() => IsShown("valley/lesson") &&
        SceneObject.Find("Windows/valley/lesson/text")!.GetComponent<Text>()!.Value.StartsWith(text), text);

    /// <summary>Takes an archer to the ridge, where the windlings have just stolen something.</summary>
    private void EnterRidgeWithThieves()
    {
        HeroEntity hero = EnterValley(ARCHER);
        hero.UpdateToPoint(mRidge);
        FindNearest(WINDLING);
        // After some frames, the scripts know the hero's position.
        Step(5);
        LetWindlingsSteal();
        Step(5);
    }

    /// <summary>Beside each windling, a mossram leaves twelve drinking horns behind, which the windling may steal.</summary>
    private static void LetWindlingsSteal() => HeroControl.RunScript($$"""
        local HORN = 12
        for _, entity in pairs(require("entities").all) do
            if entity.row == {{WINDLING}} then
                for _ = 1, 12 do
                    require("offline.theft").trySteal({ row = {{MOSSRAM}}, x = entity.x, y = entity.y, z = entity.z }, HORN)
                end
            end
        end
        """);

    [Fact]
    public void Messages_about_buffs_say_what_they_change()
    {
        const int TAILWIND = 101, STONE_WEIGHT = 102;
        // The attack value of a hero of level 1.
        const int ATTACK = 92;
        HeroEntity hero = EnterValley();

        // The buff adds 3 metres per second to the usual 4.5.
        KxLuaWrapper.RoleBuff(hero.id, TAILWIND, isAdd: true);
        Until(() => MessageText.Contains("you run 67% faster"), "the message about the speed");
        KxLuaWrapper.RoleBuff(hero.id, STONE_WEIGHT, isAdd: true);
        Until(() => MessageText.Contains("a stone falls"), "the message about the stone");

        // The falling stone belongs to the buff, so it doesn't count as the hero's own attack.
        HeroControl.RunScript($"assert(require('play.strength').getAttack() == {ATTACK})");
    }

    /// <summary>
    /// The message about a new item contains everything that the item adds. The sign above the item only contains the difference from the
    /// item that the hero wears, so it must say that.
    /// </summary>
    [Fact]
    public void The_sign_above_an_item_says_when_it_compares_the_item_with_the_worn_one()
    {
        // The first spear adds 20 to the attack, and the second one 30.
        const int CRESCENT_SPEAR = 2, GALE_SPEAR = 22;
        EnterValley();

        Assert.True(HeroControl.CheckScript($"require('gear').describeGain({GALE_SPEAR}) == '+30 attack'"));

        HeroControl.RunScript($"require('offline.wardrobe').putOn({CRESCENT_SPEAR})");
        Assert.True(HeroControl.CheckScript($"require('gear').describeGain({GALE_SPEAR}) == 'compared with yours: +10 attack'"));
        // The hero already wears this one, so it adds nothing.
        Assert.True(HeroControl.CheckScript($"require('gear').describeGain({CRESCENT_SPEAR}) == ''"));
    }

    [Fact]
    public void A_hero_in_the_shape_of_a_ram_charges_at_a_clicked_monster_as_soon_as_the_skill_is_ready()
    {
        const int RAM_SHAPE = 103;
        HeroEntity hero = EnterValley();
        KxLuaWrapper.RoleBuff(hero.id, RAM_SHAPE, isAdd: true);
        Until(() => hero.IsStateOn(State.STAND) && HeroControl.CheckScript("require('play.blessings').getMonsterShape()"), "the shape");
        FightData target = FindNearest(MOSSRAM);

        // The second time, the skill isn't ready yet when the player clicks.
        foreach (bool hasCooldown in (bool[])[false, true])
        {
            hero.UpdateToPoint(target.coreData.position + 1.2f * Vector3.UnitX);
            Step();
            HeroControl.RunScript($"""
                local entities, hero = require("entities"), require("play.hero")
                assert((hero.getCooldown(hero.getSkill(1)) > 0) == {(hasCooldown ? "true" : "false")})
                require("play.task").approach(entities.all[{target.id}])
                """);
            Until(() => hero.IsStateOn(State.SKILL), "the charge");
            Until(() => !hero.IsStateOn(State.SKILL), "the end of the charge");
        }
    }

    [Fact]
    public void A_talk_ends_when_the_hero_walks_away()
    {
        HeroEntity hero = EnterValley();
        Vector3 start = hero.position;
        NpcData trader = FindTrader();
        // Two requests for a talk open only one window. The other one belongs to the game itself.
        OpenTalk(trader);
        OpenTalk(trader);
        Assert.Equal(2, SceneObject.Find("Windows")!.Transform.ChildCount);

        hero.MoveToPoint(start, isForce: false, isIngroneObstruct: false);
        Until(() => SceneObject.Find("Windows/talk") == null, "the end of the talk");

        // The first walk was to a position. This one is by key.
        OpenTalk(trader);
        Input.Simulate.Press(Key.W, down: true);
        Until(() => SceneObject.Find("Windows/talk") == null, "the end of the next talk");
        Until(() => hero.IsStateOn(State.RUN), "the walk");
        Input.Simulate.Press(Key.W, down: false);
    }

    [Fact]
    public void Only_the_trader_lends_a_horse()
    {
        EnterValley();
        NpcData trader = FindTrader();
        FightData ram = FindNearest(MOSSRAM);
        OpenTalk(trader);

        HeroControl.RunScript($$"""
            local server = require('server')
            server.request('lendHorse', { eid = {{ram.id}} }, function(reply) codeOfRam = reply.retcode end)
            server.request('lendHorse', { eid = {{trader.id}} }, function(reply) codeOfTrader = reply.retcode end)
            """);
        Until(() => HeroControl.CheckScript("codeOfRam and codeOfTrader"), "both replies");

        Assert.True(HeroControl.CheckScript("codeOfRam ~= 0"));
        Assert.True(HeroControl.CheckScript("codeOfTrader == 0"));
    }

    [Fact]
    public void A_change_of_place_ends_the_picking_of_a_flower()
    {
        HeroEntity hero = EnterValley();
        // Only a hurt hero picks flowers.
        Own.coreProp.SetProp(PropDefine.hp, 500L);
        PlantData? flower = null;
        Until(() =>
        {
            flower = FindNearby<PlantData>().FirstOrDefault();
            return flower is not null;
        }, "a flower");
        KxLuaWrapper.RolePosition(hero.id, flower!.coreData.position.X + 1, flower.coreData.position.Y, flower.coreData.position.Z);
        Step(5);
        HeroControl.RunScript($"require('play.items').take(require('entities').all[{flower.id}])");
        Until(() => hero.IsStateOn(State.COLLECT), "the picking");

        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);
        Step(60);

        Assert.True(Scene.GetObjectById<HeroEntity>(Own.id)!.IsStateOn(State.STAND));
    }

    [Fact]
    public void A_hero_whose_key_is_held_walks_on_after_a_stun()
    {
        HeroEntity hero = EnterValley();
        Input.Simulate.Press(Key.S, down: true);
        Until(() => hero.IsStateOn(State.RUN), "the walk");
        KxLuaWrapper.RoleBuff(hero.id, STUNNED, isAdd: true);
        Until(() => hero.IsStateOn(State.STUN), "the stun");
        Until(() => hero.IsStateOn(State.RUN), "the walk after the stun");
        Input.Simulate.Press(Key.S, down: false);
    }

    [Fact]
    public void A_deadly_hit_that_misses_doesnt_defeat_the_hero()
    {
        EnterValley();

        // The client learns about a deadly hit before it lands. This one never does.
        Own.dieHandler.killerID = FindNearest(MOSSRAM).id;
        Step(90);

        Assert.False(IsShown("valley/defeat"));
        Assert.Equal(1, GetHealthShare(Own));
    }

    [Fact]
    public void A_defeated_hero_gets_up_at_the_shrine()
    {
        HeroEntity hero = EnterValley();
        Own.coreProp.SetProp(PropDefine.hp, 0);
        Until(() => Own.IsSoulState() && hero.IsStateOn(State.STAND), "the shade");
        // The player still holds the key for attacks, which doesn't make the hero get up.
        Input.Simulate.Press(Key.D1, down: true);
        Until(() => IsShown("valley/defeat/getUp"), "the button to get up");
        Input.Simulate.Press(Key.D1, down: false);
        // The player sees a health of 0, and reads what a shade can do.
        Assert.Equal("0", SceneObject.Find("Windows/valley/own/figure")!.GetComponent<Text>()!.Value);
        Assert.NotEmpty(SceneObject.Find("Windows/valley/defeat/shade")!.GetComponent<Text>()!.Value);

        // A trader stands where the hero gets up.
        SceneHelper.CreateEntity(EntityType.Npc, TRADER, mShrine, null, bRobot: false, aiName: "");
        Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
        Step(3);
        Assert.False(IsShown("valley/defeat"));
        // An impatient player also presses the key to get up. It must not open a talk with the trader.
        Press(Key.E);
        Until(() => GetHealthShare(Own) == 1 && hero.IsStateOn(State.STAND) && Vector3.Distance(hero.position, mShrine) < 2.5f,
            "the hero at the shrine");
        Until(() => hero.IsStateOn(State.STAND) && Vector3.Distance(hero.position, mShrine) > 1, "room beside the trader");
        Assert.False(IsShown("talk"));
    }

    private HeroEntity EnterValley(int calling = 1)
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter(calling: calling);
        HeroEntity? hero = null;
        Until(() =>
        {
            hero = Scene.GetObjectById<HeroEntity>(Own.id);
            return hero is not null;
        }, "the hero");
        return hero!;
    }

    private NpcData FindTrader()
    {
        NpcData? trader = null;
        Until(() =>
        {
            trader = FindNearby<NpcData>().FirstOrDefault();
            return trader is not null;
        }, "the trader");
        return trader!;
    }

    /// <summary>Sends the hero to an NPC, and waits for the talk.</summary>
    private void OpenTalk(NpcData npc)
    {
        HeroControl.RunScript($"require('play.task').approach(require('entities').all[{npc.id}])");
        Until(() => SceneObject.Find("Windows/talk") != null, "the talk");
        Step(30);
    }

    private static float GetHealthShare(FightData fighter) =>
        (float)fighter.propertyData.GetLongProp(PropDefine.hp) / fighter.propertyData.GetLongProp(PropDefine.hpMax);

    /// <summary>Waits until a monster of a kind is near, and returns the nearest one.</summary>
    private FightData FindNearest(int kind)
    {
        FightData? nearest = null;
        Until(() =>
        {
            nearest = FindNearby<FightData>().Where(data => data.coreData.configID == kind)
                .MinBy(data => Vector3.Distance(data.coreData.position, Own.coreData.position));
            return nearest is not null;
        }, "a monster");
        return nearest!;
    }
}
