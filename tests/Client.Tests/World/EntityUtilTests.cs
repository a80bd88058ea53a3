using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

public sealed class EntityUtilTests : SceneTest
{
    [Fact]
    public void Each_type_of_entity_sends_its_own_properties_to_the_scripts()
    {
        // The list begins with players (type 1) and monsters (type 2).
        SetParameter("entityPropNotify", "0-monsterProps");
        SetParameter("monsterProps", "hp-hpMax");

        Assert.Null(EntityUtil.GetPropNotifyDic(EntityType.Player));
        Assert.Equal([PropDefine.hp, PropDefine.hpMax], EntityUtil.GetPropNotifyDic(EntityType.Monster)!);
        Assert.Null(EntityUtil.GetPropNotifyDic(EntityType.Loot));
    }

    [Fact]
    public void A_missing_model_is_replaced_by_the_default_model_for_its_type()
    {
        const int PLAYER_MODEL = 1, BULLET_MODEL = 3, BOSS_MODEL = 23;
        // The list begins with the types 1 to 3. The second value isn't a number.
        SetParameter("defaultModelIDs", $"{PLAYER_MODEL}-x-{BULLET_MODEL}");
        SetParameter("defaultBossID", $"{BOSS_MODEL}");

        Assert.Equal(0, EntityUtil.GetDefaultModelID(EntityType.None));
        Assert.Equal(PLAYER_MODEL, EntityUtil.GetDefaultModelID(EntityType.Player));
        Assert.Equal(0, EntityUtil.GetDefaultModelID(EntityType.Monster));
        Assert.Equal(BULLET_MODEL, EntityUtil.GetDefaultModelID(EntityType.Bullet));
        Assert.Equal(0, EntityUtil.GetDefaultModelID(EntityType.Doodad));
        Assert.Equal(BOSS_MODEL, EntityUtil.GetDefaultModelIDByPath("Prefab/Role/monster/boss_cairn.prefab"));
    }

    [Fact]
    public void A_monster_that_the_client_simulates_gets_its_properties_from_the_tables()
    {
        const int LEVEL = 4, PLAYER_LEVEL = 5;
        // The client simulates entities without an ID from the server.
        const long NO_ID = 0, SERVER_ID = 77;
        SceneManager scene = CreateScene();
        FightData simulated = CreateMonster(scene, NO_ID), controlledByServer = CreateMonster(scene, SERVER_ID);

        // Without a formula for the health, the monster has the default health.
        MonsterConfig row = new() { monsterLevel = LEVEL, base_speed = "speed = 3" };
        EntityUtil.ParseMonsterProp(row, simulated, isForce: false, isBuffMonster: false);
        Assert.Equal(EntityUtil.DEFAULT_HP, simulated.coreProp.GetLongProp(PropDefine.hp));
        Assert.Equal(LEVEL, simulated.coreProp.GetIntProp(PropDefine.level, withVariation: true));

        // With a formula, the health depends on the player's level.
        MonsterConfig rowWithFormula = new() { isUseFormula = true, base_hpMax = "hpMax = 300 + playerLv * 60" };
        simulated.coreProp.SetProp(PropDefine.playerLv, PLAYER_LEVEL);
        EntityUtil.ParseMonsterProp(rowWithFormula, simulated, isForce: false, isBuffMonster: false);
        Assert.Equal(300 + PLAYER_LEVEL * 60, simulated.coreProp.GetLongProp(PropDefine.hp));

        // If the server controls the monster, only the server sets the health.
        GlobalConstant.IS_NETWORK = true;
        EntityUtil.ParseMonsterProp(rowWithFormula, controlledByServer, isForce: true, isBuffMonster: false);
        Assert.Equal(0, controlledByServer.coreProp.GetLongProp(PropDefine.hpMax));
    }

    [Fact]
    public void Random_items_fit_the_profession_and_include_no_item_at_all()
    {
        const int PROFESSION = 1, NO_ITEM = 0, COAT = 7, GUARD = 8;
        ReplaceTable(ResourceDefine.MagicCfg, $$"""
            {
              "{{COAT}}": { "id": {{COAT}}, "showType": {{MagicType.FASHION}}, "profession": {{PROFESSION}} },
              "{{GUARD}}": { "id": {{GUARD}}, "showType": {{MagicType.GUARD}}, "profession": 0 }
            }
            """);
        Assert.Equal([NO_ITEM, COAT], EntityUtil.GetMagicList(MagicType.FASHION, PROFESSION)!.Select(item => item.id));

        // Each list has one entry for each of ten types. The first is a fashion item, and the last is a guard.
        var lists = Enumerable.Range(0, 100).Select(_ => EntityUtil.GetPlayerRandomMagicList(PROFESSION)).ToList();
        Assert.Equal([NO_ITEM, COAT], lists.Select(list => list[0]).Distinct().Order());
        Assert.Equal([NO_ITEM, GUARD], lists.Select(list => list[9]).Distinct().Order());
        // The table has no items of the other types.
        Assert.All(lists, list => Assert.All(list[1..9], item => Assert.Equal(NO_ITEM, item)));
    }

