using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <content>The key E, which does the most useful thing with an entity near the hero: takes, talks, rides, helps and so on.</content>
public sealed partial class InputJourney
{
    // Expected results that are no entity. "nothing" means that the player reads that there is nothing for the key here, and "refused" that
    // the player only hears a sound.
    private const string NOTHING = "nothing", REFUSED = "refused", USELESS = "useless";

    private static readonly Vector3 mGate = new(-20.6f, 0.5f, -3.1f);

    /// <summary>
    /// Which entity the key E chooses. "item" is something to wear that a monster has left behind, "horn" an item that heals, "fallen" a
    /// defeated player, and "seat" a player who rides and has a free seat. "useless" means that the player reads why the hero doesn't
    /// need it.
    /// </summary>
    private static readonly UseKeyCase[] mUseKeyCases =
    [
        // Items come first, unless something else is at the hero's feet.
        new("item 7, flower 3", "item"), new("item 7, flower 1", "flower"), new("item 4, person 3", "item"),
        new("item 4, person 1", "person"), new("item 7, seat 1", "item"), new("horn 7, seat 1", "horn"),
        new("horn 7, seat 1", "seat", HasFullHealth: true),
        new("person 5, stone 3", "person"), new("person 7, stone 3", "stone"),
        new("person 7, stone 3", "person", HasNews: true), new("person 7, fallen 3", "fallen", HasNews: true),
        // A friend with a free seat can wait. A hero on its own horse needs no seat.
        new("person 3, seat 1", "person"), new("stone 2, seat 1", "stone"), new("stone 4, seat 1", "seat"),
        new("seat 4, stone 6", "seat"), new("seat 6, stone 4", "stone"), new("gate 4, seat 3", "seat"),
        new("seat 2", NOTHING, IsRiding: true), new("stone 4, seat 1", "stone", IsRiding: true),
        // A hero with a horse has talked with the trader before, so the nearer one of both comes first.
        new("person 3, seat 1", "seat", HasHorse: true), new("person 2, seat 4", "person", HasHorse: true),
        // Entities behind the camera don't count.
        new("stone 9", "stone"), new("stone 9", NOTHING, IsBehind: true), new("item 7", NOTHING, IsBehind: true),
        new("stone 13", NOTHING), new("stone 11, seat 7", "seat"), new("person 10, stone 9", "person"),
        // Of a rider just in front of the camera, the upper half is visible.
        new("seat 3.2", "seat", IsBehind: true), new("seat 5", NOTHING, IsBehind: true),
        // What the hero doesn't need at the moment comes last, and the hero doesn't walk there.
        new("flower 2, stone 6", "stone", HasFullHealth: true), new("stone 11, flower 1", "stone", HasFullHealth: true),
        new("flower 2", USELESS, HasFullHealth: true), new("flower 7", NOTHING, HasFullHealth: true, IsBehind: true),
        new("horn 2, stone 6", "horn"), new("horn 2, stone 6", "stone", HasFullHealth: true),
        new("gate 4, flower 2", "gate", HasFullHealth: true), new("gate 14, flower 1", "gate", HasFullHealth: true),
        new("gate 14, flower 1", "flower"),
        // Gates count only if the player looks there.
        new("gate 4, stone 6", "gate"), new("gate 4, stone 3", "stone"), new("gate 4, person 6", "person"),
        new("gate 9, stone 7", "stone"), new("gate 9", "gate"), new("gate 17", NOTHING),
        new("gate 4", NOTHING, LooksAway: true), new("gate 9", NOTHING, LooksAway: true),
        // Just after a fight, the player may still press keys for attacks. They only take what is near.
        new("stone 3", "stone", HasJustWon: true), new("stone 5", REFUSED, HasJustWon: true), new("seat 5", REFUSED, HasJustWon: true),
        new("person 5", REFUSED, HasJustWon: true), new("person 13", NOTHING, HasJustWon: true),
        new("item 7, person 5", "item", HasJustWon: true), new("gate 4", "gate", HasJustWon: true),
        new("gate 9", REFUSED, HasJustWon: true),
        new("item 3, person 2", "item", HasJustWon: true, Key: Key.D1), new("item 3, person 2", "item", HasJustWon: true, Key: Key.D2),
        // Down from the cliff it is a long way, which the hero only takes for a defeated player.
        new("fallen 6", "fallen", IsOnCliff: true), new("person 6", NOTHING, IsOnCliff: true),
        new("fallen 7, item 3, person 2", "fallen"), new("fallen 5, person 3", "fallen", IsBehind: true, HasJustWon: true),
    ];

    [Fact]
    public void The_key_E_chooses_the_entity_that_the_player_most_likely_means()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        RecordChoicesInsteadOfActing();

