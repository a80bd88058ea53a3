using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The entities that a level's files define, and what other code can ask about the current scene.</summary>
public sealed class LevelTests : EntityDataTest
{
    private const int LEVEL = 1001;
    private const int STORY = 6;

    /// <summary>A monster, a jump, a teleporter with two targets, and a teleporter without a target.</summary>
    private const string LEVEL_FILE = """
        {
            "monster": { "m1": { "id": 7, "configId": 21, "groupId": 3, "spawnPos": [1, 2, 3], "spawnRot": [0, 90, 0],
                "patrolPathId": 5 } },
            "doodad": {
                "jump": { "id": 8, "configId": 1, "type": 6, "data": { "jumpId": 4 } },
                "teleporter": { "id": 9, "configId": 1, "type": 2, "data": { "teleporters": [
                    { "sceneId": 11, "toPos": [1, 0, 0] }, { "sceneId": 12, "toPos": [2, 0, 0], "storyId": 6 } ] } },
                "noTarget": { "id": 10, "configId": 1, "type": 2, "data": { "teleporters": [] } }
            }
        }
        """;

    public LevelTests()
    {
        GlobalContext.sceneManager = Scene;
        AddFile($"Config/distribute/{LEVEL}.txt", LEVEL_FILE);
        AddFile($"Config/story/{STORY}.txt", """{ "1": {} }""");
        ReplaceTable("doodad", """{ "1": { "configId": 1, "name": "Old gate" } }""");
        ReplaceTable("world", $$"""
            {
              "{{LEVEL}}": { "id": {{LEVEL}}, "sceneId": 1, "spawnPos": [[4, 5, 6]], "storyList": [{{STORY}}],
                             "notAllowOper": [{{KxBanType.NoRun}}] }
            }
            """);
        Scene.UpdateLevelData(LEVEL, dungeonId: 0);
        Scene.LoadLevelConfig();
    }

    [Fact]
    public void A_monster_is_created_with_the_values_of_the_levels_file()
    {
        long id = SceneHelper.CreateEntity(EntityType.Monster, "m1");
        BaseCoreData monster = Scene.GetEntityData(id)!.coreData;

        // The file has these values for "m1". The name is that of row 21 in the table of monsters.
        Assert.Equal(21, monster.configID);
        Assert.Equal("Mossram", monster.nickName);
        Assert.Equal(new Vector3(1, 2, 3), monster.position);
        Assert.Equal(new DistData { distId = 7, groupId = 3, pathId = 5, bornPos = new(1, 2, 3) }, monster.distData);
        // A turn of 90 degrees makes it face along the x axis.
        Assert.Equal(1, Vector3.Transform(Vector3.UnitZ, monster.rotation).X, 5);

        // 0 means that the file has no such entity.
        Assert.Equal(0, SceneHelper.CreateEntity(EntityType.Monster, "unknown"));
        Assert.Equal(0, SceneHelper.CreateEntity(EntityType.Plant, "m1"));
    }

    [Fact]
    public void The_scene_has_the_stories_and_start_positions_of_its_level()
    {
        Assert.Single(Scene.GetStoryConfigs(STORY));
        // The level's row has this start position, but none for revived players.
        Assert.Equal(new Vector3(4, 5, 6), Scene.GetSpawnPos());
        Assert.Equal(default, Scene.GetRevivePos());
    }

    /// <summary>The list shows which bundles are needed at which level.</summary>
    [Fact]
    public void The_log_of_loaded_bundles_contains_the_heros_level()
    {
        Directory.CreateDirectory(App.PackagePath);
        File.WriteAllText(Path.Combine(App.PackagePath, "platform.txt"), "{}");
        Prefs.Set(Setting.IS_LOG_LOADING_AB, 1);
        LogManager.Instance.InitLog("ann");

        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        GlobalContext.onLoadResourceAB!("login");
        CreateHero().coreProp.SetProp(PropDefine.level, 7);
        GlobalContext.onLoadResourceAB("valley");
        // Without a hero, the last known level is used.
        GlobalContext.sceneManager = CreateScene();
        GlobalContext.onLoadResourceAB("hollow");
        // A bundle is listed only once.
        GlobalContext.onLoadResourceAB("login");
        // Outside the game, there is no level.
        GlobalContext.currContextType = GlobalContext.ContextType.Start;
        GlobalContext.onLoadResourceAB("update");
        LogManager.Instance.WriteResLog();

        Assert.Equal("login,0\nvalley,7\nhollow,7\nupdate,0\n\n", Core.LogManagerTests.ReadLog("resources"));
    }

    [Fact]
    public void A_jump_has_the_ID_in_the_levels_file() => Assert.Equal(4, CreateDoodad("jump").jumpId);

