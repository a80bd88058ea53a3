using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// The base of tests with players and monsters of the sample game. Fighters without an ID are simulated by the client.
/// For fighters with an ID, a server decides.
/// </summary>
public abstract class FightTest : EntityTest
{
    protected const int HEALTH = 1000;

    /// <summary>The callings of players. Their models have the same numbers.</summary>
    protected const int DANCER = 1, ARCHER = 2;
    /// <summary>A ram, in the tables of monsters and models.</summary>
    protected const int MOSSRAM = 21;

    /// <summary>A dancer's skill that hits once, in front of the dancer. Its motion is "attack".</summary>
    protected const int LUNGE = 101;
    /// <summary>A dancer's skill that hits twice, all around the dancer. Its motion is "attack2".</summary>
    protected const int REAPING_TURN = 102;
    /// <summary>A ram's skill.</summary>
    protected const int BUTT = 301;

    /// <summary>A buff that makes an entity faster.</summary>
    protected const int TAILWIND = 101;
    /// <summary>A buff that makes hits stronger.</summary>
    protected const int STONES_WEIGHT = 102;
    /// <summary>A buff that gives an entity the model of a ram.</summary>
    protected const int RAMS_COAT = 103;
    /// <summary>A buff that makes an entity invisible. The player and the entity's team see it half transparent.</summary>
    protected const int MIST_CLOAK = 104;
    /// <summary>A buff that shortens cooldowns.</summary>
    protected const int QUICK_HANDS = 105;
    protected const int STUNNED = 201;
    protected const int FROZEN = 202;
    /// <summary>A buff that makes an entity faster, and the feature that adds this buff.</summary>
    protected const int ANGRY = 301;

    /// <summary>The item that lets a player ride.</summary>
    protected const int PONY_ITEM = 4;

    protected FightTest() => OpenBundles("resources_prefab_role*", "resources_prefab_effect*");

    /// <param name="props">The properties that the player already has when it appears.</param>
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

    /// <summary>Tries to use a skill, without a target.</summary>
    protected static bool TryUseSkill(FightEntity fighter, int skill) =>
        fighter.UseSkill(skill, level: 1, targetId: -1, isAutoNext: false);

    /// <summary>Uses a skill, and waits until it has started.</summary>
    /// <param name="isAutoNext">True if the next skill of the chain follows by itself.</param>
    /// <param name="target">The ID of the target, or -1 for none.</param>
    protected void StartSkill(FightEntity fighter, int skill, bool isAutoNext = false, long target = -1)
    {
        Assert.True(fighter.UseSkill(skill, level: 1, target, isAutoNext));
        Until(() => fighter.IsStateOn(State.SKILL));
    }

    /// <summary>Makes a player roll, unless something forbids it.</summary>
    protected static void RequestRoll(PlayerData player) => player.rollHandler.DirtyData();

    /// <summary>Returns a row of the table of skills. Changes to it affect all entities.</summary>
    protected static ExpreSkillConfig GetSkillRow(int id) =>
        ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, id)!;

    /// <summary>Returns the first hit of a model's action, from the table of actions.</summary>
    protected static HitBoxStruct GetHitRow(int model, string action) =>
        ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, model)!.GetActionCfg(action)!.hitBox![0];

    protected static AnimationState GetMotion(BaseEntity entity, string name) =>
        entity.transform!.GetComponent<AnimationPlayer>()![name]!;

    protected FightData GetFightData(BaseEntity entity) => (FightData)GetData(entity);
    protected long GetHealth(BaseEntity entity) => GetData(entity).propertyData.GetLongProp(PropDefine.hp);

    /// <summary>Sets the health and the maximum health of a fighter, who is alive then.</summary>
    protected static void SetHealth(FightData data, int health)
    {
        data.coreProp.SetProp(PropDefine.hpMax, health);
        data.coreProp.SetProp(PropDefine.hp, (long)health);
        data.isDead = false;
    }

    /// <summary>
    /// Runs frames, and returns when and how much health an entity has lost in them. Increases aren't recorded, because
    /// monsters recover by themselves.
    /// </summary>
    protected List<(double Time, long Loss)> RecordLosses(BaseEntity entity, double seconds)
    {
        List<(double, long)> losses = [];
        double start = Time.ExactNow;
        long health = GetHealth(entity);
        while (Time.ExactNow - start < seconds)
        {
            Step();
            long previousHealth = health;
            health = GetHealth(entity);
            if (health < previousHealth)
                losses.Add((Time.ExactNow - start, previousHealth - health));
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