        var faults = new List<string>();
        foreach (UseKeyCase useKeyCase in mUseKeyCases)
        {
            string? result = PressUseKey(control, useKeyCase);
            if (result != useKeyCase.Expected)
                faults.Add($"{result ?? "no result"} in {useKeyCase}");
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// <summary>
    /// Replaces what the key E makes the hero do. Instead, these functions write into the variable "result" what the key has chosen.
    /// </summary>
    private static void RecordChoicesInsteadOfActing() => HeroControl.RunScript($$"""
        local entities, task = require("entities"), require("play.task")
        local target, actions = require("play.target"), require("play.actions")
        function task.approach(entity) result = tostring(entity.id) end
        function task.walkTo() result = "gate" end
        function actions.refuse(reason)
            result = reason == require("texts").nothingForKey and "{{NOTHING}}" or "{{REFUSED}}"
        end
        require("play.items").explainUseless = function() result = "{{USELESS}}" end

        -- Each case sets the variables that these functions return.
        function target.hasWon() return hasJustWon end
        require("play.quest").hasNews = function() return hasNews end
        require("play.riding").hasHorse = function() return hasHorse end

        -- Plants grow again, so each case removes them again.
        function removeEntities()
            for id, entity in pairs(entities.all) do
                if entity.kind ~= entities.HERO and entity.kind ~= entities.PET then Kestrun.KxLuaWrapper.RemoveEntity(id) end
            end
        end
        """);

    /// <summary>Creates the entities of a case, and presses the key.</summary>
    /// <returns>The kind of the chosen entity, or another result.</returns>
    private static string? PressUseKey(HeroControl control, UseKeyCase useKeyCase)
    {
        Vector3 meadow = new(0, 0, 6);
        // The direction from the gate into the valley. The camera looks the other way.
        Vector3 fromGate = new(0.72f, 0, 0.69f);
        (string Kind, float Distance)[] entities =
        [
            .. useKeyCase.Entities.Split(", ").Select(entity => entity.Split(' '))
                .Select(words => (words[0], float.Parse(words[1], CultureInfo.InvariantCulture))),
        ];
        bool isAtGate = entities.Any(entity => entity.Kind == "gate");
        Vector3 position = useKeyCase.IsOnCliff ? HeroControl.Cliff : meadow;
        if (isAtGate)
            position = mGate + fromGate * entities.First(entity => entity.Kind == "gate").Distance;
        HeroControl.Hero.UpdateToPoint(position);
        control.Step(REACTION_TIME);
        HeroControl.RunScript("removeEntities()");
        HeroControl.TurnCamera(useKeyCase.LooksAway ? 46 : 226);
        PropData heroProps = HeroControl.Data.coreProp;
        heroProps.SetProp(PropDefine.hp, useKeyCase.HasFullHealth ? heroProps.GetLongProp(PropDefine.hpMax) : 1000L);

        Dictionary<string, long> ids = [];
        foreach ((string kind, float distance) in entities.Where(entity => entity.Kind != "gate"))
        {
            // In radians. The entities stand beside one another, and not in front of the gate.
            float angle = isAtGate ? 1.2f : ids.Count * 0.7f;
            Vector3 direction = Vector3.Transform(fromGate, Quaternion.CreateFromAxisAngle(Vector3.UnitY, angle));
            Vector3 entityPosition = position + direction * (useKeyCase.IsBehind ? distance : -distance);
            if (useKeyCase.IsOnCliff)
                entityPosition.Y = 0;
            ids[kind] = CreateEntity(kind, entityPosition);
            control.Step(REACTION_TIME);
            if (kind == "fallen")
                HeroControl.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({ids[kind]}, 'hp', 0)");
            if (kind == "seat")
                HeroControl.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({ids[kind]}, 'rideId', 1)");
        }
        heroProps.SetProp(PropDefine.rideId, useKeyCase.IsRiding ? 1 : 0);
        HeroControl.RunScript($"""
            result = nil
            hasJustWon, hasNews = {ToLua(useKeyCase.HasJustWon)}, {ToLua(useKeyCase.HasNews)}
            hasHorse = {ToLua(useKeyCase.HasHorse)}
            """);
        // The scripts choose the entity again only every few frames.
        control.Step(2 * REACTION_TIME);

        control.TapKey(useKeyCase.Key);

        using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        var result = (string?)globals["result"];
        foreach (long id in ids.Values)
            GlobalContext.sceneManager.RemoveEntity(id);
        return ids.Where(entity => $"{entity.Value}" == result).Select(entity => entity.Key).FirstOrDefault(result!);

        static string ToLua(bool value) => value ? "true" : "false";
    }

    private static long CreateEntity(string kind, Vector3 position)
    {
        (int type, int row) = kind switch
        {
            "item" => (EntityType.Drop, 1),
            "horn" => (EntityType.Drop, 12),
            "person" => (EntityType.Npc, 41),
            "flower" => (EntityType.Plant, 1),
            "stone" => (EntityType.Doodad, 2),
            _ => (EntityType.Player, 1),
        };
        return KxLuaWrapper.CreateEntity(type, row, position.X, position.Y, position.Z);
    }

    /// <param name="Entities">The kinds of the entities near the hero, each with its distance in metres.</param>
    /// <param name="LooksAway">True if the camera looks away from the gate.</param>
    /// <param name="IsBehind">True if the entities are behind the camera.</param>
    /// <param name="IsOnCliff">True if the hero stands at the edge of the cliff, and the entities are below it.</param>
    /// <param name="HasNews">True if the hero has something to tell the trader.</param>
    /// <param name="HasHorse">True if the trader has lent the hero a horse.</param>
    private sealed record UseKeyCase(
        string Entities, string Expected, bool LooksAway = false, bool HasFullHealth = false, bool HasJustWon = false,
        bool IsBehind = false, bool IsOnCliff = false, bool IsRiding = false, bool HasNews = false,
        bool HasHorse = false, Key Key = Key.E);

    /// <summary>A flower is nearer to the hero than the ram that it fights.</summary>
    [Fact]
    public void In_a_fight_the_key_E_attacks()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        AttackRam(control);

        AssertUseKeyAttacks(control, minAttacks: 2);
    }

