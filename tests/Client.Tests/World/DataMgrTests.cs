using System.Globalization;
using System.Numerics;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>How the data of entities is created and removed, the hero's data, and the level that the hero is in.</summary>
public sealed class DataMgrTests : EntityDataTest
{
    private const int LEVEL = 1001;
    private const int SINGLE_PLAYER_LEVEL = 5001;
    private const int LEVEL_WITHOUT_SCENE = 5002;
    private const int UNKNOWN_LEVEL = 1005;
    private const int BUFF = 1;

    [Fact]
    public void An_entity_without_an_ID_gets_one_from_the_client_which_then_simulates_it()
    {
        EntityData first = Scene.CreateEntityAndData(new NpcCoreData { etype = EntityType.Npc })!;
        EntityData second = Scene.CreateEntityAndData(new NpcCoreData { etype = EntityType.Npc })!;

        Assert.Equal(KxData.FIRST_LOCAL_ID, first.id);
        Assert.Equal(KxData.FIRST_LOCAL_ID + 1, second.id);
        Assert.True(first.IsSingleMode());
        Assert.False(first.IsServerObj());
        // The same ID again doesn't create new data.
        Assert.Same(first, Scene.CreateEntityAndData(new NpcCoreData { id = first.id, etype = EntityType.Npc }));
        Entities.ProcessRequests();
        Assert.Equal(2, Scene.GetEntityCount());
    }

    [Theory]
    [InlineData(0)]
    [InlineData(7)]
    [InlineData(21)]
    public void An_entity_of_an_unknown_type_is_not_created(int etype)
    {
        const long ID = 5;
        List<string> events = RecordEvents(MgrEvent.OnRegEntity);

        Assert.Equal(0, Scene.CreateEntity(new BaseCoreData { id = ID, etype = etype }));

        Assert.Null(Scene.GetEntityData(ID));
        Assert.Empty(events);
        Assert.Equal(
            [$"DataMgr:CreateEntityData can't parse entity type = {etype}", $"create data error, type = {etype}"], Errors);
    }

    [Fact]
    public void An_error_during_the_creation_does_not_prevent_another_entity_with_the_same_ID()
    {
        const long ID = 5;
        // The core data of a pet must be of the class for pets.
        Assert.Throws<InvalidCastException>(
            () => Scene.CreateEntity(new BaseCoreData { id = ID, etype = EntityType.Pet }));

        Assert.NotNull(Scene.CreateEntityAndData(new PetCoreData { id = ID, etype = EntityType.Pet }));
    }

    [Fact]
    public void In_a_single_player_level_the_client_simulates_the_hero_and_adds_the_levels_buffs()
    {
        const int SECOND_BUFF = 2;
        ReplaceTable("level", $$"""
            {
              "{{SINGLE_PLAYER_LEVEL}}": { "id": {{SINGLE_PLAYER_LEVEL}}, "sceneId": 1, "singleScene": true,
                                           "addBuff": [{{BUFF}}, {{SECOND_BUFF}}] }
            }
            """);
        ReplaceBuffTables(BUFF, SECOND_BUFF);
        List<string> events = RecordEvents(MgrEvent.OnHeroCreate);
        Scene.UpdateLevelData(SINGLE_PLAYER_LEVEL, dungeonId: 0);

        HeroData hero = CreateHero();
        CreatePlayer(2);

        // Other players don't raise the event.
        Assert.Equal([$"OnHeroCreate {HERO}"], events);
        Assert.Equal(EntityMode.SINGLE, hero.GetMode());
        Assert.True(hero.buffData.IsHaveBuff(BUFF, layer: 0));
        Assert.True(hero.buffData.IsHaveBuff(SECOND_BUFF, layer: 0));
    }