    [Fact]
    public void All_skills_of_a_chain_have_the_levels_of_the_first()
    {
        const int FIRST = 7, SECOND = 8, THIRD = 9, UNKNOWN = 6, LEVEL = 2, LEVEL_ROW = 1;
        // The second skill names the first one as its "headInputSkill". The third one names it as its "headPartSkill", which counts
        // more than the "headInputSkill". Only the first skill has a row for its level.
        ReplaceTable(ResourceDefine.ExpreCfg, $$"""
            {
              "{{FIRST}}": { "id": {{FIRST}} },
              "{{SECOND}}": { "id": {{SECOND}}, "headInputSkill": {{FIRST}} },
              "{{THIRD}}": { "id": {{THIRD}}, "headInputSkill": {{SECOND}}, "headPartSkill": {{FIRST}} }
            }
            """);
        ReplaceTable(ResourceDefine.InitiativeSkillLvlCfg, $$"""
            { "{{LEVEL_ROW}}": { "id": {{LEVEL_ROW}}, "exprId": {{FIRST}}, "level": {{LEVEL}} } }
            """);

        foreach (int skill in (int[])[FIRST, SECOND, THIRD])
            Assert.Equal(LEVEL_ROW, EntityUtil.GetGestSkill(skill, LEVEL)?.id);
        Assert.Null(EntityUtil.GetGestSkill(FIRST, LEVEL - 1));
        Assert.Null(EntityUtil.GetGestSkill(UNKNOWN, LEVEL));
    }

    [Fact]
    public void An_action_finds_its_targets_before_it_hits_them()
    {
        var model = new ModelConfig { modelId = 1 };
        var action = new ActionConfig
        {
            name = "attack",
            audios = [new() { time = 0.1f }],
            hitBox = [new() { time = 0.1f }, new() { time = 0.3f }],
            checkBox = [new() { time = 0.1f }],
        };

        List<KeyData> keys = EntityUtil.GetActionKeyFrames(model, action);

        // Of the key frames at the same time, the check box, which finds the targets, comes first. Each key frame also has its
        // index in the list of the action.
        Assert.Equal(
            [
                (KeyFrameType.CHECK_BOX, 0.1f, 0), (KeyFrameType.HIT_BOX, 0.1f, 0), (KeyFrameType.HIT_BOX, 0.3f, 1),
                (KeyFrameType.AUDIO, 0.1f, 0),
            ],
            keys.Select(key => (key.type, key.time, key.index)));
        // The list is created only once for each model.
        Assert.Same(keys, EntityUtil.GetActionKeyFrames(new ModelConfig { modelId = 1 }, action));
    }

    [Fact]
    public void Differences_between_the_damage_of_client_and_server_are_logged()
    {
        const long TARGET = 1;

        // Of two calls with the same target, one has the client's result, and the other one the server's. The returned damage
        // ("revenge") may differ by 1.
        EntityUtil.LogDamage(new() { eid = TARGET, damage = 5, revenge = 2 });
        EntityUtil.LogDamage(new() { eid = TARGET, damage = 5, revenge = 3 });
        Assert.Empty(Errors);

        EntityUtil.LogDamage(new() { eid = TARGET, damage = 5 });
        EntityUtil.LogDamage(new() { eid = TARGET, damage = 6 });
        Assert.Equal(1, CountErrors("[error] damage is not equal !! please check the data !"));
    }

    [Fact]
    public void A_hit_that_only_one_side_reports_is_logged_once_if_its_target_lives()
    {
        SceneManager scene = CreateScene();
        FightData alive = CreateMonster(scene, id: 1), dead = CreateMonster(scene, id: 2);
        alive.coreProp.SetProp(PropDefine.hpMax, 10);
        alive.coreProp.SetProp(PropDefine.hp, 10);
        // One side reports a hit on each of them.
        EntityUtil.LogDamage(new() { eid = alive.id });
        EntityUtil.LogDamage(new() { eid = dead.id });

        // The other side has five seconds to report the hit.
        Step(1, 4);
        EntityUtil.TickToCheckDamage(scene);
        Assert.Empty(Errors);

        Step(1, 2);
        EntityUtil.TickToCheckDamage(scene);
        EntityUtil.TickToCheckDamage(scene);
        Assert.Equal(1, CountErrors("[error] damage is timeout ! please check it !"));
    }

    private static void SetParameter(string name, string value) =>
        ConfigHelper.GetParamConfig()!.SetValue(name, value);

    private static FightData CreateMonster(SceneManager scene, long id) => (FightData)scene.CreateEntityAndData(
        new MonsterCoreData { id = id, etype = EntityType.Monster })!;
}
