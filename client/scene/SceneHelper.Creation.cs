using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun;

/// <content>Creates entities that the client simulates, from their table rows.</content>
public static partial class SceneHelper
{
    /// <summary>The table for each type of entity that can be created here.</summary>
    private static readonly Dictionary<int, string> mTableNames = new()
    {
        [EntityType.Player] = ResourceDefine.PlayerCfg,
        [EntityType.Monster] = ResourceDefine.MonsterCfg,
        [EntityType.Doodad] = ResourceDefine.DoodadCfg,
        [EntityType.Drop] = ResourceDefine.GoodsCfg,
        [EntityType.Npc] = ResourceDefine.NpcCfg,
        [EntityType.Plant] = ResourceDefine.PlantCfg,
        [EntityType.Pet] = ResourceDefine.PetAttrCfg,
        [EntityType.Loot] = ResourceDefine.LootCfg,
    };

    /// <returns>Null if the type can't be created here, or if the table has no such row.</returns>
    public static BaseCoreData? CreateEntityCoreData(int etype, int configId, bool isRobot, string aiName)
    {
        if (!mTableNames.TryGetValue(etype, out string? table))
            return null;
        BaseCoreData? core = BaseCoreData.CreateForType(etype);
        if (core is null)
            return null;
        EntityConfig? row = ConfigHelper.GetConfig<EntityConfig>(table, configId);
        if (row is null)
            return null;

        if (core is PlayerCoreData player)
        {
            player.prof = configId;
            if (isRobot)
            {
                player.isRobot = true;
                player.aiName = aiName;
            }
        }
        core.etype = etype;
        core.configID = configId;
        core.rotation = Quaternion.Identity;
        core.nickName = row.name;
        return core;
    }

    /// <summary>
    /// Creates an entity from its row in the level's distribution file, which lists the entities of the level.
    /// </summary>
    /// <param name="key">The key of the row.</param>
    /// <returns>The entity's ID, or 0 if it couldn't be created.</returns>
    public static long CreateEntity(int etype, string key)
    {
        if (Scene is not { } scene)
            return 0;
        BaseDistributeConfig? row = scene.GetDistConfig(key, etype);
        if (row is null)
            return 0;
        BaseCoreData? core = CreateEntityCoreData(etype, row.configId, isRobot: false, aiName: "");
        if (core is null)
            return 0;

        core.config = row;
        core.position = MathHelper.ToVector3(row.spawnPos);
        core.rotation = Angles.ToRotation(MathHelper.ToVector3(row.spawnRot));
        core.distData.groupId = row.groupId;
        core.distData.bornPos = core.position;
        core.distData.pathId = row.patrolPathId;
        core.distData.distId = row.id;
        if (row is DoodadDistributeConfig doodad)
            ApplyDoodadData(ref core.distData, doodad);
        return scene.CreateEntityAndData(core)?.id ?? 0;
    }

    /// <param name="name">The displayed name. Null or empty for the name in the table.</param>
    /// <returns>The entity's ID, or 0 if it couldn't be created.</returns>
    public static long CreateEntity(
        int etype, int configId, Vector3 position, string? name, bool bRobot, string aiName)
    {
        BaseCoreData? core = CreateEntityCoreData(etype, configId, bRobot, aiName);
        if (core is null)
            return 0;
        core.position = position;
        core.distData.bornPos = position;
        if (core is DropCoreData drop)
            drop.beginPos = position;
        if (!string.IsNullOrEmpty(name))
            core.nickName = name;
        return Scene?.CreateEntityAndData(core)?.id ?? 0;
    }

    private static void ApplyDoodadData(ref DistData dist, DoodadDistributeConfig doodad)
    {
        switch (doodad.data)
        {
            case TeleporterBlockData { teleporters: { Length: > 0 } targets }:
                int index = RandomHelper.RandomInt(targets.Length);
                // The first target has the index 1. 0 means that there is no target.
                dist.distIndex = index + 1;
                dist.isToSpawnPos = targets[index].isToSpawnPos;
                dist.toPos = MathHelper.ToVector3(targets[index].toPos);
                dist.sceneId = targets[index].sceneId;
                dist.storyId = targets[index].storyId;
                break;
            case JumpBlockData jump:
                dist.jumpId = jump.jumpId;
                break;
        }
    }
}
