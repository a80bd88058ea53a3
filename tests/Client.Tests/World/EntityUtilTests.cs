using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

public sealed class EntityUtilTests : SceneTest
{
    [Fact]
    public void Each_kind_of_entity_tells_the_scripts_of_its_own_properties()
    {
        Set("entityPropNotify", "0-beasts");
        Set("beasts", "hp-hpMax");

        Assert.Null(EntityUtil.GetPropNotifyDic(EntityType.Player));
        Assert.Equal([PropDefine.hp, PropDefine.hpMax], EntityUtil.GetPropNotifyDic(EntityType.Monster)!);
        Assert.Null(EntityUtil.GetPropNotifyDic(EntityType.Loot));
    }

    [Fact]
    public void A_model_that_is_missing_has_a_stand_in_for_its_kind()
    {
        Set("defaultModelIDs", "1-x-3");
        Set("defaultBossID", "23");

        Assert.Equal([0, 1, 0, 3, 0], Enumerable.Range(0, 5).Select(EntityUtil.GetDefaultModelID));
        Assert.Equal(23, EntityUtil.GetDefaultModelIDByPath("Prefab/Role/monster/boss_cairn.prefab"));
    }

    [Fact]
    public void A_monster_of_the_clients_own_gets_the_strength_of_its_record()
    {
        SceneManager scene = NewScene();
        FightData beast = NewMonster(scene, 0), guest = NewMonster(scene, 77);

        EntityUtil.ParseMonsterProp(new() { monsterLevel = 4, base_speed = "speed = 3" }, beast, false, false);
        Assert.Equal(10000, beast.coreProp.GetLongProp(PropDefine.hp));
        Assert.Equal(4, beast.coreProp.GetIntProp(PropDefine.level, true));

        MonsterConfig formulas = new() { isUseFormula = true, base_hpMax = "hpMax = 300 + playerLv * 60" };
        beast.coreProp.SetProp(PropDefine.playerLv, 5);
        EntityUtil.ParseMonsterProp(formulas, beast, false, false);
        Assert.Equal(600, beast.coreProp.GetLongProp(PropDefine.hp));

        GlobalConstant.IS_NETWORK = true;
        EntityUtil.ParseMonsterProp(formulas, guest, true, false);
        Assert.Equal(0, guest.coreProp.GetLongProp(PropDefine.hpMax));
    }

    [Fact]
    public void Whoever_dresses_by_chance_may_also_wear_nothing()
    {
        Replace(ResourceDefine.MagicCfg, """
            { "7": { "id": 7, "showType": 10, "profession": 1 }, "8": { "id": 8, "showType": 98, "profession": 0 } }
            """);
        Assert.Equal([0, 7], EntityUtil.GetMagicList(MagicType.FASHION, 1)!.Select(item => item.id));

        var looks = Enumerable.Range(0, 100).Select(_ => EntityUtil.GetPlayerRandomMagicList(1)).ToList();
        Assert.Equal([0, 7], looks.Select(look => look[0]).Distinct().Order());
        Assert.Equal([0, 8], looks.Select(look => look[9]).Distinct().Order());
        Assert.All(looks, look => Assert.Equal(new int[8], look[1..9]));
    }

    [Fact]
    public void All_parts_of_a_chain_of_skills_have_the_levels_of_the_first()
    {
        Replace(ResourceDefine.ExpreCfg, """
            { "7": { "id": 7 }, "8": { "id": 8, "headInputSkill": 7 }, "9": { "id": 9, "headInputSkill": 8, "headPartSkill": 7 } }
            """);
        Replace(ResourceDefine.InitiativeSkillLvlCfg, """{ "1": { "id": 1, "exprId": 7, "level": 2 } }""");

        Assert.Equal([1, 1, 1], ((int[])[7, 8, 9]).Select(skill => EntityUtil.GetGestSkill(skill, 2)?.id));
        Assert.Null(EntityUtil.GetGestSkill(7, 1));
        Assert.Null(EntityUtil.GetGestSkill(6, 2));
    }

    [Fact]
    public void Whoever_looks_for_targets_does_so_before_he_hits_them()
    {
        var action = new ActionConfig
        {
            name = "attack", audios = [new() { time = 0.1f }], hitBox = [new() { time = 0.1f }, new() { time = 0.3f }],
            checkBox = [new() { time = 0.1f }],
        };
        var keys = EntityUtil.GetActionKeyFrames(new ModelConfig { modelId = 1 }, action);

        Assert.Equal([(KeyFrameType.CHECK_BOX, 0.1f, 0), (KeyFrameType.HIT_BOX, 0.1f, 0), (KeyFrameType.HIT_BOX, 0.3f, 1),
            (KeyFrameType.AUDIO, 0.1f, 0)], keys.Select(key => (key.type, key.time, key.index)));
        Assert.Same(keys, EntityUtil.GetActionKeyFrames(new ModelConfig { modelId = 1 }, action));
    }

    [Fact]
    public void Client_and_server_are_told_where_they_disagree_about_a_blow()
    {
        SceneManager scene = NewScene();
        FightData alive = NewMonster(scene, 0), dead = NewMonster(scene, 0);
        alive.coreProp.SetProp(PropDefine.hpMax, 10);
        alive.coreProp.SetProp(PropDefine.hp, 10);

        EntityUtil.LogDamage(new() { eid = 1, damage = 5, revenge = 2 });
        EntityUtil.LogDamage(new() { eid = 1, damage = 5, revenge = 3 });
        Assert.Empty(Errors);
        EntityUtil.LogDamage(new() { eid = 1, damage = 5 });
        EntityUtil.LogDamage(new() { eid = 1, damage = 6 });
        Assert.Equal(1, CountErrors("[error] damage is not equal !! please check the data !"));

        EntityUtil.LogDamage(new() { eid = alive.id });
        EntityUtil.LogDamage(new() { eid = dead.id });
        Step(1, 4);
        EntityUtil.TickToCheckDamage(scene);
        Step(1, 2);
        EntityUtil.TickToCheckDamage(scene);
        EntityUtil.TickToCheckDamage(scene);
        Assert.Equal(1, CountErrors("[error] damage is timeout ! please check it !"));
    }

    private static void Set(string parameter, string value) =>
        ConfigHelper.GetParamConfig()!.SetValue(parameter, value);

    private static FightData NewMonster(SceneManager scene, long id) => (FightData)scene.CreateEntityAndData(
        new MonsterCoreData { id = id, etype = EntityType.Monster })!;
}
