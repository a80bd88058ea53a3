/*
 * Tests how the scene registers and drops entity data, creates the hero and his pet, and keeps the
 * current level and the player's last place. Tests that need special levels, buffs or features
 * replace those tables first, then set the level or the Player record, and only then create the
 * hero, who depends on them. Creating returns data at once, while Cast.Step runs the frame in
 * which the rest happens. Player, GlobalConstant and the stored settings are shared state that the
 * tests write directly.
 */
using System.Globalization;
using System.Numerics;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>How data comes and goes, the hero's above all, and the place where he is.</summary>
public sealed class RegistryTests : CastTest
{
    /// <summary>
    /// The client's own ids count up from 2147483648, one more than the largest int, so they must
    /// be held as long.
    /// </summary>
    [Fact]
    public void Who_has_no_id_gets_one_of_the_clients_and_is_simulated_by_it()
    {
        EntityData first = Scene.CreateEntityAndData(new NpcCoreData { etype = EntityType.Npc })!;
        EntityData second = Scene.CreateEntityAndData(new NpcCoreData { etype = EntityType.Npc })!;

        Assert.Equal([2147483648, 2147483649], new[] { first.id, second.id });
        Assert.True(first.IsSingleMode());
        Assert.False(first.IsServerObj());
        // An id already in use gives back the existing data instead of building new data, which is
        // why the count below stays at 2.
        Assert.Same(first, Scene.CreateEntityAndData(new NpcCoreData { id = first.id, etype = EntityType.Npc }));
        Cast.Step();
        Assert.Equal(2, Scene.GetEntityCount());
    }

    /// <summary>
    /// For a type without a data class, CreateEntity returns 0 instead of an id, registers nothing,
    /// raises no event and logs two errors in this order.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(7)]
    [InlineData(21)]
    public void A_kind_that_does_not_exist_is_refused(int etype)
    {
        List<string> heard = Hear(MgrEvent.OnRegEntity);

        Assert.Equal(0, Scene.CreateEntity(new BaseCoreData { id = 5, etype = etype }));
        Assert.Null(Scene.GetEntityData(5));
        Assert.Empty(heard);
        Assert.Equal([$"DataMgr:CreateEntityData can't parse entity type = {etype}",
            $"create data error, type = {etype}"], Errors);
    }

    /// <summary>
    /// A pet needs PetCoreData, so the plain BaseCoreData fails in a cast. That attempt must leave
    /// nothing behind under id 5, since creating with a used id would return what is there.
    /// </summary>
    [Fact]
    public void Data_that_can_not_be_built_does_not_stand_in_the_way_of_the_next()
    {
        Assert.Throws<InvalidCastException>(() => Scene.CreateEntity(new BaseCoreData { id = 5, etype = EntityType.Pet }));

        Assert.NotNull(Scene.CreateEntityAndData(new PetCoreData { id = 5, etype = EntityType.Pet }));
    }

    [Fact]
    public void The_hero_is_announced_once_and_strengthened_where_he_plays_alone()
    {
        Replace("level", """{ "5001": { "id": 5001, "sceneId": 1, "singleScene": true, "addBuff": [1, 2] } }""");
        Replace("buff", """
            {
                "1": { "id": 1, "maxLayer": 1, "duration": 5, "buffEffectId": 1 },
                "2": { "id": 2, "maxLayer": 1, "duration": 5, "buffEffectId": 1 }
            }
            """);
        Replace("buff_effect", """{ "1": [{ "buffEffectId": 1, "layer": 1, "effectType": 8 }] }""");
        List<string> heard = Hear(MgrEvent.OnHeroCreate);
        // Must come before EnterHero: the hero takes his mode and the buffs in addBuff from the
        // level that is current when he is created.
        Scene.UpdateLevelData(5001, 0);

        HeroData hero = EnterHero();
        // Another player enters to show that only the hero raises OnHeroCreate.
        EnterPlayer(2);

        Assert.Equal(["OnHeroCreate 1"], heard);
        Assert.Equal(EntityMode.SINGLE, hero.GetMode());
        Assert.True(hero.buffData.IsHaveBuff(1, 0) && hero.buffData.IsHaveBuff(2, 0));
    }

