using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests.Components;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Entities;

/// <summary>
/// The base of tests with whole entities: the hero stands on level ground in an empty scene, where everybody is in view.
/// </summary>
public abstract class EntityTest : StageTest
{
    protected const long HERO = 1;
    protected const int TRADER = 41;
    protected const int KESTREL = 61;

    protected EntityTest()
    {
        WindowHelper.InitSceen();
        Ground.Create(20);
        (GlobalContext.loginManager.playerInfo.entityId, GlobalContext.loginManager.playerInfo.prof) = (HERO, 1);
        GlobalContext.loginManager.playerInfo.UpdateProps(
            new Dictionary<string, object?> { [PropDefine.hpMax] = 1000, [PropDefine.hp] = 1000L });
        Scene.CreateHero();
        Step(2);
    }

    /// <param name="id">0 for one whom the client simulates.</param>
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

    /// <summary>Somebody comes, looks along z, and is there with his model.</summary>
    protected T AddEntity<T>(BaseCoreData core, Vector3 position = default) where T : BaseEntity
    {
        core.position = position;
        core.forward = Vector3.UnitZ;
        core.rotation = Quaternion.Identity;
        long id = Scene.CreateEntity(core);
        // Players are shown as far as there is room for them, which takes a while.
        Scene.GetEntityData(id)!.isInHide = false;
        Until(() => Scene.GetObjectById<T>(id) is { isActive: true }, "a model");
        return Scene.GetObjectById<T>(id)!;
    }

    /// <summary>
    /// He stands from now on. How many frames his model took depends on the machine, and whoever has stood for some seconds
    /// looks about.
    /// </summary>
    protected static void RestartStanding(BaseEntity entity)
    {
        entity.SetCurState(State.SHOW);
        entity.SetCurState(State.STAND);
    }

    protected void StepFor(double seconds)
    {
        double end = Time.ExactNow + seconds;
        while (Time.ExactNow < end)
            Step();
    }

    protected EntityData GetData(BaseEntity entity) => Scene.GetEntityData(entity.id)!;

    /// <summary>The row itself, which a test may change for everybody.</summary>
    protected static ModelConfig GetModelRow(int id) => ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, id)!;
}
