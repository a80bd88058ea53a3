using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests.Components;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Entities;

/// <summary>
/// The base of tests with complete entities. The hero is at the origin, on level ground in an otherwise empty scene.
/// There is no camera, so all entities are in view.
/// </summary>
public abstract class EntityTest : StageTest
{
    protected const long HERO = 1;
    /// <summary>A trader's row in the table of characters, and its model.</summary>
    protected const int TRADER = 41;
    /// <summary>The model of a kestrel.</summary>
    protected const int KESTREL = 61;

    protected EntityTest()
    {
        WindowHelper.InitSceen();
        Ground.Create(20);
        GlobalContext.loginManager.playerInfo.entityId = HERO;
        GlobalContext.loginManager.playerInfo.prof = 1;
        GlobalContext.loginManager.playerInfo.UpdateProps(
            new Dictionary<string, object?> { [PropDefine.hpMax] = 1000, [PropDefine.hp] = 1000L });
        Scene.CreateHero();
        Step(2);
    }

    /// <summary>Waits until the hero's model is visible.</summary>
    protected HeroEntity WaitForHero()
    {
        Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
        return Scene.GetObjectById<HeroEntity>(HERO)!;
    }

    /// <summary>Adds a trader. Its model may still be loading when this returns.</summary>
    /// <param name="id">The ID, or 0 for a trader that only exists on this client.</param>
    protected NpcEntity AddTrader(long id = 0, Vector3 position = default)
    {
        OpenBundles("resources_prefab_role*");
        id = Scene.CreateEntity(CreateTraderData(id, position));
        Step(2);
        return Scene.GetObjectById<NpcEntity>(id)!;
    }

    protected static NpcCoreData CreateTraderData(long id, Vector3 position = default) => new()
    {
        id = id,
        etype = EntityType.Npc,
        configID = TRADER,
        position = position,
        forward = Vector3.UnitZ,
        rotation = Quaternion.Identity,
    };

    /// <summary>Adds an entity that faces along z, and waits until its model is visible.</summary>
    protected T AddEntity<T>(BaseCoreData core, Vector3 position = default) where T : BaseEntity
    {
        core.position = position;
        core.forward = Vector3.UnitZ;
        core.rotation = Quaternion.Identity;
        long id = Scene.CreateEntity(core);
        // The number of visible players is limited, and it takes a while until a new one is shown. Don't wait for that.
        Scene.GetEntityData(id)!.isInHide = false;
        Until(() => Scene.GetObjectById<T>(id) is { isActive: true }, "a model");
        return Scene.GetObjectById<T>(id)!;
    }

    /// <summary>
    /// Makes an entity begin to stand now. After standing for some seconds, an entity plays another motion. Without this
    /// call, the moment would depend on the time that its model took to load.
    /// </summary>
    protected static void RestartStanding(BaseEntity entity)
    {
        entity.SetCurState(State.SHOW);
        entity.SetCurState(State.STAND);
    }

    /// <summary>Makes an entity walk to a point, unless it is busy.</summary>
    protected static void WalkTo(BaseEntity entity, Vector3 target) =>
        entity.MoveToPoint(target, isForce: false, isIngroneObstruct: false);

    /// <summary>Reports a hit to an entity.</summary>
    /// <param name="motion">The motion that the hit causes, for example "hit" or "float".</param>
    protected static void SendHit(EntityData target, int damage, string motion, long attacker, int attackerType) =>
        target.coreData.behitBox.Damage(attacker, damage, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0,
            isShake: true, new() { targetMotion = motion }, attackerType, isHitterHide: false, isShowEffect: true);

    /// <summary>Runs frames for this many seconds of game time.</summary>
    protected void StepFor(double seconds)
    {
        double end = Time.ExactNow + seconds;
        while (Time.ExactNow < end)
            Step();
    }

    protected EntityData GetData(BaseEntity entity) => Scene.GetEntityData(entity.id)!;

    /// <summary>Returns a row of the table of models. Changes to it affect all entities.</summary>
    protected static ModelConfig GetModelRow(int id) => ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, id)!;
}