    /// <summary>Until she stands there, the server decides what becomes of her.</summary>
    [Fact]
    public void What_a_hero_does_from_the_beginning_she_does_as_soon_as_her_client_decides()
    {
        Replace("level", """{ "5001": { "id": 5001, "sceneId": 1, "singleScene": true } }""");
        Replace("buff", """{ "1": { "id": 1, "maxLayer": 1, "duration": 5, "buffEffectId": 1 } }""");
        Replace("buff_effect", """{ "1": [{ "buffEffectId": 1, "layer": 1, "effectType": 8 }] }""");
        // When its owner is created, this feature gives the owner buff 1.
        Replace("feature", """{ "1": [{ "id": 1, "triggerOccasion": "CREATE", "executeChance": 10000, "trueEffect": 1 }] }""");
        Replace("feature_effect", """{ "1": { "id": 1, "type": "ADD_BUFF", "value": "1", "effectTarget": "SELF" } }""");
        Scene.UpdateLevelData(5001, 0);
        (Player.entityId, Player.prof, Player.features) = (HERO, 1, [1]);
        Scene.CreateHero();
        var hero = (HeroData)Scene.GetEntityData(HERO)!;
        // Checked before and after the step, so that a trigger that fires too early is noticed as
        // well as one that never fires.
        Assert.False(hero.buffData.IsHaveBuff(1, 0));

        Cast.Step();

        Assert.True(hero.buffData.IsHaveBuff(1, 0));
    }

    /// <summary>
    /// Without a network, CreateHero takes the profession and the place from Player: mapX 3 and
    /// mapZ 5 become (3, 0, 5). The pet gets the id after the hero's and stands 2 further along z.
    /// </summary>
    [Fact]
    public void Who_plays_alone_has_a_hero_of_his_choice_and_a_pet()
    {
        GlobalConstant.IS_NETWORK = false;
        (Player.prof, Player.mapX, Player.mapZ) = (2, 3, 5);

        Scene.CreateHero();
        Cast.Step();

        HeroData hero = Scene.GetHeroData()!;
        var pet = (PetData)Scene.GetEntityData(hero.id + 1)!;
        Assert.True(Scene.IsHero(hero.id));
        Assert.Equal((2, 2L, new Vector3(3, 0, 5)), (hero.coreData.prof, Player.playerId, hero.coreData.position));
        Assert.Equal((401L, 30, new Vector3(3, 0, 7)), (pet.coreData.configID, pet.coreData.level, pet.coreData.position));
        Assert.True(Scene.IsHeroPet(pet.id));
    }

    /// <summary>
    /// The text is x|y|z with a point as decimal separator. An empty text, a decimal comma, a
    /// missing part and NaN are refused.
    /// </summary>
    [Theory]
    [InlineData("12.5|3|-40.25", true)]
    [InlineData("", false)]
    [InlineData("12,5|3|4", false)]
    [InlineData("1|2", false)]
    [InlineData("1|NaN|2", false)]
    public void A_place_is_remembered_for_once(string text, bool isGood)
    {
        GlobalContext.performManager.SetSetting(Setting.LAST_SCENE_POS, text);

        Assert.Equal(isGood, LastPosition.TryTake(out Vector3 place));
        if (isGood)
            Assert.Equal(new Vector3(12.5f, 3, -40.25f), place);
        // The first TryTake uses up a good place, so it can't be applied twice.
        Assert.False(LastPosition.TryTake(out _));
    }

    [Fact]
    public void Who_plays_alone_begins_again_where_he_left_whatever_his_language()
    {
        GlobalConstant.IS_NETWORK = false;
        Player.prof = 1;
        Scene.CreateHero();
        Cast.Step();
        Scene.GetHeroData()!.coreData.position = new(12.5f, 3, -40.25f);
        CultureInfo culture = CultureInfo.CurrentCulture;
        // InvariantCulture is read-only, so a clone is changed. If the current culture were used
        // for writing, 12.5 would become 12,5, which LastPosition refuses.
        var withCommas = (CultureInfo)CultureInfo.InvariantCulture.Clone();
        withCommas.NumberFormat.NumberDecimalSeparator = ",";
        try
        {
            CultureInfo.CurrentCulture = withCommas;
            // Clean stores the hero's place, so the culture has to be set before it. Reading
            // happens under the same culture.
            Scene.Clean();
            Assert.True(LastPosition.TryTake(out Vector3 place));
            Assert.Equal(new(12.5f, 3, -40.25f), place);
        }
        finally
        {
            // Restored even when an assertion fails, or code that runs later on this thread would
            // format numbers with commas.
            CultureInfo.CurrentCulture = culture;
        }
    }