    [Fact]
    public void The_key_E_continues_a_fight_in_which_the_hero_has_stopped()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        AttackRam(control);
        HeroControl.RunScript("require('play.task').stop()");
        control.Until(() => HeroControl.State == State.STAND, "the end of the attack");

        AssertUseKeyAttacks(control, minAttacks: 2);
    }

    [Fact]
    public void The_key_E_attacks_even_before_the_first_attack_has_hit()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        control.TapKey(Key.D2);
        control.Until(() => HeroControl.State == State.SKILL, "the second skill");

        AssertUseKeyAttacks(control, minAttacks: 1);
    }

    [Fact]
    public void Some_time_after_a_fight_the_key_E_picks_a_flower_again()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        AttackRam(control);
        // End the fight. For some time after it, the key E would attack the ram again.
        control.Reset();
        HeroControl.RunScript("require('play.task').stop()");
        control.Step(CHOICE_TIME);

        control.TapKey(Key.E);

        control.Until(() => HeroControl.State == State.COLLECT, "the flower");
    }

    private static void AttackRam(HeroControl control)
    {
        int attacksBefore = HeroControl.AttackCount;
        control.TapKey(Key.D1);
        control.Step(ATTACK_TIME);
        Assert.True(HeroControl.AttackCount > attacksBefore);
    }

    private static void AssertUseKeyAttacks(HeroControl control, int minAttacks)
    {
        int attacksBefore = HeroControl.AttackCount;
        control.TapKey(Key.E);
        control.Until(() => HeroControl.AttackCount >= attacksBefore + minAttacks, "the next attacks");
    }

    [Fact]
    public void A_hit_ends_a_talk()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        HeroControl.Click(control.Trader);
        control.Until(() => IsShown("talk"), "the greeting");
        Text text = SceneObject.Find("Windows/talk/panel/text")!.GetComponent<Text>()!;
        string greeting = text.Value;
        control.TapKey(Key.E);
        control.Until(() => text.Value != greeting, "the trader's answer");

        HeroControl.ReportHit(control.NearRam, HeroControl.Data.id);

        control.Until(() => !IsShown("talk"), "the end of the talk");
    }

    /// <summary>The player may not have noticed yet that the fight is over, and goes on pressing the key.</summary>
    [Theory]
    [InlineData(Key.D1, false)]
    [InlineData(Key.D1, true)]
    [InlineData(Key.E, false)]
    [InlineData(Key.E, true)]
    public void Just_after_a_fight_a_key_for_attacks_takes_the_item_and_then_does_nothing(Key key, bool isPressedBeforeEnd)
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        long monster = StartFight(control);

        if (isPressedBeforeEnd)
            control.TapKey(key);
        long item = EndFight(control, monster);
        if (!isPressedBeforeEnd)
            control.TapKey(key);
        control.Until(() => HeroControl.State == State.COLLECT, "the item");

        control.Until(() => Scene.GetEntityData(item) is null && HeroControl.State == State.STAND, "the end of the taking");
        Vector3 position = HeroControl.Hero.position;
        control.TapKey(key);
        control.Step(REACTION_TIME);
        Assert.True(Vector3.Distance(position, HeroControl.Hero.position) < 0.5f, "The hero runs to the next monster.");
    }

    [Fact]
    public void Some_time_after_a_fight_a_key_for_attacks_leads_to_the_next_monster()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        long monster = StartFight(control);
        EndFight(control, monster);
        // Just after the fight, the key only picks up the monster's item.
        control.TapKey(Key.D1);
        control.Until(() => HeroControl.State == State.COLLECT, "the item");

        control.Step(CHOICE_TIME);
        control.TapKey(Key.D1);

        control.Until(() => HeroControl.State == State.RUN, "the way to the next monster");
    }

    /// <summary>Kills the monster, which leaves an item behind.</summary>
    private static long EndFight(HeroControl control, long monster)
    {
        const int HORN = 12;
        Scene.GetEntityData(monster)!.coreProp.SetProp(PropDefine.hp, 0L);
        long item = control.CreateEntity(EntityType.Drop, HORN, new(-1, 0, 1));
        control.Until(() => !HeroControl.IsBusy, "the end of the attack");
        return item;
    }

    /// <summary>Creates a monster in front of the hero, away from the others, and waits for the second attack on it.</summary>
    private static long StartFight(HeroControl control)
    {
        control.Reset();
        foreach (long ram in (long[])[control.NearRam, control.FarRam])
            MoveMonster(ram, HeroControl.Home - new Vector3(6, 0, 0));
        long monster = control.CreateEntity(EntityType.Monster, HeroControl.MOSSRAM, new(0.8f, 0, 1.5f));
        HeroControl.Click(monster);
        int attacksBefore = HeroControl.AttackCount;
        control.Until(() => HeroControl.AttackCount > attacksBefore + 1, "the second attack");
        return monster;
    }

    [Fact]
    public void After_the_player_has_zoomed_out_the_key_E_is_for_an_entity_that_has_come_into_view()
    {
        const string SUGGESTS_TALK = "require('play.prompt').getAction() == 'talk'";
        HeroControl control = EnterSinglePlayer(DANCER);
        Scene.RemoveEntity(control.Stone);
        // Only the zoom may change what the key is for. So the hero has full health from the start, and nobody moves.
        HeroControl.Data.coreProp.SetProp(PropDefine.hp, HeroControl.Data.coreProp.GetLongProp(PropDefine.hpMax));
        // The trader is behind the camera.
        Vector3 awayFromTrader = HeroControl.Home - Scene.GetEntityData(control.Trader)!.coreData.position;
        HeroControl.TurnCamera((int)float.RadiansToDegrees(MathF.Atan2(awayFromTrader.X, awayFromTrader.Z)));
        control.Step(WALK_TIME);
        Assert.False(HeroControl.CheckScript(SUGGESTS_TALK));

        HeroControl.RunScript("require('play.camera').zoom(-5)");

        control.Until(() => HeroControl.CheckScript(SUGGESTS_TALK), "the suggestion to talk");
    }

    /// <summary>A banner stone between the camera and the hero fades until the player doesn't see it any more.</summary>
    [Fact]
    public void A_stone_can_be_touched_only_while_the_player_sees_it()
    {
        const string SUGGESTS_TOUCH = "require('play.prompt').getAction() == 'touch'";
        HeroControl control = EnterSinglePlayer(DANCER);
        // The banner stone beside the road is to the west of here.
        HeroControl.Hero.UpdateToPoint(new(-3, 0, -4.5f));
        const int WEST = 270, EAST = 90;
        HeroControl.TurnCamera(WEST);
        control.Until(() => HeroControl.CheckScript(SUGGESTS_TOUCH), "the stone before the hero");

        HeroControl.TurnCamera(EAST);
        control.Until(() => !HeroControl.CheckScript(SUGGESTS_TOUCH), "the stone to fade");
        control.Step(WALK_TIME);
        Assert.False(HeroControl.CheckScript(SUGGESTS_TOUCH));

        HeroControl.TurnCamera(WEST);
        control.Until(() => HeroControl.CheckScript(SUGGESTS_TOUCH), "the stone to appear again");
    }

    [Fact]
    public void The_key_E_begins_a_talk_with_the_trader_even_if_a_stone_is_a_little_nearer()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        Vector3 stone = Scene.GetEntityData(control.Stone)!.coreData.position;
        Vector3 trader = Scene.GetEntityData(control.Trader)!.coreData.position;
        // The hero is a little nearer to the stone.
        HeroControl.Hero.UpdateToPoint(Vector3.Lerp(stone, trader, 0.4f));
        control.Step(REACTION_TIME);

        control.TapKey(Key.E);

        control.Until(() => IsShown("talk"), "the talk");
    }
}
