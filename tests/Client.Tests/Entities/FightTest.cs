using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>The base of tests in which the sample game's fighters meet. The client simulates them, unless they have ids.</summary>
public abstract class FightTest : EntityTest
{
    protected const int HEALTH = 1000;
    protected const int DANCER = 1;
    protected const int ARCHER = 2;
    protected const int MOSSRAM = 21;

    protected FightTest() => OpenBundles("resources_prefab_role*", "resources_prefab_effect*");

    /// <param name="props">What is known of him when he comes.</param>
    protected PlayerEntity AddPlayer(
        int prof, Vector3 position = default, long id = 0, Dictionary<string, object?>? props = null)
    {
        PlayerEntity player = AddFighter<PlayerEntity>(new PlayerCoreData
        {
            id = id, etype = EntityType.Player, configID = prof, prof = prof, propExtras = props,
        }, position);
        GetData(player).camp = Camp.Player;
        return player;
    }

    protected MonsterEntity AddRam(Vector3 position, long id = 0, params List<Buff> buffs) => AddFighter<MonsterEntity>(
        new MonsterCoreData { id = id, etype = EntityType.Monster, configID = MOSSRAM, buffList = buffs }, position);

    /// <summary>Begins a skill, and lets frames pass until its motion does.</summary>
    protected void StartSkill(FightEntity fighter, int skill, bool isAutoNext = false, long target = -1)
    {
        Assert.True(fighter.UseSkill(skill, 1, target, isAutoNext));
        Until(() => fighter.IsStateOn(State.SKILL));
    }

    /// <summary>The row itself, which a test may change.</summary>
    protected static ExpreSkillConfig GetSkillRow(int id) =>
        ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id)!;

    protected static HitBoxStruct GetHitRow(int model, string action) =>
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model)!.GetActionCfg(action)!.hitBox![0];

    protected static AnimationState GetMotion(BaseEntity entity, string name) =>
        entity.transform!.GetComponent<AnimationPlayer>()![name]!;

    protected FightData GetFightData(BaseEntity entity) => (FightData)GetData(entity);
    protected long GetHealth(BaseEntity entity) => GetData(entity).propertyData.GetLongProp(PropDefine.hp);

    protected static void SetHealth(FightData data, int life)
    {
        data.coreProp.SetProp(PropDefine.hpMax, life);
        data.coreProp.SetProp(PropDefine.hp, (long)life);
        data.isDead = false;
    }

    /// <summary>Lets frames pass, and notes when and how much life somebody loses. Beasts get some of it back.</summary>
    protected List<(double Time, long Loss)> RecordLosses(BaseEntity entity, double seconds)
    {
        List<(double, long)> losses = [];
        double start = Time.ExactNow;
        for (long before = GetHealth(entity); Time.ExactNow - start < seconds; before = GetHealth(entity))
        {
            Step();
            if (GetHealth(entity) < before)
                losses.Add((Time.ExactNow - start, before - GetHealth(entity)));
        }
        return losses;
    }

    private T AddFighter<T>(BaseCoreData core, Vector3 position) where T : BaseEntity
    {
        T fighter = AddEntity<T>(core, position);
        SetHealth(GetFightData(fighter), HEALTH);
        Step();
        RestartStanding(fighter);
        return fighter;
    }
}