    [Fact]
    public void Features_that_react_to_the_heros_creation_start_when_the_client_simulates_it()
    {
        const int FEATURE = 1;
        ReplaceTable("level", $$"""
            { "{{SINGLE_PLAYER_LEVEL}}": { "id": {{SINGLE_PLAYER_LEVEL}}, "sceneId": 1, "singleScene": true } }
            """);
        ReplaceBuffTables(BUFF);
        // When the hero is created, the feature adds the buff to it.
        ReplaceTable("feature", """{ "1": [{ "id": 1, "triggerOccasion": "CREATE", "executeChance": 10000, "trueEffect": 1 }] }""");
        ReplaceTable("feature_effect", """{ "1": { "id": 1, "type": "ADD_BUFF", "value": "1", "effectTarget": "SELF" } }""");
        Scene.UpdateLevelData(SINGLE_PLAYER_LEVEL, dungeonId: 0);
        Player.entityId = HERO;
        Player.prof = 1;
        Player.features = [FEATURE];

        // Until the hero's entity exists, the server controls the hero.
        Scene.CreateHero();
        var hero = (HeroData)Scene.GetEntityData(HERO)!;
        Assert.False(hero.buffData.IsHaveBuff(BUFF, layer: 0));

        Entities.ProcessRequests();
        Assert.True(hero.buffData.IsHaveBuff(BUFF, layer: 0));
    }

    /// <summary>Replaces the buffs of the sample game by buffs that make a fighter immovable for 5 seconds.</summary>
    private void ReplaceBuffTables(params int[] buffs)
    {
        IEnumerable<string> rows = buffs.Select(buff =>
            $$"""  "{{buff}}": { "id": {{buff}}, "maxLayer": 1, "duration": 5, "buffEffectId": 1 }""");
        ReplaceTable("buff", $"{{\n{string.Join(",\n", rows)}\n}}");
        ReplaceTable("buff_effect", """{ "1": [{ "buffEffectId": 1, "layer": 1, "effectType": 8 }] }""");
    }

    [Fact]
    public void In_offline_play_the_hero_has_the_profession_of_the_players_record_and_a_pet()
    {
        const int PROFESSION = 2, PET = 401, PET_LEVEL = 30;
        GlobalConstant.IS_NETWORK = false;
        Player.prof = PROFESSION;
        Player.mapX = 3;
        Player.mapZ = 5;

        Scene.CreateHero();
        Entities.ProcessRequests();

        HeroData hero = Scene.GetHeroData()!;
        Assert.True(Scene.IsHero(hero.id));
        Assert.Equal(PROFESSION, hero.coreData.prof);
        // "playerId" is the hero's row in the tables. Each profession has a row with its own number.
        Assert.Equal(PROFESSION, Player.playerId);
        Assert.Equal(new Vector3(3, 0, 5), hero.coreData.position);

        // In offline play, every hero gets the same pet. It is created after the hero, 2 metres away.
        var pet = (PetData)Scene.GetEntityData(hero.id + 1)!;
        Assert.True(Scene.IsHeroPet(pet.id));
        Assert.Equal(PET, pet.coreData.configID);
        Assert.Equal(PET_LEVEL, pet.coreData.level);
        Assert.Equal(new Vector3(3, 0, 5 + 2), pet.coreData.position);
    }

    [Theory]
    [InlineData("12.5|3|-40.25", true)]
    [InlineData("", false)]
    [InlineData("12,5|3|4", false)]
    [InlineData("1|2", false)]
    [InlineData("1|NaN|2", false)]
    public void A_valid_saved_position_is_returned_once_and_an_invalid_one_never(string text, bool isValid)
    {
        GlobalContext.performManager.SetSetting(Setting.LAST_SCENE_POS, text);

        Assert.Equal(isValid, LastPosition.TryTake(out Vector3 position));
        if (isValid)
            Assert.Equal(new Vector3(12.5f, 3, -40.25f), position);
        Assert.False(LastPosition.TryTake(out _));
    }

    [Fact]
    public void The_position_in_offline_play_is_saved_in_the_same_form_in_every_language()
    {
        var position = new Vector3(12.5f, 3, -40.25f);
        GlobalConstant.IS_NETWORK = false;
        Player.prof = 1;
        Scene.CreateHero();
        Entities.ProcessRequests();
        Scene.GetHeroData()!.coreData.position = position;

        CultureInfo previousCulture = CultureInfo.CurrentCulture;
        var cultureWithCommas = (CultureInfo)CultureInfo.InvariantCulture.Clone();
        cultureWithCommas.NumberFormat.NumberDecimalSeparator = ",";
        try
        {
            CultureInfo.CurrentCulture = cultureWithCommas;
            Scene.Clean();
            Assert.True(LastPosition.TryTake(out Vector3 saved));
            Assert.Equal(position, saved);
        }
        finally
        {
            CultureInfo.CurrentCulture = previousCulture;
        }
    }