    [Fact]
    public void A_teleporter_leads_to_one_of_its_targets()
    {
        Assert.Equal(0, CreateDoodad("noTarget").distIndex);

        DistData teleporter = CreateDoodad("teleporter");
        // In the level's file, this teleporter leads to the scenes 11 and 12. Only the second target has a story. One of them
        // is chosen at random, and its number starts at 1.
        bool isFirst = teleporter.distIndex == 1;
        Assert.Equal(isFirst ? 11 : 12, teleporter.sceneId);
        Assert.Equal(isFirst ? 0 : STORY, teleporter.storyId);
        Assert.Equal(isFirst ? 1 : 2, teleporter.toPos.X);
    }

    [Fact]
    public void Scripts_can_create_entities_that_are_not_in_the_levels_file()
    {
        const int PROFESSION = 2;
        var position = new Vector3(1, 0, 0);
        long id = SceneHelper.CreateEntity(EntityType.Player, PROFESSION, position, "Finn", bRobot: true, "guard");

        var robot = (PlayerCoreData)Scene.GetEntityData(id)!.coreData;
        Assert.Equal(PROFESSION, robot.prof);
        Assert.True(robot.isRobot);
        Assert.Equal("guard", robot.aiName);
        Assert.Equal("Finn", robot.nickName);
        Assert.Equal(position, robot.distData.bornPos);

        // Scripts can't create a second hero.
        Assert.Null(SceneHelper.CreateEntityCoreData(EntityType.Hero, 1, isRobot: false, ""));
        // Without a name of its own, a doodad has the name in the tables.
        Assert.Equal("Old gate", SceneHelper.CreateEntityCoreData(EntityType.Doodad, 1, isRobot: false, "")!.nickName);
    }

    [Fact]
    public void An_entity_that_appears_during_a_story_takes_part_in_it()
    {
        List<string> events = RecordEvents(MgrEvent.OnShowEntityByMode);
        Scene.SetStoryMode(isStoryMode: true, isUpdateEntity: false);
        // This only updates which entities are shown. During a story, these are the ones that the client simulates (SINGLE).
        Scene.SetPhaseMode(isPhaseMode: false);
        Assert.Equal([$"OnShowEntityByMode {(int)EntityMode.SINGLE}"], events);
        Assert.True(Scene.GetPhaseMode());

        // "storyData" is 1 for entities that take part in the story.
        Assert.Equal(1, CreateMonster(5).storyData.GetIntValue());
        // This monster has only data yet, but no entity.
        Scene.CreateEntity(new MonsterCoreData { id = 6, etype = EntityType.Monster });
        Assert.Equal(0, Scene.GetEntityData(6)!.storyData.GetIntValue());
    }

    [Fact]
    public void The_heros_name_and_level_can_be_requested_even_before_it_exists()
    {
        const int DEFAULT_LEVEL = 5;
        Assert.Equal(DEFAULT_LEVEL, SceneHelper.GetHeroLvl(DEFAULT_LEVEL));
        Assert.Equal("", SceneHelper.GetHeroName());
        Assert.Equal(-1, Scene.GetHeroID());

        Player.name = "Ann";
        CreateHero().coreProp.SetProp(PropDefine.level, 12);
        Assert.Equal(12, SceneHelper.GetHeroLvl(DEFAULT_LEVEL));
        Assert.Equal("Ann", SceneHelper.GetHeroName());
        Assert.Equal(HERO, Scene.GetHeroID());
    }

    [Fact]
    public void The_heros_pets_and_bullets_belong_to_the_hero()
    {
        const long OTHER = 5;
        CreateHero();
        PetData heroPet = CreatePet(20, owner: HERO), otherPet = CreatePet(21, owner: OTHER);
        // A bullet of this type always belongs to the hero.
        BulletData heroBullet = CreateEntity<BulletData>(
            new BulletCoreData { id = 22, etype = EntityType.HeroBullet, belongID = OTHER });
        MonsterData monster = CreateMonster(23);

        Assert.True(SceneHelper.IsHeroAbout(HERO));
        Assert.True(SceneHelper.IsHeroAbout(heroPet.id));
        Assert.False(SceneHelper.IsHeroAbout(otherPet.id));
        Assert.True(SceneHelper.IsHeroAbout(heroBullet.id));
        Assert.False(SceneHelper.IsHeroAbout(monster.id));
    }

    [Fact]
    public void A_level_can_forbid_actions()
    {
        Player.mapId = LEVEL;

        Assert.True(SceneHelper.IsBanInScene(KxBanType.NoRun));
        Assert.False(SceneHelper.IsBanInScene(KxBanType.NoMount));
    }

    [Fact]
    public void A_tired_hero_can_not_attack_special_monsters()
    {
        HeroData hero = CreateHero();
        MonsterData monster = CreateMonster(23);
        monster.config = new MonsterConfig { monsterType = MonsterType.SPECIAL };
        Assert.False(SceneHelper.IsPreventWorldBossSceneAttack(monster));

        hero.coreProp.SetProp(PropDefine.fatigue, 1);

        Assert.True(SceneHelper.IsPreventWorldBossSceneAttack(monster));
    }

    private DistData CreateDoodad(string key) =>
        Scene.GetEntityData(SceneHelper.CreateEntity(EntityType.Doodad, key))!.coreData.distData;
}