    /// <summary>
    /// CheckSceneData answers -1 for the level where the hero already is and -2 for one such as
    /// 5002, whose scene is 77. An answer of 0 is not yet permission: 500 and 99999 get it too, and
    /// UpdateLevelData still refuses them and keeps level 1001.
    /// </summary>
    [Theory]
    [InlineData(1001, -1, false)]
    [InlineData(5001, 0, true)]
    [InlineData(1005, -2, false)]
    [InlineData(5002, -2, false)]
    [InlineData(500, 0, false)]
    [InlineData(99999, 0, false)]
    public void A_place_must_be_another_one_that_exists(int level, int answer, bool canGo)
    {
        Replace("level", """{ "5001": { "id": 5001, "sceneId": 1 }, "5002": { "id": 5002, "sceneId": 77 } }""");
        Scene.UpdateLevelData(1001, 7);

        Assert.Equal(answer, Scene.CheckSceneData(level));
        Assert.Equal(canGo, Scene.UpdateLevelData(level, 7));
        Assert.Equal(canGo ? level : 1001, Scene.GetSceneData().levelId);
        // The same level with another dungeon counts as a change: 1001 is refused with dungeon 7
        // but accepted with 8.
        Assert.True(Scene.UpdateLevelData(Scene.GetSceneData().levelId, 8));
        Assert.Equal(8, Scene.GetSceneData().dungeonId);
    }

    /// <summary>
    /// Player.props receives the 50 in all three cases. The hero's own figures take it in MULT
    /// mode, or in SINGLE mode while the phase mode is on; otherwise they stay at 0.
    /// </summary>
    [Theory]
    [InlineData(EntityMode.MULT, false, 50)]
    [InlineData(EntityMode.SINGLE, false, 0)]
    [InlineData(EntityMode.SINGLE, true, 50)]
    public void Where_he_plays_alone_the_server_only_writes_the_heros_record(EntityMode mode, bool isPhase, int attack)
    {
        HeroData hero = EnterHero();
        hero.SetMode(mode);
        Scene.SetPhaseMode(isPhase);

        // The id 0 stands for the hero.
        Scene.UpdateFightProps(new() { ["atk"] = 50 }, 0);

        Assert.Equal(attack, hero.coreProp.GetIntProp("atk", false));
        Assert.Equal(50, Player.props!["atk"]);
    }

    [Fact]
    public void Others_get_their_figures_without_touching_the_heros()
    {
        HeroData hero = EnterHero();
        var waiting = (MonsterData)Scene.CreateEntityAndData(new MonsterCoreData { id = 9, etype = EntityType.Monster })!;

        // Entity 9 gets its figures although no step has run since its data was created. The
        // unknown 77 is passed over without an exception and does not fall back to the hero.
        Scene.UpdateFightProps(new() { ["atk"] = 50 }, 9);
        Scene.UpdateFightProps(new() { ["atk"] = 50 }, 77);

        Assert.Equal(50, waiting.coreProp.GetIntProp("atk", false));
        Assert.Equal(0, hero.coreProp.GetIntProp("atk", false));
        Assert.Null(Player.props);
    }

    /// <summary>
    /// DoChangeBefore removes the entities but keeps the counter for the client's own ids, so the
    /// next monster gets first + 1. ReconnectClearData also resets the counter, and the next one
    /// gets first again.
    /// </summary>
    [Fact]
    public void Another_scene_begins_empty_and_keeps_counting()
    {
        long first = EnterMonster(0).id;
        EnterHero();
        Scene.DoChangeBefore();

        Assert.Null(Scene.GetHeroData());
        Assert.Equal(0, Scene.GetEntityCount());
        Assert.Equal(first + 1, EnterMonster(0).id);
        Scene.ReconnectClearData();
        Assert.Equal(first, EnterMonster(0).id);
    }
}