    /// <param name="answer">The result of CheckSceneData: 0, -1 for the current level, -2 for a missing level.</param>
    /// <param name="canChange">True if the hero can go to the level.</param>
    [Theory]
    [InlineData(LEVEL, -1, false)]
    [InlineData(SINGLE_PLAYER_LEVEL, 0, true)]
    [InlineData(UNKNOWN_LEVEL, -2, false)]
    [InlineData(LEVEL_WITHOUT_SCENE, -2, false)]
    // CheckSceneData only checks IDs in the ranges that the tables use, and these IDs are in none of them. The change fails
    // all the same, because there are no such levels.
    [InlineData(500, 0, false)]
    [InlineData(99999, 0, false)]
    public void The_hero_can_go_only_to_another_level_that_exists(int level, int answer, bool canChange)
    {
        const long DUNGEON = 7, OTHER_DUNGEON = 8;
        // There is no scene 77.
        ReplaceTable("level", $$"""
            {
              "{{SINGLE_PLAYER_LEVEL}}": { "id": {{SINGLE_PLAYER_LEVEL}}, "sceneId": 1 },
              "{{LEVEL_WITHOUT_SCENE}}": { "id": {{LEVEL_WITHOUT_SCENE}}, "sceneId": 77 }
            }
            """);
        Scene.UpdateLevelData(LEVEL, DUNGEON);

        Assert.Equal(answer, Scene.CheckSceneData(level));
        Assert.Equal(canChange, Scene.UpdateLevelData(level, DUNGEON));
        int newLevel = canChange ? level : LEVEL;
        Assert.Equal(newLevel, Scene.GetSceneData().levelId);

        // It can always go to another dungeon of the same level.
        Assert.True(Scene.UpdateLevelData(newLevel, OTHER_DUNGEON));
        Assert.Equal(OTHER_DUNGEON, Scene.GetSceneData().dungeonId);
    }

    /// <summary>
    /// If the client simulates the hero (SINGLE), it computes the hero's attributes itself. In a phase, in which the player
    /// is alone in a place for a while, they still come from the server.
    /// </summary>
    [Theory]
    [InlineData(EntityMode.MULT, false, true)]
    [InlineData(EntityMode.SINGLE, false, false)]
    [InlineData(EntityMode.SINGLE, true, true)]
    public void Fight_attributes_from_the_server_always_change_the_player_info_but_not_always_the_hero(
        EntityMode mode, bool isPhase, bool changesHero)
    {
        const int ATTACK = 50;
        HeroData hero = CreateHero();
        hero.SetMode(mode);
        Scene.SetPhaseMode(isPhase);

        Scene.UpdateFightProps(new() { ["atk"] = ATTACK }, id: 0);

        Assert.Equal(changesHero ? ATTACK : 0, hero.coreProp.GetIntProp("atk", withVariation: false));
        Assert.Equal(ATTACK, Player.props!["atk"]);
    }

    [Fact]
    public void Fight_attributes_of_another_entity_do_not_change_the_hero()
    {
        const long MONSTER = 9, UNKNOWN = 77;
        const int ATTACK = 50;
        HeroData hero = CreateHero();
        var monster = (MonsterData)Scene.CreateEntityAndData(
            new MonsterCoreData { id = MONSTER, etype = EntityType.Monster })!;

        Scene.UpdateFightProps(new() { ["atk"] = ATTACK }, MONSTER);
        Scene.UpdateFightProps(new() { ["atk"] = ATTACK }, UNKNOWN);

        Assert.Equal(ATTACK, monster.coreProp.GetIntProp("atk", withVariation: false));
        Assert.Equal(0, hero.coreProp.GetIntProp("atk", withVariation: false));
        // The player's record has only the hero's properties, and the hero has received none.
        Assert.Null(Player.props);
    }

    [Fact]
    public void The_next_scene_has_no_entities_and_uses_new_IDs_until_a_reconnect()
    {
        // The client itself chooses the IDs of these monsters.
        long firstId = CreateSimulatedMonster().id;
        CreateHero();
        Scene.DoChangeBefore();

        Assert.Null(Scene.GetHeroData());
        Assert.Equal(0, Scene.GetEntityCount());
        Assert.Equal(firstId + 1, CreateSimulatedMonster().id);

        // A reconnect resets the manager completely, so it counts the IDs from the beginning again.
        Scene.ReconnectClearData();
        Assert.Equal(firstId, CreateSimulatedMonster().id);
    }
}
