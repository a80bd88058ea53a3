using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>The base of tests in which the sample game's fighters meet. The client simulates them, unless they have ids.</summary>
public abstract class FightTest : EntityTest
{
    protected const int LIFE = 1000;
    protected const int DANCER = 1;
    protected const int ARCHER = 2;
    protected const int MOSSRAM = 21;

    protected FightTest() => Open("resources_prefab_role*", "resources_prefab_effect*");

    /// <param name="props">What is known of him when he comes.</param>
    protected PlayerEntity EnterPlayer(
        int prof, Vector3 position = default, long id = 0, Dictionary<string, object?>? props = null)
    {
        PlayerEntity player = Enter<PlayerEntity>(new PlayerCoreData
        {
            id = id, etype = EntityType.Player, configID = prof, prof = prof, propExtras = props,
        }, position);
        DataOf(player).camp = Camp.Player;
        return player;
    }

    protected MonsterEntity EnterRam(Vector3 position, long id = 0, params List<Buff> buffs) => Enter<MonsterEntity>(
        new MonsterCoreData { id = id, etype = EntityType.Monster, configID = MOSSRAM, buffList = buffs }, position);

    /// <summary>Begins a skill, and lets frames pass until its motion does.</summary>
    protected void Begin(FightEntity fighter, int skill, bool isAutoNext = false, long target = -1)
    {
        Assert.True(fighter.UseSkill(skill, 1, target, isAutoNext));
        Until(() => fighter.IsStateOn(State.SKILL));
    }

    /// <summary>The row itself, which a test may change.</summary>
    protected static ExpreSkillConfig SkillRow(int id) =>
        ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id)!;

    protected static HitBoxStruct BlowRow(int model, string action) =>
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model)!.GetActionCfg(action)!.hitBox![0];

    protected static AnimationState MotionOf(BaseEntity entity, string name) =>
        entity.transform!.GetComponent<AnimationPlayer>()![name]!;

    protected FightData FighterOf(BaseEntity entity) => (FightData)DataOf(entity);
    protected long LifeOf(BaseEntity entity) => DataOf(entity).propertyData.GetLongProp(PropDefine.hp);

    protected static void GiveLife(FightData data, int life)
    {
        data.coreProp.SetProp(PropDefine.hpMax, life);
        data.coreProp.SetProp(PropDefine.hp, (long)life);
        data.isDead = false;
    }

    /// <summary>Lets frames pass, and notes when and how much life somebody loses. Beasts get some of it back.</summary>
    protected List<(double Time, long Loss)> Watch(BaseEntity entity, double seconds)
    {
        List<(double, long)> losses = [];
        double start = Time.ExactNow;
        for (long before = LifeOf(entity); Time.ExactNow - start < seconds; before = LifeOf(entity))
        {
            Step();
            if (LifeOf(entity) < before)
                losses.Add((Time.ExactNow - start, before - LifeOf(entity)));
        }
        return losses;
    }

    private T Enter<T>(BaseCoreData core, Vector3 position) where T : BaseEntity
    {
        T fighter = Bring<T>(core, position);
        GiveLife(FighterOf(fighter), LIFE);
        Step();
        StandAnew(fighter);
        return fighter;
    }
}
