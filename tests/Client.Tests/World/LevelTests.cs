using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>What a level's files place, and what the open scene answers to everybody.</summary>
public sealed class LevelTests : CastTest
{
    private const string LEVEL = """
        {
            "monster": { "m1": { "id": 7, "configId": 21, "groupId": 3, "spawnPos": [1, 2, 3], "spawnRot": [0, 90, 0],
                "patrolPathId": 5 } },
            "doodad": {
                "jump": { "id": 8, "configId": 1, "type": 6, "data": { "jumpId": 4 } },
                "gate": { "id": 9, "configId": 1, "type": 2, "data": { "teleporters": [
                    { "sceneId": 11, "toPos": [1, 0, 0] }, { "sceneId": 12, "toPos": [2, 0, 0], "storyId": 6 } ] } },
                "shut": { "id": 10, "configId": 1, "type": 2, "data": { "teleporters": [] } }
            }
        }
        """;

    public LevelTests()
    {
        GlobalContext.sceneManager = Scene;
        AddFile("Config/distribute/1001.txt", LEVEL);
        AddFile("Config/story/6.txt", """{ "1": {} }""");
        Replace("doodad", """{ "1": { "configId": 1, "name": "Old gate" } }""");
        Replace("world", """
            { "1001": { "id": 1001, "sceneId": 1, "spawnPos": [[4, 5, 6]], "storyList": [6], "notAllowOper": [2] } }
            """);
        Scene.UpdateLevelData(1001, 0);
        Scene.LoadLevelConfig();
    }

    [Fact]
    public void A_level_places_whom_its_file_names()
    {
        BaseCoreData ram = Scene.GetEntityData(SceneHelper.CreateEntity(EntityType.Monster, "m1"))!.coreData;

        Assert.Equal((21L, "Mossram", new Vector3(1, 2, 3)), (ram.configID, ram.nickName, ram.position));
        Assert.Equal(new DistData { distId = 7, groupId = 3, pathId = 5, bornPos = new(1, 2, 3) }, ram.distData);
        Assert.Equal(1, Vector3.Transform(Vector3.UnitZ, ram.rotation).X, 5);
        Assert.Equal(0, SceneHelper.CreateEntity(EntityType.Monster, "nobody"));
        Assert.Equal(0, SceneHelper.CreateEntity(EntityType.Plant, "m1"));
        Assert.Single(Scene.GetStoryConfigs(6));
        Assert.Equal(new Vector3(4, 5, 6), Scene.GetSpawnPos());
        Assert.Equal(default, Scene.GetRevivePos());
    }

    /// <summary>From it one reads what heroes of which level need.</summary>
    [Fact]
    public void The_list_of_loaded_bundles_has_the_heros_level()
    {
        Directory.CreateDirectory(App.PackagePath);
        File.WriteAllText(Path.Combine(App.PackagePath, "platform.txt"), "{}");
        Prefs.Set(Setting.IS_LOG_LOADING_AB, 1);
        LogManager.Instance.InitLog("ann");
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        GlobalContext.onLoadResourceAB!("login");
        EnterHero().coreProp.SetProp(PropDefine.level, 7);
        GlobalContext.onLoadResourceAB("valley");
        GlobalContext.sceneManager = NewScene();
        GlobalContext.onLoadResourceAB("hollow");
        GlobalContext.onLoadResourceAB("login");
        GlobalContext.currContextType = GlobalContext.ContextType.Start;
        GlobalContext.onLoadResourceAB("update");
        LogManager.Instance.WriteResLog();
        Assert.Equal("login,0\nvalley,7\nhollow,7\nupdate,0\n\n", Core.LogManagerTests.ReadLog("resources"));
    }

    [Fact]
    public void A_gate_leads_to_one_of_its_places()
    {
        Assert.Equal(4, Place("jump").jumpId);
        Assert.Equal(0, Place("shut").distIndex);

        DistData gate = Place("gate");
        Assert.Equal(gate.distIndex == 1 ? (11, 0, 1f) : (12, 6, 2f), (gate.sceneId, gate.storyId, gate.toPos.X));
    }

    [Fact]
    public void Somebody_of_a_record_can_be_brought_anywhere()
    {
        long robot = SceneHelper.CreateEntity(EntityType.Player, 2, new(1, 0, 0), "Finn", true, "guard");
        var core = (PlayerCoreData)Scene.GetEntityData(robot)!.coreData;

        Assert.Equal((2, true, "guard", "Finn"), (core.prof, core.isRobot, core.aiName, core.nickName));
        Assert.Equal(new Vector3(1, 0, 0), core.distData.bornPos);
        Assert.Null(SceneHelper.CreateEntityCoreData(EntityType.Hero, 1, false, ""));
        Assert.Equal("Old gate", SceneHelper.CreateEntityCoreData(EntityType.Doodad, 1, false, "")!.nickName);
    }

    [Fact]
    public void Who_comes_during_a_story_plays_a_part_in_it()
    {
        List<string> heard = Hear(MgrEvent.OnShowEntityByMode);
        Scene.SetStoryMode(true, false);
        Scene.SetPhaseMode(false);
        Assert.Equal(["OnShowEntityByMode 0"], heard);
        Assert.True(Scene.GetPhaseMode());

        Assert.Equal(1, EnterMonster(5).storyData.GetIntValue());
        Scene.CreateEntity(new MonsterCoreData { id = 6, etype = EntityType.Monster });
        Assert.Equal(0, Scene.GetEntityData(6)!.storyData.GetIntValue());
    }

    [Fact]
    public void Everybody_can_ask_who_the_hero_is_and_what_is_his()
    {
        Assert.Equal((5, "", -1L), (SceneHelper.GetHeroLvl(5), SceneHelper.GetHeroName(), Scene.GetHeroID()));
        Player.name = "Ann";
        Player.mapId = 1001;
        HeroData hero = EnterHero();
        hero.coreProp.SetProp(PropDefine.level, 12);
        Enter<PetData>(new PetCoreData { id = 20, etype = EntityType.Pet, belongID = HERO });
        Enter<PetData>(new PetCoreData { id = 21, etype = EntityType.Pet, belongID = 5 });
        Enter<BulletData>(new BulletCoreData { id = 22, etype = EntityType.HeroBullet, belongID = 5 });
        MonsterData shared = EnterMonster(23);
        shared.config = new MonsterConfig { monsterType = MonsterType.SPECIAL };

        Assert.Equal((12, "Ann", HERO), (SceneHelper.GetHeroLvl(5), SceneHelper.GetHeroName(), Scene.GetHeroID()));
        Assert.Equal([true, true, false, true, false],
            new long[] { HERO, 20, 21, 22, 23 }.Select(SceneHelper.IsHeroAbout));
        Assert.True(SceneHelper.IsBanInScene(KxBanType.NoRun));
        Assert.False(SceneHelper.IsBanInScene(KxBanType.NoMount));
        Assert.False(SceneHelper.IsPreventWorldBossSceneAttack(shared));
        hero.coreProp.SetProp(PropDefine.fatigue, 1);
        Assert.True(SceneHelper.IsPreventWorldBossSceneAttack(shared));
    }

    private DistData Place(string key) =>
        Scene.GetEntityData(SceneHelper.CreateEntity(EntityType.Doodad, key))!.coreData.distData;
}
