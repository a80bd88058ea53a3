using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun;

/// <content>Brings in entities that the client simulates, from their records.</content>
public static partial class SceneHelper
{
    /// <summary>The table of each kind that can be made so.</summary>
    private static readonly Dictionary<int, string> mTables = new()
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

    /// <returns>None for a kind or a record that there isn't.</returns>
    public static BaseCoreData? CreateEntityCoreData(int etype, int configId, bool isRobot, string aiName)
    {
        if (!mTables.TryGetValue(etype, out string? table) || BaseCoreData.ForType(etype) is not { } core ||
            ConfigHelper.GetConfig<EntityConfig>(table, configId) is not { } record)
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
        core.nickName = record.name;
        return core;
    }

    /// <summary>Brings in whom the level's file places under this key.</summary>
    /// <returns>The id, or 0.</returns>
    public static long CreateEntity(int etype, string key)
    {
        if (Scene?.GetDistConfig(key, etype) is not { } row ||
            CreateEntityCoreData(etype, row.configId, false, "") is not { } core)
            return 0;
        core.config = row;
        core.position = MathHelper.ToVector3(row.spawnPos);
        core.rotation = Angles.ToRotation(MathHelper.ToVector3(row.spawnRot));
        core.distData.groupId = row.groupId;
        core.distData.bornPos = core.position;
        core.distData.pathId = row.patrolPathId;
        core.distData.distId = row.id;
        if (row is DoodadDistributeConfig doodad)
            SetUp(ref core.distData, doodad);
        return Scene.CreateEntityAndData(core)?.id ?? 0;
    }

    /// <param name="name">Empty for the record's own.</param>
    /// <returns>The id, or 0.</returns>
    public static long CreateEntity(
        int etype, int configId, Vector3 position, string? name, bool bRobot, string aiName)
    {
        if (CreateEntityCoreData(etype, configId, bRobot, aiName) is not { } core)
            return 0;
        core.position = position;
        core.distData.bornPos = position;
        if (core is DropCoreData drop)
            drop.beginPos = position;
        if (!string.IsNullOrEmpty(name))
            core.nickName = name;
        return Scene?.CreateEntityAndData(core)?.id ?? 0;
    }

    private static void SetUp(ref DistData dist, DoodadDistributeConfig doodad)
    {
        switch (doodad.data)
        {
            case TeleporterBlockData { teleporters: { Length: > 0 } ways }:
                int way = RandomHelper.RandomInt(ways.Length);
                dist.distIndex = way + 1;
                dist.isToSpawnPos = ways[way].isToSpawnPos;
                dist.toPos = MathHelper.ToVector3(ways[way].toPos);
                dist.sceneId = ways[way].sceneId;
                dist.storyId = ways[way].storyId;
                break;
            case JumpBlockData jump:
                dist.jumpId = jump.jumpId;
                break;
        }
    }
}
